// What a template file is made of: a header, then for each template its fields, each behind a tag, and an end. Numbers
// have their lowest byte first.
#pragma once

#include <cstdint>

#include "kelo/makeup_template.h"

namespace kelo {

// Copied from the file as it is, so its layout is the file's: 4 + 128 = 132 bytes. The reader
// refuses a kind other than 0 but only logs the version, which needs no terminating zero.
struct TemplateFileHeader {
  uint32_t kind;  // 0
  char version[128];
};

// Tags that the reader handles one by one. The others stand in the tables below, and a number may
// be used only once in all of them, since the first match wins.
enum TemplateTag : uint32_t {
  kTagName = 0x40,  // without a value, like the points
  kTagColor = 0x50,
  kTagPoints = 0x60,
  kTagOptionLevels = 0x80,
  kTagArtwork = 0x90,
  kTagPngArtwork = 0x91,
  kTagEnd = 0x100,
  kTagColorTable = 0x160,
  kTagTriangles = 0x440,
};

// Ties a tag to the member it fills, so a plain field is added with one entry in a table and no
// new code.
template <class T>
struct TemplateField {
  uint32_t tag;
  T MakeupTemplate::*field;
};

using Template = MakeupTemplate;

inline constexpr TemplateField<int32_t> kNumberFields[] = {
    {0x10, &Template::iType},           {0x20, &Template::iEnable},       {0x70, &Template::iMergeType},
    {0x120, &Template::iIsHeavyMakeUp}, {0x130, &Template::iSmoothFrame}, {0x140, &Template::iIsBigSizeTemplate},
    {0x150, &Template::iImgNum},        {0x170, &Template::iTempLoopNum}, {0x180, &Template::iIs3D},
    {0x190, &Template::iLightNum},      {0x290, &Template::iIs3DLight},   {0x430, &Template::iUVsType},
    {0x450, &Template::iTriNum},
};

inline constexpr TemplateField<float> kRealFields[] = {
    {0x300, &Template::fMtlLevel},  {0x310, &Template::fIblIntensity}, {0x320, &Template::fMetallic},
    {0x330, &Template::fRoughness}, {0x340, &Template::fReflectance},  {0x370, &Template::fGlitterIntensity},
    {0x410, &Template::fBumpLevel},
};

// Every list of lights gets room for this many, whatever iLightNum says.
inline constexpr int kMostLights = 2;

// The file stores iLightNum * perLight floats, so two lights have six values for their colours.
struct LightField : TemplateField<float*> {
  size_t perLight;  // values
};
inline constexpr LightField kLightFields[] = {
    {{0x200, &Template::pfLightValuesA}, 1},   {{0x210, &Template::pfLightColor}, 3},
    {{0x220, &Template::pfLightDir}, 3},       {{0x230, &Template::pfLightSpecVec3}, 3},
    {{0x240, &Template::pfLightSpecLevel}, 1}, {{0x250, &Template::pfLightShininess}, 1},
    {{0x260, &Template::pfLightValuesB}, 1},
};

inline constexpr size_t kMaterialValues = 30, kGlitterValues = 6;
// These lists are always stored whole, with a fixed number of floats.
struct ListField : TemplateField<float*> {
  size_t size;
};
inline constexpr ListField kListFields[] = {{{0x350, &Template::pfMtlParams}, kMaterialValues},
                                            {{0x360, &Template::pfGlitterParams}, kGlitterValues}};

// Limits in pixels, both still allowed.
struct TextureField : TemplateField<VImage*> {
  int mostWidth, mostHeight;
};
inline constexpr TextureField kTextureFields[] = {{{0x270, &Template::pMaterial}, 720, 540},
                                                  {{0x280, &Template::pNormal}, 720, 540},
                                                  {{0x400, &Template::pGlitter}, 256, 256},
                                                  {{0x420, &Template::pBump}, 512, 512}};

inline constexpr TemplateField<MakeupFloatImage*> kSurroundingsFields[] = {{0x380, &Template::pIblHdri},
                                                                           {0x390, &Template::pIblIrr}};
inline constexpr int kMostSurroundingsWidth = 512, kMostSurroundingsHeight = 256;

// A BGRA row 3 pixels wide has 12 bytes, so its stride may be 3 to 12. With a stride of 6 the last
// 6 bytes become zero.
struct StoredImageHeader {
  int32_t width;
  int32_t height;
  int32_t stride;  // bytes a row, from the width on; what it lacks of a row is empty
  int32_t format;  // kPixelBGRA
};

}  // namespace kelo
