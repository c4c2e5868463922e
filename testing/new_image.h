#pragma once

#include <new>

#include "imagelib/base/owned.h"

namespace kelo::testing {

// For tests and tools, which can't go on without it.
inline OwnedImage newImage(int width, int height, uint32_t format) {
  OwnedImage image;
  if (!image.create(nullptr, width, height, format).ok()) throw std::bad_alloc();
  return image;
}

}  // namespace kelo::testing
