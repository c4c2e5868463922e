/*
 * Finds the box around the nonzero samples of a mask, in mask samples or scaled to a frame. One
 * pass over the rows gives top and bottom and ors the rows into a single line of columns, whose
 * first and last nonzero entries then give left and right. Right and bottom are exclusive.
 */
#include "imagelib/masks/mask_bounds.h"

#include <algorithm>
#include <vector>

namespace kelo {

VRECT boundsOf(ConstPlane mask) {
  const int width = mask.width;
  std::vector<uint8_t> columns(width);  // what each column and each row has, or'ed
  int top = mask.height, bottom = 0;
  for (int y = 0; y < mask.height; ++y) {
    const uint8_t* __restrict row = mask.row(y);
    uint8_t* __restrict column = columns.data();
    uint8_t any = 0;
    for (int x = 0; x < width; ++x) any |= row[x], column[x] |= row[x];
    if (!any) continue;
    top = std::min(top, y);
    bottom = y + 1;
  }
  // A row with a set sample leaves at least 1 here, so 0 means that none was found.
  if (bottom == 0) return {};
  const auto isSet = [](uint8_t value) { return value != 0; };
  const auto left = std::ranges::find_if(columns, isSet) - columns.begin();
  const auto right = columns.rend() - std::find_if(columns.rbegin(), columns.rend(), isSet);
  return {static_cast<int>(left), top, static_cast<int>(right), bottom};
}

VRECT boundsOf(ConstPlane mask, int frameWidth, int frameHeight) {
  const VRECT box = boundsOf(mask);
  if (box.left == box.right) return {};
  // A pixel of the mask reaches over its neighbours.
  const auto toFrame = [](int64_t position, int size, int maskSize) {
    // For a mask 10 wide on a frame of 100, a box from 3 to 5 widens to 2 and 6 and gives 20 to
    // 60.
    return static_cast<int>(std::clamp<int64_t>(position * size / maskSize, 0, size));
  };
  return {toFrame(box.left - 1, frameWidth, mask.width), toFrame(box.top - 1, frameHeight, mask.height),
          toFrame(box.right + 1, frameWidth, mask.width), toFrame(box.bottom + 1, frameHeight, mask.height)};
}

}  // namespace kelo
