/*
 * Puts a photo out of focus by handing it to processPicture with a set of wishes. One function
 * does so in a single pass; the other makes a first pass on a copy for its depth data, then gives
 * the same buffer to a second pass on the photo itself, with the focus wanted.
 */
#include "tools/gallery/blurred_photo.h"

#include <vector>

#include "tools/gallery/main_interface.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

KeloFenxBokehParams wishesOf(const VImage& picture, int level, BlurFocus focus) {
  KeloFenxBokehParams wishes = {
      .depthType = 5, .spotThreshDay = 250, .spotThreshNight = 250, .intensity = level, .spotZoomRatio = 1};
  // For a person the point stays (0, 0); for the background it lies 5 % in from the top left, at
  // (50, 40) in a picture of 1000 by 800.
  if (focus == kOnBackground) {
    wishes.focusPtX = picture.i32Width / 20;
    wishes.focusPtY = picture.i32Height / 20;
  }
  return wishes;
}

}  // namespace

void blurPhoto(VImage& picture, int level, BlurFocus focus) {
  const KeloFenxBokehParams wishes = wishesOf(picture, level, focus);
  processPicture(picture, kKFABokehMask, {.bokehParams = &wishes});
}

void refocusPhoto(VImage& picture, int level, BlurFocus focus) {
  // Both sets of wishes only point into this buffer, so it has to outlive both passes.
  std::vector<uint8_t> packet(64 << 20);
  KeloFenxBokehParams wishes = wishesOf(picture, level, kOnPerson);
  wishes.depthData.data[0] = packet.data();
  wishes.depthData.size[0] = static_cast<uint32_t>(packet.size());
  OwnedImage taken = copyOf(picture);
  processPicture(*taken, kKFABokehMask, {.bokehParams = &wishes});

  KeloFenxBokehParams anew = wishesOf(picture, level, focus);
  anew.depthData = wishes.depthData;
  processPicture(picture, kKFABokehMask, {.bokehParams = &anew}, 1);
}

}  // namespace kelo
