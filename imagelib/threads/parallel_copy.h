#pragma once

#include "imagelib/base/plane.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// Copies all planes between images of one size and format.
inline void copyPlanes(Threads threads, const VImage& source, const VImage& target) {
  const int width = source.i32Width;
  parallelRows(threads, source.i32Height, 2, [&](int first, int end) {
    copyPlanes(imagePart(source, 0, first, width, end - first), imagePart(target, 0, first, width, end - first));
  });
}

}  // namespace kelo
