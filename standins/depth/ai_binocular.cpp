// Finds disparities block by block, and takes a while to begin, as networks do.
#include "phone/ai_binocular.h"

#include <chrono>
#include <thread>

#include "imagelib/base/plane.h"
#include "standins/calls/calls.h"
#include "standins/common/given.h"
#include "standins/depth/block_match.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

constexpr int kMostPixels = 64;

struct Network : Living {
  Given paths;  // until it is destroyed
};

Network& of(void* handle) { return *static_cast<Network*>(handle); }

}  // namespace

void* keloAIBinocularCreate(const BinocularCreateParam* param) {
  std::this_thread::sleep_for(std::chrono::milliseconds(5));
  // Where noteCall says no, the caller gets a null handle and nothing is allocated.
  if (!noteCall("keloAIBinocularCreate \"%s\", rotation %d, log level %d", param->confPath, param->devRotation,
                param->logLevel))
    return nullptr;
  auto* network = new Network;
  // Both texts are noted here and checked again by Process and Destroy, so the caller has to keep
  // them unchanged for as long as the handle lives.
  for (const char* path : {param->confPath, param->dumpPath}) network->paths.addText(path);
  return network;
}

int32_t keloAIBinocularInit(void*, const uint8_t*) { return resultOf(noteCall("keloAIBinocularInit")); }

int32_t keloAIBinocularSetParam(void*, uint32_t key, const void* value) {
  // Only the reference image is known to be a VImage; the value behind another key is not read,
  // just its number noted.
  if (key != kBinocularReferenceImage) return resultOf(noteCall("keloAIBinocularSetParam %u", key));
  const std::string image = describe(*static_cast<const VImage*>(value));
  return resultOf(noteCall("keloAIBinocularSetParam %u: %s", key, image.c_str()));
}

int32_t keloAIBinocularProcess(void* handle, const BinocularProcParam* param) {
  if (!noteCall("keloAIBinocularProcess %s, rotation %d", describe(param->master).c_str(), param->devRotation))
    return kForcedFailure;
  // Checked before any pixels are read: a path that has changed since Create makes this a bad
  // call.
  if (!of(handle).paths.intact()) return kBadCall;
  if (!hasPixels(param->master) || !hasPixels(param->slave) || !hasPixels(param->disparity)) return kBadCall;
  const int width = param->master.i32Width, height = param->master.i32Height;
  // matchBlocks needs two maps of one size, so the slave is brought to the size of the master. The
  // search covers shifts of 0 to 64 pixels at that size.
  const Disparities found =
      matchBlocks(mapOf(param->master, width, height), mapOf(param->slave, width, height), 0, kMostPixels);
  // The caller expects the phone's units: 64 pixels become kMostDisparity, 32 pixels half of it.
  writeMap(inPhoneUnits(found.pixels, 0, kMostPixels), param->disparity);
  return 0;
}

int32_t keloAIBinocularDeinit(void*) { return resultOf(noteCall("keloAIBinocularDeinit")); }

int32_t keloAIBinocularDestroy(void* handle) {
  // Noted first but answered last, so that the network is freed even when the call is made to
  // fail.
  const bool works = noteCall("keloAIBinocularDestroy");
  if (!of(handle).paths.intact()) return kBadCall;
  delete &of(handle);
  return resultOf(works);
}

int32_t keloAIBinocularGetParam(void*, uint32_t, void*) { return 0; }
int32_t keloAIBinocularAbort(void*) { return 0; }
int32_t keloAIBinocularGetLastError(void*) { return 0; }
const void* keloAIBinocularGetVersion() { return nullptr; }
const void* keloAIBinocularGetVersion2() { return nullptr; }
