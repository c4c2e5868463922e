// The tool's configuration file: the phone's own configuration files and the sizes that faces are told apart by.
#pragma once

#include <optional>
#include <string>

#include "fenx/agtool/retouch_defaults.h"

namespace kelo {

struct AGToolSettings {
  std::string gtrConfPath;
  std::string depthConfPath;
  std::string bokehConfPath;
  std::string aiRefineConfPath;
  std::string makeupBaseDir;
  FaceTierTable faceTiers = kDefaultFaceTiers;
};

// Nothing when the text names none of the paths.
std::optional<AGToolSettings> parseAGToolConfig(const std::string& text);

}  // namespace kelo
