// The settings of an effect as a JSON document. One list of fields both reads and writes it:
//
//   template <class Fields>  // a ParamReader or a ParamWriter
//   bool exchange(Fields& fields, Param& param) {
//     return fields.value("radius", param.radius, 7) && fields.list("levels",
//     std::span(param.levels).first(param.count));
//   }
//
// It belongs into Param's own namespace. A field is false when the document has something there that doesn't fit.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "imagelib/base/json_document.h"
#include "imagelib/base/status.h"

struct cJSON;

namespace kelo {

using Names = std::span<const char* const>;

// The filters of a pyramid's level, in the order of their codes.
inline constexpr std::array<const char*, 5> kFilterNames = {"NONE", "NL_4", "NL_8", "SNL_4", "SNL_8"};

class ParamReader {
 public:
  explicit ParamReader(JsonValue section) : section_(section) {}

  template <class Value>
  bool value(const char* key, Value& value, Value otherwise = {}) {
    value = section_[key] ? static_cast<Value>(section_[key].number()) : otherwise;
    return true;
  }
  // One of several names, by its place among them.
  template <class Value>
  bool name(const char* key, Names names, Value& value, Value otherwise = {}) {
    value = otherwise;
    return !section_[key] || find(section_[key], names, value);
  }

  // What is missing stays as it is.
  bool text(const char* key, std::string& text) {
    text = section_[key].text(text);
    return true;
  }
  // For a document that wants lists of another length ignored.
  bool hasList(const char* key, size_t size) const { return section_[key].size() == static_cast<int>(size); }
  // Lists may go on beyond what is asked for.
  bool list(const char* key, std::span<int32_t> values) {
    const JsonValue list = section_[key];
    if (!list) return true;
    std::vector<int32_t> all(list.size());
    if (all.size() < values.size() || !list.read(all)) return false;
    std::copy_n(all.begin(), values.size(), values.begin());
    return true;
  }
  template <class Value>
  bool names(const char* key, Names names, std::span<Value> values) {
    const JsonValue list = section_[key];
    if (!list) return true;
    if (list.size() < static_cast<int>(values.size())) return false;
    for (size_t i = 0; i < values.size(); ++i)
      if (!find(list.item(static_cast<int>(i)), names, values[i])) return false;
    return true;
  }
  bool points(const char* key, std::span<std::array<int32_t, 2>> points) {
    const JsonValue list = section_[key];
    for (size_t i = 0; list && i < points.size(); ++i)
      if (!list.item(static_cast<int>(i)).read(points[i])) return false;
    return true;
  }

 private:
  template <class Value>
  static bool find(JsonValue text, Names names, Value& value) {
    for (size_t i = 0; i < names.size(); ++i)
      if (text.text() == names[i]) {
        value = static_cast<Value>(i);
        return true;
      }
    return false;
  }

  const JsonValue section_;
};

class ParamWriter {
 public:
  explicit ParamWriter(const char* section);

  template <class Value>
  bool value(const char* key, const Value& value, const Value& = {}) {
    if constexpr (std::is_same_v<Value, bool>)
      return add(key, value);
    else
      return add(key, static_cast<double>(value));
  }
  template <class Value>
  bool name(const char* key, Names names, const Value& value, const Value& = {}) {
    return this->text(key, names[static_cast<size_t>(value)]);
  }
  bool text(const char* key, const std::string& text);
  static bool hasList(const char*, size_t) { return true; }
  bool list(const char* key, std::span<const int32_t> values);
  template <class Value>
  bool names(const char* key, Names names, std::span<Value> values) {
    cJSON* list = addList(key);
    for (const Value& value : values)
      if (!append(list, names[static_cast<size_t>(value)])) return false;
    return true;
  }
  bool points(const char* key, std::span<const std::array<int32_t, 2>> points);

  std::string document() const;

 private:
  bool add(const char* key, bool value);
  bool add(const char* key, double value);
  cJSON* addList(const char* key);
  static bool append(cJSON* list, const char* text);

  const std::unique_ptr<cJSON, void (*)(cJSON*)> root_;
  cJSON* const section_;
};

// A document without the section changes nothing; after one that is damaged, or doesn't fit, all is as it was.
template <class Param>
Status readParam(const char* text, const char* section, Param& param) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  const JsonValue values = document.root()[section];
  if (!values) return {};
  ParamReader reader(values);
  Param read = param;
  if (!exchange(reader, read)) return Cause::kInvalid;
  param = read;
  return {};
}

// Empty when memory runs out.
template <class Param>
std::string writeParam(const char* section, Param param) {
  ParamWriter writer(section);
  return exchange(writer, param) ? writer.document() : "";
}

}  // namespace kelo
