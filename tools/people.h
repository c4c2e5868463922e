// The people of a photo, as the library finds them in its frames.
#pragma once

#include "fenx/vision/vision_stage.h"
#include "imagelib/base/owned.h"

namespace kelo {

class People {
 public:
  // Throws std::runtime_error where the vision library can't be used. The frame is in NV21.
  explicit People(const VImage& frame);

  Faces faces() const { return {context_.vision->faces.begin(), static_cast<size_t>(context_.vision->faces.count)}; }
  const VImage& mask() const { return context_.vision->masks[kSegBody].pixels; }  // 0 on the people

 private:
  FenxContext context_{nullptr};
  VisionStage stage_{context_};
};

}  // namespace kelo
