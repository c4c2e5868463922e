/*
 * Wraps cJSON's node pointers in small values whose lookups can be chained: a lookup on a null
 * node gives null again, and the type tests are false for it, so a missing key ends in the
 * caller's fallback. Text views point into the document's tree.
 */
#include "imagelib/base/json_document.h"

#include <cjson/cJSON.h>

#include <algorithm>

namespace kelo {

JsonValue JsonValue::operator[](const char* key) const { return JsonValue(cJSON_GetObjectItem(node_, key)); }

JsonValue JsonValue::item(int index) const { return JsonValue(cJSON_GetArrayItem(node_, index)); }

int JsonValue::size() const { return cJSON_IsArray(node_) ? cJSON_GetArraySize(node_) : 0; }

int32_t JsonValue::number(int32_t otherwise) const {
  // cJSON gives booleans types of their own, which the number test below would turn away.
  if (cJSON_IsBool(node_)) return cJSON_IsTrue(node_);
  return cJSON_IsNumber(node_) ? node_->valueint : otherwise;
}

double JsonValue::real(double otherwise) const { return cJSON_IsNumber(node_) ? node_->valuedouble : otherwise; }

std::string_view JsonValue::text(std::string_view otherwise) const {
  return cJSON_IsString(node_) && node_->valuestring ? node_->valuestring : otherwise;
}

bool JsonValue::read(std::span<int32_t> values) const {
  if (size() != static_cast<int>(values.size())) return false;
  // Each item is checked before the first is written, so [3, "4"] leaves the values untouched.
  for (const cJSON* item = node_->child; item; item = item->next)
    if (!cJSON_IsNumber(item)) return false;
  const cJSON* item = node_->child;
  for (int32_t& value : values) {
    value = item->valueint;
    item = item->next;
  }
  return true;
}

JsonDocument::JsonDocument(const char* text) : tree_(text ? cJSON_Parse(text) : nullptr) {}

void JsonDocument::Delete::operator()(cJSON* tree) const { cJSON_Delete(tree); }

}  // namespace kelo
