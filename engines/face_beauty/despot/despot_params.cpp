/*
 * Builds the parameters of one face from JSON text. Two built-in documents are parsed once, the
 * first face's settings choose between them, the level then raises the contrast that a spot needs,
 * and the face's own switches come last. Reading goes through tables that pair each key with a
 * member, into a separate record that replaces the caller's only when everything fitted.
 * limitSpots() is a later step for faces that were found with little confidence.
 */
#include "engines/face_beauty/despot/despot_params.h"

#include <algorithm>
#include <utility>

#include "imagelib/base/built_in_param.h"
#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

// Lists have one value for each spot class, from the finest to the widest. A key works only if
// readDespotParam() looks it up by the same spelling; a misspelt one is passed over in silence and
// the member keeps its default.
constexpr const char* kDocument = R"({"deSpot": {
  "bDespotProtectMustache": false,
  "bDespotProtectTilak": false,
  "bDespotDeBlackhead": true,
  "bDespotDeBlacknevus": true,
  "bDespotProtectfreckle": false,
  "pyramidLevel": 3,
  "beardMapTh": 3,
  "beardRatioTh": 0.008,
  "spotMeanDifTh": [2, 2, 2],
  "protectValue": [10, 14, 14],
  "nevusMeanDifTh": 55,
  "nevusMinSize": 305,
  "spotMinSize": [1, 1, 1],
  "spotMaxSize": [100, 450, 500],
  "spotWHRatio": [0.2, 0.3, 0.4],
  "spotAreaRatio": [0.2, 0.3, 0.4],
  "spotDtDiffStrongTh": [40, 40, 40],
  "spotDtDiffWeakTh": [2, 3, 2],
  "dimpleMinSize": 500,
  "boxFilterR": 4,
  "diffBlurRadius": 2,
  "spotDilateR_Y": [3, 7, 9],
  "spotDilateR_UV": [2, 4, 5]}})";

// For callers in a hurry: spots that stand out less stay.
constexpr const char* kFastDocument = R"({"deSpot": {
  "bDespotProtectMustache": false,
  "bDespotProtectTilak": false,
  "bDespotDeBlackhead": true,
  "bDespotDeBlacknevus": true,
  "bDespotProtectfreckle": false,
  "pyramidLevel": 3,
  "beardMapTh": 15,
  "beardRatioTh": 0.01,
  "spotMeanDifTh": [10, 10, 10],
  "protectValue": [10, 10, 10],
  "nevusMeanDifTh": 40,
  "nevusMinSize": 205,
  "spotMinSize": [1, 1, 1],
  "spotMaxSize": [780, 780, 780],
  "spotWHRatio": [0.25, 0.25, 0.25],
  "spotAreaRatio": [0.25, 0.25, 0.25],
  "spotDtDiffStrongTh": [40, 40, 40],
  "spotDtDiffWeakTh": [10, 10, 10],
  "dimpleMinSize": 400,
  "boxFilterR": 4,
  "diffBlurRadius": 2,
  "spotDilateR_Y": [9, 9, 9],
  "spotDilateR_UV": [5, 5, 5]}})";

// A new parameter needs a member, an entry in the table of its type and a value in both documents.
// beardRatioTh is the only single fraction and is read without a table.
constexpr std::pair<const char*, bool DespotParam::*> kSwitches[] = {
    {"bDespotProtectMustache", &DespotParam::bDespotProtectMustache},
    {"bDespotProtectTilak", &DespotParam::bDespotProtectTilak},
    {"bDespotDeBlackhead", &DespotParam::bDespotDeBlackhead},
    {"bDespotDeBlacknevus", &DespotParam::bDespotDeBlacknevus},
    {"bDespotProtectfreckle", &DespotParam::bDespotProtectfreckle},
};

constexpr std::pair<const char*, int32_t DespotParam::*> kNumbers[] = {
    {"nevusMinSize", &DespotParam::nevusMinSize},     {"nevusMeanDifTh", &DespotParam::nevusMeanDifTh},
    {"dimpleMinSize", &DespotParam::dimpleMinSize},   {"beardMapTh", &DespotParam::beardMapTh},
    {"pyramidLevel", &DespotParam::pyramidLevel},     {"boxFilterR", &DespotParam::boxFilterR},
    {"diffBlurRadius", &DespotParam::diffBlurRadius},
};

constexpr std::pair<const char*, PerClass<int32_t> DespotParam::*> kLists[] = {
    {"spotDtDiffWeakTh", &DespotParam::spotDtDiffWeakTh}, {"spotDtDiffStrongTh", &DespotParam::spotDtDiffStrongTh},
    {"spotMeanDifTh", &DespotParam::spotMeanDifTh},       {"protectValue", &DespotParam::protectValue},
    {"spotMinSize", &DespotParam::spotMinSize},           {"spotMaxSize", &DespotParam::spotMaxSize},
    {"spotDilateR_Y", &DespotParam::spotDilateR_Y},       {"spotDilateR_UV", &DespotParam::spotDilateR_UV},
};

constexpr std::pair<const char*, PerClass<float> DespotParam::*> kRatios[] = {
    {"spotWHRatio", &DespotParam::spotWHRatio},
    {"spotAreaRatio", &DespotParam::spotAreaRatio},
};

// A missing list is fine and leaves the defaults, but a list of another length than kSpotClasses
// is refused, so four ratios fail instead of losing the last one.
bool readRatios(JsonValue list, PerClass<float>& ratios) {
  if (!list) return true;
  if (list.size() != kSpotClasses) return false;
  for (int i = 0; i < kSpotClasses; ++i) ratios[i] = static_cast<float>(list.item(i).real(ratios[i]));
  return true;
}

}  // namespace

Status readDespotParam(const char* text, DespotParam& param) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  const JsonValue section = document.root()["deSpot"];
  if (!section) return {};
  // Starts from the defaults and not from the caller's record, so what param held before never
  // mixes with what the document says.
  DespotParam read;
  for (const auto& [key, member] : kSwitches) read.*member = section[key].number(read.*member) != 0;
  for (const auto& [key, member] : kNumbers) read.*member = section[key].number(read.*member);
  for (const auto& [key, member] : kLists)
    if (section[key] && !section[key].read(read.*member)) return Cause::kInvalid;
  for (const auto& [key, member] : kRatios)
    if (!readRatios(section[key], read.*member)) return Cause::kInvalid;
  read.beardRatioTh = static_cast<float>(section["beardRatioTh"].real(read.beardRatioTh));
  // The cast to unsigned turns negative numbers into huge ones, so -1 ends at 5, just as 9 does,
  // while 0 and 1 become 2.
  read.pyramidLevel = static_cast<int32_t>(std::clamp(static_cast<uint32_t>(read.pyramidLevel), 2u, 5u));
  // Unlike the pyramid level, a radius out of range isn't clamped but fails the whole document.
  if (read.boxFilterR < 1 || read.boxFilterR > kLargestBoxRadius) return Cause::kInvalid;
  param = read;
  return {};
}

void limitSpots(float confidence, DespotParam& param) {
  constexpr float kCertain = 0.5f;
  if (confidence >= kCertain) return;
  // Falls from 1 at a confidence of 0.5 to 0 at kDoubtfulFace. For 0.3 it is 0.25 / 0.45, or about
  // 0.56, which turns a widest size of 500 into 277. Below kDoubtfulFace it is negative, and the
  // lower bound of 4 takes over.
  const float share = (confidence - kDoubtfulFace) / (kCertain - kDoubtfulFace);
  int32_t& widest = param.spotMaxSize[kSpotClasses - 1];
  widest = std::max(static_cast<int32_t>(share * static_cast<float>(widest)), 4);
}

DespotParam despotParamFor(const AdvancedDespotParam& advanced, int level, const AdvancedDespotParam& first) {
  // Parsed at the first call and only copied afterwards, so the changes below don't reach the next
  // face.
  static const DespotParam kThorough = builtInParam(readDespotParam, kDocument),
                           kFast = builtInParam(readDespotParam, kFastDocument);
  // Any value but 0 picks the fast thresholds, even with the advanced options off. The flag itself
  // is stricter and needs those options and exactly 1.
  DespotParam param = first.bOptPerformance ? kFast : kThorough;
  param.bOptPerformance = first.bEnAdvancedOption && first.bOptPerformance == 1;
  // Blends between 50 at level 0 and the document's threshold at level 100. From 2, level 50 gives
  // (2500 + 100) / 100 = 26. Levels outside the range leave the document's value.
  if (level >= 0 && level < 100)
    for (int32_t& threshold : param.spotMeanDifTh) threshold = (50 * (100 - level) + threshold * level) / 100;
  if (!advanced.bEnAdvancedOption) return param;

  const auto replace = [](bool& value, int32_t wanted) {
    // Other numbers than 0 and 1 mean no choice, and the document's value stays.
    if (wanted == 0 || wanted == 1) value = wanted == 1;
  };
  replace(param.bDespotProtectMustache, advanced.bDespotProtectMustache);
  replace(param.bDespotProtectTilak, advanced.bDespotProtectTilak);
  replace(param.bDespotDeBlackhead, advanced.bDespotDeBlackhead);
  replace(param.bDespotDeBlacknevus, advanced.bDespotDeBlacknevus);
  replace(param.bDespotProtectfreckle, advanced.bDespotProtectfreckle);
  return param;
}

}  // namespace kelo
