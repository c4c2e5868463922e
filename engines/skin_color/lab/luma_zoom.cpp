/*
 * Turns luma histograms into factors that hold back brightening. A histogram is reduced to two
 * quantiles and a mean; from these come a factor for brightness and one for evenness, whose
 * product is the zoom. The faces either share the histogram of all skin or are each sampled from
 * the frame. In the latter case the face with the smallest zoom limits the one tone factor that
 * holds for all.
 */
#include "engines/skin_color/lab/luma_zoom.h"

#include <algorithm>
#include <cmath>

#include "engines/skin_color/common/mask_axis.h"
#include "engines/skin_color/lab/skin_color_log.h"
#include "face_model/face_outline.h"
#include "imagelib/base/level_curve.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

struct Light {
  float low, high;  // lumas that 15 percent of the skin stay below, and 5 percent above
  float mean;

  explicit Light(const Histogram& skin)
      : low(static_cast<float>(skin.fromBelow(0.15, 200))),
        high(static_cast<float>(skin.fromAbove(0.05, 200))),
        mean(static_cast<float>(skin.mean(200))) {}

  float spread() const { return (high - low) / 255; }
  // 0.6 to 1: how much a wide spread counts.
  float weight() const { return std::min(along({{115, 1}, {121, 0.6f}}, low), along({{180, 0.6f}, {195, 1}}, high)); }
  float brightness() const { return along({{50, 0}, {80, 0.5f}, {100, 1}}, mean); }
  // 1 for even light, less by these shares from a spread of 0.31 and `wide` on.
  float evenness(float middleShare, float wide, float wideShare) const {
    // With weight 1, the light map's factor is 0.7 at a spread of 0.31 and 0.45 at 0.38; with
    // weight 0.6 it is 0.82 and 0.67.
    const float w = weight();
    return along({{0.27f, 1}, {0.31f, 1 - middleShare * w}, {wide, 1 - wideShare * w}}, spread());
  }
};

float lightMapZoom(const Light& light) { return light.brightness() * light.evenness(0.3f, 0.38f, 0.55f); }
float toneZoom(const Light& light, bool isOneFace) {
  return light.brightness() * (isOneFace ? light.evenness(0.55f, 0.46f, 0.8f) : light.evenness(0.35f, 0.41f, 0.6f));
}

// Of the whole face up to its forehead, at about 140 samples on each axis.
Histogram lumaOf(const VImage& frame, const VBLK& mask, const Face& face) {
  constexpr int kSamples = 140;
  const VRECT box = boxOf(fullOutline(face.outline()));
  const int endX = std::min(box.right, frame.i32Width), endY = std::min(box.bottom, frame.i32Height);
  const int startX = std::max(box.left, 0), startY = std::max(box.top, 0);
  // A box 700 pixels wide is read at every fifth column. Below 280 every column counts, and the
  // least step of 1 keeps the loops moving.
  const int stepX = std::max((endX - startX) / kSamples, 1), stepY = std::max((endY - startY) / kSamples, 1);
  const MaskAxis across(mask.i32Width, frame.i32Width), down(mask.i32Height, frame.i32Height);
  Histogram luma;
  for (int y = startY; y < endY; y += stepY)
    for (int x = startX; x < endX; x += stepX)
      if (plane(mask).row(down(y))[across(x)] > 128) luma.add(plane(frame).row(y)[x]);
  return luma;
}

}  // namespace

LumaZooms zoomsOf(const VImage& frame, const VBLK& mask, Faces faces, const Histogram& skin, bool oneByOne) {
  KELO_TIME_STAGE(skinColorLog, "OSCHLAB_Preprocess-->_GetAdaptionZoomForL");
  LumaZooms zooms;
  const Light all(skin);
  if (!oneByOne) {
    zooms.lightness = toneZoom(all, faces.size() == 1);
    zooms.faces.fill(lightMapZoom(all));
  } else {
    const float w = all.weight();
    // Only a ceiling: brightness comes in through each face's own zoom below, which can lower this
    // value but not raise it.
    zooms.lightness = along({{0.28f, 1}, {0.32f, 1 - 0.25f * w}, {0.42f, 1 - 0.4f * w}}, all.spread());
  }
  for (size_t i = 0; i < faces.size(); ++i) {
    if (!faces[i].hasOutline()) continue;
    if (oneByOne) {
      const Light light(lumaOf(frame, mask, faces[i]));
      zooms.lightness = std::min(zooms.lightness, toneZoom(light, true));
      zooms.faces[i] = lightMapZoom(light);
    }
    // A confidence of 0.6 allows at most 0.5, one of 0.8 about 0.96. The smaller limit holds; they
    // aren't multiplied.
    if (!faces[i].confidences.empty())
      zooms.faces[i] = std::min(zooms.faces[i], 1 / (1 + std::exp(-16 * (faces[i].confidence() - 0.6f))));
  }
  return zooms;
}

}  // namespace kelo
