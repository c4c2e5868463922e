/*
 * Cuts the surroundings of an eye out of a frame, turned and scaled so that the corners of the eye
 * lie equally far apart in every patch. EyePlace::set() has to come first, as it fixes how places
 * on the patch map to the frame. EyeView::cut() then picks the layout of the frame's format, sets
 * up a reader for each of three channels, and samples a fine view of the light and a small patch
 * in colour.
 */
#include "engines/face_lrot/eye_view.h"

#include <algorithm>
#include <iterator>

#include "imagelib/base/plane.h"
#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

// Where a format has one channel of its pixels, in bytes. Of 16-bit samples the upper byte counts.
struct Samples {
  int plane, offset, step;
};

struct Layout {
  uint32_t format;
  bool isYuv;
  Samples channels[3];  // light, u and v; or blue, green and red
};

// In NV21 v comes before u, so u starts at byte 1 of plane 1 and v at byte 0, both in steps of 2.
// Grey frames read their one channel three times, as equal blue, green and red.
constexpr Layout kLayouts[] = {
    {kPixelNV12, true, {{0, 0, 1}, {1, 0, 2}, {1, 1, 2}}},   {kPixelNV21, true, {{0, 0, 1}, {1, 1, 2}, {1, 0, 2}}},
    {kPixelI420, true, {{0, 0, 1}, {1, 0, 1}, {2, 0, 1}}},   {kPixelYV12, true, {{0, 0, 1}, {2, 0, 1}, {1, 0, 1}}},
    {kPixelYUV444, true, {{0, 0, 1}, {1, 0, 1}, {2, 0, 1}}}, {kPixelP010, true, {{0, 1, 2}, {1, 1, 4}, {1, 3, 4}}},
    {kPixelP016, true, {{0, 1, 2}, {1, 1, 4}, {1, 3, 4}}},   {kPixelGray, false, {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}}},
    {kPixelBGR, false, {{0, 0, 3}, {0, 1, 3}, {0, 2, 3}}},   {kPixelRGB, false, {{0, 2, 3}, {0, 1, 3}, {0, 0, 3}}},
    {kPixelBGRA, false, {{0, 0, 4}, {0, 1, 4}, {0, 2, 4}}},  {kPixelRGBA, false, {{0, 2, 4}, {0, 1, 4}, {0, 0, 4}}},
};

// Reads a channel between its samples.
class Channel {
 public:
  Channel(const VImage& frame, const Samples& samples)
      : samples_(plane(frame, samples.plane).data + samples.offset),
        pitch_(pitchBytes(frame, samples.plane)),
        step_(samples.step) {
    // One shift serves both directions, as the listed formats halve chroma in both or in neither.
    // With a shift of 1, luma column 101 is chroma column 50.5, halfway between two samples.
    const int shift = samples.plane ? pixelFormat(frame.u32PixelArrayFormat).chromaRowsShift : 0;
    scale_ = 1.0f / static_cast<float>(1 << shift);
    lastColumn_ = std::max((frame.i32Width >> shift) - 1, 0);
    lastRow_ = std::max((frame.i32Height >> shift) - 1, 0);
  }

  // The place is inside the frame.
  float operator()(PointF at) const {
    at = at * scale_;
    const int x = std::min(static_cast<int>(at.x), lastColumn_), y = std::min(static_cast<int>(at.y), lastRow_);
    const uint8_t* const upper = samples_ + y * pitch_ + x * step_;
    // In the last row and column a sample serves as its own neighbour, so that nothing beyond them
    // is read.
    const uint8_t* const lower = upper + (y < lastRow_ ? pitch_ : 0);
    const ptrdiff_t next = x < lastColumn_ ? step_ : 0;
    const float right = at.x - static_cast<float>(x), down = at.y - static_cast<float>(y);
    const auto between = [](float from, float to, float share) { return from + (to - from) * share; };
    return between(between(upper[0], upper[next], right), between(lower[0], lower[next], right), down);
  }

 private:
  const uint8_t* samples_;
  ptrdiff_t pitch_, step_;
  float scale_;
  int lastColumn_, lastRow_;
};

struct Pixels {
  bool isYuv;
  Channel first, second, third;

  Yuv color(PointF at) const {
    return isYuv ? Yuv{first(at), second(at), third(at)} : toYuv({first(at), second(at), third(at)});
  }
  float light(PointF at) const { return isYuv ? first(at) : color(at).y; }
};

// A pixel of the patch has the mean light of its cell in the view, and the colour of the cell's middle.
void cutFrom(const Pixels& pixels, const VImage& frame, const EyePlace& place, EyeView& view) {
  const auto right = static_cast<float>(frame.i32Width - 1), bottom = static_cast<float>(frame.i32Height - 1);
  const auto isInside = [=](PointF at) { return at.x >= 0 && at.y >= 0 && at.x <= right && at.y <= bottom; };
  for (int y = 0; y < kView; ++y)
    for (int x = 0; x < kView; ++x) {
      const PointF at = place(PointF{static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f} * (1.0f / kFine));
      view.light[static_cast<size_t>(y * kView + x)] = isInside(at) ? toByte(pixels.light(at)) : 0;
    }
  uint8_t* pixel = view.patch.data();
  for (int y = 0; y < kPatch; ++y)
    for (int x = 0; x < kPatch; ++x, pixel += 3) {
      int sum = 0;
      for (int i = 0; i < kFine * kFine; ++i)
        sum += view.light[static_cast<size_t>((y * kFine + i / kFine) * kView + x * kFine + i % kFine)];
      const PointF middle = place({static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f});
      // 128 is neutral chroma. The light given here doesn't matter, since the mean of the cell
      // replaces it.
      Yuv color = isInside(middle) ? pixels.color(middle) : Yuv{0, 128, 128};
      color.y = static_cast<float>(sum) / (kFine * kFine);
      const Bgr bgr = toBgr(color);
      pixel[0] = toByte(bgr.b);
      pixel[1] = toByte(bgr.g);
      pixel[2] = toByte(bgr.r);
    }
}

}  // namespace

void EyePlace::set(Pixel outerCorner, Pixel innerCorner, bool isRightEye) {
  constexpr float kEye = 17.28f;  // from corner to corner on the patch
  const PointF outer = placeOf(outerCorner), inner = placeOf(innerCorner);
  middle_ = (outer + inner) * 0.5f;
  // The step in the frame for one pixel along the patch: corners 432 apart give 432 / 17.28 = 25
  // frame pixels.
  across_ = (inner - outer) * (1 / kEye);
  // Across runs from the outer corner to the inner one, so it points left for an upright right
  // eye, which the patch therefore shows mirrored. The opposite quarter turn keeps down pointing
  // down: across (-1, 0) gives (0, 1), as (1, 0) does for the left eye.
  down_ = isRightEye ? PointF{across_.y, -across_.x} : PointF{-across_.y, across_.x};
}

Status EyeView::cut(const VImage& frame, const EyePlace& place) {
  if (!hasPixels(frame) || frame.i32Width < 2 || frame.i32Height < 2) return Cause::kNoPixels;
  const Layout* const layout = std::ranges::find(kLayouts, frame.u32PixelArrayFormat, &Layout::format);
  if (layout == std::end(kLayouts)) return Cause::kUnsupported;
  const auto& [first, second, third] = layout->channels;
  cutFrom({layout->isYuv, {frame, first}, {frame, second}, {frame, third}}, frame, place, *this);
  return {};
}

}  // namespace kelo
