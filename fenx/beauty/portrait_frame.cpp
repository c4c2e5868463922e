/*
 * Runs each search that the modules share once a frame. Eyes keep their first status, while later
 * calls for heads succeed even if the first failed.
 */
#include "fenx/beauty/portrait_frame.h"

#include <utility>

#include "fenx/base/eye_search.h"

namespace kelo {

Status PortraitFrame::findEyes() {
  if (eyesSearched) return *eyesSearched;
  VImage image;
  Status status = picture.pixels(image);
  if (status.ok()) status = searchEyes(image, {vision.faces.begin(), static_cast<size_t>(vision.wanted)}, threads);
  eyesSearched = status;
  return status;
}

Status PortraitFrame::findHeads() {
  if (std::exchange(headsSearched, true)) return {};
  return reconstruct.process(faces(), picture.width(), picture.height(), heads);
}

}  // namespace kelo
