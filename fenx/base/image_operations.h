// The image operations that a handle hands to its algorithm objects, which needn't know who does the work.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/fenx.h"

namespace kelo {

// Exchanges the bytes of each pair, which turns NV12 chroma into NV21 and back; in place too.
using SwapUV = void(uint8_t* destination, const uint8_t* source, int32_t pairs, int32_t rows, int32_t destinationPitch,
                    int32_t sourcePitch);

// All others return kUnsupported for images that they don't serve, or what the resize library answers.
struct ImageOperations {
  SwapUV* swapUV;
  // Each sample becomes `above` where it is above the limit, and `otherwise` elsewhere.
  Status (*threshold)(const VImage& source, const VImage& destination, uint8_t above, uint8_t otherwise, uint8_t limit);
  // For masks: the first pixels of both lie on each other, where the resize library puts their centres together.
  Status (*resizeBilinearGray)(const VImage& source, const VImage& destination, Threads threads);
  Status (*resizeNearest)(const VImage& source, const VImage& destination, Threads threads);
  Status (*resizeBilinear)(const VImage& source, const VImage& destination, Threads threads);
  Status (*rgbaToNV21)(const VImage& rgba, const VImage& nv21);
  Status (*rgb48ToP010)(const VImage& rgb, const VImage& p010);  // 16-bit red, green and blue from 0 to 1023
};

SwapUV ImgOpsCpu_swapUV;
void ImgOpsCpu_fillTable(ImageOperations& table);

}  // namespace kelo
