// Records written as objects of a JSON document, whose keys are the names of the members.
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <string>

#include "phone/oqe.h"

namespace kelo {

// A member after its own name, for the calls below: record.add(FIELD(param, isoValue), FIELD(param, uiZoom)).
#define FIELD(record, member) #member, (record).member

class JsonRecord {
 public:
  explicit JsonRecord(oqe::JsonWriter& writer) : JsonRecord(writer, writer.root()) {}

  JsonRecord object(const char* key) { return {writer_, writer_.newNode(node_, key)}; }
  JsonRecord object(const std::string& key) { return object(key.c_str()); }

  // Takes any number of (key, value) pairs: numbers, texts, and arrays of numbers. A null text is an empty one.
  template <class Value, class... More>
  void add(const char* key, const Value& value, const More&... more) {
    set(key, value);
    if constexpr (sizeof...(more) > 0) add(more...);
  }

  void addArray(const char* key, const int32_t* values, int32_t count) {
    writer_.setIntSubArray(node_, key, values, count);
  }
  void addArray(const char* key, const uint32_t* values, int32_t count) {
    addArray(key, reinterpret_cast<const int32_t*>(values), count);
  }
  void addArray(const char* key, const int64_t* values, int32_t count) {
    writer_.setLongSubArray(node_, key, values, count);
  }
  void addArray(const char* key, const float* values, int32_t count) {
    writer_.setFloatSubArray(node_, key, values, count);
  }

  // As add, with each list of numbers as one text, which keeps the document readable.
  template <class... More>
  void addText(const char* key, std::span<const int32_t> values, const More&... more) {
    std::string text;
    for (const int32_t value : values) {
      if (!text.empty()) text += ' ';
      text += std::to_string(value);
    }
    set(key, text);
    if constexpr (sizeof...(more) > 0) addText(more...);
  }

  // Entries of int32_t fields, field by field: one text with the values of all entries. The keys name the fields in
  // their order.
  template <class Entry, size_t kEntries, size_t kFields>
  void addColumns(const char* const (&keys)[kFields], const Entry (&entries)[kEntries], int32_t count) {
    using Row = std::array<int32_t, kFields>;
    const size_t used = std::clamp<int32_t>(count, 0, kEntries);
    for (size_t field = 0; field < kFields; ++field) {
      std::array<int32_t, kEntries> column;
      for (size_t i = 0; i < used; ++i) column[i] = std::bit_cast<Row>(entries[i])[field];
      addText(keys[field], {column.data(), used});
    }
  }

 private:
  JsonRecord(oqe::JsonWriter& writer, oqe::JsonNode* node) : writer_(writer), node_(node) {}

  void set(const char* key, int32_t value) { writer_.setIntSubNode(node_, key, value); }
  void set(const char* key, uint32_t value) { set(key, static_cast<int32_t>(value)); }
  void set(const char* key, uint8_t value) { set(key, int32_t{value}); }
  void set(const char* key, int64_t value) { writer_.setLongSubNode(node_, key, value); }
  void set(const char* key, float value) { writer_.setFloatSubNode(node_, key, value); }
  void set(const char* key, const char* text) { writer_.setStringSubNode(node_, key, text ? text : ""); }
  void set(const char* key, const std::string& text) { set(key, text.c_str()); }
  template <class Number, size_t N>
  void set(const char* key, const Number (&values)[N]) {
    addArray(key, values, N);
  }

  oqe::JsonWriter& writer_;
  oqe::JsonNode* node_;
};

}  // namespace kelo
