// Depth that the phone's SPE service measures from the photo.
#pragma once

#include "fenx/base/runtime_library.h"
#include "fenx/bokeh/depth/library_handle.h"
#include "fenx/bokeh/depth_source.h"
#include "phone/kelo_spe.h"

namespace kelo {

struct SpeLibrary : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(keloSpeCreate);
  KELO_SYMBOL(keloSpeSetDebugLevel);
  KELO_SYMBOL(keloSpeSetParam);
  KELO_SYMBOL(keloSpeGetParam);
  KELO_SYMBOL(keloSpeInit);
  KELO_SYMBOL(keloSpeProcess);
  KELO_SYMBOL(keloSpeAbort);
  KELO_SYMBOL(keloSpeUninit);
  KELO_SYMBOL(keloSpeDestroy);
  KELO_SYMBOL(keloSpeGetLastError);
  KELO_SYMBOL(keloSpeGetVersion);
};

class SpeDepth : public DepthSource {
 public:
  using DepthSource::DepthSource;

  Status init() override;
  Status process() override;

 private:
  SpeLibrary library_;
  LibraryHandle handle_;
};

// The lens that a photo of this size and zoom level was taken with, for the blur library.
int32_t speFocalLength(int32_t width, int32_t height, int32_t zoomLevel);

}  // namespace kelo
