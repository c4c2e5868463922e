/*
 * Turns a JSON text into blush settings by looking up the name of its merge type in a fixed table,
 * and parses the built-in text once to serve the defaults. The record is assigned as a whole after
 * the last check has passed, so a failure leaves the caller's old values in place.
 */
#include "engines/face_beauty/blush/blush_param.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "imagelib/base/built_in_param.h"
#include "imagelib/base/json_document.h"
#include "kelo/blend.h"

namespace kelo {
namespace {

constexpr const char* kDocument = R"({"Blush": {"Enable": true, "MergeType": "DARKEN"}})";

// Not one of the blend modes that have a name here: MULTIPLY_AUTO is a valid setting, but nothing
// gets blended for it.
constexpr uint32_t kMergeNothing = 2;
constexpr std::pair<std::string_view, uint32_t> kMergeTypes[] = {{"MULTIPLY", kMergeMultiply},
                                                                 {"MULTIPLY_AUTO", kMergeNothing},
                                                                 {"SOFTLIGHT", kMergeSoftLight},
                                                                 {"DARKEN", kMergeDarken},
                                                                 {"OVERLAY", kMergeOverlay}};

}  // namespace

Status readBlushParam(const char* text, FBBlushParam& param) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  const JsonValue section = document.root()["Blush"];
  if (!section) return {};
  // A section without a merge type counts as MULTIPLY, while a name that the table lacks is an
  // error.
  const auto* type = std::ranges::find(kMergeTypes, section["MergeType"].text("MULTIPLY"),
                                       &std::pair<std::string_view, uint32_t>::first);
  if (type == std::end(kMergeTypes)) return Cause::kInvalid;
  param = {section["Enable"].number() != 0, type->second};
  return {};
}

const FBBlushParam& blushParam() {
  // Parsed on the first call; later calls return the same object.
  static const FBBlushParam kParam = builtInParam(readBlushParam, kDocument);
  return kParam;
}

}  // namespace kelo
