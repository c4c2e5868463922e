// Images of the computer-vision base: what a usable record looks like, and images whose planes share one buffer.
#pragma once

#include <cstdint>

#include "imagelib/base/cv_memory.h"
#include "kelo/image.h"

namespace kelo {

// Whether a record can be worked on; a log line says why not. Of a format without a layout here only the size is looked
// at: the function that was called answers for it.
bool checkCvImage(const ozkImage* image);

// Whether [start, end) are rows of an image.
bool areRows(int32_t height, int32_t start, int32_t end);

// Pixels added on each side of a picture; even numbers where the format halves its chroma.
struct ImageBorder {
  int32_t x = 0;
  int32_t y = 0;
};

// The record of a picture whose planes follow each other in a buffer. All zero when the base has no layout for the
// format, the size is bad or the buffer too short.
ozkImage imageInBuffer(int32_t width, int32_t height, uint32_t format, uint8_t* buffer, int64_t bufferSize,
                       ImageBorder border = {});

// A picture with its memory, which goes back whole to where it came from, however wide the border.
struct CvImage {
  ozkImage picture = {};
  CvBuffer<uint8_t> memory;  // null when the image couldn't be made
};

// Only tests call this today.
CvImage createCvImage(void* manager, int32_t width, int32_t height, uint32_t format, ImageBorder border = {});

}  // namespace kelo
