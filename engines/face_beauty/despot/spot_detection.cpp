#include "engines/face_beauty/despot/spot_detection.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/despot/face_zones.h"
#include "engines/face_beauty/despot/spot_filters.h"
#include "engines/face_beauty/despot/spot_map.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kWorkingHeight = 960;
constexpr int kBorder = 20;  // too close to the picture's edge to compare a spot with its surroundings

// What is measured on a face at its working size.
struct WorkingFace {
  OwnedBlock luma, zones, texture;

  Status create(void* pool, Threads threads, const DespotFace& face);
};

// The skin of a clear face goes on beyond its outline, so its rim needs no protection: a spot amid edges stays anyway.
Status addOwnSkin(void* pool, ConstPlane ownSkin, Plane zones) {
  constexpr int kClear = 128;
  OwnedBlock enlarged;
  KELO_RETURN_IF_ERROR(enlarged.create(pool, zones.width, zones.height));
  KELO_RETURN_IF_ERROR(resizeBlock(pool, ownSkin, plane(*enlarged), kResizeNearest));
  for (int y = 0; y < zones.height; ++y) {
    const uint8_t* row = plane(*enlarged).row(y);
    uint8_t* __restrict zone = zones.row(y);
    for (int x = 0; x < zones.width; ++x)
      if (zone[x] == kFaceRim || (zone[x] == kOutsideFace && row[x] >= kClear)) zone[x] = kBesideFace;
  }
  return {};
}

// What isn't skin is no part of the face, unless the mask misses most of it.
Status keepSkin(void* pool, ConstPlane skin, Plane zones) {
  constexpr float kEnough = 0.2f;
  OwnedBlock enlarged;
  KELO_RETURN_IF_ERROR(enlarged.create(pool, zones.width, zones.height));
  KELO_RETURN_IF_ERROR(resizeBlock(pool, skin, plane(*enlarged), kResizeNearest));
  int count = 0;
  for (int y = 0; y < zones.height; ++y) {
    const uint8_t* row = plane(*enlarged).row(y);
    for (int x = 0; x < zones.width; ++x) count += row[x] != 0;
  }
  if (static_cast<float>(count) <= kEnough * static_cast<float>(zones.width) * static_cast<float>(zones.height))
    return {};
  for (int y = 0; y < zones.height; ++y) {
    const uint8_t* row = plane(*enlarged).row(y);
    uint8_t* __restrict zone = zones.row(y);
    for (int x = 0; x < zones.width; ++x)
      if (row[x] == 0) zone[x] = kOutsideFace;
  }
  return {};
}

Status WorkingFace::create(void* pool, Threads threads, const DespotFace& face) {
  const int width = face.image.i32Width * kWorkingHeight / face.image.i32Height / 4 * 4;
  Status status = luma.create(pool, width, kWorkingHeight);
  if (status.ok()) status = zones.create(pool, width, kWorkingHeight);
  if (status.ok()) status = texture.create(pool, width, kWorkingHeight);
  KELO_RETURN_IF_ERROR(status);
  VImage source = face.image;
  source.u32PixelArrayFormat = kPixelGray;
  status = resizeFixed(source, VBlk2Img(luma.get()), kFixArea);
  KELO_RETURN_IF_ERROR(status);

  std::vector<OutlinePoint> outline = face.outline;
  for (OutlinePoint& point : outline) {
    point.x = point.x * width / face.image.i32Width;
    point.y = point.y * kWorkingHeight / face.image.i32Height;
  }
  getBasicMask_despot(threads, outline, plane(*zones));
  BoxFilterDiffData(threads, plane(*luma), 3, plane(*texture));
  if (face.skin.data) KELO_RETURN_IF_ERROR(keepSkin(pool, face.skin, plane(*zones)));
  return face.ownSkin.data ? addOwnSkin(pool, face.ownSkin, plane(*zones)) : Status();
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
  constexpr int kReach = 3;
  struct {
    int count = 0, rough = 0, luma = 0, chroma = 0;
  } sides[2];
  const ConstPlane luma = plane(face.image), chroma = plane(face.image, 1);
  for (int y = std::max(region.top - kReach, 0); y < std::min(region.bottom + kReach + 1, map.height); ++y) {
    const int row = y * luma.height / map.height;
    for (int x = std::max(region.left - kReach, 0); x < std::min(region.right + kReach + 1, map.width); ++x) {
      const int column = x * luma.width / map.width;
      const uint8_t* pair = chroma.row(row / 2) + column / 2 * 2;
      auto& side = sides[map.row(y)[x] > threshold];
      ++side.count;
      side.rough += texture.row(y)[x] >= kTextured;
      side.luma += luma.row(row)[column];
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

WeakSpots findWeakSpotRegion(const WorkingFace& face, int spotClass, const DespotParam& param, ConstPlane map) {
  KELO_TIME_STAGE(beautyLog, "        findWeakSpotRegion");
  WeakSpots weak = {ozkConnectivityLabeling_despot(map, param.spotDtDiffWeakTh[spotClass]), {}};
  getSpotRect(map, plane(*face.zones), plane(*face.texture), weak.labels);
  return weak;
}

// Whether there are many dark spots where no beard grows.
bool isFreckled(const WeakSpots& smallSpots, DespotParam param, bool glasses) {
  constexpr int kClass = 1, kDark = 12, kMany = 60;
  param.spotMeanDifTh[kClass] = kDark;
  const auto isDarkFreckle = [&](const DespotRegionStat& region) {
    return region.zone > param.protectValue[kClass] && region.zone != kBesideFace && !maybeBeard(region.zone) &&
           isFreckle(region, kClass) && spotConfirm(region, kClass, param, glasses);
  };
  return std::ranges::count_if(smallSpots.labels.regions, isDarkFreckle) >= kMany;
}

DespotParam keepingFreckles(DespotParam param, const WeakSpots& smallSpots, bool glasses) {
  if (param.sparesFreckledFaces && isFreckled(smallSpots, param, glasses)) param.bDespotProtectfreckle = true;
  return param;
}

void decideFates(const DespotFace& face, ConstPlane texture, int spotClass, const DespotParam& param, ConstPlane map,
                 WeakSpots& weak) {
  const int threshold = param.spotDtDiffWeakTh[spotClass];
  const bool protects = param.bDespotProtectMustache || param.bDespotProtectfreckle || !param.bDespotDeBlacknevus;
  for (DespotRegionStat& region : weak.labels.regions) {
    if (protects && region.area <= param.spotMaxSize[spotClass]) lookAround(face, texture, map, threshold, region);
    weak.fates.push_back(fateOf(region, spotClass, param, face.glasses));
  }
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
          {{region.left, region.top, region.right + 1, region.bottom + 1}, weak.fates[i] == SpotFate::kRepairGently});
  }
  return list;
}

void addKept(const WeakSpots& weak, const VImage& face, ConstPlane map, std::vector<VRECT>& kept) {
  const auto x = [&](int column) { return column * face.i32Width / map.width; };
  const auto y = [&](int row) { return row * face.i32Height / map.height; };
  for (const RegionRun& run : weak.labels.runs)
    if (isKept(weak.fates[run.region])) kept.push_back({x(run.first), y(run.y), x(run.end), y(run.y + 1)});
}

// A binomial of 3 x 3 pixels. Nothing lies on the border.
void smooth(ConstPlane map, Plane smoothed) {
  fillPlane(smoothed, 0);
  for (int y = 1; y < map.height - 1; ++y) {
    const uint8_t *above = map.row(y - 1), *centre = map.row(y), *below = map.row(y + 1);
    uint8_t* __restrict out = smoothed.row(y);
    const auto column = [&](int x) { return above[x] + 2 * centre[x] + below[x]; };
    for (int x = 1; x < map.width - 1; ++x)
      out[x] = static_cast<uint8_t>((column(x - 1) + 2 * column(x) + column(x + 1) + 8) >> 4);
  }
}

Status spotDetectThoroughly(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
                            const WorkingFace& working, FaceSpots& spots) {
  KELO_RETURN_IF_ERROR(generateSpotMap(pool, threads, plane(*working.luma), spots.masks));
  const int hair = hairThreshold(working);
  PerClass<WeakSpots> weak;
  parallelFor(threads, kSpotClasses, [&](int i) {
    const Plane map = plane(*spots.masks[i]);
    combineMask(working, hair, param.spotDtDiffWeakTh[i], map);
    weak[i] = findWeakSpotRegion(working, i, param, map);
  });
  const DespotParam judged = keepingFreckles(param, weak[1], face.glasses);
  parallelFor(threads, kSpotClasses, [&](int i) {
    const Plane map = plane(*spots.masks[i]);
    decideFates(face, plane(*working.texture), i, judged, map, weak[i]);
    keepRepaired(weak[i], i > 0, map);
  });
  for (int i = 0; i < kSpotClasses; ++i) {
    addKept(weak[i], face.image, plane(*spots.masks[i]), spots.kept);
    if (i > 0) spots.lists[i] = listOf(weak[i], plane(*spots.masks[i]));
  }
  if (!param.bDespotDeBlackhead) return {};
  const Plane blackheads = plane(*spots.masks[0]);
  const Status status = spots.lift.create(pool, blackheads.width, blackheads.height);
  if (status.ok()) smooth(blackheads, plane(*spots.lift));
  return status;
}

// Leaves only what stands out in a beard. Whether there is one at all.
bool generateBeardMap(const WorkingFace& face, const DespotParam& param, Plane texture) {
  KELO_TIME_STAGE(beautyLog, "        generateBeardMap");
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

// Where hair of a beard runs through a spot, it is repaired gently.
void spareBeard(bool hasBeard, WeakSpots& weak) {
  weak.fates.resize(weak.labels.regions.size(), SpotFate::kRepair);
  for (size_t i = 0; i < weak.fates.size(); ++i)
    if (isRepaired(weak.fates[i]))
      weak.fates[i] = hasBeard && weak.labels.regions[i].texture > 0 ? SpotFate::kRepairGently : SpotFate::kRepair;
}

// The strongest parts of the spots are repaired first, then the spots as a whole.
Status spotDetectOpt(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
                     const WorkingFace& working, FaceSpots& spots) {
  OwnedBlock &strongMask = spots.masks[0], &weakMask = spots.masks[1];
  Status status = generateSpotMap_opt(pool, threads, plane(*working.luma), weakMask);
  if (status.ok()) status = strongMask.create(pool, weakMask->i32Width, weakMask->i32Height);
  KELO_RETURN_IF_ERROR(status);
  const Plane map = plane(*weakMask), strong = plane(*strongMask), texture = plane(*working.texture);
  combineMask(working, hairThreshold(working), param.spotDtDiffWeakTh[0], map);
  const bool hasBeard = generateBeardMap(working, param, texture);

  WeakSpots weak = findWeakSpotRegion(working, 1, param, map);
  decideFates(face, texture, 1, keepingFreckles(param, weak, face.glasses), map, weak);
  spareBeard(hasBeard, weak);
  keepRepaired(weak, false, map);
  WeakSpots strongest = {ozkConnectivityLabeling_despot(map, param.spotDtDiffStrongTh[0]), {}};
  getSpotRect(map, plane(*working.zones), texture, strongest.labels);
  spareBeard(hasBeard, strongest);

  copyPlane<const uint8_t>(map, strong);
  keepRepaired(strongest, true, strong);
  spots.lists[0] = listOf(strongest, strong);
  spots.lists[1] = listOf(weak, map);
  return {};
}

}  // namespace

Status spot_detect(void* pool, Threads threads, const DespotFace& face, const DespotParam& param, FaceSpots& spots) {
  KELO_TIME_STAGE(beautyLog, "    spot_detect");
  WorkingFace working;
  KELO_RETURN_IF_ERROR(working.create(pool, threads, face));
  return (param.bOptPerformance ? spotDetectOpt : spotDetectThoroughly)(pool, threads, face, param, working, spots);
}

}  // namespace kelo
