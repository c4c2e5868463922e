/*
 * Reads the feature's parameters from JSON and keeps one built-in set, made at the first call of
 * depouchParam().
 */
#include "engines/face_beauty/pouches/depouch_param.h"

#include "imagelib/base/built_in_param.h"
#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

constexpr const char* kDocument = R"({"Depouch": {"Enable": true, "Diffthrehold": 0}})";

}  // namespace

Status readDepouchParam(const char* text, DepouchParam& param) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  // A section replaces the whole record: with Diffthrehold alone, bEnable becomes false, whatever
  // it was before.
  if (const JsonValue section = document.root()["Depouch"])
    param = {section["Enable"].number() != 0, section["Diffthrehold"].number()};
  return {};
}

const DepouchParam& depouchParam() {
  static const DepouchParam kParam = builtInParam(readDepouchParam, kDocument);
  return kParam;
}

}  // namespace kelo
