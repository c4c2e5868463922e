/*
 * Puts the caller's parameters for a pair of cameras into the structs that the library for pairs
 * takes. CaptureRecords copies the motion samples of each camera into vectors of its own.
 * rectifyInitParam instead points into the calibration that the context holds, so the context must
 * outlive the use of what it returns.
 */
#include "fenx/bokeh/depth/capture_records.h"

#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

// gyroValidNum counts from the front of the arrays and must not exceed their length; zero or less
// gives an empty vector.
std::vector<DualCamGyroSample> samplesOf(const KeloFenxGyroInfo& info) {
  std::vector<DualCamGyroSample> samples;
  for (int i = 0; i < info.gyroValidNum; ++i)
    samples.push_back({info.gyroTimestamp[i], info.gyroX[i], info.gyroY[i], info.gyroZ[i], 1});
  return samples;
}

std::vector<DualCamOisSample> samplesOf(const KeloFenxOisInfo& info) {
  std::vector<DualCamOisSample> samples;
  for (int i = 0; i < info.oisValidNum; ++i)
    samples.push_back({info.oisTimestamp[i], info.oisPosX[i], info.oisPosY[i], 1});
  return samples;
}

DualCamFrameInfo frameInfo(const KeloFenxOisInfo& ois, float fieldOfView, float focusDistance) {
  // faces is not named and so stays empty; the constructor fills it in for the master alone.
  return {.timestamp = ois.frameTimestamp,
          .rsSkew = ois.frameRsSkew,
          .exposureTime = saturate<uint64_t>(ois.frameExpTime),
          .fieldOfView = fieldOfView,
          .focusDistance = focusDistance,
          .sensorROIRatio = ois.frameSensorROIRatio};
}

}  // namespace

CaptureRecords::CaptureRecords(const BokehContext& context) {
  constexpr int32_t kPeriscopeScene = 3;
  const KeloFenxSparseDepthParam& param = context.stereo.param;
  // The comparison makes the flag 0 or 1; a value such as 256 put straight into a uint8_t would
  // become 0.
  isZoomed = param.roiEnable != 0;
  isPeriscopePortrait = param.bokehScene == kPeriscopeScene;
  master = frameInfo(param.oisMaster, param.afFovcMaster, param.afDistanceMaster);
  master.faces = context.faces();
  slave = frameInfo(param.oisSlave, param.afFovcSlave, param.afDistanceSlave);
  masterGyro = samplesOf(param.gyroMaster);
  slaveGyro = samplesOf(param.gyroSlave);
  masterOis = samplesOf(param.oisMaster);
  slaveOis = samplesOf(param.oisSlave);
}

DualCamRectifyInitParam rectifyInitParam(const BokehContext& context, const FoundDepth& depth, uint32_t format) {
  const StereoCapture& stereo = context.stereo;
  const KeloFenxCalibInfo& sizes = stereo.param.calibInfo;
  // An empty vector's data() need not be null, so null is given outright when there is no
  // calibration in memory.
  return {.calibData = stereo.calibration.empty() ? nullptr : stereo.calibration.data(),
          .calibDataSize = static_cast<int32_t>(stereo.calibration.size()),
          .calibPath = sizes.calibPath,
          .masterCrop = {sizes.cropWidthMaster, sizes.cropHeightMaster},
          .masterResize = {sizes.resizeWidthMaster, sizes.resizeHeightMaster},
          .slaveCrop = {sizes.cropWidthSlave, sizes.cropHeightSlave},
          .slaveResize = {sizes.resizeWidthSlave, sizes.resizeHeightSlave},
          .masterImage = {stereo.mainImage->i32Width, stereo.mainImage->i32Height},
          .slaveImage = {stereo.auxImage->i32Width, stereo.auxImage->i32Height},
          .depth = {depth.width, depth.height},
          .sensorDirection = stereo.param.sensorDirection,
          .masterCameraId = stereo.param.oisMaster.frameCameraId,
          .slaveCameraId = stereo.param.oisSlave.frameCameraId,
          .eisCalibPath = stereo.param.oisMaster.frameEisCalibPath,
          .format = format,
          .allocator = context.allocator.handle};
}

}  // namespace kelo
