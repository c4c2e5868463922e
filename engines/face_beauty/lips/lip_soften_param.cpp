/*
 * Mixes the lip soften's parameters for a level out of two built-in JSON documents, and turns such
 * parameters into JSON and back. The built-in documents are read once, by the same
 * readLipSoftenParam that callers use. In exchange the number of levels has to be settled first,
 * because the lists are measured by it.
 */
#include "engines/face_beauty/lips/lip_soften_param.h"

#include <span>

#include "engines/face_beauty/common/param_document.h"
#include "imagelib/base/built_in_param.h"

namespace kelo {
namespace {

// For level 50.
constexpr const char* kMild = R"({"lipSoften": {
  "bDeLipWrinkles": true,
  "currentPyNum": 3,
  "NLFilterType": ["NL_8", "SNL_8", "NL_8"],
  "NLLevel": [0, 20, 60],
  "NLNoiseLevel": [0, 70, 40],
  "guideLevel": [4, 0, 0],
  "guideRadius": [12, 0, 0]}})";

// For level 100.
constexpr const char* kStrong = R"({"lipSoften": {
  "bDeLipWrinkles": true,
  "currentPyNum": 3,
  "NLFilterType": ["NL_8", "SNL_8", "NL_8"],
  "NLLevel": [0, 90, 80],
  "NLNoiseLevel": [0, 90, 30],
  "guideLevel": [50, 0, 0],
  "guideRadius": [12, 0, 0]}})";

constexpr const char* kSection = "lipSoften";

}  // namespace

template <class Fields>
bool exchange(Fields& fields, LipSoftenParam& param) {
  // The present value is also the fallback, so a missing key changes nothing. The range is checked
  // before the spans below take that many elements of the arrays.
  if (!fields.value("bDeLipWrinkles", param.bDeLipWrinkles, param.bDeLipWrinkles) ||
      !fields.value("currentPyNum", param.currentPyNum, param.currentPyNum) || param.currentPyNum < 1 ||
      param.currentPyNum > LipSoftenParam::kMaxLevels)
    return false;
  const auto levels = static_cast<size_t>(param.currentPyNum);
  // Lists of another length are left out.
  const auto list = [&](const char* key, LipSoftenParam::PerLevel<int32_t>& values) {
    return !fields.hasList(key, levels) || fields.list(key, std::span(values).first(levels));
  };
  const std::span filters = std::span(param.NLFilterType).first(levels);
  // A name that isn't known fails the whole read, while a list of the wrong length is only passed
  // over.
  if (fields.hasList("NLFilterType", levels) && !fields.names("NLFilterType", kFilterNames, filters)) return false;
  return list("NLLevel", param.NLLevel) && list("NLNoiseLevel", param.NLNoiseLevel) &&
         list("guideLevel", param.guideLevel) && list("guideRadius", param.guideRadius);
}

Status readLipSoftenParam(const char* text, LipSoftenParam& param) {
  return JsonDocument(text).root()[kSection] ? readParam(text, kSection, param) : Cause::kInvalid;
}

std::string lipSoftenParamToJson(const LipSoftenParam& param) { return writeParam(kSection, param); }

LipSoftenParam lipSoftenParamFor(int level) {
  static const LipSoftenParam mild = builtInParam(readLipSoftenParam, kMild),
                              strong = builtInParam(readLipSoftenParam, kStrong);
  // The flag, the filter types and the guide radius are the same in both documents, so this copy
  // brings them along unmixed.
  LipSoftenParam param = mild;
  const auto mix = [level](int from, int to) {
    // In whole numbers, rounded down: at level 25 a mild 20 gives 20 * 25 / 50 = 10, and at 75
    // mild 20 and strong 90 give (25 * 20 + 25 * 90) / 50 = 55.
    return level < 50 ? from * level / 50 : ((100 - level) * from + (level - 50) * to) / 50;
  };
  for (int i = 0; i < param.currentPyNum; ++i) {
    param.NLLevel[i] = mix(mild.NLLevel[i], strong.NLLevel[i]);
    param.guideLevel[i] = mix(mild.guideLevel[i], strong.guideLevel[i]);
    // Up to level 50 the noise level stays that of the mild document; only the strengths fade
    // towards 0.
    if (level > 50) param.NLNoiseLevel[i] = mix(mild.NLNoiseLevel[i], strong.NLNoiseLevel[i]);
  }
  return param;
}

}  // namespace kelo
