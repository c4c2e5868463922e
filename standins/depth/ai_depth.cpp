/*
 * Makes a depth or disparity map of a person on a floor from the body mask and the device
 * rotation, which SetParam keeps in the handle until Process. Process also remembers the photo and
 * the output it was given, and GetResult accepts only that same output while both are still
 * intact. A focal length is the same constant for every photo. Each call is noted first, and most
 * can be made to fail there.
 */
#include "phone/ai_depth.h"

#include "imagelib/base/plane.h"
#include "phone/depth_units.h"
#include "standins/calls/calls.h"
#include "standins/common/given.h"
#include "standins/depth/person_on_floor.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

constexpr int32_t kFocalLength = 3000;

struct Network : Living {
  // Decides what Process writes: disparities in 16 bits for kAIDepthByMasks, else depth in 8 bits.
  uint32_t type = kAIDepthPlain;
  int32_t rotation = 0;
  // A copy of the descriptor only: its planes are still the caller's, and must live until Process
  // has read them.
  VImage bodyMask = {};
  Given images;  // of the photo at hand, until its result is fetched
  // Null until the first Process; compared by address and not read through.
  const VImageEx* output = nullptr;
};

Network& of(void* handle) { return *static_cast<Network*>(handle); }

}  // namespace

void* keloAIDepthCreate() { return noteCall("keloAIDepthCreate") ? new Network : nullptr; }

int32_t keloAIDepthSetDebugLevel(void*, int32_t level) {
  return resultOf(noteCall("keloAIDepthSetDebugLevel %d", level));
}

int32_t keloAIDepthSetParam(void* handle, uint32_t key, const void* value) {
  switch (key) {
    case kAIDepthType:
      of(handle).type = *static_cast<const uint32_t*>(value);
      return resultOf(noteCall("keloAIDepthSetParam %u: %u", key, of(handle).type));
    case kAIDepthDeviceRotation:
      of(handle).rotation = *static_cast<const int32_t*>(value);
      return resultOf(noteCall("keloAIDepthSetParam %u: %d", key, of(handle).rotation));
    case kAIDepthGrayBodyMask:
      of(handle).bodyMask = *static_cast<const VImage*>(value);
      // The body mask is kept for Process and then noted like the other two masks, which are not
      // kept.
      [[fallthrough]];
    case kAIDepthPersonMask:
    case kAIDepthMattingMask:
      return resultOf(
          noteCall("keloAIDepthSetParam %u: %s", key, describe(*static_cast<const VImage*>(value)).c_str()));
    default: {
      // Two numbers are read for every other key, so its value must point to at least two int32_t.
      const auto* numbers = static_cast<const int32_t*>(value);
      return resultOf(noteCall("keloAIDepthSetParam %u: %d,%d", key, numbers[0], numbers[1]));
    }
  }
}

int32_t keloAIDepthInit(void*, const AIDepthInitParam* param) {
  return resultOf(noteCall("keloAIDepthInit \"%s\"", param->confPath));
}

int32_t keloAIGetDepthSize(int32_t width, int32_t height, int32_t* depthWidth, int32_t* depthHeight, int32_t) {
  if (!noteCall("keloAIGetDepthSize %dx%d", width, height)) return kForcedFailure;
  if (width < 1 || height < 1) return kBadCall;
  measureDepth(width, height, *depthWidth, *depthHeight);
  return 0;
}

int32_t keloAIDepthProcess(void* handle, const VImageEx* photo, VImageEx* depth, uint32_t*) {
  const VImage& image = depth->image;
  if (!noteCall("keloAIDepthProcess %s to %s", describe(photo->image).c_str(), describe(image).c_str()))
    return kForcedFailure;
  Network& network = of(handle);
  // Forgets the previous photo, whose structures may be gone by now, before noting those of this
  // one.
  network.images = {};
  network.images.add(photo);
  network.images.add(depth);
  network.output = depth;
  const bool wantsDisparity = network.type == kAIDepthByMasks;
  if (!hasPixels(photo->image) || !hasPixels(image)) return kBadCall;
  // The format has to fit the type set before: writing 16 bits per pixel into a gray picture would
  // run past its rows.
  if (image.u32PixelArrayFormat != (wantsDisparity ? kPixelU16 : kPixelGray)) return kBadCall;
  // The map comes in disparities, at the size of the caller's output, and is turned into depth
  // below unless disparities are wanted.
  Map map = personOnFloor(network.bodyMask, network.rotation, image.i32Width, image.i32Height);
  if (!wantsDisparity)
    for (float& value : map.values) value = depthOfDisparity(static_cast<int>(value));
  writeMap(map, image);
  return 0;
}

int32_t keloAIDepthGetResult(void* handle, const VImageEx* personMask, const VImageEx* depth, VImageEx* confidence,
                             const AIDepthFocalInfo* info, int32_t* focalLength) {
  if (!noteCall("keloAIDepthGetResult person %s, depth %s, zoom %u", describe(personMask->image).c_str(),
                describe(depth->image).c_str(), info->zoomLevel))
    return kForcedFailure;
  // The depth has to be the very structure that Process filled, not a copy of it.
  if (depth != of(handle).output || !of(handle).images.intact()) return kBadCall;
  // Every pixel counts as fully certain.
  fillPlane(plane(confidence->image), 255);
  *focalLength = kFocalLength;
  return 0;
}

int32_t keloAIDepthGetFocal(void*, const AIDepthFocalInfo* info, int32_t* focalLength) {
  if (!noteCall("keloAIDepthGetFocal zoom %u", info->zoomLevel)) return kForcedFailure;
  *focalLength = kFocalLength;
  return 0;
}

int32_t keloAIDepthUninit(void*) { return resultOf(noteCall("keloAIDepthUninit")); }

int32_t keloAIDepthDestroy(void* handle) {
  // Frees the network before the call is noted, so a forced failure does not keep it alive.
  delete &of(handle);
  return resultOf(noteCall("keloAIDepthDestroy"));
}

int32_t keloAIDepthGetParam(void*, uint32_t, void*) { return 0; }
int32_t keloAIDepthAbort(void*) { return 0; }
const void* keloAIDepthGetVersion() { return nullptr; }
const void* keloAIDepthGetVersion2() { return nullptr; }
