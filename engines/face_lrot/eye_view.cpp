#include "engines/face_lrot/eye_view.h"

#include <algorithm>

#include "imagelib/base/plane.h"
#include "imagelib/color/color_model.h"

namespace kelo {
namespace {

// One channel of a plane, read between its pixels.
class Channel {
 public:
  Channel(const VImage& frame, int plane, int shift, int step, int offset)
      : samples_(kelo::plane(frame, plane).data + offset),
        pitch_(pitchBytes(frame, plane)),
        step_(step),
        scale_(1.0f / static_cast<float>(1 << shift)),
        lastColumn_(std::max((frame.i32Width >> shift) - 1, 0)),
        lastRow_(std::max((frame.i32Height >> shift) - 1, 0)) {}

  // The place is inside the frame.
  float operator()(PointF at) const {
    at = at * scale_;
    const int x = std::min(static_cast<int>(at.x), lastColumn_), y = std::min(static_cast<int>(at.y), lastRow_);
    const uint8_t* const upper = samples_ + y * pitch_ + x * step_;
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

// Both read the frame in whatever form it has its colours.
class YuvPixels {
 public:
  YuvPixels(const VImage& frame, int uPlane, int vPlane, int step, int uOffset)
      : light_(frame, 0, 0, 1, 0), u_(frame, uPlane, 1, step, uOffset), v_(frame, vPlane, 1, step, 0) {}
  float light(PointF at) const { return light_(at); }
  Yuv color(PointF at) const { return {0, u_(at), v_(at)}; }

 private:
  Channel light_, u_, v_;
};

class BgrPixels {
 public:
  explicit BgrPixels(const VImage& frame)
      : blue_(frame, 0, 0, 3, 0), green_(frame, 0, 0, 3, 1), red_(frame, 0, 0, 3, 2) {}
  float light(PointF at) const { return color(at).y; }
  Yuv color(PointF at) const { return toYuv({blue_(at), green_(at), red_(at)}); }

 private:
  Channel blue_, green_, red_;
};

// A pixel of the patch has the mean light of its cell in the view, and the colour of the cell's middle.
template <class Pixels>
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
      Yuv color = isInside(middle) ? pixels.color(middle) : Yuv{0, 128, 128};
      color.y = static_cast<float>(sum) / (kFine * kFine);
      const Bgr bgr = toBgr(color);
      pixel[0] = toByte(bgr.b);
      pixel[1] = toByte(bgr.g);
      pixel[2] = toByte(bgr.r);
    }
}

}  // namespace

Status EyePlace::set(OutlinePoint outerCorner, OutlinePoint innerCorner, bool isRightEye) {
  constexpr float kEye = 17.28f;  // from corner to corner on the patch
  if (outerCorner == innerCorner) return Cause::kInvalid;
  const auto pointOf = [](OutlinePoint point) {
    return PointF{static_cast<float>(point.x), static_cast<float>(point.y)};
  };
  const PointF outer = pointOf(outerCorner), inner = pointOf(innerCorner);
  middle_ = (outer + inner) * 0.5f;
  across_ = (inner - outer) * (1 / kEye);
  down_ = isRightEye ? PointF{across_.y, -across_.x} : PointF{-across_.y, across_.x};
  return {};
}

Status EyeView::cut(const VImage& frame, const EyePlace& place) {
  if (!hasPixels(frame) || frame.i32Width < 2 || frame.i32Height < 2) return Cause::kNoPixels;
  switch (frame.u32PixelArrayFormat) {
    case kPixelBGR:
      cutFrom(BgrPixels(frame), frame, place, *this);
      return {};
    case kPixelNV21:
      cutFrom(YuvPixels(frame, 1, 1, 2, 1), frame, place, *this);
      return {};
    case kPixelYV12:
      cutFrom(YuvPixels(frame, 2, 1, 1, 0), frame, place, *this);
      return {};
    default:
      return Cause::kUnsupported;
  }
}

}  // namespace kelo
