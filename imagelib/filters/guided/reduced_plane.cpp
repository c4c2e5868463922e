#include "imagelib/filters/guided/reduced_plane.h"

namespace kelo {

std::optional<GuidedSetup> GuidedSetup::of(int width, int height, const GuidedFilter& filter) {
  constexpr float kFullScale = 255 * 255;  // from the variance of samples in 0 to 1 to that of bytes
  constexpr int kWidestRadius = 90;        // the squares of a larger window may not fit into 31 bits
  const auto [radius, factor, eps] = filter;
  if (factor < 1 || radius < 0 || width < factor || height < factor || radius / factor / 2 > kWidestRadius) return {};
  return GuidedSetup{width, height, width / factor, height / factor, radius / factor / 2, eps * kFullScale};
}

bool ReducedPlane::create(const GuidedSetup& setup) {
  plane_ = {nullptr, setup.reducedWidth, setup.reducedHeight, setup.reducedWidth};
  memory_ = OwnedBuffer<uint8_t>(nullptr, int64_t{plane_.width} * plane_.height, kGuidedTag);
  plane_.data = memory_.get();
  return plane_.data != nullptr;
}

bool ReducedPlane::reduce(Threads threads, const ConstPlane& source) {
  using Mixer = Mix<uint8_t>;
  const OwnedBuffer<GuidedTap> columns(nullptr, plane_.width, kGuidedTag);
  if (!columns) return false;
  for (int x = 0; x < plane_.width; ++x) columns[x] = GuidedTap(x, source.width, plane_.width);
  parallelRows(threads, plane_.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const GuidedTap down(y, source.height, plane_.height);
      const uint8_t *upper = source.row(down.first), *lower = source.row(down.second);
      uint8_t* out = plane_.row(y);
      for (int x = 0; x < plane_.width; ++x) {
        const auto across = [&](const uint8_t* row) {
          return Mixer::mix(row[columns[x].first], row[columns[x].second], Mixer::weight(columns[x].share));
        };
        out[x] = Mixer::mix(across(upper), across(lower), Mixer::weight(down.share));
      }
    }
  });
  return true;
}

}  // namespace kelo
