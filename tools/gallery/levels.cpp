/*
 * Cuts one window around part of the first face out of several versions of the portrait and lays
 * them out two by two. rectAround fixes the window once, so the tiles can be compared, and
 * showTile scales it into its place. The versions come from a callback in showPainted and from the
 * face-beauty engine in showLevels. Both start from portrait.rgb for each tile, and without a face
 * they leave the picture alone.
 */
#include "tools/gallery/levels.h"

#include <algorithm>

#include "kelo/resize.h"
#include "tools/check.h"
#include "tools/gallery/retouch.h"
#include "tools/sheet.h"

namespace kelo {

VRECT rectAround(const VOUTLINES& outlines, PointRange points, float zoom, const VImage& picture) {
  const VRECT box = boxOf(partOf(pointsOf(outlines.pptOutlines, outlines.iOutlineNumOneFace), points));
  // The width that holds the box in the picture's shape. For a box of 300 by 400 in a picture of
  // 1800 by 2000 the height decides: 360. Zoomed by 1.25, the window is 450 by 500.
  const int needed = std::max(widthOf(box), heightOf(box) * picture.i32Width / picture.i32Height);
  const int width = std::min(static_cast<int>(static_cast<float>(needed) * zoom), picture.i32Width);
  const int height = width * picture.i32Height / picture.i32Width;
  const int left = std::clamp((box.left + box.right - width) / 2, 0, picture.i32Width - width);
  const int top = std::clamp((box.top + box.bottom - height) / 2, 0, picture.i32Height - height);
  return {left, top, left + width, top + height};
}

void showTile(const VImage& shown, const VRECT& rect, int place, const VImage& picture) {
  const int width = picture.i32Width / 2, height = picture.i32Height / 2;
  const VImage part = VImgCrop(&shown, &rect);
  // Place 3 has column 1 and row 1, the lower right.
  VImage tile = imagePart(picture, place % 2 * width, place / 2 * height, width, height);
  VImgResize(nullptr, &part, &tile, kResizeBilinear);
}

void showPainted(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                 const std::function<void(int tile, VImage& painted)>& paint) {
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT rect = rectAround(outlines, points, zoom, picture);
  for (int i = 0; i < kTiles; ++i) {
    OwnedImage painted = copyOf(*portrait.rgb);
    if (i > 0) paint(i, *painted);
    showTile(*painted, rect, i, picture);
  }
}

void showLevels(testing::Portrait& portrait, VImage& picture, PointRange points, float zoom,
                FaceBeautyParam (*paramOf)(int level), const AdvancedDespotParam& despot) {
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT rect = rectAround(outlines, points, zoom, picture);
  OwnedImage retouched = copyOf(picture);
  const OwnedBeautyEngine engine = beautyEngineFor(portrait);
  // Set once, as it is the same for all tiles; the level is set anew before each run.
  OZKFB_SetAdvancedDespotParam(engine.get(), &despot);
  for (int i = 0; i < kTiles; ++i) {
    const FaceBeautyParam param = paramOf(kTileLevels[i]);
    OZKFB_SetParam(engine.get(), &param);
    check(OZKFB_Process(engine.get(), portrait.rgb.get(), retouched.get()), "the retouch");
    showTile(*retouched, rect, i, picture);
  }
}

}  // namespace kelo
