// A rose template over the middle of the picture, by one merge mode in each small copy.
#include "kelo/blend.h"
#include "face_model/painter.h"
#include "imagelib/base/owned.h"
#include "kelo/color.h"
#include "kelo/resize.h"
#include "testing/new_image.h"
#include "testing/portrait_canvas.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

// Columns and rows alike: the loop takes 4 * 4 = 16 modes, so kModes must have at least that many.
constexpr int kColumns = 4;
constexpr uint32_t kModes[] = {kMergeMultiply,      kMergeAlpha,     kMergeSoftLight,   kMergeAlphaInHsv,
                               kMergeDarkeningTint, kMergeLightTint, kMergeDarken,      kMergeScreen,
                               kMergeOverlay,       kMergeColorBurn, kMergeLinearBurn,  kMergeDarkerColor,
                               kMergeColor,         kMergeLighten,   kMergeFacialLight, kMergeFacialDark};

OwnedImage roseTemplate(int width, int height) {
  const OwnedBlock coverage = testing::filledBlock(width, height, 0);
  const PointF centre = {static_cast<float>(width) / 2, static_cast<float>(height) / 2};
  // The ellipse spans 70 % of the width and of the height; with its edge softened, it becomes the
  // template's alpha.
  fill(plane(*coverage), ellipse(centre, {0, centre.y * 0.7f}, centre.x * 0.7f));
  feather(plane(*coverage), width / 12);

  OwnedImage templ = testing::newImage(width, height, kPixelBGRA);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // Blue, green, red, alpha: the colour is the same everywhere, and only the coverage varies.
      const uint8_t pixel[] = {120, 90, 210, plane(*coverage).row(y)[x]};
      std::copy(pixel, pixel + 4, plane(*templ).row(y) + 4 * x);
    }
  return templ;
}

const GalleryRow kMergeModes("merge_modes", kResult, [](testing::Portrait&, VImage& picture) {
  // Rounded down to even numbers, as NV21 has one colour sample for 2 by 2 pixels. A picture width
  // of 1020 gives 255, then 254; what four tiles leave over at the edge keeps the photo.
  const int width = picture.i32Width / kColumns / 2 * 2, height = picture.i32Height / kColumns / 2 * 2;
  OwnedImage small = testing::newImage(width, height, kPixelRGB);
  OwnedImage frame = testing::newImage(width, height, kPixelNV21);
  // The small copy has to be taken before the first tile overwrites the photo.
  VImgResize(nullptr, &picture, small.get(), kResizeBilinear);
  const OwnedImage templ = roseTemplate(width, height);
  for (int i = 0; i < kColumns * kColumns; ++i) {
    // The merge writes into frame, so each mode has to start from a fresh copy.
    VImgFmtTransfer(small.get(), frame.get());
    VMergeImgTempl(nullptr, nullptr, frame.get(), templ.get(), nullptr, 1, 70, kModes[i], frame.get(), 1);
    // Mode 6 lands in column 2 of row 1, both counted from 0.
    const int left = i % kColumns * width, top = i / kColumns * height;
    const VRECT tile = {left, top, left + width, top + height};
    VImage place = VImgCrop(&picture, &tile);
    VImgFmtTransfer(frame.get(), &place);
  }
});

}  // namespace
}  // namespace kelo
