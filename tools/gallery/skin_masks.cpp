// A row for each way to hold the camera: the photo, the skin that segmentation finds in it, the same after matting, and
// what is left of it around the faces.
#include <algorithm>
#include <vector>

#include "kelo/color.h"
#include "kelo/outline.h"
#include "kelo/resize.h"
#include "testing/portrait_canvas.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// The columns are the photo and three states of the mask, the rows are the poses. kPoses must have
// as many entries, because the row indexes it.
constexpr int kTiles = 4;  // on each axis
constexpr int kMaskSize = 512;

// A turn of the photo together with the angle that undoes it: after a quarter turn clockwise,
// another 270 degrees bring the face upright.
struct Pose {
  RotateType turn;
  int32_t angle;  // by which the face stands upright again
};
constexpr Pose kPoses[] = {
    {kRotateNone, 0}, {kRotateClockwise, 270}, {kRotateAntiClockwise, 90}, {kRotateFlipVertical, 180}};

OwnedImage turned(const VImage& picture, RotateType type) {
  if (type == kRotateNone) return copyOf(picture);
  // Quarter turns swap width and height.
  const bool lying = type != kRotateFlipVertical;
  OwnedImage target =
      createRgb(lying ? picture.i32Height : picture.i32Width, lying ? picture.i32Width : picture.i32Height);
  VRotateImg(&picture, target.get(), type);
  return target;
}

// Moves the outline points along with the picture and returns them as new numbers, so the
// portrait's own stay as they are. In a picture of 400 x 300 the point (10, 20) goes to (279, 10)
// clockwise, to (20, 389) anticlockwise and to (10, 279) when flipped.
std::vector<int32_t> turned(const VOUTLINES& outlines, const VImage& picture, RotateType type) {
  std::vector<int32_t> points;
  for (int i = 0; i < outlines.iFacesNum * outlines.iOutlineNumOneFace; ++i) {
    const int32_t x = outlines.pptOutlines[2 * i], y = outlines.pptOutlines[2 * i + 1];
    // Distances from the last column and row, hence the 1: the point at x = 0 lands on the last
    // pixel and not beyond it.
    const int32_t right = picture.i32Width - 1 - x, bottom = picture.i32Height - 1 - y;
    points.push_back(type == kRotateClockwise ? bottom : type == kRotateAntiClockwise ? y : x);
    points.push_back(type == kRotateClockwise       ? x
                     : type == kRotateAntiClockwise ? right
                     : type == kRotateNone          ? y
                                                    : bottom);
  }
  return points;
}

// Repeats each value in all three channels, which gives grey tiles that show can place beside the
// photo.
OwnedImage asRgb(const VBLK& mask) {
  OwnedImage rgb = createRgb(mask.i32Width, mask.i32Height);
  for (int y = 0; y < mask.i32Height; ++y)
    for (int x = 0; x < mask.i32Width; ++x) std::fill_n(plane(*rgb).row(y) + 3 * x, 3, plane(mask).row(y)[x]);
  return rgb;
}

// Stretches the tile over a place that has the shape of the photo.
void show(const VImage& sheet, int column, int row, const VImage& tile, const VImage& photo) {
  // A quarter of the shorter side, so that four tiles fit both ways.
  const int side = std::min(sheet.i32Width, sheet.i32Height) / kTiles;
  const int longer = std::max(photo.i32Width, photo.i32Height);
  // The longer side of the photo fills the tile and the other keeps its proportion. With side 250
  // a photo of 1200 x 1600 gets 187 x 250.
  const VRECT place = {column * side, row * side, column * side + side * photo.i32Width / longer,
                       row * side + side * photo.i32Height / longer};
  // The crop refers to the sheet's own pixels, so resizing into it draws on the sheet.
  VImage part = VImgCrop(&sheet, &place);
  VImgResize(nullptr, &tile, &part, kResizeBilinear);
}

const GalleryRow kSkinMasks("skin_masks", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Copied first, because the picture itself becomes the sheet and is cleared to grey next.
  const OwnedImage original = copyOf(picture);
  VImgSet(&picture, 64);
  for (int row = 0; row < kTiles; ++row) {
    const auto [turn, angle] = kPoses[row];
    const OwnedImage photo = turned(*original, turn);
    VOUTLINES outlines = portrait.outlines();
    std::vector<int32_t> points = turned(outlines, *original, turn);
    // Redirects this copy of the outlines to the turned points, which therefore have to live as
    // long as the row is drawn.
    outlines.pptOutlines = points.data();
    // One mask goes through all steps and is overwritten by each, so it must be shown before the
    // next step runs.
    OwnedBlock mask = testing::filledBlock(kMaskSize, kMaskSize, 0);
    show(picture, 0, row, *photo, *photo);
    VSegRot_BasedOutlineAndAngle(nullptr, photo.get(), mask.get(), &outlines, angle);
    show(picture, 1, row, *asRgb(*mask), *photo);
    VGuideMatting(nullptr, photo.get(), &outlines, mask.get(), mask.get());
    show(picture, 2, row, *asRgb(*mask), *photo);
    VCombineSkinMsk(nullptr, mask.get(), photo.get(), &outlines, mask.get());
    show(picture, 3, row, *asRgb(*mask), *photo);
  }
});

}  // namespace
}  // namespace kelo
