// What the exported engine knows between its calls.
#pragma once

#include <array>
#include <optional>

#include "gl_engines/dideze3d/makeup_3d.h"
#include "gl_engines/framework/engine_call.h"
#include "imagelib/base/face.h"
#include "kelo/dideze3d.h"

namespace kelo {

struct Dideze3DSettings : FrameSettings {
  int32_t isSkinBlack = 0;  // in the mask
};

struct Dideze3DEngine {
  explicit Dideze3DEngine(void* pool) : makeup(pool) {}

  // From Init to Uninit, in one GL context of the caller.
  struct Session {
    MakeupSession onGpu;
    List<Face, DIDEZE3D_MAX_FACES> faces;
    PointF facesIn;                                                 // the size of the picture that has them
    std::array<std::optional<FaceMesh>, DIDEZE3D_MAX_FACES> heads;  // in the order of the faces
    PointF headsIn;
    ConstPlane skin;  // the caller's
    FrameTargets targets;
  };

  // `second` gets the picture as NV21; it may be null.
  Status process(const TextureView& input, const Framebuffer& target, const Framebuffer* second);

  Makeup3D makeup;
  Dideze3DSettings settings;
  std::array<float, 6> lightDirection = {};  // nothing reads it yet
  std::array<MakeupParam, DIDEZE3D_MAX_FACES> wishes = {};
  std::array<MakeupLevels, DIDEZE3D_MAX_FACES> levels = {};
  std::optional<Session> session;

 private:
  void logLevels(std::span<const MadeUpFace> faces) const;
  Status makeUp(const TextureView& picture);
  MakeupLevels levelsOf(int face) const;
};

}  // namespace kelo
