/*
 * Small helpers for the ways to depth: they log a failure and still pass it on, allocate images
 * for the libraries and give maps a default size.
 */
#include "fenx/bokeh/depth/library_calls.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/base/result.h"

namespace kelo {

Status statusOf(int32_t code, const char* call, const char* words) {
  if (code != 0) FENX_LOG(Error, "%s %s %d", call, words, code);
  return Status::ofLibrary(code);
}

Status statusOf(const Status& status, const char* step, const char* words) {
  if (!status.ok()) FENX_LOG(Error, "%s %s %d", step, words, fenxResultOf(status));
  return status;
}

Status createPacked(const BokehContext& context, int32_t width, int32_t height, uint32_t format, ImageBuffer& image) {
  return image.create(&context.allocator, width, height, format, Strides::kPacked);
}

Status createFullConfidence(const BokehContext& context, int32_t width, int32_t height, ImageBuffer& image) {
  KELO_RETURN_IF_ERROR(createPacked(context, width, height, kPixelGray, image));
  fillPlane(plane(*image), 255);
  return {};
}

void setUsualDepthSize(FoundDepth& depth, int32_t photoWidth, int32_t photoHeight) {
  // Division rounds down, so 4000 x 3000 gives 1000 x 750. A photo 3 pixels wide would get 0
  // columns without the lower bound of 1.
  depth.width = std::max(photoWidth / 4, 1);
  depth.height = std::max(photoHeight / 4, 1);
}

}  // namespace kelo
