/*
 * Translates the soften's parameters to and from their document section. One template, exchange(),
 * names each field once and serves both directions, depending on the `fields` it is given, so
 * reading and writing can't drift apart. It handles the single values first and then leaves the
 * lists to exchangeLists(), as their length is one of those values.
 */
#include "engines/face_beauty/soften/document.h"

#include <algorithm>

#include "engines/face_beauty/common/param_document.h"

namespace kelo {
namespace {

constexpr char kSection[] = "skinSoften";

template <class Fields>
bool exchangeLists(Fields& fields, SkinSoftenParam& param) {
  // Only the entries of levels in use take part; those behind them keep what they hold.
  // customPyramid must already be known to lie within 0 to kMaxPyramidLevels, or first() would
  // reach past the array.
  const auto list = [&](const char* key, SkinSoftenParam::PerLevel<int32_t>& values) {
    return fields.list(key, std::span(values).first(param.customPyramid));
  };
  // The record keeps this table as bytes, while lists are exchanged as 32-bit numbers, so it
  // passes through a copy.
  std::array<int32_t, 256> lut;
  std::ranges::copy(param.noiseLut, lut.begin());
  const bool fits = fields.names("filterType", kFilterNames, std::span(param.filterType).first(param.customPyramid)) &&
                    list("noiseLevel", param.noiseLevel) && list("softenLevel", param.softenLevel) &&
                    list("sharpenLevel", param.sharpenLevel) && list("guideLevel", param.guideLevel) &&
                    list("guideRadius", param.guideRadius) && list("addtextureLevel", param.addtextureLevel) &&
                    list("cfLevel", param.cfLevel) && list("radius", param.radius) &&
                    list("deColorBlockRadius", param.deColorBlockRadius) &&
                    list("deColorBlockLevel", param.deColorBlockLevel) && fields.list("noiseLut", lut);
  // Clamped before it is narrowed: 300 becomes 255 and -5 becomes 0, where a bare cast would give
  // 44 and 251.
  std::ranges::transform(lut, param.noiseLut.begin(),
                         [](int32_t weight) { return static_cast<uint8_t>(std::clamp(weight, 0, 255)); });
  return fits;
}

}  // namespace

template <class Fields>
bool exchange(Fields& fields, SkinSoftenParam& param) {
  // In the order of SoftenFormat, whose values are the indexes into this list.
  constexpr std::array kFormats = {"RGB", "NV21"};
  fields.value("Enable", param.Enable);
  fields.value("bEnableGpuPro", param.bEnableGpuPro);
  fields.value("bUsingSkinMask", param.bUsingSkinMask);
  fields.value("bUsingFacialMask", param.bUsingFacialMask);
  fields.value("bUsingBackgroundMask", param.bUsingBackgroundMask);
  fields.value("bUsingUChannel", param.bUsingUChannel);
  fields.value("bUsingVChannel", param.bUsingVChannel);
  fields.value("bUsingDeColorBlock", param.bUsingDeColorBlock);
  fields.value("bUsingDeCoarseTex", param.bUsingDeCoarseTex);
  fields.value("bUsingDeBlackHead", param.bUsingDeBlackHead);
  fields.value("bEnableDistanceAdjust", param.bEnableDistanceAdjust);
  fields.value("bUsingAddTexture", param.bUsingAddTexture);
  fields.value("PressWhiteDotLevel", param.PressWhiteDotLevel);
  fields.value("sharpenMode", param.sharpenMode);
  // The last argument is what a field gets when the document lacks it. Without one it is off or 0,
  // whatever the record held before.
  fields.value("uRadius", param.uRadius, 7);
  fields.value("uSoftenLevel", param.uSoftenLevel, 100.0f);
  fields.value("vRadius", param.vRadius, 7);
  fields.value("vSoftenLevel", param.vSoftenLevel, 100.0f);
  if (!fields.name("ImgFormat", kFormats, param.ImgFormat)) return false;
  fields.text("FacialMaskPath", param.FacialMaskPath);
  fields.text("backgroundMaskPath", param.backgroundMaskPath);
  fields.value("keyPointNum", param.keyPointNum);
  // Any other count leaves the points out without making the document invalid; this also keeps
  // first() within the five that there are.
  const bool hasPoints = param.keyPointNum >= 1 && param.keyPointNum <= std::ssize(param.keyPoint);
  if (hasPoints && !fields.points("keyPoint", std::span(param.keyPoint).first(param.keyPointNum))) return false;
  fields.value("MaxPyramid", param.MaxPyramid, 1);
  fields.value("customPyramid", param.customPyramid, 1);
  // The order of these conditions matters: the range is checked before exchangeLists() takes that
  // many entries.
  return param.customPyramid >= 0 && param.customPyramid <= kMaxPyramidLevels && exchangeLists(fields, param);
}

Status readSoftenDocument(const char* text, SkinSoftenParam& param) { return readParam(text, kSection, param); }
std::string writeSoftenDocument(const SkinSoftenParam& param) { return writeParam(kSection, param); }

}  // namespace kelo
