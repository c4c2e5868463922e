// Sees the people of a photo as the vision library does, in front of a floor that runs away.
#include "phone/kelo_spe.h"

#include <exception>
#include <vector>

#include "imagelib/base/saturate.h"
#include "phone/depth_units.h"
#include "standins/calls/calls.h"
#include "standins/depth/maps.h"
#include "standins/depth/person_on_floor.h"
#include "standins/zapt/caller.h"

using namespace kelo;
using standins::kForcedFailure;
using standins::noteCall;
using standins::resultOf;

namespace {

constexpr int32_t kFailed = 2;

// The last result lives here. An empty `depth` means that there is none, which keloSpeGetParam
// reports as not present.
struct Spe : standins::Living {
  int32_t width = 0, height = 0;
  std::vector<uint8_t> depth;
};

// Copies the description, not the pixels: the planes stay the caller's.
VImage imageOf(const VImageF& record) {
  VImage image = {.u32PixelArrayFormat = record.format, .i32Width = record.width, .i32Height = record.height};
  for (int i = 0; i < 4; ++i) {
    image.ppu8Plane[i] = record.data[i];
    image.pi32Pitch[i] = static_cast<int32_t>(record.stride[i]);
  }
  return image;
}

void measure(Spe& spe, const SpeProcParam& param) {
  const VImage photo = imageOf(param.image);
  // Settles the size of the map, which personOnFloor needs below.
  standins::measureDepth(photo.i32Width, photo.i32Height, spe.width, spe.height);
  zapt::Caller caller;
  caller.show(photo, param.devRotation);
  // Without a mask an empty image takes its place, so a map is made all the same.
  const ZAPTMask* people = caller.portraitMask(kZAPTPortraitGrayBody);
  const standins::Map disparities =
      standins::personOnFloor(people ? imageOf(people->mask) : VImage{}, param.devRotation, spe.width, spe.height);
  // Cleared so that processing again replaces the map instead of adding to it.
  spe.depth.clear();
  for (const float disparity : disparities.values) spe.depth.push_back(depthOfDisparity(saturate<int>(disparity)));
}

}  // namespace

void* keloSpeCreate(const SpeCreateParam* param) {
  return noteCall("keloSpeCreate %s", param->confPath) ? new Spe : nullptr;
}

int32_t keloSpeSetDebugLevel(void*, int32_t) { return 0; }
int32_t keloSpeSetParam(void*, uint32_t, const void*) { return 0; }

// The size is only noted; the map's comes from the photo in keloSpeProcess.
int32_t keloSpeInit(void*, const SpeInitParam* param) {
  return resultOf(noteCall("keloSpeInit %dx%d", param->width, param->height));
}

int32_t keloSpeProcess(void* handle, const SpeProcParam* param) {
  if (!noteCall("keloSpeProcess %dx%d rotation %d", param->width, param->height, param->devRotation))
    return kForcedFailure;
  // Turns exceptions into a result code, as callers of this interface get no other sign of
  // failure.
  try {
    measure(*static_cast<Spe*>(handle), *param);
    return 0;
  } catch (const std::exception&) {
    return kFailed;
  }
}

// Every key gets the same answer, so `value` must point to a SpeDepthResult.
int32_t keloSpeGetParam(void* handle, uint32_t key, void* value) {
  if (!noteCall("keloSpeGetParam 0x%x", key)) return kForcedFailure;
  auto& spe = *static_cast<Spe*>(handle);
  auto& result = *static_cast<SpeDepthResult*>(value);
  result.isPresent = !spe.depth.empty();
  result.depth = {.u32PixelArrayFormat = kPixelGray, .i32Width = spe.width, .i32Height = spe.height};
  // Points into the handle's own map: it holds until the next keloSpeProcess or keloSpeDestroy,
  // and the caller must not free it.
  result.depth.ppu8Plane[0] = spe.depth.data();
  // Rows follow each other without padding, one byte per pixel.
  result.depth.pi32Pitch[0] = spe.width;
  return 0;
}

int32_t keloSpeAbort(void*) { return 0; }
int32_t keloSpeUninit(void*) { return resultOf(noteCall("keloSpeUninit")); }

int32_t keloSpeDestroy(void* handle) {
  (void)noteCall("keloSpeDestroy");
  delete static_cast<Spe*>(handle);
  return 0;
}

int32_t keloSpeGetLastError(void*) { return 0; }

const VVersion2* keloSpeGetVersion() {
  // Static, so the pointer stays valid after the return.
  static constexpr VVersion2 kVersion = {{1, 0, 0, 0}, "kelo_spe stand-in", ""};
  return &kVersion;
}
