#include "fenx/beauty/portrait.h"

#include "fenx/base/eye_search.h"

namespace kelo {

Status Portrait::findEyes() {
  VImage image;
  KELO_RETURN_IF_ERROR(picture.pixels(image));
  return searchEyes(image, {vision.faces.begin(), static_cast<size_t>(vision.wanted)});
}

}  // namespace kelo
