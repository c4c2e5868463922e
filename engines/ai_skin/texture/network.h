#pragma once

#include <memory>
#include <vector>

#include "engines/ai_skin/texture/model_config.h"
#include "imagelib/base/status.h"
#include "kelo/image.h"

namespace kelo {

// A network of one size, loaded and warmed up.
class SkinNetwork {
 public:
  // Null, and a line in the log, when the runtime refuses any step.
  static std::unique_ptr<SkinNetwork> load(const NetModel& model, int size, NetDevice device, NetPower power);
  ~SkinNetwork();
  SkinNetwork(const SkinNetwork&) = delete;
  SkinNetwork& operator=(const SkinNetwork&) = delete;

  // Takes and gives BGR pixels without gaps.
  Status run(const uint8_t* input, uint8_t* output);
  // What the last run gave, before it was scaled to colours; without pixels when that isn't in bytes.
  VImage rawOutput() const;

 private:
  SkinNetwork(const NetModel& model, int size, NetDevice device) : model_(model), size_(size), device_(device) {}
  const char* open(NetPower power);  // the step that failed, or null
  const char* runOnce(const uint8_t* input, uint8_t* output);
  void* hostTensorLike(const void* tensor) const;
  bool hasSize(const void* tensor) const;
  bool worksOnFloats() const { return device_ == NetDevice::kSamsung; }

  const NetModel model_;
  const int size_;
  const NetDevice device_;
  void *net_ = nullptr, *session_ = nullptr;
  void *sessionInput_ = nullptr, *sessionOutput_ = nullptr;
  void *input_ = nullptr, *output_ = nullptr;
};

}  // namespace kelo
