/*
 * Wraps one handle of the blur library from creation to destruction. Pictures are handed over as
 * the library's own records, and its return codes become a Status, except for parameters, whose
 * failures are only logged.
 */
#include "fenx/bokeh/bokeh_library.h"

#include "fenx/base/log.h"
#include "fenx/bokeh/depth/library_calls.h"

namespace kelo {
namespace {

// Copies plane pointers and strides, not pixels, so the image's memory must outlive the record's
// use.
BokehImage recordOf(const VImage& image) {
  BokehImage record = {.format = image.u32PixelArrayFormat, .width = image.i32Width, .height = image.i32Height};
  for (int i = 0; i < 4; ++i)
    record.planes[i] = {.data = image.ppu8Plane[i], .stride = static_cast<uint32_t>(image.pi32Pitch[i])};
  return record;
}

}  // namespace

BokehSession::BokehSession(const BokehLibrary& library) : library_(library), handle_(library.VBokehCreate()) {
  // A constructor returns no status, so a failure shows only as a null handle, which the
  // destructor then skips.
  if (!handle_) FENX_LOG(Error, "VBokehCreate failed");
}

BokehSession::~BokehSession() {
  if (handle_) library_.VBokehDestroy(handle_);
}

void BokehSession::send(BokehKey key, const char* name, const void* value) {
  if (const int32_t code = library_.VBokehSetParam(handle_, key, value); code != 0)
    FENX_LOG(Error, "VBokehSetParam(%s)%s ret = %d", name, isPrepared_ ? " failed" : "", code);
}

// The library gets a pointer to the record, so keep holds it beyond this call; process below makes
// do with a local one.
Status BokehSession::setInput(BokehInput input, const VImage& image, const char* call, const char* words) {
  return statusOf(library_.VBokehSetInputData(handle_, &keep<BokehImage>(recordOf(image)), input), call, words);
}

Status BokehSession::detectSpots() {
  return statusOf(library_.VBokehDetectHighSpot(handle_), "VBokehDetectHighSpot", "failed, ret =");
}

Status BokehSession::detectSpots16Bit(int32_t width, int32_t height) {
  return statusOf(library_.VBokehDetectHighSpot_16Bit(handle_, width, height), "VBokehDetectHighSpot_16Bit",
                  "faild, ret =");
}

Status BokehSession::preprocess() {
  // Set before the call, so it holds even if preprocessing fails; in send it only changes the
  // wording of the log.
  isPrepared_ = true;
  return statusOf(library_.VBokehPreprocess(handle_), "VBokehPreprocess");
}

Status BokehSession::process(const VImage& output) {
  const BokehImage record = recordOf(output);
  return statusOf(library_.VBokehProcess(handle_, &record), "VBokehProcess");
}

// The key decides what result must point to, which the compiler cannot check through a void
// pointer.
Status BokehSession::fetch(BokehResultKey key, const char* name, void* result) {
  return statusOf(library_.VBokehGetInnerParam(handle_, key, result), name, "failed, ret =");
}

}  // namespace kelo
