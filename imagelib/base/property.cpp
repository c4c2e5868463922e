/*
 * Reads system properties as text and, built on that, as numbers.
 */
#include "imagelib/base/property.h"

#include <cstdlib>

#include "phone/system_properties.h"

namespace kelo {

std::string textProperty(const char* name) {
  char value[PROP_VALUE_MAX] = "";
  return __system_property_get(name, value) > 0 ? value : "";
}

int intProperty(const char* name, int defaultValue) {
  const std::string value = textProperty(name);
  char* end = nullptr;
  // Base 0 also takes "0x10" as 16 and "010" as 8; without digits, `end` stays at the start.
  const long number = strtol(value.c_str(), &end, 0);
  return end == value.c_str() ? defaultValue : static_cast<int>(number);
}

}  // namespace kelo
