/*
 * Turns a rectified pair into a map of disparities with a network that loads while other work goes
 * on. init opens the library and hands load to network_; match waits for the result, tells the
 * network about this pair and runs it. init therefore comes first, and a load that failed shows
 * only in match, as kWrongState.
 */
#include "fenx/bokeh/depth/ai_stereo.h"

#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/depth/library_calls.h"

namespace kelo {
namespace {

// What the network is told when it loads.
struct NetworkSettings {
  void* allocator;
  int32_t devRotation;
  int32_t logLevel;
  // Held as text of their own, since the context's paths may be replaced while the load still
  // runs.
  std::string dumpPath;
  std::string confPath;
};

LibraryHandle load(const BinocularLibrary& library, const NetworkSettings& settings) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void BinocularAI::doCreateAndInit()");
  if (settings.confPath.empty()) {
    FENX_LOG(Error, "binocularConfPath is empty");
    return {};
  }
  const BinocularCreateParam param = {settings.devRotation, settings.logLevel, settings.dumpPath.c_str(),
                                      settings.confPath.c_str()};
  // The handle takes the functions that end the network along with it, so whoever holds it needs
  // no more to clean up.
  LibraryHandle network(library.keloAIBinocularCreate(&param), library.keloAIBinocularDeinit,
                        library.keloAIBinocularDestroy, "virtual int BinocularAI::deinit()");
  if (!network) {
    FENX_LOG(Error, "keloAIBinocularCreate failed");
    return {};
  }
  (void)statusOf(library.keloAIBinocularSetParam(network, kBinocularMempool, settings.allocator),
                 "keloAIBinocularSetParam(AIBINOCULAR_KEY_INIT_Mempool)");
  const uint8_t reserved = 0;
  (void)network.started(statusOf(library.keloAIBinocularInit(network, &reserved), "keloAIBinocularInit"));
  return network;
}

}  // namespace

Status AIStereo::init() {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BinocularAI::init(DualCamDepthSymbol *)");
  library_ = BinocularLibrary("libkelo_ai_binocular.so");
  if (!isComplete(library_)) return kNoLibrary;
  const BinocularLibrary& library = library_;
  NetworkSettings settings = {context_.allocator.handle, context_.photo.devRotation, context_.settings.logLevel,
                              dumpPlace().folder, context_.stereo.binocularConfPath};
  // The load uses library_ by reference, so this object must stay where it is until the load ends;
  // the settings travel by value.
  network_.start([&library, settings = std::move(settings)] { return load(library, settings); });
  return {};
}

Status AIStereo::match(const RectifiedPair& pair, ImageBuffer& disparity) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "virtual int BinocularAI::process()");
  void* network = network_.wait();
  FENX_CHECK_OR_RETURN(network != nullptr, Cause::kWrongState);
  // One value of 16 bits for each pixel of the master picture.
  KELO_RETURN_IF_ERROR(disparity.create(&context_.allocator, pair.master->i32Width, pair.master->i32Height, kPixelU16));
  // param refers to the pixels of disparity, so the network writes straight into the caller's
  // buffer.
  const BinocularProcParam param = {*pair.master, *pair.slave, *disparity, context_.photo.devRotation, 0};
  // What it doesn't take it does without.
  const auto set = [&](BinocularKey key, const char* name, const void* value) {
    if (const int32_t code = library_.keloAIBinocularSetParam(network, key, value); code != 0)
      FENX_LOG(Warning, "keloAIBinocularSetParam(%s) failed ret %d", name, code);
  };
  // Passed by address, so it has a name and lives until the processing below is done.
  const uint8_t flipsInput = 0;
  set(kBinocularFlipInput, "AIBINOCULAR_KEY_INIT_FlipInputFlag", &flipsInput);
  if (pair.reference) set(kBinocularReferenceImage, "AIBINOCULAR_KEY_PROC_RefRgbImg", &*pair.reference);
  KELO_RETURN_IF_ERROR(
      statusOf(library_.keloAIBinocularProcess(network, &param), "keloAIBinocularProcess", "failed ret"));
  dumpImageIfEnabled("dual_depth_ai_disp", *disparity, context_.settings.dumps);
  return {};
}

}  // namespace kelo
