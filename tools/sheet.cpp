#include "tools/sheet.h"

#include <algorithm>
#include <cstdlib>

#include "imagelib/base/saturate.h"
#include "tools/picture.h"

namespace kelo {
namespace {

constexpr int kGap = 8;  // pixels between two pictures
constexpr int kAmplification = 6;

}  // namespace

OwnedImage copyOf(const VImage& picture) {
  OwnedImage copy = createRgb(picture.i32Width, picture.i32Height);
  VImgCpy(&picture, copy.get());
  return copy;
}

OwnedImage sideBySide(std::initializer_list<const VImage*> pictures) {
  int width = -kGap, height = 0;
  for (const VImage* picture : pictures) {
    width += picture->i32Width + kGap;
    height = std::max(height, picture->i32Height);
  }
  OwnedImage sheet = createRgb(width, height);
  VImgSet(sheet.get(), 0);
  int x = 0;
  for (const VImage* picture : pictures) {
    VImage place = imagePart(*sheet, x, 0, picture->i32Width, picture->i32Height);
    VImgCpy(picture, &place);
    x += picture->i32Width + kGap;
  }
  return sheet;
}

OwnedImage amplifiedDifference(const VImage& before, const VImage& after) {
  OwnedImage difference = createRgb(before.i32Width, before.i32Height);
  const Plane a = plane(before), b = plane(after), out = plane(*difference);
  for (int y = 0; y < out.height; ++y)
    for (int x = 0; x < out.width; ++x)
      out.row(y)[x] = saturateU8(std::abs(a.row(y)[x] - b.row(y)[x]) * kAmplification);
  return difference;
}

}  // namespace kelo
