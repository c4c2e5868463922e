/*
 * Rates how likely each pixel is skin by its colour and averages the colour of faces with these
 * ratings. A table over coarse luma and chroma is computed on first use and then shared.
 * `findSkinByColor` is the common path: it clears the mask, brings the image to the mask's size
 * and to a 4:2:0 format, and looks up each pixel. The average colour runs that path on a square
 * around each face and uses the mask as weights within a disc.
 */
#include "imagelib/masks/bayes_skin.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/color/yuv420.h"
#include "imagelib/resize/resize.h"
#include "kelo/masks.h"

namespace kelo {
namespace {

// Luma is kept in steps of 16 and chroma in steps of 2, which makes 16 * 128 * 128 = 262144
// entries.
constexpr int kLumaLevels = 16, kChromaLevels = 128;
using SkinTable = std::array<uint8_t, kLumaLevels * kChromaLevels * kChromaLevels>;

// Luma varies slowest and v fastest: (24, 119, 139) gives (1 * 128 + 59) * 128 + 69 = 24005. The
// parts simply add up, so the index for luma alone and that for chroma alone can be applied one
// after the other.
constexpr int indexOf(int luma, int u, int v) {
  return ((luma >> 4) * kChromaLevels + (u >> 1)) * kChromaLevels + (v >> 1);
}

// Skin lies around a chroma that is strongest at mid luma. Away from it the likelihood falls as a bell, wider towards
// red than towards blue-green.
uint8_t skinLikelihood(double luma, double u, double v) {
  // Rises from 0 at luma 24 to 1 at 134; `glaring` does so from 190 to 250. Between 134 and 190
  // the centre therefore stays at u = 108, v = 151.
  const double bright = std::clamp((luma - 24) / 110, 0.0, 1.0);
  const double glaring = std::clamp((luma - 190) / 60, 0.0, 1.0);
  const double du = u - (119 - 11 * bright + 6 * glaring), dv = v - (138 + 13 * bright - 8 * glaring);
  // Turns the chroma axes by 45 degrees, so that redness grows as v gains on u and tint grows as
  // both rise.
  const double redness = (dv - du) / std::sqrt(2.0), tint = (dv + du) / std::sqrt(2.0);
  const double narrowing = 1 - 0.2 * glaring;
  const double rednessSpread = (redness > 0 ? 10 + 20 * bright : 5 + 5 * bright) * narrowing;
  const double tintSpread = (10 + 11 * bright) * narrowing;
  const double a = redness / rednessSpread, b = tint / tintSpread;
  // Fades out dark pixels, whose chroma says little: nothing up to luma 16, the full value from
  // 56.
  const double visible = std::clamp((luma - 16) / 40, 0.0, 1.0);
  // 408 exceeds a byte on purpose, so a plateau of 255 surrounds the centre. One spread away along
  // a single axis, at full visibility, 408 * exp(-0.5) still gives about 247.
  return saturate<uint8_t>(408 * visible * std::exp(-(a * a + b * b) / 2));
}

const SkinTable& skinTable() {
  // A local static is initialised once, even when several threads make the first call.
  static const SkinTable table = [] {
    SkinTable likelihoods;
    // Luma is sampled in the middle of its step and chroma at the odd value of its pair. The loops
    // reach each entry once, which matters because the array starts uninitialised.
    for (int luma = 8; luma < 256; luma += 16)
      for (int u = 1; u < 256; u += 2)
        for (int v = 1; v < 256; v += 2) likelihoods[indexOf(luma, u, v)] = skinLikelihood(luma, u, v);
    return likelihoods;
  }();
  return table;
}

// Two pixels share a chroma sample; `u` and `v` hold one every `step` bytes.
void lookUpRow(const uint8_t* luma, const uint8_t* u, const uint8_t* v, int step, uint8_t* mask, int pairs) {
  const uint8_t* table = skinTable().data();
  for (int i = 0; i < pairs; ++i) {
    // The chroma part of the index is applied once for the pair, and each pixel then adds only its
    // luma part.
    const uint8_t* likelihoods = table + indexOf(0, u[i * step], v[i * step]);
    mask[2 * i] = likelihoods[indexOf(luma[2 * i], 0, 0)];
    mask[2 * i + 1] = likelihoods[indexOf(luma[2 * i + 1], 0, 0)];
  }
}

// Fills the mask from an NV21 or YV12 image that covers it up to an odd last row and column, which stay as they are.
void lookUp(const VImage& image, Plane mask) {
  const bool planar = image.u32PixelArrayFormat == kPixelYV12;
  // Each chroma row serves two luma rows, so an odd last row is left out.
  for (int y = 0; y < (image.i32Height & ~1); ++y) {
    const uint8_t* v = plane(image, 1).row(y / 2);
    // NV21 interleaves v and u, with v first, so u starts one byte later and both advance by 2.
    // YV12 stores v and then u as planes of their own.
    const uint8_t* u = planar ? plane(image, 2).row(y / 2) : v + 1;
    lookUpRow(plane(image).row(y), u, v, planar ? 1 : 2, mask.row(y), image.i32Width / 2);
  }
}

bool isYuv420(uint32_t format) { return format == kPixelNV21 || format == kPixelYV12; }

// An image at the size of a mask: the image itself, or a copy in `memory`.
Status fitToMask(void* pool, const VImage& image, ConstPlane mask, OwnedImage& memory, VImage& fitted) {
  fitted = image;
  if (image.i32Width == mask.width && image.i32Height == mask.height) return {};
  KELO_RETURN_IF_ERROR(memory.create(pool, mask.width, mask.height, image.u32PixelArrayFormat));
  // `fitted` now refers to the pixels in `memory`, which must live as long as it is read.
  fitted = *memory;
  return resizeImage(image, fitted, kResizeNearest);
}

}  // namespace

Status findSkinByColor(void* pool, const VImage& image, Plane mask) {
  // Clearing comes first, so that a failure leaves an empty mask and the odd last row and column,
  // which the lookup skips, read as no skin.
  fillPlane(mask, 0);
  if (!turnsIntoNv21(image.u32PixelArrayFormat)) return Cause::kUnsupported;
  if (!hasPixels(image)) return Cause::kMissing;

  // Both images own pixels that `fitted` may refer to, so they have to last until the lookup.
  OwnedImage resized, converted;
  VImage fitted;
  KELO_RETURN_IF_ERROR(fitToMask(pool, image, mask, resized, fitted));
  // Resizing keeps the format, so testing the original image also answers for the copy.
  if (!isYuv420(image.u32PixelArrayFormat)) {
    fitted = evenPart(fitted);
    KELO_RETURN_IF_ERROR(converted.create(pool, fitted.i32Width, fitted.i32Height, kPixelNV21));
    KELO_RETURN_IF_ERROR(convertImage(fitted, *converted));
    fitted = *converted;
  }
  lookUp(fitted, mask);
  return {};
}

}  // namespace kelo

using namespace kelo;

namespace {

Status findSkin(void* pool, const VImage* image, const VBLK* mask) {
  return image && mask && mask->pu8Data ? findSkinByColor(pool, *image, plane(*mask)) : Cause::kMissing;
}

// Skin-weighted sums of the three bytes of a pixel.
struct SkinSums {
  uint64_t weight = 0;
  uint64_t bytes[3] = {};

  // Adds the pixels up to `radius` from the centre, the rim included, each weighed by its mask
  // value. The mask must match `rgb` in size, and the centre is counted from their shared corner.
  void addDisc(const VImage& rgb, const VBLK& mask, int64_t centreX, int64_t centreY, int64_t radius) {
    for (int y = 0; y < mask.i32Height; ++y) {
      const uint8_t *skin = plane(mask).row(y), *pixel = plane(rgb).row(y);
      // The pixel pointer moves in the loop header, so `continue` cannot leave it behind.
      for (int x = 0; x < mask.i32Width; ++x, pixel += 3) {
        const int64_t dx = x - centreX, dy = y - centreY;
        if (dx * dx + dy * dy > radius * radius) continue;
        weight += skin[x];
        for (int i = 0; i < 3; ++i) bytes[i] += uint64_t{skin[x]} * pixel[i];
      }
    }
  }
};

void addFace(void* pool, const VImage& rgb, const VRECT& face, SkinSums& sums) {
  const int64_t side = std::min(int64_t{face.right} - face.left, int64_t{face.bottom} - face.top);
  // Four fifths of half the shorter side: a side of 101 gives 8 * 50 / 10 = 40.
  const int64_t radius = 8 * (side / 2) / 10;
  const int64_t centreX = (int64_t{face.left} + face.right) / 2, centreY = (int64_t{face.top} + face.bottom) / 2;
  // The square is cut to the image, but the disc keeps its centre, which is later passed relative
  // to the cut corner.
  const int64_t left = std::max<int64_t>(centreX - radius, 0), top = std::max<int64_t>(centreY - radius, 0);
  const int64_t width = std::min<int64_t>(centreX + radius + 1, rgb.i32Width) - left;
  const int64_t height = std::min<int64_t>(centreY + radius + 1, rgb.i32Height) - top;
  // Also catches faces wholly outside the image. Such a face adds nothing, and the others still
  // count.
  if (width < 1 || height < 1) {
    imageLog.allocationFailure(0);
    return;
  }
  const VImage square =
      imagePart(rgb, static_cast<int>(left), static_cast<int>(top), static_cast<int>(width), static_cast<int>(height));
  OwnedBlock mask;
  if (!mask.create(pool, width, height).ok()) return;
  if (const Status status = findSkinByColor(pool, square, plane(*mask)); !status.ok())
    imageLog.failure("VGetAverSkinRGBByFaceRect", status);
  else
    sums.addDisc(square, *mask, centreX - left, centreY - top, radius);
}

}  // namespace

// Hands out the shared table itself, which lasts until the program ends; the caller must not free
// it.
int64_t VGetDefLUT(VLUTDESC* description) {
  if (!description) return kNullArgument;
  *description = {kLumaLevels, kChromaLevels, kChromaLevels, skinTable().data(), std::tuple_size_v<SkinTable>};
  return kOk;
}

int64_t VSkinMask_Bayes_YUV(void* pool, const VImage* image, VBLK* mask) {
  // A null image passes this test so that `findSkin` reports it as missing rather than as an
  // unsupported format.
  const bool isServed = !image || isYuv420(image->u32PixelArrayFormat);
  return imageLog.answer("VSkinMask_Bayes_YUV", isServed ? findSkin(pool, image, mask) : Cause::kUnsupported);
}

// Takes any format that `findSkinByColor` accepts, not just RGB.
int64_t VSkinMask_Bayes_RGB(void* pool, const VImage* image, VBLK* mask) {
  return imageLog.answer("VSkinMask_Bayes_RGB", findSkin(pool, image, mask));
}

int64_t VGetAverSkinRGBByFaceRect(void* pool, const VImage* rgb, const VFACERECTS* faces, uint32_t* color) {
  constexpr int64_t kNoSkin = -100;
  if (!rgb || !faces || !faces->pRects || !color) return kNullArgument;
  if (faces->i32Count < 1) return kInvalidValue;
  if (rgb->u32PixelArrayFormat != kPixelRGB) return kFormatMismatch;
  SkinSums sums;
  for (int i = 0; i < faces->i32Count; ++i) addFace(pool, *rgb, faces->pRects[i], sums);
  // Covers faces that failed as well as faces without skin, and keeps the means below from
  // dividing by zero.
  if (sums.weight == 0) return kNoSkin;
  // A weighted mean of bytes stays within 255, so the three shifted values cannot overlap.
  const auto mean = [&sums](int i) { return static_cast<uint32_t>(sums.bytes[i] / sums.weight); };
  *color = mean(0) << 16 | mean(1) << 8 | mean(2);
  return kOk;
}
