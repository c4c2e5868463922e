#include "engines/face_beauty/blush/blush_feature.h"

#include <algorithm>
#include <array>
#include <span>

#include "engines/face_beauty/blush/blush_param.h"
#include "engines/face_beauty/blush/cheeks.h"
#include "engines/face_beauty/common/face_light.h"
#include "engines/face_beauty/common/painted_part.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/blend/template_merge.h"
#include "imagelib/color/color_model.h"
#include "imagelib/filters/median.h"

namespace kelo {
namespace {

struct CheekBlush {
  CheekMask mask;
  float light = 0;  // the luma of its skin
};

// Measures the skin under the mask. False when there is none.
bool measure(const VImage& image, CheekBlush& blush) {
  KELO_TIME_STAGE(imageLog, "    FaceBlush_new getBlushLevel()");
  const VBLK& mask = *blush.mask.placed.mask;
  const auto [x, y] = blush.mask.placed.corner;
  const int scale = blush.mask.scale, left = x * scale & ~1, top = y * scale & ~1;
  const auto even = [](int size) { return (size + 1) & ~1; };  // chroma comes in whole blocks
  const VImage skin = imagePart(image, left, top, std::min(even(mask.i32Width * scale), image.i32Width - left),
                                std::min(even(mask.i32Height * scale), image.i32Height - top));
  const std::optional<YuvBytes> median = medianColor(skin, plane(mask));
  if (!median) return false;
  blush.light = median->y;
  return true;
}

// How far a cheek reaches from the contour to the nose.
float widthOf(OutlinePoints outline, Cheek cheek) {
  constexpr struct {
    int upper, lower, nose;
  } kPlaces[] = {{kCheekEdges[0] - 1, kCheekEdges[0], kUpperNose[0]},
                 {kCheekEdges[1], kCheekEdges[1] + 1, kUpperNose[1]}};
  const Pixel upper = outline[kPlaces[cheek].upper], lower = outline[kPlaces[cheek].lower];
  const Pixel nose = outline[kPlaces[cheek].nose];
  return length({static_cast<float>(upper.x + lower.x) / 2 - static_cast<float>(nose.x),
                 static_cast<float>(upper.y + lower.y) / 2 - static_cast<float>(nose.y)});
}

// What a cheek gets of the level: less when it lies in the shade of the other one, or when the face is turned.
float shareOf(const CheekBlush& cheek, const CheekBlush& other, float turned) {
  const float darker = std::clamp(other.light - cheek.light, 0.0f, 70.0f);
  return std::min(1 - darker / 100, turned);
}

// The luma that light skin would have on this face, which may be dark skin or lie in dim light.
float lightOnFace(const VImage& image, OutlinePoints outline, std::span<const CheekBlush, 2> cheeks) {
  const float mean = (cheeks[kLeftCheek].light + cheeks[kRightCheek].light) / 2;
  return std::max({lumaOfLightSkin(image, outline), mean, 1.0f});
}

Status blend(void* pool, const CheekBlush& blush, float light, int level, VImage image) {
  KELO_TIME_STAGE(imageLog, "    FaceBlush_new VMergeImgTempl()");
  // One colour, and where it is strongest, of 255. On dark skin it is as dark, and needs more to show as much.
  constexpr Bgr kColor = {107, 91, 206};
  constexpr float kOpacity = 33, kLightCheek = 150;
  // 1 for light skin, however dim its light.
  const float tone = std::min(blush.light / (kLightCheek * std::min(light / kLightSkinLuma, 1.0f)), 1.0f);
  const float opacity = kOpacity + (1 - tone) * kLightCheek;
  const std::array color = {toByte(tone * kColor.b), toByte(tone * kColor.g), toByte(tone * kColor.r)};
  const auto& [corner, mask] = blush.mask.placed;
  OwnedImage paint;
  KELO_RETURN_IF_ERROR(paint.create(pool, mask->i32Width, mask->i32Height, kPixelBGRA));
  for (int y = 0; y < mask->i32Height; ++y) {
    const uint8_t* cover = plane(*mask).row(y);
    uint8_t* pixel = plane(*paint).row(y);
    for (int x = 0; x < mask->i32Width; ++x, pixel += 4) {
      std::ranges::copy(color, pixel);
      pixel[3] = toByte(opacity / 255 * cover[x]);
    }
  }
  return mergeTemplate(pool, {}, image, *paint, corner,
                       {.mode = blushParam().mergeType, .level = level, .scale = blush.mask.scale}, image);
}

// The face, with all that its cheeks may reach.
VImage around(OutlinePoints outline, const VImage& image) {
  const VRECT box = boxOf(outline);
  const int margin = largerSide(box) / 8 + 2;
  const int left = std::max(box.left - margin, 0) & ~1, top = std::max(box.top - margin, 0) & ~1;
  return imagePart(image, left, top, (std::min(box.right + margin, image.i32Width) - left) & ~1,
                   (std::min(box.bottom + margin, image.i32Height) - top) & ~1);
}

Status blushFace(const BeautyFrame& frame, OutlinePoints outline, float level) {
  const VImage& image = frame.image;
  const int width = image.i32Width, height = image.i32Height;
  constexpr Cheek kCheeks[] = {kLeftCheek, kRightCheek};
  const auto isSeen = [&](Cheek cheek) { return isInPicture(outline, cheek, width, height); };
  if (!framesItsFeatures(outline) || !std::ranges::all_of(kCheeks, isSeen)) return {};

  CheekBlush blushes[2];
  for (const Cheek cheek : kCheeks) {
    KELO_RETURN_IF_ERROR(layBlush(frame.pool, outline, cheek, width, height, blushes[cheek].mask));
    if (!measure(image, blushes[cheek])) return {};  // too small for a blush
  }
  // Dim light bears less of it, half at a luma of 50.
  const float light = lightOnFace(image, outline, blushes);
  const float bearable = level * along({{50, 0.5f}, {kLightSkinLuma, 1}}, light);

  PaintedPart painted;
  KELO_RETURN_IF_ERROR(painted.begin(frame.pool, around(outline, image)));
  const auto [narrow, wide] = std::minmax({widthOf(outline, kLeftCheek), widthOf(outline, kRightCheek)});
  const float turned = narrow / std::max(wide, 1.0f);
  for (const Cheek cheek : kCheeks) {
    const float share = shareOf(blushes[cheek], blushes[1 - cheek], turned);
    KELO_RETURN_IF_ERROR(blend(frame.pool, blushes[cheek], light, static_cast<int>(share * bearable), image));
  }
  painted.finish();
  return {};
}

bool isWanted(const BeautyRequest& request) {
  return !request.faces.empty() && request.levels(0).bEnableBlush && blushParam().isEnabled;
}

Status process(const BeautyFrame& frame) {
  const BeautyRequest& request = frame.request;
  beautyLog.progress("\tBlush Enabled. level = %d\n", request.levels(0).iBlushLevel);
  imageLog.progress("\t%s Start! %s, w=%d,h=%d,fmt=%0x\n", "FaceBlush_new", "OZK_FaceBlush_1.0.7", frame.image.i32Width,
                    frame.image.i32Height, frame.image.u32PixelArrayFormat);
  const CallTimer timer(imageLog, "FaceBlush_new");
  // Against the light, cheeks lie in the shade.
  const float light = frame.skinColor ? std::clamp(frame.skinColor->backLightZoom, 0.0f, 1.0f) : 1;
  const float level = light * static_cast<float>(std::clamp(request.levels(0).iBlushLevel, 0, 100));
  Status firstFailure;
  for (const Face& face : request.faces) {
    if (level < 1 || !face.hasOutline()) continue;
    const Status status = blushFace(frame, face.outline(), level);
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kBlushFeature = {"FaceBlush", "FaceBlush_new", nullptr, kNeedsSkinColor, isWanted, process};

}  // namespace kelo
