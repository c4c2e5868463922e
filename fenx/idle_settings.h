// Settings that can't change anything.
#pragma once

#include <cstdint>

#include "kelo/fenx.h"

namespace kelo {

// Warns of those whose ability the handle lacks.
void logIdleSettings(const KeloFenxProcParam& frame, uint32_t ability);

}  // namespace kelo
