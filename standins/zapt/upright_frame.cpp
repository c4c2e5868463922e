#include "standins/zapt/upright_frame.h"

#include <algorithm>
#include <cmath>

#include "imagelib/base/saturate.h"

namespace kelo::zapt {
namespace {

constexpr int kLongestSide = 1200;  // faces from 80 pixels on are found in a tenth of a second

// The samples of one colour; of wider samples the upper byte.
struct Channel {
  const uint8_t* data = nullptr;
  int64_t pitch = 0;
  int step = 0;   // bytes from one sample to the next
  int shift = 0;  // 1 where a sample serves 2 x 2 pixels
};

struct Channels {
  Channel first, second, third;
  bool rgb = false;
};

std::optional<Channels> channelsOf(const VImageF& image) {
  const auto channel = [&](int plane, int offset, int step, int shift = 0) {
    return image.data[plane] ? Channel{image.data[plane] + offset, image.stride[plane], step, shift} : Channel{};
  };
  const Channel luma = channel(0, 0, 1);
  switch (image.format) {
    case kPixelBGR:
      return Channels{channel(0, 2, 3), channel(0, 1, 3), channel(0, 0, 3), true};
    case kPixelRGB:
      return Channels{channel(0, 0, 3), channel(0, 1, 3), channel(0, 2, 3), true};
    case kPixelBGRA:
      return Channels{channel(0, 2, 4), channel(0, 1, 4), channel(0, 0, 4), true};
    case kPixelRGBA:
      return Channels{channel(0, 0, 4), channel(0, 1, 4), channel(0, 2, 4), true};
    case kPixelGray:
      return Channels{luma, {}, {}};
    case kPixelNV12:
      return Channels{luma, channel(1, 0, 2, 1), channel(1, 1, 2, 1)};
    case kPixelNV21:
      return Channels{luma, channel(1, 1, 2, 1), channel(1, 0, 2, 1)};
    case kPixelYUV444:
      return Channels{luma, channel(1, 0, 1), channel(2, 0, 1)};
    case kPixelI420:
      return Channels{luma, channel(1, 0, 1, 1), channel(2, 0, 1, 1)};
    case kPixelYV12:
      return Channels{luma, channel(2, 0, 1, 1), channel(1, 0, 1, 1)};
    case kPixelP010:
    case kPixelP016:
      return Channels{channel(0, 1, 2), channel(1, 1, 4, 1), channel(1, 3, 4, 1)};
    default:
      return {};
  }
}

// Each target sample is the mean of the samples under factor x factor pixels.
std::vector<uint8_t> reduce(const Channel& channel, int factor, int width, int height) {
  std::vector<uint8_t> reduced(size_t{1} * width * height, 128);
  if (!channel.data) return reduced;
  const int extent = std::max(factor >> channel.shift, 1);
  const int rowBytes = (((width - 1) * factor >> channel.shift) + extent - 1) * channel.step + 1;
  std::vector<uint32_t> columns(rowBytes);
  for (int y = 0; y < height; ++y) {
    std::fill(columns.begin(), columns.end(), 0);
    for (int i = 0; i < extent; ++i) {
      const uint8_t* row = channel.data + ((y * factor >> channel.shift) + i) * channel.pitch;
      for (int x = 0; x < rowBytes; ++x) columns[x] += row[x];
    }
    uint8_t* out = &reduced[size_t{1} * y * width];
    for (int x = 0; x < width; ++x) {
      const uint32_t* column = &columns[(x * factor >> channel.shift) * channel.step];
      uint32_t sum = 0;
      for (int i = 0; i < extent; ++i) sum += column[i * channel.step];
      out[x] = static_cast<uint8_t>(sum / (extent * extent));
    }
  }
  return reduced;
}

// Full-range JFIF, in place: red, green and blue become luma and the differences of blue and red.
void toLuma(std::vector<uint8_t>& first, std::vector<uint8_t>& second, std::vector<uint8_t>& third) {
  for (size_t i = 0; i < first.size(); ++i) {
    const int red = first[i], green = second[i], blue = third[i];
    first[i] = saturateU8((77 * red + 150 * green + 29 * blue) >> 8);
    second[i] = saturateU8(128 + ((-43 * red - 85 * green + 128 * blue) >> 8));
    third[i] = saturateU8(128 + ((128 * red - 107 * green - 21 * blue) >> 8));
  }
}

PointF corner(int x, int y) { return {static_cast<float>(x), static_cast<float>(y)}; }

VRECT boxOf(PointF a, PointF b) {
  const auto round = [](float value) { return saturate<int32_t>(std::round(value)); };
  return {round(std::min(a.x, b.x)), round(std::min(a.y, b.y)), round(std::max(a.x, b.x)), round(std::max(a.y, b.y))};
}

}  // namespace

float sample(const ConstPlane& plane, PointF p) {
  const float x = std::clamp(p.x - 0.5f, 0.0f, static_cast<float>(plane.width - 1));
  const float y = std::clamp(p.y - 0.5f, 0.0f, static_cast<float>(plane.height - 1));
  const int left = static_cast<int>(x), top = static_cast<int>(y);
  const int right = std::min(left + 1, plane.width - 1), bottom = std::min(top + 1, plane.height - 1);
  const float aside = x - static_cast<float>(left), down = y - static_cast<float>(top);
  const auto inRow = [&](const uint8_t* row) {
    return static_cast<float>(row[left]) * (1 - aside) + static_cast<float>(row[right]) * aside;
  };
  return inRow(plane.row(top)) * (1 - down) + inRow(plane.row(bottom)) * down;
}

int sumOfBlock(const ConstPlane& plane, int x, int y, int size) {
  int sum = 0;
  for (int row = 0; row < size; ++row)
    for (int column = 0; column < size; ++column) sum += plane.row(y * size + row)[x * size + column];
  return sum;
}

void turn(const ConstPlane& source, const Plane& target, int degrees) {
  const int right = source.width - 1, bottom = source.height - 1;
  for (int y = 0; y < target.height; ++y) {
    uint8_t* out = target.row(y);
    for (int x = 0; x < target.width; ++x) {
      switch (degrees) {
        case 90:
          out[x] = source.row(bottom - x)[y];
          break;
        case 180:
          out[x] = source.row(bottom - y)[right - x];
          break;
        case 270:
          out[x] = source.row(x)[right - y];
          break;
        default:
          out[x] = source.row(y)[x];
          break;
      }
    }
  }
}

std::optional<UprightView> UprightView::of(const ZAPTFrame& frame) {
  UprightView view;
  view.frameWidth_ = frame.image.width;
  view.frameHeight_ = frame.image.height;
  view.rotation_ = (frame.rotation % 360 + 360) % 360;
  if (view.frameWidth_ < 1 || view.frameHeight_ < 1 || view.rotation_ % 90 != 0) return {};
  view.factor_ = (std::max(view.frameWidth_, view.frameHeight_) - 1) / kLongestSide + 1;
  // Chroma comes for pairs of pixels, so an odd last one is left out.
  view.columns_ = view.frameWidth_ / 2 * 2 / view.factor_;
  view.rows_ = view.frameHeight_ / 2 * 2 / view.factor_;
  if (view.columns_ < 1 || view.rows_ < 1) return {};
  return view;
}

PointF UprightView::toFrame(PointF point) const {
  const auto factor = static_cast<float>(factor_);
  const float right = static_cast<float>(columns_) * factor, bottom = static_cast<float>(rows_) * factor;
  const PointF p = point * factor;
  switch (rotation_) {
    case 90:
      return {p.y, bottom - p.x};
    case 180:
      return {right - p.x, bottom - p.y};
    case 270:
      return {right - p.y, p.x};
    default:
      return p;
  }
}

PointF UprightView::fromFrame(PointF point) const {
  const auto right = static_cast<float>(columns_), bottom = static_cast<float>(rows_);
  const PointF p = point * (1 / static_cast<float>(factor_));
  switch (rotation_) {
    case 90:
      return {bottom - p.y, p.x};
    case 180:
      return {right - p.x, bottom - p.y};
    case 270:
      return {p.y, right - p.x};
    default:
      return p;
  }
}

VRECT UprightView::toFrame(const VRECT& box) const {
  const VRECT turned = boxOf(toFrame(corner(box.left, box.top)), toFrame(corner(box.right, box.bottom)));
  return {std::clamp(turned.left, 0, frameWidth_), std::clamp(turned.top, 0, frameHeight_),
          std::clamp(turned.right, 0, frameWidth_), std::clamp(turned.bottom, 0, frameHeight_)};
}

VRECT UprightView::fromFrame(const VRECT& box) const {
  return boxOf(fromFrame(corner(box.left, box.top)), fromFrame(corner(box.right, box.bottom)));
}

std::optional<UprightFrame> UprightFrame::of(const UprightView& view, const VImageF& image) {
  const std::optional<Channels> channels = channelsOf(image);
  if (!channels || !channels->first.data) return {};
  const bool onItsSide = view.rotation() % 180 != 0;
  const int width = onItsSide ? view.height() : view.width(), height = onItsSide ? view.width() : view.height();
  UprightFrame frame;
  frame.view_ = view;
  frame.luma_ = reduce(channels->first, view.factor(), width, height);
  frame.blue_ = reduce(channels->second, view.factor(), width, height);
  frame.red_ = reduce(channels->third, view.factor(), width, height);
  if (channels->rgb) toLuma(frame.luma_, frame.blue_, frame.red_);
  if (view.rotation() == 0) return frame;
  for (Samples* samples : {&frame.luma_, &frame.blue_, &frame.red_}) {
    const Samples lying = *samples;
    turn({lying.data(), width, height, width}, {samples->data(), view.width(), view.height(), view.width()},
         view.rotation());
  }
  return frame;
}

}  // namespace kelo::zapt
