#include "tools/gallery/levels.h"

#include <algorithm>

#include "kelo/resize.h"
#include "tools/sheet.h"

namespace kelo {

VRECT rectAround(const VOUTLINES& outlines, PointRange points, float zoom, const VImage& picture) {
  const VRECT box = boxOf(partOf(pointsOf(outlines.pptOutlines, outlines.iOutlineNumOneFace), points));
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
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT rect = rectAround(outlines, points, zoom, picture);
  OwnedImage retouched = copyOf(picture);
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  const VImage person = VBlk2Img(portrait.person.get());
  FaceBeautyEngine* engine = nullptr;
  OZKFB_CreateEngine(&engine, 0);
  OZKFB_SetAdvancedDespotParam(engine, &despot);
  OZKFB_PreProcess(engine, portrait.rgb.get(), &faces, &outlines, &option, &person);
  for (int i = 0; i < kTiles; ++i) {
    const FaceBeautyParam param = paramOf(kTileLevels[i]);
    OZKFB_SetParam(engine, &param);
    OZKFB_Process(engine, portrait.rgb.get(), retouched.get());
    showTile(*retouched, rect, i, picture);
  }
  OZKFB_ReleaseEngine(engine);
}

}  // namespace kelo
