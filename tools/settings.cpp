/*
 * Reads a settings file, refuses what breaks the library's schema, and produces JSON text with
 * only some of the changes asked for. The constructor parses the file into tree_, checks it, then
 * walks it to list the wishes. withWishes walks a copy in the same order, so its count means the
 * first names of that list. tree_ keeps its content after parsing, and the later walks rely on the
 * types that the check established.
 */
#include "tools/settings.h"

#include <cjson/cJSON.h>

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <sstream>
#include <stdexcept>
#include <string_view>

#include "kelo/fenx_agtool.h"

namespace kelo {
namespace {

// cJSON returns null for a null object or a missing key, so calls can be nested without checks
// between them.
cJSON* memberOf(const cJSON* object, const char* key) { return cJSON_GetObjectItemCaseSensitive(object, key); }

// A list with an entry for each person.
cJSON* peopleOf(const cJSON* settings) { return memberOf(memberOf(settings, "beautyParam"), "BeautyParams"); }

std::string nameIn(const std::string& parent, const cJSON* member) {
  return parent.empty() ? member->string : parent + "." + member->string;
}

std::string nameIn(const std::string& list, int index) { return list + "[" + std::to_string(index) + "]"; }

std::string textOf(const cJSON* value) {
  const std::unique_ptr<char, decltype(&cJSON_free)> text(cJSON_PrintUnformatted(value), cJSON_free);
  return text.get();
}

// Compares settings with the keywords that the library's schema uses.
class SchemaCheck {
 public:
  explicit SchemaCheck(const cJSON* schema) : schema_(schema) {}

  void check(const cJSON* value, const cJSON* rule, const std::string& name) {
    if (const cJSON* reference = memberOf(rule, "$ref")) {
      const std::string_view path = reference->valuestring;
      // Only the part after the last slash counts: "#/definitions/X" gives "X". It runs to the end
      // of the C string, so data() is still null-terminated.
      rule = memberOf(memberOf(schema_, "definitions"), path.substr(path.rfind('/') + 1).data());
    }
    if (const cJSON* type = memberOf(rule, "type"); type && !isA(type->valuestring, value, name)) return;
    checkValue(value, rule, name);
    if (cJSON_IsObject(value)) checkMembers(value, rule, name);
    if (cJSON_IsArray(value)) {
      int index = 0;
      for (const cJSON* entry = value->child; entry; entry = entry->next)
        check(entry, memberOf(rule, "items"), nameIn(name, index++));
    }
  }

  const std::vector<std::string>& complaints() const { return complaints_; }

 private:
  void complain(const std::string& name, const std::string& complaint) {
    complaints_.push_back((name.empty() ? "the text" : name) + complaint);
  }

  bool isA(std::string_view type, const cJSON* value, const std::string& name) {
    struct Type {
      std::string_view name;
      bool fits;
      const char* words;
    };
    // Types outside this table count as fitting. 3.0 is a whole number here, 3.5 isn't.
    for (const Type& known :
         {Type{"object", cJSON_IsObject(value) != 0, "an object"}, Type{"array", cJSON_IsArray(value) != 0, "a list"},
          Type{"integer", cJSON_IsNumber(value) && std::trunc(value->valuedouble) == value->valuedouble,
               "a whole number"}}) {
      if (known.name != type || known.fits) continue;
      complain(name, std::string(" must be ") + known.words + ", not " + textOf(value));
      return false;
    }
    return true;
  }

  void checkValue(const cJSON* value, const cJSON* rule, const std::string& name) {
    const cJSON *least = memberOf(rule, "minimum"), *most = memberOf(rule, "maximum");
    if (least && value->valuedouble < least->valuedouble) complain(name, " must be at least " + textOf(least));
    if (most && value->valuedouble > most->valuedouble) complain(name, " must be at most " + textOf(most));
    const cJSON* length = memberOf(rule, "maxItems");
    if (length && cJSON_GetArraySize(value) > length->valueint)
      complain(name, " must have at most " + textOf(length) + " entries");
    if (const cJSON* choices = memberOf(rule, "enum")) {
      const cJSON* choice = choices->child;
      while (choice && !cJSON_Compare(choice, value, 1)) choice = choice->next;
      if (!choice) complain(name, " must be one of " + textOf(choices));
    }
  }

  // The first loop finds members that the rule doesn't list, the second those that it requires but
  // are absent. Without "properties" in the rule, every member is unknown.
  void checkMembers(const cJSON* object, const cJSON* rule, const std::string& name) {
    const cJSON *known = memberOf(rule, "properties"), *required = memberOf(rule, "required");
    for (const cJSON* member = object->child; member; member = member->next) {
      const std::string memberName = nameIn(name, member);
      if (const cJSON* memberRule = memberOf(known, member->string))
        check(member, memberRule, memberName);
      else
        complain(memberName, " is unknown");
    }
    for (const cJSON* key = required ? required->child : nullptr; key; key = key->next)
      if (!memberOf(object, key->valuestring)) complain(name, std::string(" lacks ") + key->valuestring);
  }

  const cJSON* schema_;
  std::vector<std::string> complaints_;
};

std::string readSchema() {
  // The first call, without a buffer, asks for the size. A negative or zero answer becomes 1, so
  // the cast can't yield a huge length and the second call decides about failure.
  std::string schema(static_cast<size_t>(std::max(keloFenxAGToolGetJsonSchema(nullptr, 0), 1)), '\0');
  if (keloFenxAGToolGetJsonSchema(schema.data(), static_cast<int32_t>(schema.size())) < 0)
    throw std::runtime_error("the library has no schema of its settings");
  return schema;
}

// A level, makeup of one kind, a retouch without levels or the background's blur: what asks for one change, with all of
// its members.
bool isOneChange(const cJSON* member) {
  // Needs a named member, which filterWishes makes sure of: list entries have a null string. A
  // gtrParam with levels isn't one change, as each level is one.
  const std::string_view name = member->string;
  return cJSON_IsNumber(member) || memberOf(member, "intensity") || (name == "gtrParam" && !member->child) ||
         name == "bokehParam";
}

// What is absent doesn't speak against a change: an empty gtrParam is wanted, while an intensity
// or aperture of 0 makes its change unwanted.
bool isWanted(const cJSON* change) {
  if (cJSON_IsNumber(change)) return change->valueint != 0;
  const cJSON *intensity = memberOf(change, "intensity"), *aperture = memberOf(change, "aperture");
  return (!intensity || intensity->valueint != 0) && (!aperture || aperture->valueint != 0);
}

// Takes out the wanted changes for which keep(name) is false. Levels become 0: some of a retouch have other defaults.
void filterWishes(cJSON* node, const std::string& name, const std::function<bool(const std::string&)>& keep) {
  int index = 0;
  for (cJSON *member = node->child, *next; member; member = next) {
    // Taken first, because the member may be deleted below.
    next = member->next;
    const std::string memberName = member->string ? nameIn(name, member) : nameIn(name, index++);
    // Numbers under "face" say where a person is, so they are neither counted nor set to 0.
    const bool isPlace = member->string && std::string_view(member->string) == "face";
    if (isPlace) continue;
    // List entries are entered but not removed themselves, so the indexes in names stay the same.
    if (!member->string || !isOneChange(member))
      filterWishes(member, memberName, keep);
    else if (!isWanted(member) || keep(memberName))
      continue;
    else if (cJSON_IsNumber(member))
      cJSON_SetNumberValue(member, 0);
    else
      cJSON_Delete(cJSON_DetachItemViaPointer(node, member));
  }
}

void scalePlaces(cJSON* node, double scale) {
  for (cJSON* member = node->child; member; member = member->next) {
    const std::string_view name = member->string ? member->string : "";
    if (name != "rect" && name != "focusPt") {
      scalePlaces(member, scale);
      continue;
    }
    // Each number is rounded by itself, halves away from zero: 101 at scale 0.5 becomes 51.
    for (cJSON* number = member->child; number; number = number->next)
      cJSON_SetNumberValue(number, std::round(number->valuedouble * scale));
  }
}

}  // namespace

void Settings::Delete::operator()(cJSON* tree) const { cJSON_Delete(tree); }

Settings::Settings(const std::string& path) : path_(path) {
  std::ifstream file(path);
  std::stringstream text;
  // Inserting no characters also sets the fail bit, so an empty file is reported here like a
  // missing one.
  if (!(text << file.rdbuf())) throw std::runtime_error(path + ": cannot be read");
  const std::string json = text.str();
  const char* end = nullptr;
  tree_.reset(cJSON_ParseWithOpts(json.c_str(), &end, 1));
  if (!tree_) throw std::runtime_error(path + ": not JSON from byte " + std::to_string(end - json.c_str()) + " on");

  const std::unique_ptr<cJSON, Delete> schema(cJSON_Parse(readSchema().c_str()));
  SchemaCheck check(schema.get());
  check.check(tree_.get(), schema.get(), "");
  if (!check.complaints().empty()) throw std::runtime_error(lines(check.complaints()));
  // The answer is always true, so this pass only collects names and leaves the tree as it is.
  filterWishes(tree_.get(), "", [this](const std::string& wish) {
    wishes_.push_back(wish);
    return true;
  });
  // A gtrParam whose levels are all 0 yields no wishes but is still accepted.
  if (wishes_.empty() && !retouchWithoutWishes()) throw std::runtime_error(path + ": asks for nothing");
}

bool Settings::isForAnybody() const {
  const cJSON* people = peopleOf(tree_.get());
  return cJSON_GetArraySize(people) == 1 && !memberOf(memberOf(people->child, "face"), "rect");
}

std::string Settings::withWishes(size_t count, double scale) const {
  const std::unique_ptr<cJSON, Delete> copy(cJSON_Duplicate(tree_.get(), 1));
  size_t seen = 0;
  // With count 2, the third and later wishes become 0 or are removed. This comes before the copies
  // are added, so count refers to one entry's wishes and its copies get the same.
  filterWishes(copy.get(), "", [&](const std::string&) { return seen++ < count; });
  scalePlaces(copy.get(), scale);
  cJSON* people = peopleOf(copy.get());
  // Starts at 1 for the entry that is already there: people_ = 3 adds two copies of it.
  // kFenxBeautyFaces caps the total.
  for (size_t i = 1; i < std::min<size_t>(people_, kFenxBeautyFaces); ++i)
    cJSON_AddItemToArray(people, cJSON_Duplicate(people->child, 1));
  return textOf(copy.get());
}

// withWishes(0) sets levels to 0 but leaves the gtrParam around them, so its name stays in the
// text. An empty gtrParam is a wish itself and is gone by then.
bool Settings::retouchWithoutWishes() const { return withWishes(0).find("\"gtrParam\"") != std::string::npos; }

std::vector<Settings::Place> Settings::facePlaces() const {
  std::vector<Place> places;
  const cJSON* faces = peopleOf(tree_.get());
  int index = 0;
  // index also advances past entries without a rect, so the names match the positions in the file.
  for (const cJSON* face = faces ? faces->child : nullptr; face; face = face->next, ++index) {
    const cJSON* rect = memberOf(memberOf(face, "face"), "rect");
    if (!rect) continue;
    const auto number = [&](const char* key) { return int64_t{memberOf(rect, key)->valueint}; };
    // In 64 bits left + width can't overflow; x = 100 and width = 50 give right = 150, one past
    // the last pixel.
    const int64_t left = number("x"), top = number("y");
    places.push_back({nameIn("beautyParam.BeautyParams", index) + ".face.rect", left, top, left + number("width"),
                      top + number("height")});
  }
  return places;
}

std::string Settings::lines(const std::vector<std::string>& complaints) const {
  std::string text;
  for (const std::string& complaint : complaints) text += (text.empty() ? "" : "\n") + path_ + ": " + complaint;
  return text;
}

}  // namespace kelo
