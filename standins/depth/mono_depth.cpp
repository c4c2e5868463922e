/*
 * Answers the calls of a depth library with a made-up scene instead of a measured one. Create
 * allocates the network behind the handle, Init stores the rotation in it, Process draws the
 * people of the body mask before a floor or a wall, and Destroy frees it. The photo only has to
 * have pixels, and the matte is merely noted. When noteCall returns false, Create gives no handle
 * and Process reports a forced failure.
 */
#include "phone/mono_depth.h"

#include "imagelib/base/plane.h"
#include "standins/calls/calls.h"
#include "standins/common/given.h"
#include "standins/depth/person_on_floor.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

struct Network : Living {
  Given paths;  // until it is destroyed
  // Stays 0, for an upright picture, until Init sets it.
  int32_t rotation = 0;
};

Network& of(void* handle) { return *static_cast<Network*>(handle); }

}  // namespace

void* keloMonoDepthCreate(const MonoDepthCreateParam* param) {
  if (!noteCall("keloMonoDepthCreate \"%s\", log level %d", param->confPath, param->logLevel)) return nullptr;
  auto* network = new Network;
  for (const char* path : {param->confPath, param->dumpPath, param->dumpPrefix}) network->paths.addText(path);
  return network;
}

int32_t keloMonoDepthInit(void* handle, const MonoDepthInitParam* param) {
  of(handle).rotation = param->devRotation;
  return resultOf(noteCall("keloMonoDepthInit %dx%d of %u, zoom %.1f, rotation %d", param->width, param->height,
                           param->format, param->uiZoom, param->devRotation));
}

int32_t keloMonoDepthProcess(void* handle, const MonoDepthProcParam* param) {
  const VImage& disparity = param->disparity;
  if (!noteCall("keloMonoDepthProcess %s, body %s, matte %s", describe(param->photo).c_str(),
                describe(param->grayBodyMask).c_str(), describe(param->mattingMask).c_str()))
    return kForcedFailure;
  // Rows must follow each other without a gap, at two bytes a sample.
  const bool isPacked = disparity.pi32Pitch[0] == kMonoDepthSide * int{sizeof(uint16_t)};
  if (!hasPixels(param->photo) || !hasPixels(disparity) || !isPacked) return kBadCall;
  const Network& network = of(handle);
  if (!network.paths.intact()) return kBadCall;
  // The map already has the size of the disparity image, so writing it changes no proportions.
  writeMap(personOnFloor(param->grayBodyMask, network.rotation, disparity.i32Width, disparity.i32Height), disparity);
  return 0;
}

int32_t keloMonoDepthUninit(void*) { return resultOf(noteCall("keloMonoDepthUninit")); }

int32_t keloMonoDepthDestroy(void* handle) {
  // The call is noted before the paths are checked, so that a bad call shows up too. The check
  // reads the network and therefore has to come before the delete.
  const bool works = noteCall("keloMonoDepthDestroy");
  if (!of(handle).paths.intact()) return kBadCall;
  delete &of(handle);
  return resultOf(works);
}

int32_t keloMonoDepthSetParam(void*, uint32_t, const void*) { return 0; }
int32_t keloMonoDepthGetParam(void*, uint32_t, void*) { return 0; }
int32_t keloMonoDepthAbort(void*) { return 0; }
int32_t keloMonoDepthGetLastError(void*) { return 0; }
const void* keloMonoDepthGetVersion() { return nullptr; }
