#include "engines/face_beauty/despot/spot_detection.h"

#include "engines/face_beauty/despot/face_zones.h"
#include "engines/face_beauty/despot/spot_filters.h"
#include "engines/face_beauty/despot/spot_map.h"
#include "kelo/filters.h"
#include "kelo/resize.h"

namespace kelo {
namespace {

constexpr int kWorkingHeight = 960;
constexpr int kBorder = 20;  // too close to the picture's edge to compare a spot with its surroundings

// What is measured on a face at its working size.
struct WorkingFace {
  OwnedBlock luma, zones, texture;

  Status create(void* pool, Threads threads, const DespotFace& face);
  void leaveOutHair();
};

// What isn't skin is no part of the face, unless the mask misses the whole of it.
void keepSkin(const Mask& skin, Plane zones) {
  constexpr float kEnough = 0.2f;
  const ConstPlane samples = skin.samples;
  const auto isSkin = [&](int x, int y) {
    return samples.row(y * samples.height / zones.height)[x * samples.width / zones.width] != 0;
  };
  int count = 0;
  for (int y = 0; y < zones.height; ++y)
    for (int x = 0; x < zones.width; ++x) count += isSkin(x, y);
  if (static_cast<float>(count) <= kEnough * static_cast<float>(zones.width) * static_cast<float>(zones.height)) return;
  for (int y = 0; y < zones.height; ++y)
    for (int x = 0; x < zones.width; ++x)
      if (!isSkin(x, y)) zones.row(y)[x] = kOutsideFace;
}

Status WorkingFace::create(void* pool, Threads threads, const DespotFace& face) {
  const int width = face.image.i32Width * kWorkingHeight / face.image.i32Height / 4 * 4;
  Status status = luma.create(pool, width, kWorkingHeight);
  if (status.ok()) status = zones.create(pool, width, kWorkingHeight);
  if (status.ok()) status = texture.create(pool, width, kWorkingHeight);
  if (!status.ok()) return status;
  VImage source = face.image, target = VBlk2Img(luma.get());
  source.u32PixelArrayFormat = kPixelGray;
  status = Status::ofLibrary(ozkResizeFix(&source, &target, kFixArea));
  if (!status.ok()) return status;

  std::vector<OutlinePoint> outline = face.outline;
  for (OutlinePoint& point : outline) {
    point.x = point.x * width / face.image.i32Width;
    point.y = point.y * kWorkingHeight / face.image.i32Height;
  }
  getBasicMask_despot(threads, outline, plane(*zones));
  if (face.skin) keepSkin(face.skin, plane(*zones));
  BoxFilterDiffData(threads, plane(*luma), 3, plane(*texture));
  return {};
}

// The luma below which the forehead is hair.
int hairThreshold(const WorkingFace& face) {
  const ConstPlane luma = plane(*face.luma), zones = plane(*face.zones);
  int64_t sum = 0, count = 0;
  for (int y = 0; y < luma.height; ++y)
    for (int x = 0; x < luma.width; ++x)
      if (zones.row(y)[x] >= kCheeks) {
        sum += luma.row(y)[x];
        ++count;
      }
  return count > 0 ? static_cast<int>(sum * 65 / (count * 100)) : 0;
}

// Clears what can't be a spot, and joins strands of hair to regions that are known as such.
void combineMask(const WorkingFace& face, int hair, int threshold, Plane map) {
  const int left = std::min(kBorder, map.width), right = std::max(map.width - kBorder, left);
  for (int y = 0; y < map.height; ++y) {
    uint8_t* row = map.row(y);
    if (y < kBorder || y >= map.height - kBorder) {
      std::fill_n(row, map.width, 0);
      continue;
    }
    std::fill_n(row, left, 0);
    std::fill(row + right, row + map.width, 0);
    const uint8_t *zone = plane(*face.zones).row(y), *luma = plane(*face.luma).row(y);
    for (int x = left; x < right; ++x) {
      const bool isHair = zone[x] == kForehead && luma[x] < hair && row[x] <= threshold;
      row[x] = zone[x] == kOutsideFace ? 0 : isHair ? kHairStrength : row[x];
    }
  }
}

// Compares a region with the pixels around it that belong to none.
void lookAround(const DespotFace& face, ConstPlane texture, ConstPlane map, int threshold, DespotRegionStat& region) {
  constexpr int kReach = 3, kTextured = 4;
  struct {
    int count = 0, rough = 0, luma = 0, chroma = 0;
  } sides[2];
  const VImage& image = face.image;
  for (int y = std::max(region.top - kReach, 0); y < std::min(region.bottom + kReach + 1, map.height); ++y) {
    const int row = y * image.i32Height / map.height;
    for (int x = std::max(region.left - kReach, 0); x < std::min(region.right + kReach + 1, map.width); ++x) {
      const int column = x * image.i32Width / map.width;
      const uint8_t* pair = plane(image, 1).row(row / 2) + column / 2 * 2;
      auto& side = sides[map.row(y)[x] > threshold];
      ++side.count;
      side.rough += texture.row(y)[x] >= kTextured;
      side.luma += plane(image).row(row)[column];
      side.chroma += pair[0] + pair[1];
    }
  }
  const auto& [around, inside] = sides;
  if (around.count == 0 || inside.count == 0) return;
  const auto difference = [&](int from, int to) {
    return static_cast<float>(to) / static_cast<float>(inside.count) -
           static_cast<float>(from) / static_cast<float>(around.count);
  };
  region.roughAround = static_cast<float>(around.rough) / static_cast<float>(around.count);
  region.redness = difference(around.chroma, inside.chroma) / std::max(-difference(around.luma, inside.luma), 1.0f);
}

struct WeakSpots {
  DespotLabelInfo labels;
  std::vector<SpotFate> fates;  // of each region
};

WeakSpots findWeakSpotRegion(const DespotFace& face, const WorkingFace& working, int spotClass,
                             const DespotParam& param, ConstPlane map) {
  const int threshold = param.spotDtDiffWeakTh[spotClass];
  const ConstPlane texture = plane(*working.texture);
  const bool protects = param.bDespotProtectMustache || param.bDespotProtectfreckle || !param.bDespotDeBlacknevus;
  WeakSpots weak = {ozkConnectivityLabeling_despot(map, threshold), {}};
  getSpotRect(map, plane(*working.zones), texture, weak.labels);
  for (DespotRegionStat& region : weak.labels.regions) {
    if (protects && region.area <= param.spotMaxSize[spotClass]) lookAround(face, texture, map, threshold, region);
    weak.fates.push_back(fateOf(region, spotClass, param, face.glasses));
  }
  return weak;
}

// Keeps the pixels of repaired regions: their values, or 255 for each.
void keepRepaired(const WeakSpots& weak, bool binary, Plane map) {
  std::vector<uint8_t> kept(map.width);
  auto run = weak.labels.runs.begin();
  for (int y = 0; y < map.height; ++y) {
    uint8_t* row = map.row(y);
    std::ranges::fill(kept, 0);
    for (; run != weak.labels.runs.end() && run->y == y; ++run)
      if (isRepaired(weak.fates[run->region])) std::fill(kept.begin() + run->first, kept.begin() + run->end, 255);
    for (int x = 0; x < map.width; ++x) row[x] = kept[x] & (binary ? 255 : row[x]);
  }
}

DespotSpotList listOf(const WeakSpots& weak, ConstPlane mask) {
  DespotSpotList list = {.mask = mask};
  for (size_t i = 0; i < weak.fates.size(); ++i) {
    const DespotRegionStat& region = weak.labels.regions[i];
    if (isRepaired(weak.fates[i]))
      list.spots.push_back(
          {{region.left, region.top, region.right, region.bottom}, weak.fates[i] == SpotFate::kRepairGently});
  }
  return list;
}

void addKept(const WeakSpots& weak, const VImage& face, ConstPlane map, std::vector<VRECT>& kept) {
  const auto x = [&](int column) { return column * face.i32Width / map.width; };
  const auto y = [&](int row) { return row * face.i32Height / map.height; };
  for (const RegionRun& run : weak.labels.runs)
    if (isKept(weak.fates[run.region])) kept.push_back({x(run.first), y(run.y), x(run.end), y(run.y + 1)});
}

Status smooth(void* pool, OwnedBlock& map) {
  constexpr float kBinomial[] = {0.25f, 0.5f, 0.25f};
  return statusOf(VBlkFilter(pool, map.get(), map.get(), kBinomial, 3));
}

Status spotDetectThoroughly(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
                            const WorkingFace& working, FaceSpots& spots) {
  if (const Status status = generateSpotMap(pool, threads, plane(*working.luma), spots.masks); !status.ok())
    return status;
  const int hair = hairThreshold(working);
  PerClass<WeakSpots> weak;
  parallelFor(threads, kSpotClasses, [&](int i) {
    const Plane map = plane(*spots.masks[i]);
    combineMask(working, hair, param.spotDtDiffWeakTh[i], map);
    weak[i] = findWeakSpotRegion(face, working, i, param, map);
    keepRepaired(weak[i], i > 0, map);
  });
  for (int i = 0; i < kSpotClasses; ++i) {
    addKept(weak[i], face.image, plane(*spots.masks[i]), spots.kept);
    if (i > 0) spots.lists[i] = listOf(weak[i], plane(*spots.masks[i]));
  }
  if (!param.bDespotDeBlackhead) return {};
  std::swap(spots.lift, spots.masks[0]);
  return smooth(pool, spots.lift);
}

// Leaves only what stands out in a beard. Whether there is one at all.
bool generateBeardMap(const WorkingFace& face, const DespotParam& param, Plane texture) {
  int zone = 0, beard = 0;
  for (int y = 0; y < texture.height; ++y)
    for (int x = 0; x < texture.width; ++x) {
      uint8_t& detail = texture.row(y)[x];
      const bool inZone = maybeBeard(plane(*face.zones).row(y)[x]), isHair = inZone && detail > param.beardMapTh;
      if (!isHair) detail = 0;
      zone += inZone;
      beard += isHair;
    }
  return static_cast<float>(beard) > param.beardRatioTh * static_cast<float>(std::max(zone, 1));
}

// The strongest parts of the spots are repaired first, then the spots as a whole.
Status spotDetectOpt(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
                     const WorkingFace& working, FaceSpots& spots) {
  OwnedBlock &strongMask = spots.masks[0], &weakMask = spots.masks[1];
  Status status = generateSpotMap_opt(pool, threads, plane(*working.luma), weakMask);
  if (status.ok()) status = strongMask.create(pool, weakMask->i32Width, weakMask->i32Height);
  if (!status.ok()) return status;
  const Plane map = plane(*weakMask), strong = plane(*strongMask), texture = plane(*working.texture);
  combineMask(working, hairThreshold(working), param.spotDtDiffWeakTh[0], map);
  copyPlane<const uint8_t>(map, strong);
  const bool hasBeard = generateBeardMap(working, param, texture);
  const WeakSpots weak = findWeakSpotRegion(face, working, 1, param, map);
  keepRepaired(weak, true, map);
  keepRepaired(weak, false, strong);

  WeakSpots strongest = {ozkConnectivityLabeling_despot(strong, param.spotDtDiffStrongTh[0]), {}};
  getSpotRect(strong, plane(*working.zones), texture, strongest.labels);
  for (const DespotRegionStat& region : strongest.labels.regions)
    strongest.fates.push_back(hasBeard && region.texture > 0 ? SpotFate::kRepairGently : SpotFate::kRepair);
  keepRepaired(strongest, true, strong);
  spots.lists[0] = listOf(strongest, strong);
  spots.lists[1] = listOf(weak, map);
  if (!hasBeard)
    for (DespotSpotList::Spot& spot : spots.lists[1].spots) spot.gentle = false;
  return {};
}

}  // namespace

Status spot_detect(void* pool, Threads threads, const DespotFace& face, const DespotParam& param, FaceSpots& spots) {
  WorkingFace working;
  if (const Status status = working.create(pool, threads, face); !status.ok()) return status;
  return (param.bOptPerformance ? spotDetectOpt : spotDetectThoroughly)(pool, threads, face, param, working, spots);
}

}  // namespace kelo
