/*
 * Finds values in JSON text by scanning for strings and brackets, without building a tree or
 * checking that the text is well formed. The lookups rest on scan(), which steps over strings
 * whole and tracks the depth, and on valueOf(), which tests whether a string is the wanted key. A
 * JsonText is a view, so the text it was made from must outlive it.
 */
#include "fenx/agtool/json_text.h"

#include <charconv>

namespace kelo {
namespace {

constexpr std::string_view kBlanks = " \t\r\n";

std::string_view withoutBlanks(std::string_view text) {
  const size_t begin = text.find_first_not_of(kBlanks);
  return begin == std::string_view::npos ? std::string_view() : text.substr(begin);
}

// The position after the string that begins at `start`.
size_t endOfString(std::string_view text, size_t start) {
  for (size_t i = start + 1; i < text.size(); ++i) {
    if (text[i] == '"') return i + 1;
    // Skips the escaped character, so that the middle quote in "a\"b" doesn't end the string.
    if (text[i] == '\\') ++i;
  }
  return text.size();
}

// Calls visit(position, depth) at each string and bracket outside of strings, until it returns true. Brackets count as
// inside themselves.
template <class Visit>
void scan(std::string_view text, Visit&& visit) {
  int depth = 0;
  for (size_t i = 0; i < text.size();) {
    const char c = text[i];
    if (c == '{' || c == '[') ++depth;
    if ((c == '"' || c == '{' || c == '}' || c == '[' || c == ']') && visit(i, depth)) return;
    if (c == '}' || c == ']') --depth;
    i = c == '"' ? endOfString(text, i) : i + 1;
  }
}

std::string_view valueOf(std::string_view text, size_t keyStart, std::string_view key) {
  // The key is compared as written, with escapes left undecoded. A string that matches but has no
  // colon after it is a value, not a key, and gives nothing.
  if (text[keyStart] != '"' || text.substr(keyStart + 1, key.size()) != key) return {};
  std::string_view rest = text.substr(keyStart + 1 + key.size());
  if (!rest.starts_with('"')) return {};
  rest = withoutBlanks(rest.substr(1));
  return rest.starts_with(':') ? withoutBlanks(rest.substr(1)) : std::string_view();
}

}  // namespace

JsonText::JsonText(std::string_view text) : text_(withoutBlanks(text)) {
  if (!isObject() && !isArray()) return;
  // If no closing bracket is found, the text stays whole, so an object that is cut off can still
  // be searched.
  scan(text_, [this](size_t i, int depth) {
    const bool closes = depth == 1 && (text_[i] == '}' || text_[i] == ']');
    if (closes) text_ = text_.substr(0, i + 1);
    return closes;
  });
}

JsonText JsonText::operator[](std::string_view key) const {
  std::string_view value;
  if (isObject()) {
    scan(text_, [&](size_t i, int depth) {
      if (depth == 1) value = valueOf(text_, i, key);
      return !value.empty();
    });
  }
  return JsonText(value);
}

JsonText JsonText::find(std::string_view key) const {
  std::string_view value;
  scan(text_, [&](size_t i, int) {
    value = valueOf(text_, i, key);
    return !value.empty();
  });
  return JsonText(value);
}

void JsonText::forEachObject(const std::function<bool(JsonText)>& visit) const {
  if (!isArray()) return;
  // The array itself is depth 1, so its own objects open at depth 2. In [1, {"a": {}}] the inner
  // object is at depth 3 and isn't visited.
  scan(text_, [&](size_t i, int depth) { return depth == 2 && text_[i] == '{' && !visit(JsonText(text_.substr(i))); });
}

std::optional<int32_t> JsonText::integer() const {
  int32_t value;
  // Reading stops at the first character that can't continue an integer, so 2.7 gives 2. A number
  // that doesn't fit 32 bits gives nothing.
  const auto result = std::from_chars(text_.data(), text_.data() + text_.size(), value);
  return result.ec == std::errc() ? std::optional(value) : std::nullopt;
}

std::optional<std::string> JsonText::string() const {
  if (!text_.starts_with('"')) return std::nullopt;
  std::string value;
  for (size_t i = 1; i < text_.size() && text_[i] != '"'; ++i) {
    // Drops the backslash and keeps the character after it as it stands; a text that ends in a
    // backslash ends the string there.
    if (text_[i] == '\\' && ++i == text_.size()) break;
    value += text_[i];
  }
  return value;
}

}  // namespace kelo
