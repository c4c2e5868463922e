/*
 * Reads the tool's settings by searching the text for tags, without building a tree: where an
 * element stands does not matter, and the first complete match counts. Paths are the text of
 * elements, sizes of the face tiers are attributes.
 */
#include "fenx/agtool/agtool_config.h"

#include <charconv>
#include <string_view>

namespace kelo {
namespace {

// The text between <name> and </name>, without blanks around it.
std::optional<std::string> elementText(std::string_view text, const std::string& name) {
  const size_t start = text.find("<" + name + ">");
  if (start == std::string_view::npos) return std::nullopt;
  // The 2 stands for the angle brackets. Cutting here also keeps a closing tag further up from
  // being found.
  text.remove_prefix(start + name.size() + 2);
  const size_t end = text.find("</" + name + ">");
  if (end == std::string_view::npos) return std::nullopt;
  text = text.substr(0, end);
  constexpr std::string_view kBlanks = " \t\r\n";
  const size_t first = text.find_first_not_of(kBlanks);
  // Only blanks: the element is there but empty, which differs from a missing one.
  if (first == std::string_view::npos) return std::string();
  return std::string(text.substr(first, text.find_last_not_of(kBlanks) + 1 - first));
}

// The attributes of <name ...>.
std::string_view elementAttributes(std::string_view text, const std::string& name) {
  const std::string opening = "<" + name;
  for (size_t start = text.find(opening); start != std::string_view::npos; start = text.find(opening, start + 1)) {
    const std::string_view rest = text.substr(start + opening.size());
    // The name must end here, or a longer one that begins alike would match.
    if (rest.find_first_of(" \t\r\n/>") == 0) return rest.substr(0, rest.find('>'));
  }
  return {};
}

void readAttribute(std::string_view attributes, const std::string& name, int32_t& value) {
  const std::string opening = name + "=\"";
  const size_t start = attributes.find(opening);
  if (start == std::string_view::npos) return;
  const char* number = attributes.data() + start + opening.size();
  // Stops at the closing quote. Without a number, or with one too large for 32 bits, the value
  // stays as it was.
  std::from_chars(number, attributes.data() + attributes.size(), value);
}

}  // namespace

std::optional<AGToolSettings> parseAGToolConfig(const std::string& text) {
  AGToolSettings settings;
  bool found = false;
  const auto read = [&](const char* name, std::string& path) {
    const std::optional<std::string> value = elementText(text, name);
    // One element suffices, even an empty one; missing paths become empty.
    found |= value.has_value();
    path = value.value_or("");
  };
  read("gtrConfPath", settings.gtrConfPath);
  read("depthConfPath", settings.depthConfPath);
  read("bokehConfPath", settings.bokehConfPath);
  read("aiRefineConfPath", settings.aiRefineConfPath);
  read("makeupBaseDir", settings.makeupBaseDir);
  // Tiers alone do not make a configuration.
  if (!found) return std::nullopt;

  constexpr const char* kTierNames[kFaceTiers] = {"minFace", "midFace", "maxFace", "supFace"};
  for (int i = 0; i < kFaceTiers; ++i) {
    const std::string_view attributes = elementAttributes(text, kTierNames[i]);
    // A missing tier or attribute leaves the size that the settings began with.
    readAttribute(attributes, "minSize", settings.faceTiers[i].minSize);
    readAttribute(attributes, "minWid", settings.faceTiers[i].minWid);
    readAttribute(attributes, "minHei", settings.faceTiers[i].minHei);
  }
  return settings;
}

}  // namespace kelo
