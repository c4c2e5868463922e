// Turns the tool's JSON settings into the main interface's process parameter.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "fenx/agtool/makeup_catalog.h"
#include "fenx/agtool/retouch_defaults.h"
#include "kelo/fenx.h"

namespace kelo {

// What the process parameter points to.
struct AGToolParamBlock {
  KeloFenxBokehParams bokeh = {};
  KeloFenxBeautyParams beauty = {};
  KeloFenxGtrParams gtr = {};
  std::array<VRECT, kFenxBeautyFaces> faceRects = {};
  std::array<int32_t, kFenxBeautyFaces> faceRolls = {};
  std::array<std::string, kMakeupKinds> makeupPaths;

  std::string makeupBaseDir;  // where the template files lie
  FaceTierTable faceTiers = kDefaultFaceTiers;
};

// No text makes it fail: what is missing or out of range keeps its default and is logged.
void parseAndApply(std::string_view json, KeloFenxProcParam& param, AGToolParamBlock& block);

}  // namespace kelo
