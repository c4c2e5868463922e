#pragma once

#include <memory>
#include <string>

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
  SkinNetwork(const NetModel& model, int size, NetDevice device)
      : model_(model), size_(size), device_(device), sessionName_("kelo_aiskin_sess" + std::to_string(size)) {}
  const char* open(NetPower power);  // the step that failed, or null
  const char* runOnce(const uint8_t* input, uint8_t* output);
  void* hostTensorLike(const void* tensor) const;
  bool hasSize(const void* tensor) const;
  bool worksOnFloats() const { return device_ == NetDevice::kSamsung; }

  const NetModel model_;
  const int size_;
  const NetDevice device_;
  const std::string sessionName_;  // which the runtime reads until the network is destroyed
  void *net_ = nullptr, *session_ = nullptr;
  void *sessionInput_ = nullptr, *sessionOutput_ = nullptr;
  void *input_ = nullptr, *output_ = nullptr;
};

}  // namespace kelo
