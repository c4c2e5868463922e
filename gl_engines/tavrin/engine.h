// What the exported engine knows between its calls, and how it processes a frame.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "gl_engines/framework/engine_call.h"
#include "gl_engines/tavrin/given_mesh.h"
#include "gl_engines/tavrin/tavrin_log.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/tavrin.h"

namespace kelo {

struct TavrinSettings : FrameSettings {
  TavrinSettings() { inputType = outputType = TAVRIN_IMAGE_YUV; }

  int32_t complexity = 0;
  int32_t lutType = 0;
  std::array<int32_t, 3> levels = {};  // of ProfileLevels
};

// A grey picture, or a plain buffer as one row.
struct ExternalData {
  uint8_t* data = nullptr;
  int32_t width = 0, height = 0, stride = 0;
};

// What a caller gives for one frame. Pointers are the caller's until it is processed.
struct TavrinFrame {
  TAVRIN_WARP_PNT mesh = {};
  TAVRIN_DCMesh lens = {};
  TAVRIN_DEFORM_PNT deformation = {};
  std::vector<FaceMesh> heads;  // in the order of the outlines; empty where they can't be used
  PointF headsFrame = {};       // the size of the picture in which they lie
  std::array<ExternalData, 2> companions;
  ExternalData shinePoints;
};

// A copy of what came with a frame, bent like it.
struct BentData {
  int32_t width = 0, height = 0, stride = 0;
  std::vector<uint8_t> bytes;  // none where nothing came

  explicit BentData(const ExternalData& given = {});
};

// These stay until they are replaced.
struct TavrinTextures {
  TextureView chroma, smallBefore, smallAfter;
};

struct TavrinEngine {
  // All that belongs to one GL context of the caller.
  struct OnGpu {
    GLContext gl{tavrinLog};
    FrameTargets targets;
  };

  // `second` gets the picture as NV21; it may be null.
  Status process(TavrinFrame given, const TextureView& input, const Framebuffer& target, const Framebuffer* second);

  TavrinSettings settings;
  TavrinFrame frame;  // the next one
  TavrinTextures textures;
  std::vector<Face> faces;                // with points inside their frame
  float faceShare = 0;                    // of it that a face's box covers
  std::optional<OutlineRecord> outlines;  // of these faces, as the caller gets them back
  std::array<BentData, 2> companions;
  BentData shinePoints;
  std::optional<OnGpu> gpu;

 private:
  std::vector<ReshapedHead> reshapedHeads(const std::vector<FaceMesh>& heads) const;
};

}  // namespace kelo
