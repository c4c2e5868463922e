/*
 * Changes a level's own luma detail in three ways: sharpening, fading dark details and adding
 * texture. Each hands a function to DetailLevel::changeDetail(), which replaces a detail by what
 * the function returns. Masks are read row by row through MaskRows, fitted to the level's window.
 */
#include "engines/face_beauty/soften/details.h"

#include "engines/face_beauty/soften/light/texture.h"
#include "imagelib/filters/sharpen.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// change(detail, weight, x, y) replaces the details that the mask covers; the place is one in the frame.
template <class Change>
void changeDetailUnder(const VBLK& mask, const DetailLevel& luma, Change&& change) {
  const LevelWindow& window = luma.window;
  MaskRows rows(mask, window);
  const uint8_t* weights = nullptr;
  luma.changeDetail([&](int detail, int x, int y) {
    // The row is fetched only at x == 0, so this relies on each row being visited from its first
    // pixel on. Without a row the detail stays.
    if (x == 0) weights = rows.row(y);
    return weights && weights[x] ? change(detail, weights[x], window.left + x, window.top + y) : detail;
  });
}

}  // namespace

void sharpen(const SoftenFrame& frame, int strength, const DetailLevel& luma) {
  const DetailSharpener sharpener(strength);
  if (frame.param.sharpenMode == 1) return luma.changeDetail([&](int detail, int, int) { return sharpener(detail); });
  MaskRows rows(*frame.masks.wholeSkin, luma.window);
  const uint8_t* skin = nullptr;
  luma.changeDetail([&](int detail, int x, int y) {
    if (x == 0) skin = rows.row(y);
    // Skin of 255 keeps its detail, 0 gets the full sharpening. A missing row counts as no skin.
    return skin ? detail + (sharpener(detail) - detail) * (255 - skin[x]) / 255 : sharpener(detail);
  });
}

void fadeBlackHeads(const VBLK& mask, int percent, const DetailLevel& luma) {
  changeDetailUnder(mask, luma, [percent](int detail, int weight, int, int) {
    // With 50 percent and a weight of 255, -20 becomes -20 * 12750 / 25500 = -10.
    return detail < 0 ? detail * (25500 - percent * weight) / 25500 : detail;
  });
}

Status addTexture(const SoftenFrame& frame, int level, const DetailLevel& luma) {
  const TextureChange texture(frame.param.PressWhiteDotLevel, frame.param.addtextureLevel[level]);
  const LevelWindow& window = luma.window;
  OwnedBlock flat;
  KELO_RETURN_IF_ERROR(findAreasWithoutEdges(frame.pool(), window.pixels, flat));
  changeDetailUnder(*frame.masks.addedTexture, luma, [&](int detail, int weight, int x, int y) {
    // `flat` has the window's size, so the place in the frame is moved back by the window's
    // corner. Two weights of up to 255 multiply, hence the division by 255 * 255 for a share of 0
    // to 1.
    const int share = weight * plane(*flat).row(y - window.top)[x - window.left];
    return texture(detail, static_cast<float>(share) / (255 * 255), x, y);
  });
  return {};
}

}  // namespace kelo
