/*
 * Keeps what two cameras recorded before the photo, so that later stages can use it when the
 * caller's buffers are gone. takeCapture() first copies the two pictures; if either fails, both
 * are released and the rest is left undone. Then it copies the calibration and the path, and last
 * the parameters, whose pointers it directs at these copies. Sample counts and texts are brought
 * within their arrays.
 */
#include "fenx/bokeh/stereo_capture.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/base/result.h"

namespace kelo {
namespace {

Status copyPicture(oqe::MemAlloctor& allocator, const VImageF& source, const char* name, ImageBuffer& copy) {
  KELO_RETURN_IF_ERROR(copy.create(&allocator, source.width, source.height, source.format));
  const Status status = copyImage(VImageF2VImage(source), *copy);
  if (!status.ok()) FENX_LOG(Error, "imageFCopy for %s failed ret = %d", name, fenxResultOf(status));
  return status;
}

template <size_t kSize>
void endText(char (&text)[kSize]) {
  // A text that fills its array without an end loses its last character; a shorter one stays as it
  // is.
  text[kSize - 1] = 0;
}

void limitSamples(KeloFenxOisInfo& info) {
  info.oisValidNum = std::clamp<int32_t>(info.oisValidNum, 0, kFenxMotionSamples);
  endText(info.frameEisCalibPath);
}

void limitSamples(KeloFenxGyroInfo& info) {
  info.gyroValidNum = std::clamp<int32_t>(info.gyroValidNum, 0, kFenxMotionSamples);
}

}  // namespace

Status takeCapture(const KeloFenxSparseDepthParam& param, BokehContext& context) {
  StereoCapture& capture = context.stereo;
  Status status = copyPicture(context.allocator, param.mainImage, "sparse.mainImage", capture.mainImage);
  if (status.ok()) status = copyPicture(context.allocator, param.auxImage, "sparse.auxImage", capture.auxImage);
  if (!status.ok()) {
    capture.mainImage.release();
    capture.auxImage.release();
    return status;
  }
  if (const KeloFenxBufferData& data = param.calibData; data.data && data.size > 0)
    capture.calibration.assign(data.data, data.data + data.size);
  if (param.binocularConfPath) capture.binocularConfPath = param.binocularConfPath;

  capture.param = param;
  capture.param.mainImage = capture.param.auxImage = {};  // the copies outlast them
  // Set only after the assignments above, which may move the vector's memory.
  capture.param.calibData = {capture.calibration.data(), static_cast<int32_t>(capture.calibration.size())};
  capture.param.binocularConfPath = capture.binocularConfPath.c_str();
  endText(capture.param.calibInfo.calibPath);
  limitSamples(capture.param.oisMaster);
  limitSamples(capture.param.oisSlave);
  limitSamples(capture.param.gyroMaster);
  limitSamples(capture.param.gyroSlave);
  return {};
}

}  // namespace kelo
