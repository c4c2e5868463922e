/*
 * Turns the "FacialStereo" section of a JSON text into a parameter record. Values are gathered in
 * a local record and handed over once the number of templates, the merge types and the image
 * format have passed. The built-in record comes from the same reader.
 */
#include "engines/face_beauty/stereo/stereo_param.h"

#include <string_view>

#include "imagelib/base/built_in_param.h"
#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

constexpr const char* kDocument = R"({"FacialStereo": {"TemplNumber": 2, "MergeLevel": [60, 60]}})";

// What documents may ask for. The templates are merged in one way and into one format, whatever they say.
constexpr std::string_view kMergeTypes[] = {"MULTIPLY",         "ALPHA", "SOFTLIGHT", "LIGHTNESS", "AlphaWithMean",
                                            "AlphaWithMeanMax", "SCREEN"};
constexpr std::string_view kFormats[] = {"NV21", "RGB", "BGR", "YV12"};

bool isOneOf(std::span<const std::string_view> names, std::string_view name) {
  return std::ranges::find(names, name) != names.end();
}

}  // namespace

Status readFacialStereoParam(const char* text, FacialStereoParam& param) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  const JsonValue section = document.root()["FacialStereo"];
  if (!section) return {};
  FacialStereoParam read = {.templNumber = section["TemplNumber"].number()};
  // Must come before the loop, which uses this number as its bound for the four merge levels.
  if (read.templNumber < 0 || read.templNumber > FacialStereoParam::kMostTemplates) return Cause::kInvalid;
  const JsonValue types = section["MergeType"], levels = section["MergeLevel"];
  for (int i = 0; i < read.templNumber; ++i) {
    if (types && !isOneOf(kMergeTypes, types.item(i).text())) return Cause::kInvalid;
    // Levels are stored without a look at their range, so 101 gets through here and it is
    // areLevelsValid() that refuses it.
    read.mergeLevel[i] = levels.item(i).number();
  }
  if (!isOneOf(kFormats, section["ImgFormat"].text(kFormats[0]))) return Cause::kInvalid;
  param = read;
  return {};
}

const FacialStereoParam& facialStereoParam() {
  // Parsed at the first call; later calls return the same record.
  static const FacialStereoParam kParam = builtInParam(readFacialStereoParam, kDocument);
  return kParam;
}

}  // namespace kelo
