// The retouch library's settings of a face, from the caller's.
#pragma once

#include "kelo/fenx.h"
#include "phone/power.h"

namespace kelo {

PowerToolEntry toolEntry(const KeloFenxGtrParam& param);

}  // namespace kelo
