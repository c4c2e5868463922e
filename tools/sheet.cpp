/*
 * Lays pictures out on one sheet, resizes them, or turns their difference into a picture. The
 * public functions each return a new image from createRgb and leave their inputs alone. sideBySide
 * and stacked share arranged, while fitted works out a size that resize then fills.
 */
#include "tools/sheet.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "imagelib/base/saturate.h"
#include "kelo/resize.h"
#include "tools/picture.h"

namespace kelo {
namespace {

constexpr int kGap = 8;  // pixels between two pictures
constexpr int kAmplification = 6;

// One after the other, to the right or down.
OwnedImage arranged(std::initializer_list<const VImage*> pictures, int right, int down) {
  // The gap after a picture counts only if another follows: 100 x 50 and 60 x 80 side by side make
  // 168 x 80. Both loops must take the same steps.
  int width = 0, height = 0, x = 0, y = 0;
  for (const VImage* picture : pictures) {
    width = std::max(width, x + picture->i32Width);
    height = std::max(height, y + picture->i32Height);
    x += right * (picture->i32Width + kGap);
    y += down * (picture->i32Height + kGap);
  }
  OwnedImage sheet = createRgb(width, height);
  VImgSet(sheet.get(), 0);
  x = y = 0;
  for (const VImage* picture : pictures) {
    copyPlanes(*picture, imagePart(*sheet, x, y, picture->i32Width, picture->i32Height));
    x += right * (picture->i32Width + kGap);
    y += down * (picture->i32Height + kGap);
  }
  return sheet;
}

// By halves first, so that every pixel counts.
void resize(const VImage& picture, VImage& target) {
  // 1000 to 200 goes through 500 and 250. Bilinear mixes only neighbouring pixels, so one large
  // step would skip some.
  if (picture.i32Width < 2 * target.i32Width || picture.i32Height < 2 * target.i32Height) {
    VImgResize(nullptr, &picture, &target, kResizeBilinear);
    return;
  }
  OwnedImage half = createRgb(picture.i32Width / 2, picture.i32Height / 2);
  VImgResize(nullptr, &picture, half.get(), kResizeBilinear);
  resize(*half, target);
}

}  // namespace

OwnedImage copyOf(const VImage& picture) {
  OwnedImage copy = createRgb(picture.i32Width, picture.i32Height);
  VImgCpy(&picture, copy.get());
  return copy;
}

OwnedImage sideBySide(std::initializer_list<const VImage*> pictures) { return arranged(pictures, 1, 0); }
OwnedImage stacked(std::initializer_list<const VImage*> pictures) { return arranged(pictures, 0, 1); }

OwnedImage fitted(const VImage& picture, int width, int height) {
  // The smaller scale wins: 400 x 100 in a space of 200 x 200 becomes 200 x 50. A side that rounds
  // to 0 is kept at 1.
  const double scale = std::min(1.0 * width / picture.i32Width, 1.0 * height / picture.i32Height);
  const auto scaled = [=](int length) { return std::max(static_cast<int>(std::lround(length * scale)), 1); };
  OwnedImage result = createRgb(scaled(picture.i32Width), scaled(picture.i32Height));
  resize(picture, *result);
  return result;
}

OwnedImage amplifiedDifference(const VImage& before, const VImage& after) {
  // The size is that of before, so after must cover it. Differences from 43 up show as 255, since
  // 43 x 6 is 258.
  OwnedImage difference = createRgb(before.i32Width, before.i32Height);
  const Plane a = plane(before), b = plane(after), out = plane(*difference);
  for (int y = 0; y < out.height; ++y)
    for (int x = 0; x < out.width; ++x)
      out.row(y)[x] = saturateU8(std::abs(a.row(y)[x] - b.row(y)[x]) * kAmplification);
  return difference;
}

}  // namespace kelo
