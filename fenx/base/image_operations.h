// The pixel work that algorithm objects reach through their context, without knowing who does it.
#pragma once

#include <cstdint>

#include "kelo/fenx.h"

namespace kelo {

// Results are kFenxOk or, for images that an operation doesn't serve, kFenxUnsupported; the resizes that aren't gray
// return the resize library's own.
struct ImageOperations {
  // Turns NV12 chroma into NV21 and back, in place too.
  void (*swapUV)(uint8_t* destination, const uint8_t* source, int32_t pairs, int32_t rows, int32_t destinationPitch,
                 int32_t sourcePitch);
  int32_t (*threshold)(const VImage& source, const VImage& destination, uint8_t above, uint8_t otherwise,
                       uint8_t threshold);
  // The top left pixels of both images lie on each other.
  int32_t (*resizeBilinearGray)(const VImageF& source, const VImageF& destination);
  int32_t (*resizeNearest)(const VImageF& source, const VImageF& destination);
  int32_t (*resizeBilinear)(const VImageF& source, const VImageF& destination);
  int32_t (*rgbaToNV21)(const VImageF& rgba, const VImageF& nv21);
  int32_t (*rgb48ToP010)(const VImageF& rgb, const VImageF& p010);  // 16-bit red, green and blue from 0 to 1023
};

void ImgOpsCpu_fillTable(ImageOperations* table);

}  // namespace kelo
