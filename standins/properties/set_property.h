// System properties are those that were set here, then the environment: the property "vendor.kelo.fenx.log_level" is
// the variable VENDOR_KELO_FENX_LOG_LEVEL.
#pragma once

#include "kelo/api.h"

// Null takes the value back.
KELO_API void setSystemProperty(const char* name, const char* value);
