/*
 * Repairs the spots of one class, first in the luma and then in the chroma pairs. For each plane,
 * repairPlane lets SpotSolver work out patches in parallel, and write then puts them into the
 * image one after the other. The flags in `repaired` are carried from the luma to the chroma, so a
 * spot that had to stay in the luma isn't tried in the chroma.
 */
#include "engines/face_beauty/despot/spot_repair.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/despot/spot_patch.h"
#include "imagelib/base/stage_timer.h"

namespace kelo {
namespace {

void write(const SpotPatch& patch, bool gentle, int channels, Plane target) {
  const bool isLuma = channels == 1;
  for (int y = 0; y < patch.height(); ++y)
    for (int x = 0; x < patch.width(); ++x) {
      const int i = y * patch.width() + x;
      if (!patch.region[i]) continue;
      // The patch counts in samples, so columns are multiplied by the bytes of a sample, 2 for a
      // chroma pair.
      uint8_t* samples = target.row(patch.rect.top + y) + (patch.rect.left + x) * channels;
      for (int channel = 0; channel < channels; ++channel) {
        const int old = samples[channel], skin = patch.values[channel][i];
        // The 2 rounds to nearest: skin of 180 over an old 100 gives (180 + 300 + 2) >> 2 = 120.
        const int value = gentle ? (skin + 3 * old + 2) >> 2 : skin;
        samples[channel] = static_cast<uint8_t>(isLuma ? std::max(value, old) : value);
      }
    }
}

// Spots are worked out side by side from the untouched plane, then written in their order. `repaired` loses those that
// stay as they are.
Status repairPlane(void* pool, Threads threads, const DespotSpotList& list, Plane target, int channels, int dilation,
                   const DespotParam& param, std::vector<uint8_t>& repaired) {
  constexpr int kGroup = 16, kAtOnce = 32 * kGroup;  // as many patches are kept
  const auto count = static_cast<int>(list.spots.size());
  OwnedBlock copy;
  // From the 513th spot on, solving would otherwise read pixels that the batch before has already
  // replaced.
  if (count > kAtOnce) {  // else all are worked out before any is written
    KELO_RETURN_IF_ERROR(copy.create(pool, target.width, target.height));
    copyPlane<const uint8_t>(target, plane(*copy));
  }
  const ConstPlane untouched = count > kAtOnce ? plane(*copy) : target;
  const SkinSamples skin = {untouched, channels};
  const PlacedSpots placed(list.mask, skin);

  std::vector<SpotPatch> patches(std::min(count, kAtOnce));
  for (int first = 0; first < count; first += kAtOnce) {
    const int end = std::min(first + kAtOnce, count);
    // Rounded up, so 20 spots make two groups, of 16 and of 4.
    parallelFor(threads, (end - first + kGroup - 1) / kGroup, [&](int group) {
      // Each group has its own solver, since a solver works in buffers that can't be shared
      // between threads.
      SpotSolver solver(skin, placed, dilation, param);
      const int begin = first + group * kGroup;
      for (int i = begin; i < std::min(begin + kGroup, end); ++i)
        repaired[i] = repaired[i] && solver.solve(placed.place(list.spots[i].rect), patches[i - first]);
    });
    // Starts once the whole batch is solved. write blends with what the target holds by then, so
    // the order matters where patches overlap.
    for (int i = first; i < end; ++i)
      if (repaired[i]) write(patches[i - first], list.spots[i].gentle, channels, target);
  }
  return {};
}

}  // namespace

Status repairSpots(void* pool, Threads threads, const DespotSpotList& list, int spotClass, const DespotParam& param,
                   const VImage& face) {
  if (list.spots.empty()) return {};
  static constinit StageTotal kTotals[kSpotClasses] = {StageTotal("    spot_repair_0"), StageTotal("    spot_repair_1"),
                                                       StageTotal("    spot_repair_2")};
  // The class picks the total here and both dilations below, so it has to be less than
  // kSpotClasses.
  const StageTimer timer(beautyLog, kTotals[spotClass]);
  std::vector<uint8_t> repaired(list.spots.size(), 1);
  const Status status =
      repairPlane(pool, threads, list, plane(face), 1, param.spotDilateR_Y[spotClass], param, repaired);
  KELO_RETURN_IF_ERROR(status);
  return repairPlane(pool, threads, list, plane(face, 1), 2, param.spotDilateR_UV[spotClass], param, repaired);
}

}  // namespace kelo
