/*
 * Runs the vision stages over a frame: faces first, then outlines and masks, whose results stay in
 * context_ for the accessors. A frame without faces is no error, but ends the work before outlines
 * and masks.
 */
#include "tools/people.h"

#include <stdexcept>

#include "fenx/base/image_descriptor.h"

namespace kelo {

People::People(const VImage& frame) {
  KeloFenxProcParam param = {.srcImg = VImage2VImageF(frame), .uiZoom = 1};
  param.dstImg = param.srcImg;
  stage_.create({});
  if (!context_.acquireFaceBuffers().ok() || !stage_.processMod(param.srcImg, param.uiZoom, param.devRotation).ok())
    throw std::runtime_error("no faces can be looked for: the vision library libzapt.so doesn't work");
  if (faces().empty()) return;
  if (!stage_.processOutline(param).ok() || !stage_.processSeg(param, false).ok())
    throw std::runtime_error("the vision library found faces, but not their outlines and masks");
}

}  // namespace kelo
