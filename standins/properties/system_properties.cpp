/*
 * Looks up a property among the values set in this process, then in the environment; one mutex
 * guards the map for readers and writers.
 */
#include "phone/system_properties.h"
#include "standins/properties/set_property.h"

#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <map>
#include <mutex>
#include <string>

namespace {

std::mutex lock;

std::map<std::string, std::string>& setValues() {
  static std::map<std::string, std::string> values;
  return values;
}

const char* fromEnvironment(std::string name) {
  // Different names can meet in one variable: "a.b" and "a-b" both become A_B.
  for (char& c : name) c = isalnum(static_cast<unsigned char>(c)) ? toupper(static_cast<unsigned char>(c)) : '_';
  return getenv(name.c_str());
}

}  // namespace

int __system_property_get(const char* name, char* value) {
  std::lock_guard guard(lock);
  const auto found = setValues().find(name);
  const char* text = found != setValues().end() ? found->second.c_str() : fromEnvironment(name);
  // Copied under the lock, since a later set or erase could free the text. Longer values are cut
  // to PROP_VALUE_MAX - 1 characters, and the length returned is that of the cut text.
  snprintf(value, PROP_VALUE_MAX, "%s", text ? text : "");
  return static_cast<int>(std::string::traits_type::length(value));
}

void setSystemProperty(const char* name, const char* value) {
  std::lock_guard guard(lock);
  if (value)
    setValues()[name] = value;
  else
    setValues().erase(name);
}
