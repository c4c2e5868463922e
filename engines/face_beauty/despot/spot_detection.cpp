/*
 * Finds the spots of a face at a working height of 960 rows. WorkingFace holds the scaled luma,
 * from which measure fills the zones, the texture and the maps of spots. The thorough way judges
 * each class by itself, then compares the classes so that marks survive in all of them; the quick
 * way has one summed map and takes its strongest parts as a second list. Both clean a map, split
 * it into regions, give each region a fate and erase what isn't repaired, in this order, as each
 * step reads what the last one left.
 */
#include "engines/face_beauty/despot/spot_detection.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/despot/face_zones.h"
#include "engines/face_beauty/despot/spot_filters.h"
#include "engines/face_beauty/despot/spot_map.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/resize/nearest.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

constexpr int kWorkingHeight = 960;
constexpr int kBorder = 20;  // too close to the picture's edge to compare a spot with its surroundings

// What is measured on a face at its working size.
struct WorkingFace {
  // All three have the same size, so one pair of coordinates serves them all. Just the luma is
  // filled by create; measure does the others.
  OwnedBlock luma, zones, texture;

  Status create(void* pool, const DespotFace& face);
};

// Whether a mask of skin isn't one that misses most of it.
bool isComplete(ConstPlane skin, ConstPlane zones) {
  constexpr float kEnough = 0.2f;
  // Picks the rows of the skin mask at the size of the zones. The zones give nothing but that size
  // here, so they needn't be drawn yet.
  PickedRows rows(skin, zones);
  int64_t count = 0;
  for (int y = 0; y < zones.height; ++y) count += zones.width - std::count(rows.row(y), rows.row(y) + zones.width, 0);
  // At 720 x 960 pixels more than 138240 have to be skin. A mask with less is ignored as a whole,
  // since it would remove most of the face.
  return static_cast<float>(count) > kEnough * static_cast<float>(zones.width) * static_cast<float>(zones.height);
}

// What isn't skin is no part of the face.
void keepSkin(const uint8_t* __restrict skin, int width, uint8_t* __restrict zones) {
  for (int x = 0; x < width; ++x) {
    const uint8_t zone = zones[x];
    zones[x] = skin[x] == 0 ? uint8_t{kOutsideFace} : zone;
  }
}

Status WorkingFace::create(void* pool, const DespotFace& face) {
  KELO_TIME_STAGE(beautyLog, "        VBlkResize");
  // The width is rounded down to a multiple of 4: a face of 710 x 1000 gives 681 and so 680
  // columns. The image's height must not be 0.
  const int width = face.image.i32Width * kWorkingHeight / face.image.i32Height / 4 * 4;
  Status status = luma.create(pool, width, kWorkingHeight);
  if (status.ok()) status = zones.create(pool, width, kWorkingHeight);
  if (status.ok()) status = texture.create(pool, width, kWorkingHeight);
  return status.ok() ? resizeFixed(face.image, VBlk2Img(luma.get()), kFixBilinear) : status;
}

// Knows the zone of each pixel of a face.
class ZoneFinder {
 public:
  // Scales a copy of the outline to the working size and decides once, before the threads start,
  // whether the skin mask is used, so that all strips agree. The face is held by reference and has
  // to outlive the finder.
  ZoneFinder(const DespotFace& face, Plane zones)
      : face_(face), zones_(zones), outline_(face.outline), keepsSkin_(face.skin.data && isComplete(face.skin, zones)) {
    for (Pixel& point : outline_) {
      point.x = point.x * zones.width / face.image.i32Width;
      point.y = point.y * zones.height / face.image.i32Height;
    }
  }
  // Touches no rows but its own, so strips can be filled at the same time. The skin must come
  // second, because drawing the zones overwrites what was there.
  void fill(int firstRow, int endRow) const {
    drawFaceZones(outline_, zones_, firstRow, endRow);
    if (!keepsSkin_) return;
    PickedRows skin(face_.skin, zones_);
    for (int y = firstRow; y < endRow; ++y) keepSkin(skin.row(y), zones_.width, zones_.row(y));
  }

 private:
  const DespotFace& face_;
  const Plane zones_;
  std::vector<Pixel> outline_;
  const bool keepsSkin_;
};

// The rest of what is measured, and the maps of spots.
Status measure(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
               const WorkingFace& working, FaceSpots& spots) {
  static constinit StageTotal kTotals[] = {StageTotal("        preProcess_4th"), StageTotal("        preProcess_3th")};
  const bool fast = param.bOptPerformance;
  const StageTimer timer(beautyLog, kTotals[fast]);
  const ConstPlane luma = plane(*working.luma);
  const ZoneFinder zones(face, plane(*working.zones));
  constexpr int kStrips = 4, kStripRows = kWorkingHeight / kStrips;  // the zones take longer than all the others
  // The items are numbered through: 0 to 3 are strips of zones, 4 is the texture, and the maps
  // start at 5.
  enum { kTexture = kStrips, kMaps };
  // That makes 6 items in a hurry and 8 otherwise. They may run in any order, so none reads what
  // another writes: the maps and the texture need just the luma, which is ready. The quick map
  // goes to masks[1], as masks[0] is later needed for the strongest parts.
  return parallelFor(threads, fast ? kMaps + 1 : kMaps + kSpotClasses, [&](int item) -> Status {
    if (item < kStrips)
      zones.fill(item * kStripRows, (item + 1) * kStripRows);
    else if (item == kTexture)
      findDarkerPixels(luma, 3, plane(*working.texture));
    else if (fast)
      return mapWiderSpots(pool, luma, param, spots.masks[1]);
    else
      return mapSpots(pool, luma, item - kMaps, param, spots.masks[item - kMaps]);
    return {};
  });
}

// The luma below which the forehead is hair.
int hairThreshold(const WorkingFace& face) {
  const ConstPlane luma = plane(*face.luma), zones = plane(*face.zones);
  int64_t sum = 0, count = 0;
  for (int y = 0; y < luma.height; ++y) {
    const uint8_t *lumas = luma.row(y), *zone = zones.row(y);
    uint32_t rowSum = 0, rowCount = 0;
    for (int x = 0; x < luma.width; ++x) {
      // The codes from kCheeks up are cheeks, forehead and temples. The byte is used as a mask:
      // 255 keeps the luma and counts 1, 0 drops both.
      const uint8_t all = zone[x] >= kCheeks ? 255 : 0;
      rowSum += lumas[x] & all;
      rowCount += all & 1;
    }
    sum += rowSum;
    count += rowCount;
  }
  // This is 65 percent of the mean luma, rounded down: a mean of 160 gives 104. If no such zone is
  // visible the threshold is 0, and since no luma is below that, nothing is taken for hair.
  return count > 0 ? static_cast<int>(sum * 65 / (count * 100)) : 0;
}

// Clears what can't be a spot, and joins strands of hair to regions that are known as such.
void cleanMap(const WorkingFace& face, uint8_t hair, uint8_t threshold, Plane map) {
  KELO_TIME_STAGE(beautyLog, "        combineMask_MThred");
  // Keeps the limits in order on narrow maps: with a width of 30 both become 20, and the two fills
  // clear the whole row.
  const int left = std::min(kBorder, map.width), right = std::max(map.width - kBorder, left);
  for (int y = 0; y < map.height; ++y) {
    uint8_t* row = map.row(y);
    if (y < kBorder || y >= map.height - kBorder) {
      std::fill_n(row, map.width, 0);
      continue;
    }
    std::fill_n(row, left, 0);
    std::fill(row + right, row + map.width, 0);
    const uint8_t* __restrict zone = plane(*face.zones).row(y);
    const uint8_t* __restrict luma = plane(*face.luma).row(y);
    uint8_t* __restrict strength = row;
    for (int x = left; x < right; ++x) {
      const uint8_t found = strength[x];
      // A pixel whose strength is above the threshold keeps its value even if it is as dark as
      // hair, so dark spots on the forehead can still be found.
      const bool isHair = (zone[x] == kForehead) & (luma[x] < hair) & (found <= threshold);
      strength[x] = zone[x] == kOutsideFace ? 0 : isHair ? kHairStrength : found;
    }
  }
}

// The fates use the same indices as labels.regions, and a run leads to its fate by run.region.
// They stay empty until decideFates or spareBeard adds them.
struct WeakSpots {
  SpotRegions labels;
  std::vector<SpotFate> fates;  // of each region
};

WeakSpots findWeakSpots(const WorkingFace& face, int spotClass, const DespotParam& param, ConstPlane map) {
  KELO_TIME_STAGE(beautyLog, "        findWeakSpotRegion");
  // Only the strength decides what forms a region. Zone and texture are added afterwards, and the
  // fates depend on them.
  WeakSpots weak = {findRegions(map, param.spotDtDiffWeakTh[spotClass]), {}};
  describeRegions(map, plane(*face.zones), plane(*face.texture), weak.labels);
  return weak;
}

void decideFates(ConstPlane texture, int spotClass, const DespotParam& param, bool glasses, ConstPlane map,
                 WeakSpots& weak) {
  KELO_TIME_STAGE(beautyLog, "            spotConfirm");
  const int threshold = param.spotDtDiffWeakTh[spotClass];
  for (SpotRegion& region : weak.labels.regions) {
    // The roughness is measured just for regions in the beard's zones that aren't too large, and
    // it has to be known before fateOf is asked.
    const bool mayLieInBeard = param.bDespotProtectMustache && maybeBeard(region.zone);
    if (mayLieInBeard && region.area <= param.spotMaxSize[spotClass])
      region.roughAround = roughnessAround(region, texture, map, threshold);
    // Appends one fate for each region in turn, so the list must be empty on entry for the indices
    // to match.
    weak.fates.push_back(fateOf(region, spotClass, param, glasses));
  }
}

// What is a mole or a painted mark in one class is none to be repaired in another.
void keepMarksInAllClasses(int width, int height, PerClass<WeakSpots>& weak) {
  // One byte for each pixel, shared by all classes, which is why their maps must have the same
  // size. All marks are entered before any region is tested, so the order of the classes doesn't
  // matter.
  std::vector<uint8_t> marks(size_t(width) * height);
  const auto first = [&](const RegionRun& run) { return marks.begin() + int64_t{run.y} * width + run.first; };
  for (const WeakSpots& spots : weak)
    for (const RegionRun& run : spots.labels.runs)
      if (isMark(spots.fates[run.region])) std::fill_n(first(run), run.end - run.first, 1);
  for (WeakSpots& spots : weak)
    for (const RegionRun& run : spots.labels.runs) {
      SpotFate& fate = spots.fates[run.region];
      // A single pixel shared with a mark is enough to keep the whole region, as the fate belongs
      // to the region and not to the run.
      const auto begin = first(run), end = begin + (run.end - run.first);
      if (isRepaired(fate) && std::find(begin, end, 1) != end) fate = SpotFate::kKeepNevus;
    }
}

// Keeps the pixels of repaired regions: their values, or 255 for each.
void keepRepaired(const WeakSpots& weak, bool binary, Plane map) {
  KELO_TIME_STAGE(beautyLog, "            getRealSpotRegion");
  const int width = map.width;
  const uint8_t all = binary ? 255 : 0;
  std::vector<uint8_t> kept(width);
  // Goes through the runs once, alongside the rows. They must be sorted by row, since a run that
  // came too late would stop the iterator there and lose all that follow.
  auto run = weak.labels.runs.begin();
  for (int y = 0; y < map.height; ++y) {
    std::ranges::fill(kept, 0);
    for (; run != weak.labels.runs.end() && run->y == y; ++run)
      if (isRepaired(weak.fates[run->region])) std::fill(kept.begin() + run->first, kept.begin() + run->end, 255);
    const uint8_t* mask = kept.data();
    uint8_t* row = map.row(y);
    // Inside a repaired region a strength of 37 stays 37, or becomes 255 if binary; everywhere
    // else the mask of 0 clears it.
    for (int x = 0; x < width; ++x) row[x] = mask[x] & (row[x] | all);
  }
}

// The list refers to the mask without copying it, so the map has to live as long as the list and
// already be reduced to the repaired regions.
DespotSpotList listOf(const WeakSpots& weak, ConstPlane mask) {
  DespotSpotList list = {.mask = mask};
  for (size_t i = 0; i < weak.fates.size(); ++i) {
    const SpotRegion& region = weak.labels.regions[i];
    if (isRepaired(weak.fates[i]))
      list.spots.push_back(
          {{region.left, region.top, region.right, region.bottom}, weak.fates[i] == SpotFate::kRepairGently});
  }
  return list;
}

void addKept(const WeakSpots& weak, const VImage& face, ConstPlane map, std::vector<VRECT>& kept) {
  // Converts to the face image's pixels. The end of one run and the start of the next are computed
  // alike, so neighbours meet without a gap: in an image of 1920 rows, row 10 of 960 covers 20 up
  // to 22.
  const auto x = [&](int column) { return column * face.i32Width / map.width; };
  const auto y = [&](int row) { return row * face.i32Height / map.height; };
  for (const RegionRun& run : weak.labels.runs)
    if (isKept(weak.fates[run.region])) kept.push_back({x(run.first), y(run.y), x(run.end), y(run.y + 1)});
}

// A binomial of 3 x 3 pixels. Nothing lies on the border.
void smooth(ConstPlane map, Plane smoothed) {
  // The result must be another plane than the map, because each row still needs the unchanged row
  // above it. The outermost pixels stay 0.
  fillPlane(smoothed, 0);
  for (int y = 1; y < map.height - 1; ++y) {
    const uint8_t *above = map.row(y - 1), *centre = map.row(y), *below = map.row(y + 1);
    uint8_t* __restrict out = smoothed.row(y);
    // At most 4 * 255 = 1020, and the weighted sum of three columns is at most 4080. The weights
    // add up to 16, so adding 8 before the shift rounds to the nearest: a lone pixel of 255
    // becomes 64 at its centre.
    const auto column = [&](int x) { return static_cast<uint16_t>(above[x] + 2 * centre[x] + below[x]); };
    for (int x = 1; x < map.width - 1; ++x)
      out[x] = static_cast<uint8_t>((column(x - 1) + 2 * column(x) + column(x + 1) + 8) >> 4);
  }
}

Status findThoroughly(void* pool, Threads threads, const DespotFace& face, const DespotParam& param,
                      const WorkingFace& working, FaceSpots& spots) {
  const int hair = hairThreshold(working);
  PerClass<WeakSpots> weak;
  // Each class changes its own map and regions and just reads what was measured, so the classes
  // need no lock.
  parallelFor(threads, kSpotClasses, [&](int i) {
    const Plane map = plane(*spots.masks[i]);
    cleanMap(working, hair, param.spotDtDiffWeakTh[i], map);
    weak[i] = findWeakSpots(working, i, param, map);
    decideFates(plane(*working.texture), i, param, face.glasses, map, weak[i]);
  });
  // Needs the fates of all classes, and must come before the maps are reduced, because it turns
  // some repairs into kept regions.
  keepMarksInAllClasses(working.luma->i32Width, working.luma->i32Height, weak);
  // Class 0 keeps its strengths, which are smoothed into the lift below. The others become plain
  // masks for their lists.
  parallelFor(threads, kSpotClasses, [&](int i) { keepRepaired(weak[i], i > 0, plane(*spots.masks[i])); });
  // One class after another, as they all append to spots.kept. The runs are still those found
  // before the maps were reduced, so kept regions can be listed although their pixels are gone.
  for (int i = 0; i < kSpotClasses; ++i) {
    addKept(weak[i], face.image, plane(*spots.masks[i]), spots.kept);
    if (i > 0) spots.lists[i] = listOf(weak[i], plane(*spots.masks[i]));
  }
  // Without this switch the lift is never created and stays without samples.
  if (!param.bDespotDeBlackhead) return {};
  const Plane blackheads = plane(*spots.masks[0]);
  const Status status = spots.lift.create(pool, blackheads.width, blackheads.height);
  if (status.ok()) smooth(blackheads, plane(*spots.lift));
  return status;
}

// Leaves only what stands out in a beard. Whether there is one at all.
bool findBeard(const WorkingFace& face, const DespotParam& param, Plane texture) {
  KELO_TIME_STAGE(beautyLog, "        generateBeardMap");
  const int width = texture.width, threshold = param.beardMapTh;
  int zone = 0, beard = 0;
  for (int y = 0; y < texture.height; ++y) {
    const uint8_t* zones = plane(*face.zones).row(y);
    uint8_t* details = texture.row(y);
    for (int x = 0; x < width; ++x) {
      const uint8_t detail = details[x];
      // Changes the texture itself: after this a value above 0 means hair of a beard, which
      // spareBeard relies on.
      const bool inZone = maybeBeard(zones[x]), isHair = inZone & (detail > threshold);
      details[x] = isHair ? detail : 0;
      zone += inZone;
      beard += isHair;
    }
  }
  // With a beardRatioTh of 0.1, 600 hairs among 5000 pixels of these zones are enough, as 600 is
  // more than 500. If no such zone is visible there are no hairs either, and 1 stands in for the
  // size.
  return static_cast<float>(beard) > param.beardRatioTh * static_cast<float>(std::max(zone, 1));
}

// Where hair of a beard runs through a spot, it is repaired gently.
void spareBeard(bool hasBeard, WeakSpots& weak) {
  // Regions without a fate are to be repaired, while those already decided keep theirs. The loop
  // then sets each repaired one anew, so a gentle repair decided earlier becomes a full one if no
  // hair runs through the spot.
  weak.fates.resize(weak.labels.regions.size(), SpotFate::kRepair);
  for (size_t i = 0; i < weak.fates.size(); ++i)
    if (isRepaired(weak.fates[i]))
      weak.fates[i] = hasBeard && weak.labels.regions[i].texture > 0 ? SpotFate::kRepairGently : SpotFate::kRepair;
}

// The strongest parts of the spots are repaired first, then the spots as a whole.
Status findQuickly(void* pool, const DespotFace& face, const DespotParam& param, const WorkingFace& working,
                   FaceSpots& spots) {
  OwnedBlock &strongMask = spots.masks[0], &weakMask = spots.masks[1];
  KELO_RETURN_IF_ERROR(strongMask.create(pool, weakMask->i32Width, weakMask->i32Height));
  const Plane map = plane(*weakMask), strong = plane(*strongMask), texture = plane(*working.texture);
  cleanMap(working, hairThreshold(working), param.spotDtDiffWeakTh[0], map);
  // Has to run before the regions are described, since they take their texture from what it
  // leaves.
  const bool hasBeard = findBeard(working, param, texture);

  WeakSpots weak = findWeakSpots(working, 1, param, map);
  decideFates(texture, 1, param, face.glasses, map, weak);
  spareBeard(hasBeard, weak);
  // The strengths must survive here, because the stronger threshold is applied to them next. The
  // strongest parts therefore lie within spots that are repaired anyway.
  keepRepaired(weak, false, map);
  WeakSpots strongest = {findRegions(map, param.spotDtDiffStrongTh[0]), {}};
  describeRegions(map, plane(*working.zones), texture, strongest.labels);
  spareBeard(hasBeard, strongest);

  // Works on a copy, as making the strongest parts binary would otherwise wipe out the rest of the
  // weaker map.
  copyPlane<const uint8_t>(map, strong);
  keepRepaired(strongest, true, strong);
  // The places in spots.lists follow the masks: 0 for the strongest parts, 1 for the whole spots.
  spots.lists[0] = listOf(strongest, strong);
  spots.lists[1] = listOf(weak, map);
  return {};
}

}  // namespace

// The working planes are released on return, but the lists refer to spots.masks, which the caller
// keeps. An error leaves the spots partly filled. The quick way adds nothing to spots.kept or
// spots.lift.
Status findBlemishes(void* pool, Threads threads, const DespotFace& face, const DespotParam& param, FaceSpots& spots) {
  KELO_TIME_STAGE(beautyLog, "    spot_detect");
  WorkingFace working;
  KELO_RETURN_IF_ERROR(working.create(pool, face));
  KELO_RETURN_IF_ERROR(measure(pool, threads, face, param, working, spots));
  return param.bOptPerformance ? findQuickly(pool, face, param, working, spots)
                               : findThoroughly(pool, threads, face, param, working, spots);
}

}  // namespace kelo
