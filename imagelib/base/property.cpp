#include "imagelib/base/property.h"

#include <cstdlib>

#include "phone/system_properties.h"

namespace kelo {

int intProperty(const char* name, int defaultValue) {
  char value[PROP_VALUE_MAX] = "";
  if (__system_property_get(name, value) <= 0) return defaultValue;
  char* end = value;
  const long number = strtol(value, &end, 0);
  return end == value ? defaultValue : static_cast<int>(number);
}

}  // namespace kelo
