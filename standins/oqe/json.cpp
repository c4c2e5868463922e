/*
 * Writes and reads JSON documents held as cJSON trees. A writer or reader owns its root, and the
 * nodes it hands out are parts of that tree, so they must not be freed or used after it. Values
 * are written through setMember, which replaces a member of the same name, and dump prints the
 * tree to a file. Reading finds a node by a dotted path and converts it, with the caller's default
 * or a failure code when the node is missing or of another type.
 */
#include <cjson/cJSON.h>

#include <charconv>
#include <cmath>
#include <cstring>
#include <memory>
#include <utility>

#include "phone/oqe.h"

namespace oqe {
namespace {

constexpr int32_t kOk = 0;
constexpr int32_t kFailed = -1;

constexpr int kFloatDigits = 9;  // as many as tell any two floats apart

// The object owns the value, or nobody does when it can't be added.
int32_t setMember(JsonNode* object, const char* key, JsonNode* value) {
  // cJSON would append a second member of the same name, and lookups would go on finding the
  // first. A node handed out earlier for the replaced member is freed here and must not be used
  // again.
  cJSON_DeleteItemFromObjectCaseSensitive(object, key);
  // cJSON refuses a null object or value, so a failed creation or a null parent ends as kFailed
  // without a check in the callers.
  if (cJSON_AddItemToObject(object, key, value)) return kOk;
  cJSON_Delete(value);
  return kFailed;
}

// Numbers go into the document as text: cJSON's own are doubles, which lose the end of a time stamp in nanoseconds.
void append(std::string& text, int64_t value) { text += std::to_string(value); }

void append(std::string& text, float value) {
  if (!std::isfinite(value)) {
    text += "null";  // JSON has no other word for it
    return;
  }
  // The longest results, such as -1.23456789e-38, take 15 characters.
  char digits[24];
  // to_chars ignores the locale, so the decimal point stays a point, and it writes no ending zero,
  // so the length comes from the pointer it returns. 0.1f becomes 0.100000001.
  text.append(digits,
              std::to_chars(digits, std::end(digits), value, std::chars_format::general, kFloatDigits).ptr - digits);
}

template <class T>
int32_t setNumber(JsonNode* node, const char* key, T value) {
  std::string text;
  append(text, value);
  // Raw text is printed without quotes or escapes, so it has to be valid JSON already.
  return setMember(node, key, cJSON_CreateRaw(text.c_str()));
}

// Printed selects the append overload. An int32_t converts equally well to int64_t and to float,
// so passing it on directly would be ambiguous.
template <class Printed, class T>
int32_t setNumbers(JsonNode* node, const char* key, const T* values, int32_t count) {
  // With a count of zero or less the result is "[]" and values isn't touched, so it may be null.
  std::string text = "[";
  for (int32_t i = 0; i < count; ++i) {
    if (i) text += ", ";
    append(text, Printed{values[i]});
  }
  return setMember(node, key, cJSON_CreateRaw((text + "]").c_str()));
}

// cJSON holds valueint within the range of int, so a larger number reads as INT32_MAX.
void take(const JsonNode& number, int32_t& value) { value = number.valueint; }
void take(const JsonNode& number, float& value) { value = static_cast<float>(number.valuedouble); }

template <class T>
T numberOr(const JsonNode* node, T value) {
  // A null node, as from a missing key, isn't a number either and leaves the default.
  if (cJSON_IsNumber(node)) take(*node, value);
  return value;
}

template <class T>
int32_t getNumbers(const JsonNode* array, T* values, int32_t count) {
  if (!cJSON_IsArray(array) || count < 0) return kFailed;
  const JsonNode* item = array->child;
  for (int32_t i = 0; i < count; ++i, item = item->next) {
    // After the last element item is null, which fails here too, so an array shorter than count is
    // refused. The values before that point have already been written. A longer array passes, and
    // its rest is ignored.
    if (!cJSON_IsNumber(item)) return kFailed;
    take(*item, values[i]);
  }
  return kOk;
}

}  // namespace

JsonWriter::JsonWriter() : root_(cJSON_CreateObject()) {}
JsonWriter::~JsonWriter() { cJSON_Delete(root_); }

JsonNode* JsonWriter::root() { return root_; }

JsonNode* JsonWriter::newNode(JsonNode* parent, const char* name) {
  JsonNode* node = cJSON_CreateObject();
  // On failure setMember has already deleted the node, so its pointer must not leave this method.
  return setMember(parent, name, node) == kOk ? node : nullptr;
}

int32_t JsonWriter::setIntSubNode(JsonNode* node, const char* key, int32_t value) {
  return setNumber(node, key, int64_t{value});
}

int32_t JsonWriter::setLongSubNode(JsonNode* node, const char* key, int64_t value) {
  return setNumber(node, key, value);
}

int32_t JsonWriter::setFloatSubNode(JsonNode* node, const char* key, float value) {
  return setNumber(node, key, value);
}

int32_t JsonWriter::setStringSubNode(JsonNode* node, const char* key, const char* value) {
  return setMember(node, key, cJSON_CreateString(value ? value : ""));
}

int32_t JsonWriter::setIntSubArray(JsonNode* node, const char* key, const int32_t* values, int32_t count) {
  return setNumbers<int64_t>(node, key, values, count);
}

int32_t JsonWriter::setLongSubArray(JsonNode* node, const char* key, const int64_t* values, int32_t count) {
  return setNumbers<int64_t>(node, key, values, count);
}

int32_t JsonWriter::setFloatSubArray(JsonNode* node, const char* key, const float* values, int32_t count) {
  return setNumbers<float>(node, key, values, count);
}

int32_t JsonWriter::dump(const char* path) {
  const std::unique_ptr<char, decltype(&cJSON_free)> text(cJSON_Print(root_), cJSON_free);
  if (!text) return kFailed;
  const auto size = static_cast<int64_t>(strlen(text.get()));
  // A write cut short, as on a full disk, is a failure, though the file then holds the part that
  // was written.
  return FileOps::write(path, text.get(), size, false) == size ? kOk : kFailed;
}

JsonReader::JsonReader() : root_(nullptr) {}
JsonReader::~JsonReader() { cJSON_Delete(root_); }

JsonNode* JsonReader::load(const char* path) {
  // Nodes and strings from an earlier load end here. Clearing root_ first keeps the destructor
  // from deleting the old tree again when this load returns early.
  cJSON_Delete(std::exchange(root_, nullptr));
  const FileReader file(path);
  if (!file.getData()) return nullptr;
  // The zero that ends the text counts too, so that nothing but blanks may follow the document.
  root_ = cJSON_ParseWithLengthOpts(reinterpret_cast<const char*>(file.getData()),
                                    static_cast<size_t>(file.getSize()) + 1, nullptr, true);
  return root_;
}

// Takes one name per call: "face0.roll" finds "face0", then "roll" inside it. Where a name is
// missing, the null is passed on and cJSON's lookup gives null again. A member whose own name
// holds a dot can't be reached.
JsonNode* JsonReader::getNode(JsonNode* node, const char* key) {
  const char* dot = strchr(key, '.');
  if (!dot) return cJSON_GetObjectItemCaseSensitive(node, key);
  return getNode(cJSON_GetObjectItemCaseSensitive(node, std::string(key, dot).c_str()), dot + 1);
}

int32_t JsonReader::getIntSubData(JsonNode* node, const char* key, int32_t defaultValue) {
  return numberOr(getNode(node, key), defaultValue);
}

float JsonReader::getFloatSubData(JsonNode* node, const char* key, float defaultValue) {
  return numberOr(getNode(node, key), defaultValue);
}

// The text belongs to the tree, so it lasts until the next load or the end of the reader.
const char* JsonReader::getStringSubData(JsonNode* node, const char* key, const char* defaultValue) {
  const char* text = cJSON_GetStringValue(getNode(node, key));
  return text ? text : defaultValue;
}

int32_t JsonReader::getIntSubArray(JsonNode* node, const char* key, int32_t* values, int32_t count) {
  return getNumbers(getNode(node, key), values, count);
}

int32_t JsonReader::getFloatSubArray(JsonNode* node, const char* key, float* values, int32_t count) {
  return getNumbers(getNode(node, key), values, count);
}

}  // namespace oqe
