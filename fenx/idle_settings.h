// Settings that can't change anything.
#pragma once

#include <cstdint>

#include "fenx/base/vision.h"
#include "kelo/fenx.h"

namespace kelo {

// Warns of those whose ability the handle lacks and, where there are faces, of those that are for none of them. That
// there are none is only an info.
void logIdleSettings(const KeloFenxProcParam& frame, uint32_t ability, const Vision& vision);

}  // namespace kelo
