// The pixel work that algorithm objects reach through their context, without knowing who does it.
#pragma once

#include <cstdint>

#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

// kUnsupported for images that an operation doesn't serve.
struct ImageOperations {
  // Turns NV12 chroma into NV21 and back, in place too.
  void (*swapUV)(uint8_t* destination, const uint8_t* source, int32_t pairs, int32_t rows, int32_t destinationPitch,
                 int32_t sourcePitch);
  Status (*threshold)(const VImage& source, const VImage& destination, uint8_t above, uint8_t otherwise,
                      uint8_t threshold);
  // The top left pixels of both images lie on each other.
  Status (*resizeBilinearGray)(const VImageF& source, const VImageF& destination);
  Status (*resizeNearest)(const VImageF& source, const VImageF& destination);
  Status (*resizeBilinear)(const VImageF& source, const VImageF& destination);
  Status (*rgbaToNV21)(const VImageF& rgba, const VImageF& nv21);
  Status (*rgb48ToP010)(const VImageF& rgb, const VImageF& p010);  // 16-bit red, green and blue from 0 to 1023
};

void ImgOpsCpu_fillTable(ImageOperations* table);

}  // namespace kelo
