/*
 * Searches the eyes in the frame's NV21 pixels at every call, but reconstructs the heads only
 * once, even if that first attempt fails.
 */
#include "fenx/beauty/portrait.h"

#include <utility>

#include "fenx/base/eye_search.h"

namespace kelo {

Status Portrait::findEyes() {
  VImage image;
  KELO_RETURN_IF_ERROR(picture.pixels(image));
  return searchEyes(image, {vision.faces.begin(), static_cast<size_t>(vision.wanted)}, threads);
}

Status Portrait::findHeads() {
  if (std::exchange(headsSearched, true)) return {};
  return reconstruct.process(faces(), picture.width(), picture.height(), heads);
}

}  // namespace kelo
