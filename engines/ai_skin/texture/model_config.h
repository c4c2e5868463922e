// What a model directory says of its networks.
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "imagelib/base/log.h"

namespace kelo {

inline int32_t textureLogLevel = kLogProgress;  // it always says all: whoever sets up a phone's models reads it
inline constexpr EngineLog textureLog("KELO_AISKIN", textureLogLevel);

inline constexpr int kNetSizes = 4;
// Of the square pictures that a network takes: pixels on each side.
constexpr int netSize(int index) { return 256 * (index + 1); }
// -1 for a size that no network has.
constexpr int netIndex(int size) {
  for (int i = 0; i < kNetSizes; ++i)
    if (netSize(i) == size) return i;
  return -1;
}

enum class NetDevice { kMtk, kSamsung, kQcom, kQcomHta };
enum class NetPower { kPerformance, kBalance, kSave };

struct NetModel {
  std::string path, input, output;  // the file and the names of its nodes
  float scale = 0;                  // of its output's bytes
  int zeroPoint = 0;
};

struct ModelConfig {
  NetDevice device = NetDevice::kMtk;
  NetPower power = NetPower::kPerformance;
  bool needsOtherRuntime = false;                       // one that no phone has yet
  std::array<std::optional<NetModel>, kNetSizes> nets;  // by netIndex()
};

// Nothing, and a line in the log, when the description is missing or damaged.
std::optional<ModelConfig> readModelConfig(const std::string& directory);
// The sizes in the order of the description.
std::optional<std::vector<int>> readModelSizes(const std::string& directory);

}  // namespace kelo
