// Finds skin by its colour; hair isn't told from the background.
#include "phone/hairskinseg.h"

#include <algorithm>
#include <new>
#include <vector>

#include "standins/common/given.h"

namespace {

constexpr int32_t kFailed = 3;
constexpr int kReach = 2;  // a pixel follows the majority of the 5 x 5 around it

// The mask belongs to the segmenter because the output of Process points into it.
struct Segmenter {
  kelo::standins::Given settings;  // until it has processed
  std::vector<uint8_t> mask;
};

// Pale walls have a little less red.
bool isSkinColour(int cb, int cr) { return cb >= 77 && cb <= 127 && cr >= 138 && cr <= 173; }

// Gives 1 for skin and 0 elsewhere, one entry per pixel and row after row without gaps, as the
// vote expects.
std::vector<uint8_t> skinByColour(const VImage& nv21) {
  std::vector<uint8_t> mask;
  for (int y = 0; y < nv21.i32Height; ++y) {
    const uint8_t* pairs = nv21.ppu8Plane[1] + int64_t{y / 2} * nv21.pi32Pitch[1];
    // NV21 stores Cr before Cb, one pair for 2 x 2 pixels. Pixel 5 takes Cr from byte 4 and Cb
    // from byte 5.
    for (int x = 0; x < nv21.i32Width; ++x) mask.push_back(isSkinColour(pairs[x / 2 * 2 + 1], pairs[x / 2 * 2]));
  }
  return mask;
}

// Votes go to a new mask, so that pixels decided earlier don't sway later ones.
std::vector<uint8_t> majority(const std::vector<uint8_t>& mask, int width, int height) {
  std::vector<uint8_t> voted;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      int yes = 0, votes = 0;
      for (int v = std::max(y - kReach, 0); v <= std::min(y + kReach, height - 1); ++v)
        for (int u = std::max(x - kReach, 0); u <= std::min(x + kReach, width - 1); ++u, ++votes)
          yes += mask[static_cast<size_t>(v * width + u)];
      // Near the borders fewer pixels vote: a corner has 9 and needs 5, while a full square has 25
      // and needs 13. A tie, such as 10 of 20, is not skin.
      voted.push_back(2 * yes > votes ? 255 : 0);
    }
  return voted;
}

}  // namespace

void* keloHairSkinSegCreate() { return new (std::nothrow) Segmenter; }

int32_t keloHairSkinSegSetParam(void* handle, uint32_t, const int32_t* value) {
  static_cast<Segmenter*>(handle)->settings.add(value);
  return 0;
}

int32_t keloHairSkinSegInit(void*) { return 0; }

int32_t keloHairSkinSegProcess(void* handle, const VImage* image, HairSkinSegOutput* output) {
  if (!handle || !image || !output || image->u32PixelArrayFormat != kPixelNV21) return kFailed;
  const int width = image->i32Width, height = image->i32Height;
  auto& [settings, mask] = *static_cast<Segmenter*>(handle);
  if (!settings.intact()) return kFailed;
  mask = majority(skinByColour(*image), width, height);
  // Nothing is copied: the result is valid until the next Process or Destroy of this handle.
  output->results[0] = {kPixelGray, width, height, 0, {mask.data()}, {width}};
  output->resultCount = 1;
  return 0;
}

int32_t keloHairSkinSegUninit(void*) { return 0; }

int32_t keloHairSkinSegDestroy(void** handle) {
  // Takes the address of the handle and clears it, so a second call deletes null, which does
  // nothing, and still succeeds.
  if (!handle) return kFailed;
  delete static_cast<Segmenter*>(*handle);
  *handle = nullptr;
  return 0;
}
