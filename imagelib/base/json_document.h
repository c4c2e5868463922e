// Reads the parameter documents of the engines. Keys are found whatever their case, and nothing is written beyond the
// room that there is for it.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string_view>

struct cJSON;

namespace kelo {

// A value inside a document, which must outlive it. A missing one has no members.
class JsonValue {
 public:
  explicit JsonValue(const cJSON* node = nullptr) : node_(node) {}
  explicit operator bool() const { return node_ != nullptr; }

  JsonValue operator[](const char* key) const;
  JsonValue item(int index) const;  // of a list
  int size() const;                 // of a list; 0 for anything else

  // True counts as 1, and so does false as 0. The other value where there is none.
  int32_t number(int32_t otherwise = 0) const;
  double real(double otherwise = 0) const;
  std::string_view text(std::string_view otherwise = {}) const;

  // False, with the values as they were, unless the list has exactly so many numbers.
  bool read(std::span<int32_t> values) const;

 private:
  const cJSON* node_;
};

class JsonDocument {
 public:
  explicit JsonDocument(const char* text);  // null, or no JSON: a document without a root
  JsonValue root() const { return JsonValue(tree_.get()); }

 private:
  struct Delete {
    void operator()(cJSON* tree) const;
  };
  std::unique_ptr<cJSON, Delete> tree_;
};

}  // namespace kelo
