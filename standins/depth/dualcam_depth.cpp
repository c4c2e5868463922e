// Matching of a rectified pair, and what makes depth maps smoother.
#include <algorithm>
#include <vector>

#include "imagelib/base/plane.h"
#include "imagelib/base/saturate.h"
#include "phone/depth_units.h"
#include "phone/dualcam_depth.h"
#include "standins/calls/calls.h"
#include "standins/common/given.h"
#include "standins/depth/block_match.h"
#include "standins/depth/maps.h"
#include "standins/depth/person_on_floor.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

// The median of 5 x 5 samples, fewer at the borders.
Map medianOf(const Map& map) {
  constexpr int kRadius = 2;
  Map result(map.width, map.height);
  std::vector<float> window;
  for (int y = 0; y < map.height; ++y)
    for (int x = 0; x < map.width; ++x) {
      window.clear();
      // The right end is exclusive. A corner sees 3 x 3 samples, the inside all 25.
      const int left = std::max(x - kRadius, 0), right = std::min(x + kRadius + 1, map.width);
      for (int row = std::max(y - kRadius, 0); row < std::min(y + kRadius + 1, map.height); ++row)
        window.insert(window.end(), &map.values[size_t{1} * row * map.width] + left,
                      &map.values[size_t{1} * row * map.width] + right);
      // With an even count this is the upper of the two middle samples: of 12, the seventh
      // smallest.
      const auto middle = window.begin() + static_cast<std::ptrdiff_t>(window.size() / 2);
      // Puts just the middle sample in its place, which is cheaper than sorting each window.
      std::nth_element(window.begin(), middle, window.end());
      result[size_t{1} * y * map.width + x] = *middle;
    }
  return result;
}

struct Refiner : Living {
  // These are the caller's structures, checked again when a map is fetched.
  Given pictures;  // until the maps are fetched
  // Both maps belong to the refiner, and GetParam hands out pointers into them. They hold until
  // the next Process or Destroy.
  std::vector<uint16_t> disparity;
  std::vector<uint8_t> depth;
  int width = 0;
  int height = 0;
};

Refiner& of(void* handle) { return *static_cast<Refiner*>(handle); }

}  // namespace

int32_t RUDADualCamStereoMatch(const VImage* master, const VImage* slave, VImage* disparity, VImage* confidence,
                               const StereoMatchParam* param) {
  if (!noteCall("RUDADualCamStereoMatch %s, %d to %d, FB %.0f", describe(*master).c_str(), param->minDisparity,
                param->maxDisparity, param->rectifyFB))
    return kForcedFailure;
  // An empty or reversed range is refused here, as the search would have nothing to choose from.
  if (!hasPixels(*master) || !hasPixels(*slave) || param->minDisparity >= param->maxDisparity) return kBadCall;
  const int width = master->i32Width, height = master->i32Height;
  // The slave is matched at the master's size, so the disparities count pixels of the master.
  const Disparities found = matchBlocks(mapOf(*master, width, height), mapOf(*slave, width, height),
                                        param->minDisparity, param->maxDisparity);
  // The least disparity becomes 0 and the most kMostDisparity: in a range of -16 to 48, 16 pixels
  // give half of it.
  writeMap(inPhoneUnits(found.pixels, param->minDisparity, param->maxDisparity), *disparity);
  writeMap(found.confidence, *confidence);
  return 0;
}

CVRefineVersion RUDADualCamCVRefineGetVersion() { return {{1, 0, 0}, "stand-in"}; }

void* RUDADualCamCVRefineCreate() { return noteCall("RUDADualCamCVRefineCreate") ? new Refiner : nullptr; }

// The value is not read, whatever the key.
int32_t RUDADualCamCVRefineSetParam(void*, uint32_t key, void*) {
  return resultOf(noteCall("RUDADualCamCVRefineSetParam %u", key));
}

// The parameters are noted and not kept; Process works the same for all of them.
int32_t RUDADualCamCVRefineInit(void*, const CVRefineInitParam* param) {
  const bool works = noteCall("RUDADualCamCVRefineInit rotation %d, focus %d,%d, faces %d, zoom %.1f, FB %.0f, mode %u",
                              param->devRotation, param->focusPoint[0], param->focusPoint[1], param->faces.faceNum,
                              param->uiZoom, param->rectifyFB, param->mode);
  return resultOf(works);
}

int32_t RUDADualCamCVRefineProcess(void* handle, const CVRefineProcParam* param) {
  const bool works =
      noteCall("RUDADualCamCVRefineProcess photo %s, master %s, person %s, disparity %s, confidence %s",
               describe(*param->photo).c_str(), describe(*param->master).c_str(), describe(*param->personMask).c_str(),
               describe(*param->disparity).c_str(), describe(*param->confidence).c_str());
  if (!works) return kForcedFailure;
  // Photo, master and person mask may come without pixels, since the result is made from the
  // disparity alone.
  if (!hasPixels(*param->disparity) || !hasPixels(*param->confidence)) return kBadCall;
  Refiner& refiner = of(handle);
  // Starts anew for each photo, or GetParam would still check the structures of the one before.
  refiner.pictures = {};
  refiner.pictures.add(param);
  refiner.pictures.add(param->roi);
  for (const VImage* image : {param->photo, param->master, param->personMask, param->disparity, param->confidence}) {
    refiner.pictures.add(image);
    // Notes the start of the first plane too, so that GetParam can tell whether the pixels, and
    // not just the descriptor, are still there. Pictures without pixels have nothing to note.
    if (hasPixels(*image)) refiner.pictures.add(image->ppu8Plane[0], image->i32Width);
  }
  // Kept for GetParam, which describes both maps with the size of the disparity given here.
  refiner.width = param->disparity->i32Width;
  refiner.height = param->disparity->i32Height;
  const Map map = medianOf(mapOf(*param->disparity, refiner.width, refiner.height));
  // The loop below appends, so what an earlier photo left has to go first.
  refiner.disparity.clear();
  refiner.depth.clear();
  for (const float value : map.values) {
    refiner.disparity.push_back(saturate<uint16_t>(value + 0.5f));
    // Depth is taken from the rounded disparity just stored, not from the median, so that both
    // maps agree at every pixel.
    refiner.depth.push_back(depthOfDisparity(refiner.disparity.back()));
  }
  return 0;
}

int32_t RUDADualCamCVRefineGetParam(void* handle, uint32_t key, VImage* result) {
  if (!noteCall("RUDADualCamCVRefineGetParam %u", key)) return kForcedFailure;
  Refiner& refiner = of(handle);
  // Without a Process that got through there is no depth yet. After one, the caller must have kept
  // its pictures until now.
  if (refiner.depth.empty() || !refiner.pictures.intact()) return kBadCall;
  // Only the descriptor is filled; no pixels are copied. A gray row takes width bytes, a row of
  // disparities twice as many. Each key other than kCVRefineGrayDepth gets the disparities.
  if (key == kCVRefineGrayDepth)
    *result = {kPixelGray, refiner.width, refiner.height, 0, {refiner.depth.data()}, {refiner.width}};
  else
    *result = {
        kPixelU16,          refiner.width, refiner.height, 0, {reinterpret_cast<uint8_t*>(refiner.disparity.data())},
        {2 * refiner.width}};
  return 0;
}

int32_t RUDADualCamCVRefineAbort(void*) { return 0; }
int32_t RUDADualCamCVRefineUninit(void*) { return resultOf(noteCall("RUDADualCamCVRefineUninit")); }

int32_t RUDADualCamCVRefineDestroy(void** handle) {
  const bool works = noteCall("RUDADualCamCVRefineDestroy");
  // Happens even if the call is made to fail. The maps handed out by GetParam go with it.
  delete static_cast<Refiner*>(*handle);
  *handle = nullptr;
  return resultOf(works);
}

// People stand out from what one picture alone says of its depth; then the map is fitted to the photo's edges.
int32_t RUDASingleCamDenseDepth(const VImage* photo, const VImage* personMask, VImage* depth, const VImage* confidence,
                                const SingleDenseParam* param) {
  const bool works =
      noteCall("RUDASingleCamDenseDepth photo %s, person %s, depth %s, rotation %d, focus %d,%d, faces %d",
               describe(*photo).c_str(), describe(*personMask).c_str(), describe(*depth).c_str(), param->devRotation,
               param->focusPoint[0], param->focusPoint[1], param->faces.faceNum);
  if (!works) return kForcedFailure;
  if (!hasPixels(*photo) || !hasPixels(*depth) || !hasPixels(*confidence)) return kBadCall;
  // All is done at the size of the depth map, to which the mask and the photo are brought.
  const int width = depth->i32Width, height = depth->i32Height;
  Map map = mapOf(*depth, width, height);
  const Map people = peopleOf(*personMask, width, height);
  // One depth for all people, wherever they stand.
  const float person = depthOfDisparity(static_cast<int>(kPersonDisparity));
  // Blends by the mask: weight 0 keeps the depth, weight 1 gives that of a person, and 0.25 turns
  // 100 into 125 where the person's is 200.
  for (size_t i = 0; i < map.size(); ++i) map[i] += people[i] * (person - map[i]);
  // The caller's depth is both input and output; it is replaced only now, when the whole result is
  // known.
  writeMap(fitToEdges(map, mapOf(*photo, width, height)), *depth);
  return 0;
}
