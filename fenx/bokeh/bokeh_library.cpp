#include "fenx/bokeh/bokeh_library.h"

#include "fenx/base/log.h"
#include "fenx/bokeh/depth/library_calls.h"

namespace kelo {
namespace {

BokehImage recordOf(const VImageF& image) {
  BokehImage record = {.format = image.format, .width = image.width, .height = image.height};
  for (int i = 0; i < 4; ++i) record.planes[i] = {.data = image.data[i], .stride = image.stride[i]};
  return record;
}

}  // namespace

BokehSession::BokehSession(const BokehLibrary& library) : library_(library), handle_(library.VBokehCreate()) {
  if (!handle_) FENX_LOG(Error, "VBokehCreate failed");
}

BokehSession::~BokehSession() {
  if (handle_) library_.VBokehDestroy(handle_);
}

void BokehSession::send(BokehKey key, const char* name, const void* value) {
  if (const int32_t code = library_.VBokehSetParam(handle_, key, value); code != 0)
    FENX_LOG(Error, "VBokehSetParam(%s) ret = %d", name, code);
}

Status BokehSession::setInput(BokehInput input, const VImageF& image) {
  BokehImage& record = inputs_[input] = recordOf(image);
  const int32_t code = library_.VBokehSetInputData(handle_, &record, input);
  if (code != 0) FENX_LOG(Error, "VBokehSetInputData(0x%x) failed ret = %d", input, code);
  return Status::ofLibrary(code);
}

Status BokehSession::detectSpots() { return resultOf(library_.VBokehDetectHighSpot(handle_), "VBokehDetectHighSpot"); }

Status BokehSession::preprocess() { return resultOf(library_.VBokehPreprocess(handle_), "VBokehPreprocess"); }

Status BokehSession::detectSpots16Bit(int32_t width, int32_t height) {
  return resultOf(library_.VBokehDetectHighSpot_16Bit(handle_, width, height), "VBokehDetectHighSpot_16Bit");
}

Status BokehSession::process(const VImageF& output) {
  const BokehImage record = recordOf(output);
  return resultOf(library_.VBokehProcess(handle_, &record), "VBokehProcess");
}

Status BokehSession::fetch(BokehResultKey key, void* result) {
  return resultOf(library_.VBokehGetInnerParam(handle_, key, result), "VBokehGetInnerParam");
}

}  // namespace kelo
