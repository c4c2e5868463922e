// Reads single values out of JSON text without trusting it: what is cut off or broken counts as missing.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace kelo {

class JsonText {
 public:
  JsonText() = default;
  // The text begins with the value; what follows it is ignored.
  explicit JsonText(std::string_view text);

  bool isObject() const { return text_.starts_with('{'); }
  bool isArray() const { return text_.starts_with('['); }
  // The member of an object; of several with one name the first. Not found: an empty text.
  JsonText operator[](std::string_view key) const;
  // The first member of that name at any depth.
  JsonText find(std::string_view key) const;
  // Calls visit(element) for the objects in an array until it returns false.
  void forEachObject(const std::function<bool(JsonText)>& visit) const;

  std::optional<int32_t> integer() const;
  std::optional<std::string> string() const;

 private:
  std::string_view text_;  // an object or an array up to its closing bracket, anything else up to the end
};

}  // namespace kelo
