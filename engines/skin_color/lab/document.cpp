/*
 * Reads from a JSON section how many light maps the Lab engine has, and gives the answer of the
 * built-in document, which is parsed on the first call and kept.
 */
#include "engines/skin_color/lab/document.h"

#include "imagelib/base/built_in_param.h"
#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

constexpr char kDocument[] = R"({"SkinColorLab": {"Enable": true, "TemplNumber": 1, "ImgFormat": "NV21"}})";

}  // namespace

const SkinColorLabConfig& skinColorLabConfig() {
  static const SkinColorLabConfig config = builtInParam(parseSkinColorLab, kDocument);
  return config;
}

Status parseSkinColorLab(const char* text, SkinColorLabConfig& config) {
  const JsonDocument document(text);
  if (!document.root()) return Cause::kInvalid;
  const JsonValue section = document.root()["SkinColorLab"];
  if (!section) return {};
  // A disabled section counts as 0 maps, so its TemplNumber isn't checked.
  const int32_t maps = section["Enable"].number() ? section["TemplNumber"].number() : 0;
  if (maps < 0 || maps > 1 || section["ImgFormat"].text("NV21") != "NV21") return Cause::kInvalid;
  config.lightMaps = maps;
  return {};
}

}  // namespace kelo
