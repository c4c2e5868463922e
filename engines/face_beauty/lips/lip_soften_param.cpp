#include "engines/face_beauty/lips/lip_soften_param.h"

#include <algorithm>
#include <span>
#include <string_view>
#include <utility>

#include "engines/face_beauty/common/built_in_param.h"
#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

// For level 50.
constexpr const char* kMild = R"({"lipSoften": {
  "currentPyNum": 3,
  "NLFilterType": ["NL_8", "SNL_8", "NL_8"],
  "NLLevel": [0, 20, 60],
  "NLNoiseLevel": [0, 70, 40],
  "guideLevel": [4, 0, 0],
  "guideRadius": [12, 0, 0]}})";

// For level 100.
constexpr const char* kStrong = R"({"lipSoften": {
  "currentPyNum": 3,
  "NLFilterType": ["NL_8", "SNL_8", "NL_8"],
  "NLLevel": [0, 90, 80],
  "NLNoiseLevel": [0, 90, 30],
  "guideLevel": [50, 0, 0],
  "guideRadius": [12, 0, 0]}})";

constexpr std::string_view kFilters[] = {"NONE", "NL_4", "NL_8", "SNL_4", "SNL_8"};

constexpr std::pair<const char*, LipSoftenParam::PerLevel<int32_t> LipSoftenParam::*> kLists[] = {
    {"NLLevel", &LipSoftenParam::NLLevel},
    {"NLNoiseLevel", &LipSoftenParam::NLNoiseLevel},
    {"guideLevel", &LipSoftenParam::guideLevel},
    {"guideRadius", &LipSoftenParam::guideRadius},
};

}  // namespace

Status ParseJson(const char* text, LipSoftenParam& param) {
  const JsonDocument document(text);
  const JsonValue section = document.root()["lipSoften"];
  LipSoftenParam read;
  read.currentPyNum = section["currentPyNum"].number();
  if (read.currentPyNum < 1 || read.currentPyNum > LipSoftenParam::kMaxLevels) return Cause::kInvalid;
  for (int i = 0; i < read.currentPyNum; ++i) {
    const auto* filter = std::ranges::find(kFilters, section["NLFilterType"].item(i).text("NONE"));
    if (filter == std::end(kFilters)) return Cause::kInvalid;
    read.NLFilterType[i] = static_cast<int32_t>(filter - kFilters);
  }
  for (const auto& [key, member] : kLists) section[key].read(std::span(read.*member).first(read.currentPyNum));
  param = read;
  return {};
}

LipSoftenParam lipSoftenLoadParam(int level) {
  static const LipSoftenParam mild = builtInParam(ParseJson, kMild), strong = builtInParam(ParseJson, kStrong);
  LipSoftenParam param = mild;
  const auto mix = [level](int from, int to) {
    return level < 50 ? from * level / 50 : ((100 - level) * from + (level - 50) * to) / 50;
  };
  for (int i = 0; i < param.currentPyNum; ++i) {
    param.NLLevel[i] = mix(mild.NLLevel[i], strong.NLLevel[i]);
    param.guideLevel[i] = mix(mild.guideLevel[i], strong.guideLevel[i]);
    if (level > 50) param.NLNoiseLevel[i] = mix(mild.NLNoiseLevel[i], strong.NLNoiseLevel[i]);
  }
  return param;
}

}  // namespace kelo
