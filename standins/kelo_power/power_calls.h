#pragma once

#include <string>
#include <vector>

#include "kelo/api.h"

// What was called since the last time, like "setParam 0x20101: 3".
KELO_EXPORT std::vector<std::string> takePowerCalls();
