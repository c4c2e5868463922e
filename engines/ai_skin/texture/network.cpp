/*
 * Wraps one network of the zorp runtime, from loading its model to running BGR pictures through
 * it. open() sets the network up, creates and warms up a session, and makes two host tensors
 * shaped like the session's own. run() then fills the first, uploads it, runs the session,
 * downloads into the second and turns the values into bytes. Every run uses the same two tensors,
 * so runs of one network must not overlap.
 */
#include "engines/ai_skin/texture/network.h"

#include <algorithm>
#include <cstring>

#include "imagelib/base/saturate.h"
#include "phone/zorp.h"

namespace kelo {
namespace {

constexpr int kChannels = 3;

// The runtime's codes for the settings of a description.
constexpr int kInferenceTypes[] = {7, 8, 6, 11};  // by NetDevice
struct PowerSetting {
  int mode, frequencyPercent;
};
constexpr PowerSetting kPowerSettings[] = {{1, 100}, {0, 75}, {2, 50}};  // by NetPower

}  // namespace

std::unique_ptr<SkinNetwork> SkinNetwork::load(const NetModel& model, int size, NetDevice device, NetPower power) {
  // Made before anything is opened: when open() fails halfway, leaving this function destroys the
  // object, and with it whatever had been created.
  std::unique_ptr<SkinNetwork> network(new SkinNetwork(model, size, device));
  const char* failed = network->open(power);
  if (!failed) return network;
  textureLog.progress("%s error !! \n", failed);
  return nullptr;
}

SkinNetwork::~SkinNetwork() {
  // Members may still be null after a failed open(). The session's own tensors came from getters
  // and aren't destroyed here; the network goes last, as the session was made from it.
  for (void* tensor : {input_, output_})
    if (tensor) zorpTensorDestroy(tensor);
  if (session_) zorpSessionCooldown(session_);
  if (net_) zorpNetDestroy(net_);
}

void* SkinNetwork::hostTensorLike(const void* tensor) const {
  return zorpTensorCreate(zorpTensorGetBatch(tensor), zorpTensorGetHeight(tensor), zorpTensorGetWidth(tensor),
                          zorpTensorGetChannel(tensor), 1, worksOnFloats() ? kZorpFloats : kZorpBytes, 1);
}

bool SkinNetwork::hasSize(const void* tensor) const {
  return zorpTensorGetBatch(tensor) == 1 && zorpTensorGetHeight(tensor) == size_ &&
         zorpTensorGetWidth(tensor) == size_ && zorpTensorGetChannel(tensor) == kChannels;
}

const char* SkinNetwork::open(NetPower power) {
  if (!(net_ = zorpNetCreate())) return "zorpNetCreate";
  const auto [mode, frequencyPercent] = kPowerSettings[static_cast<int>(power)];
  textureLog.progress("zorp_powermode=%d \n", static_cast<int>(power));
  zorpNetSetPowerMode(net_, mode);
  zorpNetSetFrequencyHint(net_, frequencyPercent);
  zorpNetSetInferenceType(net_, kInferenceTypes[static_cast<int>(device_)]);
  zorpNetSetThreadsNum(net_, 1);
  if (zorpNetLoadModelFromPath(net_, model_.path.c_str()) != 0) return "LoadModel";
  if (!(session_ = zorpNetCreateSession(net_, sessionName_.c_str()))) return "CreateSession";
  if (!(sessionInput_ = zorpSessionGetInputTensor(session_, model_.input.c_str()))) return "GetInputTensor";
  if (zorpSessionWarmup(session_) != 0) return "SessionWarmup";
  // The session already exists, so a failure to unload the model is logged and doesn't stop the
  // start.
  if (zorpNetUnloadModel(net_) != 0) textureLog.progress("NetUnloadModel warning: ret change to 0 !! \n");
  if (!(sessionOutput_ = zorpSessionGetOutputTensor(session_, model_.output.c_str()))) return "GetOutputTensor";
  // runOnce() copies size * size * 3 values without asking the tensors for their shape, so a model
  // of another shape must stop here.
  if (!hasSize(sessionInput_) || !hasSize(sessionOutput_)) return "ModelSize";
  if (!(input_ = hostTensorLike(sessionInput_))) return "TensorCreate";
  if (!(output_ = hostTensorLike(sessionOutput_))) return "OutputTensorCreate";
  return nullptr;
}

Status SkinNetwork::run(const uint8_t* input, uint8_t* output) {
  const char* failed = runOnce(input, output);
  if (!failed) return {};
  textureLog.error("%s error\n", failed);
  textureLog.error("[ERROR] zorp forward proc error!\n");
  return Cause::kFailed;
}

const char* SkinNetwork::runOnce(const uint8_t* input, uint8_t* output) {
  const size_t count = static_cast<size_t>(size_) * size_ * kChannels;
  void* const in = zorpTensorGetHostBuffer(input_);
  if (!in) return "zorpTensorGetHostBuffer";
  // Floats run from 0 to 1; bytes go in unchanged.
  if (worksOnFloats())
    std::transform(input, input + count, static_cast<float*>(in),
                   [](uint8_t value) { return static_cast<float>(value / 255.0); });
  else
    std::memcpy(in, input, count);
  if (zorpTensorUpload(sessionInput_, input_) != 0) return "zorpTensorUpload";
  if (zorpSessionRun(session_) != 0) return "zorpSessionRun";
  if (zorpTensorDownload(sessionOutput_, output_) != 0) return "zorpTensorDownload";
  const void* const out = zorpTensorGetHostBuffer(output_);
  if (!out) return "zorpTensorGetHostBuffer";

  const auto toByte = [](float value) { return saturate<uint8_t>(value * 255); };
  if (worksOnFloats()) {
    std::transform(static_cast<const float*>(out), static_cast<const float*>(out) + count, output, toByte);
    return nullptr;
  }
  textureLog.progress("scale = %f, zeps = %d\n", model_.scale, model_.zeroPoint);
  std::array<uint8_t, 256> values;
  // One entry for each possible byte, instead of a product for each channel. With scale
  // 0.007843138 and zero point 0, byte 64 becomes 64 * 0.007843138 * 255 = 128, and bytes from 128
  // up are held at 255.
  for (int i = 0; i < 256; ++i) values[i] = toByte(model_.scale * static_cast<float>(model_.zeroPoint + i));
  std::transform(static_cast<const uint8_t*>(out), static_cast<const uint8_t*>(out) + count, output,
                 [&](uint8_t value) { return values[value]; });
  return nullptr;
}

VImage SkinNetwork::rawOutput() const {
  VImage image = {.u32PixelArrayFormat = kPixelBGR, .i32Width = size_, .i32Height = size_};
  // Points into the output tensor: the next run overwrites it, and it ends with the network.
  if (!worksOnFloats()) image.ppu8Plane[0] = static_cast<uint8_t*>(zorpTensorGetHostBuffer(output_));
  image.pi32Pitch[0] = kChannels * size_;
  return image;
}

}  // namespace kelo
