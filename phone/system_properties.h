// The phone's system properties.
#pragma once

#include "kelo/api.h"

#define PROP_VALUE_MAX 92

// Copies the value into a buffer of PROP_VALUE_MAX bytes and returns its length; 0 when the property is not set.
KELO_API int __system_property_get(const char* name, char* value);
