// System properties, through which a phone switches dumps and traces on.
#pragma once

#include <string>

namespace kelo {

// Empty when the property is not set.
std::string textProperty(const char* name);

// The default when the property is not set or holds no number.
int intProperty(const char* name, int defaultValue);

}  // namespace kelo
