/*
 * Builds the JSON tree with cJSON: every field goes into one section below the root, and
 * document() prints the whole. When memory runs out cJSON returns null or false, which the methods
 * pass on as false.
 */
#include "engines/face_beauty/common/param_document.h"

#include <cjson/cJSON.h>

namespace kelo {

// The root owns the section and all that is added to it, so section_ is a plain pointer. It is set
// after root_ because members are initialised in the order of their declaration.
ParamWriter::ParamWriter(const char* section)
    : root_(cJSON_CreateObject(), cJSON_Delete), section_(cJSON_AddObjectToObject(root_.get(), section)) {}

bool ParamWriter::add(const char* key, bool value) { return cJSON_AddBoolToObject(section_, key, value); }
bool ParamWriter::add(const char* key, double value) { return cJSON_AddNumberToObject(section_, key, value); }

bool ParamWriter::text(const char* key, const std::string& text) {
  return cJSON_AddStringToObject(section_, key, text.c_str());
}

bool ParamWriter::list(const char* key, std::span<const int32_t> values) {
  return cJSON_AddItemToObject(section_, key, cJSON_CreateIntArray(values.data(), static_cast<int>(values.size())));
}

bool ParamWriter::points(const char* key, std::span<const std::array<int32_t, 2>> points) {
  cJSON* list = addList(key);
  for (const std::array<int32_t, 2>& point : points)
    if (!cJSON_AddItemToArray(list, cJSON_CreateIntArray(point.data(), 2))) return false;
  // Without points the loop has checked nothing, so the list itself tells whether it could be
  // made.
  return list;
}

cJSON* ParamWriter::addList(const char* key) { return cJSON_AddArrayToObject(section_, key); }

bool ParamWriter::append(cJSON* list, const char* text) { return cJSON_AddItemToArray(list, cJSON_CreateString(text)); }

std::string ParamWriter::document() const {
  // cJSON hands over the printed text, which has to be freed after it is copied into the string.
  const std::unique_ptr<char, decltype(&cJSON_free)> text(cJSON_Print(root_.get()), cJSON_free);
  return text ? text.get() : "";
}

}  // namespace kelo
