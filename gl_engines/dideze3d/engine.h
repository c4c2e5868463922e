// What the exported engine knows between its calls.
#pragma once

#include <array>
#include <optional>

#include "gl_engines/dideze3d/makeup_3d.h"
#include "gl_engines/framework/engine_call.h"
#include "imagelib/base/face.h"
#include "kelo/dideze3d.h"

struct Dideze3DHandle {
  explicit Dideze3DHandle(void* pool) : makeup(pool) {}

  // From Init to Uninit, in one GL context of the caller.
  struct Session {
    kelo::MakeupSession onGpu;
    kelo::List<kelo::Face, DIDEZE3D_MAX_FACES> faces;
    kelo::PointF facesIn;                                                 // the size of the picture that has them
    std::array<std::optional<kelo::FaceMesh>, DIDEZE3D_MAX_FACES> heads;  // in the order of the faces
    kelo::PointF headsIn;
    kelo::ConstPlane skin;  // the caller's
    kelo::FrameTargets targets;
  };

  struct Settings : kelo::FrameSettings {
    int32_t isSkinBlack = 0;  // in the mask
  };

  // `second` gets the picture as NV21; it may be null.
  kelo::Status process(const kelo::TextureView& input, const kelo::TextureView& output,
                       const kelo::Framebuffer* second);

  kelo::Makeup3D makeup;
  Settings settings;
  std::array<float, 6> lightDirection = {};
  std::array<MakeupParam, DIDEZE3D_MAX_FACES> wishes = {};
  std::array<kelo::MakeupLevels, DIDEZE3D_MAX_FACES> levels = {};
  std::optional<Session> session;

 private:
  void logLevels(std::span<const kelo::MadeUpFace> faces) const;
  kelo::Status makeUp(const kelo::TextureView& picture);
  kelo::Status convert(const kelo::TextureView& input, const kelo::TextureView& output);
  kelo::Status write(const kelo::TextureView& picture, const kelo::TextureView& yuvBuffer);
  kelo::Status copy(const kelo::TextureView& from, const kelo::TextureView& to, const kelo::PictureColors& colors);
  kelo::MakeupLevels levelsOf(int face) const;
};
