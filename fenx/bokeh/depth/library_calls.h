// What all ways to depth need when they talk to the phone's libraries.
#pragma once

#include <cstdint>
#include <string_view>

#include "fenx/base/image_buffer.h"
#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

// A library's code; a failure is logged: what was called, these words, the code.
Status statusOf(int32_t code, const char* call, const char* words = "failed ret =");
// The same for a step of our own.
Status statusOf(const Status& status, const char* step, const char* words = "failed ret =");

// An image for a library to write into. Its rows have no gaps, as networks expect it.
Status createPacked(const BokehContext& context, int32_t width, int32_t height, uint32_t format, ImageBuffer& image);
// A confidence for maps that come without one: sure of every pixel.
Status createFullConfidence(const BokehContext& context, int32_t width, int32_t height, ImageBuffer& image);

// Of depth maps, where no library says better: a quarter of the photo's.
void setUsualDepthSize(FoundDepth& depth, int32_t photoWidth, int32_t photoHeight);

// Into a library's record. A path that is too long stays out: cut off, it would lead somewhere else.
template <size_t kSize>
void copyPath(std::string_view path, char (&field)[kSize]) {
  if (path.size() < kSize) field[path.copy(field, path.size())] = 0;
}

}  // namespace kelo
