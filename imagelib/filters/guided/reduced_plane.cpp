/*
 * Turns a filter request into working sizes and shrinks planes to them. GuidedSetup::of checks
 * radius and factor and divides both sides of the picture; ReducedPlane::create takes its size
 * from that setup and has to succeed before reduce writes samples. reduce works out the columns
 * once for the rows of all threads, and reduceRow blends four samples into one.
 */
#include "imagelib/filters/guided/reduced_plane.h"

namespace kelo {
namespace {

// Each sample lies between two columns, and between two rows.
void reduceRow(const uint8_t* upper, const uint8_t* lower, int upperWeight, const GuidedTap* columns, int width,
               uint8_t* out) {
  using Mixer = Mix<uint8_t>;
  for (int x = 0; x < width; ++x) {
    const auto [left, right, share] = columns[x];
    const int weight = Mixer::weight(share);
    const uint8_t above = Mixer::mix(upper[left], upper[right], weight);
    const uint8_t below = Mixer::mix(lower[left], lower[right], weight);
    out[x] = Mixer::mix(above, below, upperWeight);
  }
}

}  // namespace

std::optional<GuidedSetup> GuidedSetup::of(int width, int height, const GuidedFilter& filter) {
  constexpr float kFullScale = 255 * 255;  // from the variance of samples in 0 to 1 to that of bytes
  constexpr int kWidestRadius = 90;        // the squares of a larger window may not fit into 31 bits
  const auto [radius, factor, eps] = filter;
  // The factor is tested first because later tests divide by it. Radius 90 means 181 x 181
  // samples, whose squares sum to at most 32761 * 65025 = 2130284025, just below 2^31; radius 91
  // would exceed it.
  if (factor < 1 || radius < 0 || width < factor || height < factor || radius / factor / 2 > kWidestRadius) return {};
  // Divisions round down: radius 5 at factor 1 becomes 2, a window of 5 x 5.
  return GuidedSetup{width, height, width / factor, height / factor, radius / factor / 2, eps * kFullScale};
}

bool ReducedPlane::create(const GuidedSetup& setup) {
  plane_ = {nullptr, setup.reducedWidth, setup.reducedHeight, setup.reducedWidth};
  memory_ = OwnedBuffer<uint8_t>(nullptr, int64_t{plane_.width} * plane_.height, kGuidedTag);
  plane_.data = memory_.get();
  return plane_.data != nullptr;
}

bool ReducedPlane::reduce(Threads threads, const ConstPlane& source) {
  const OwnedBuffer<GuidedTap> columns(nullptr, plane_.width, kGuidedTag);
  if (!columns) return false;
  for (int x = 0; x < plane_.width; ++x) columns[x] = GuidedTap(x, source.width, plane_.width);
  parallelRows(threads, plane_.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const GuidedTap down(y, source.height, plane_.height);
      reduceRow(source.row(down.first), source.row(down.second), Mix<uint8_t>::weight(down.share), columns.get(),
                plane_.width, plane_.row(y));
    }
  });
  return true;
}

}  // namespace kelo
