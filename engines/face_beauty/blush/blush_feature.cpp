#include "engines/face_beauty/blush/blush_feature.h"

#include <array>
#include <cmath>

#include "engines/face_beauty/blush/blush_param.h"
#include "engines/face_beauty/blush/cheeks.h"
#include "face_model/face_outline.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/color/color_model.h"
#include "kelo/blend.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

constexpr int kCheeks = 2;

// The skin of a cheek and how much the face is turned away from it.
struct CheekSkin {
  Yuv color = {};
  double width = 0;  // from the contour to the nose
};

CheekSkin measure(const VImage& image, OutlinePoints outline, Cheek cheek) {
  constexpr struct { int upper, lower, nose; } kPlaces[] = {{2, 3, 64}, {15, 16, 73}};
  const OutlinePoint upper = outline[kPlaces[cheek].upper], lower = outline[kPlaces[cheek].lower];
  const OutlinePoint edge = {(upper.x + lower.x + 1) / 2, (upper.y + lower.y + 1) / 2},
                     nose = outline[kPlaces[cheek].nose];
  const OutlinePoint centre = {edge.x + (nose.x - edge.x) / 3, edge.y + (nose.y - edge.y) / 3};
  const int radius = static_cast<int>(0.75 * std::hypot(upper.x - lower.x, upper.y - lower.y));

  const int left = std::clamp(centre.x - radius, 0, image.i32Width - 2) & ~1,
            top = std::clamp(centre.y - radius, 0, image.i32Height - 2) & ~1;
  const int right = std::clamp(centre.x + radius, left + 2, image.i32Width),
            bottom = std::clamp(centre.y + radius, top + 2, image.i32Height);
  constexpr int kSamples = 32;  // on each axis
  static std::array<uint8_t, kSamples* kSamples> everywhere = [] {
    std::array<uint8_t, kSamples * kSamples> mask;
    mask.fill(255);
    return mask;
  }();
  const VBLK mask = {everywhere.data(), kSamples, kSamples, kSamples};
  const VImage skin = imagePart(image, left, top, right - left, bottom - top);
  uint32_t median = 0;
  VFindMidColorWithMask(&skin, &mask, &median);
  return {{static_cast<float>(median >> 16), static_cast<float>(median >> 8 & 255), static_cast<float>(median & 255)},
          std::hypot(edge.x - nose.x, edge.y - nose.y)};
}

// Percent for each cheek: less on the darker side and on the side that is turned away.
std::array<int, kCheeks> getBlushLevel(const std::array<CheekSkin, kCheeks>& skins, int level) {
  const auto [left, right] = std::pair(skins[kLeftCheek].color.y, skins[kRightCheek].color.y);
  const auto [narrow, wide] = std::minmax(skins[kLeftCheek].width, skins[kRightCheek].width);
  const auto turned = static_cast<float>(narrow / std::max(wide, 1.0));
  const auto onSide = [&](float luma) {
    const float shade = 1 - std::min(std::max(left, right) - luma, 70.0f) / 100;
    return static_cast<int>(std::min(shade, turned) * static_cast<float>(level));
  };
  return {onSide(left), onSide(right)};
}

// The skin's own colour with more red in it, so that it suits every skin.
Bgr blushOn(const Yuv& skin) {
  const Bgr color = toBgr(skin);
  return {0.67f * color.b, 0.5f * color.g, 0.92f * color.r};
}

Status blend(void* pool, const CheekMask& mask, const Yuv& skin, int level, VImage image) {
  // Where the blush is strongest, of 255. Dark skin needs more of it to show as much.
  const float opacity = 75 + 1.0f * std::max(150 - skin.y, 0.0f);
  const Bgr color = blushOn(skin);
  const ConstPlane cover = plane(*mask.placed.mask);
  OwnedImage paint;
  if (const Status status = paint.create(pool, cover.width, cover.height, kPixelBGRA); !status.ok()) return status;
  const std::array<uint8_t, 3> pixel = {toByte(color.b), toByte(color.g), toByte(color.r)};
  for (int y = 0; y < cover.height; ++y) {
    uint8_t* row = plane(*paint).row(y);
    for (int x = 0; x < cover.width; ++x, row += 4) {
      std::copy(pixel.begin(), pixel.end(), row);
      row[3] = toByte(opacity / 255 * cover.row(y)[x]);
    }
  }
  return statusOf(VMergeImgTempl(pool, nullptr, &image, paint.get(), &mask.placed.corner.x, mask.scale, level,
                                 blushParam().mergeType, &image, 1));
}

Status blushFace(const BeautyFrame& frame, OutlinePoints outline, int level) {
  const VImage& image = frame.image;
  const int width = image.i32Width, height = image.i32Height;
  if (!framesItsFeatures(outline) || !isInPicture(outline, kLeftCheek, width, height) ||
      !isInPicture(outline, kRightCheek, width, height))
    return {};
  const std::array skins = {measure(image, outline, kLeftCheek), measure(image, outline, kRightCheek)};
  const std::array levels = getBlushLevel(skins, level);
  for (const Cheek cheek : {kLeftCheek, kRightCheek}) {
    CheekMask mask;
    Status status = layBlush(frame.pool, outline, cheek, width, height, mask);
    if (status.ok()) status = blend(frame.pool, mask, skins[cheek].color, levels[cheek], image);
    if (!status.ok()) return status;
  }
  return {};
}

bool isWanted(const BeautyFrame& frame) {
  return !frame.faces.empty() && frame.enabled(&FaceBeautyParam::bEnableBlush) && blushParam().isEnabled;
}

Status process(const BeautyFrame& frame) {
  const CallTimer timer(beautyLog, "FaceBlush_new");
  // Against the light, cheeks lie in the shade.
  const float light = frame.skinColor ? std::clamp(frame.skinColor->fBackLightZoom, 0.0f, 1.0f) : 1;
  Status firstFailure;
  for (size_t i = 0; i < frame.faces.size(); ++i) {
    const Face& face = frame.faces[i];
    const FaceBeautyParam& param = frame.levels(static_cast<int>(i));
    const int level = static_cast<int>(light * static_cast<float>(std::clamp(param.iBlushLevel, 0, 100)));
    if (param.bEnableBlush == 0 || level == 0 || face.landmarks == 0) continue;
    const Status status = blushFace(frame, face.outline(), level);
    if (firstFailure.ok()) firstFailure = status;
  }
  timer.end(resultOf(firstFailure));
  return firstFailure;
}

}  // namespace

const BeautyFeature kBlushFeature = {"FaceBlush", "FaceBlush_new", nullptr, kNeedsSkinColor, isWanted, process};

}  // namespace kelo
