// The phone's system properties. On Linux they are those that a test has set, then the environment: the property
// "vendor.kelo.fenx.log_level" is the variable VENDOR_KELO_FENX_LOG_LEVEL.
#pragma once

#include "kelo/api.h"

#define PROP_VALUE_MAX 92

// Copies the value into a buffer of PROP_VALUE_MAX bytes and returns its length; 0 when the property is not set.
KELO_API int __system_property_get(const char* name, char* value);

// Only in this stand-in. Null takes the value back.
KELO_API void setSystemProperty(const char* name, const char* value);
