/*
 * Turns a caller's template record into one that owns all its data, so that drawing doesn't depend
 * on the caller's pointers. The type is looked up in a table and decides which fields are read:
 * artwork and triangles, or lights, normals and a material with either gloss or physically based
 * values. Sizes, formats and corners are checked before anything is copied from them, and the
 * numbers of lit templates at the end. The first failure ends the copying and leaves a half-filled
 * result, which callers must not use.
 */
#include "gl_engines/dideze3d/template_3d.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "face_model/head_mesh.h"

namespace kelo {
namespace {

constexpr int64_t kMostPixels = 720 * 720;  // of an image
constexpr float kNone = 1e-6f;              // up to this a level asks for nothing

struct Kind {
  int32_t type;
  MakeupPart part;
  MakeupLightFamily family;
};
// A type that isn't in this table is unsupported. A new row is enough only if its family is read
// by one of the branches in copyTemplate().
constexpr Kind kKinds[] = {
    {kMakeup3DLightFaceWhole, MakeupPart::kFace, kMakeupPhongLight},
    {kMakeup3DLightEye, MakeupPart::kLids, kMakeupPhongLight},
    {kMakeup3DLightLip, MakeupPart::kLips, kMakeupPhongLight},
    {kMakeup3DLightPBRFaceWhole, MakeupPart::kFace, kMakeupPBRLight},
    {kMakeup3DLightPBREye, MakeupPart::kLids, kMakeupPBRLight},
    {kMakeup3DLightPBRLip, MakeupPart::kLips, kMakeupPBRLight},
    {kMakeup3DWarp, MakeupPart::kArtwork, kMakeupNoLight},
    {kMakeup3DEyelash, MakeupPart::kLashes, kMakeupNoLight},
};

Status copyPicture(void* pool, const VImage* image, OwnedImage& copy) {
  if (!image) return Cause::kMissing;
  if (image->u32PixelArrayFormat != kPixelBGRA || !hasPixels(*image)) return Cause::kInvalid;
  // The limit is on the area and not on a side: 1440 x 360 is exactly 518400 pixels and passes.
  // The product has 64 bits, since two large sides would overflow an int.
  if (int64_t{image->i32Width} * image->i32Height > kMostPixels) return Cause::kInvalid;
  KELO_RETURN_IF_ERROR(copy.create(pool, image->i32Width, image->i32Height, kPixelBGRA));
  copyPlanes(*image, *copy);
  return {};
}

Status copyLightMap(const MakeupFloatImage* map, LightMap& copy) {
  if (!map || !map->pfData) return Cause::kMissing;
  // Three channels are required because the copy below, and rows() later, count three floats a
  // pixel without gaps between rows.
  if (map->iChannels != 3 || map->iWidth < 1 || map->iHeight < 1) return Cause::kInvalid;
  const int64_t pixels = int64_t{map->iWidth} * map->iHeight;
  if (pixels > kMostPixels) return Cause::kInvalid;
  copy = {map->iWidth, map->iHeight, {map->pfData, map->pfData + 3 * pixels}};
  return {};
}

// Three packed values a light, so light 1 starts at index 3. A missing array gives zeros, which
// makes it optional.
ShaderVector vectorAt(const float* values, int light, float factor = 1) {
  if (!values) return {};
  const float* v = values + 3 * light;
  return {factor * v[0], factor * v[1], factor * v[2], 0};
}

void copyLights(const MakeupTemplate& given, Template3D& copy) {
  // Surplus lights are dropped and a negative count means none; neither makes the template
  // invalid.
  copy.lights.count = std::clamp(given.iLightNum, 0, copy.lights.capacity());
  for (int i = 0; i < copy.lights.count; ++i) {
    TemplateLight& light = copy.lights[i];
    // Colours come in from 0 to 255 and are kept from 0 to 1. A negative shininess becomes 0.
    light = {.direction = vectorAt(given.pfLightDir, i),
             .color = vectorAt(given.pfLightColor, i, 1.0f / 255),
             .shine = vectorAt(given.pfLightSpecVec3, i),
             .shineLevel = given.pfLightSpecLevel ? given.pfLightSpecLevel[i] : 0,
             .shininess = given.pfLightShininess ? std::max(given.pfLightShininess[i], 0.0f) : 0};
  }
}

// Corners count from 0 on in templates, and from 1 on in meshes.
Status copyTriangles(const MakeupTemplate& given, std::vector<MeshTriangle>& copy) {
  // No triangles is a valid answer: the artwork then covers the whole face.
  if (given.iTriNum < 1 || !given.piTriangles) return {};
  if (given.iTriNum > MAKEUP_MAX_TRIANGLES) return Cause::kInvalid;
  for (int i = 0; i < given.iTriNum; ++i) {
    MeshTriangle& triangle = copy.emplace_back();
    for (int k = 0; k < 3; ++k) {
      const int32_t corner = given.piTriangles[i][k];
      // Checked while still signed, before the cast could turn -1 into a huge number. Corner 0
      // becomes 1, and the last allowed one, kVertices - 1, becomes kVertices.
      if (corner < 0 || corner >= HeadMesh::kVertices) return Cause::kInvalid;
      triangle[k] = static_cast<uint32_t>(corner) + 1;
    }
  }
  return {};
}

Status copyGloss(void* pool, const MakeupTemplate& given, Template3D& copy) {
  // Reads the part, so copyTemplate() must have set it before.
  copy.usesOwnPlaces = copy.part == MakeupPart::kFace && given.iUVsType == 0;
  // Without glitter the intensity stays 0 and the picture empty. Once both are asked for, a
  // missing or damaged glitter picture fails the whole template.
  if (given.fGlitterIntensity <= kNone || !given.pfGlitterParams) return {};
  copy.glitterIntensity = given.fGlitterIntensity;
  const float* scaleAndDepth = given.pfGlitterParams;  // three values each, whose first nobody uses
  copy.glitterScale = {scaleAndDepth[1], scaleAndDepth[2]};
  copy.glitterDepth = {scaleAndDepth[4], scaleAndDepth[5]};
  return copyPicture(pool, given.pGlitter, copy.glitterColors);
}

Status copyPhysicalMaterial(void* pool, const MakeupTemplate& given, Template3D& copy) {
  constexpr float kSmoothest = 0.089f;  // highlights of smoother ones would be points
  // The lowest byte is the fourth value, and the three above it are the first to the third:
  // 0x808080FF becomes about {0.5, 0.5, 0.5, 1}.
  const auto byte = [&](int shift) { return static_cast<float>(given.uColor >> shift & 255) / 255; };
  copy.baseColor = {byte(8), byte(16), byte(24), byte(0)};
  copy.materialLevel = given.fMtlLevel;
  copy.metallic = given.fMetallic;
  // The limits also keep what mirroredFromAllSides() demands, a roughness above 0 and at most 1.
  // The curve has to be made from this limited value, so that it fits what shaders get.
  copy.roughness = std::min(std::max(given.fRoughness, kSmoothest), 1.0f);
  copy.mirrored = mirroredFromAllSides(copy.roughness);
  copy.reflectance = given.fReflectance;
  // Both maps are needed as soon as the surroundings count. Otherwise they aren't even looked at,
  // and may be null.
  if (given.fIblIntensity > kNone) {
    copy.surroundingsLevel = given.fIblIntensity;
    KELO_RETURN_IF_ERROR(copyLightMap(given.pIblHdri, copy.surroundings));
    KELO_RETURN_IF_ERROR(copyLightMap(given.pIblIrr, copy.irradiance));
  }
  if (given.fBumpLevel <= kNone) return {};
  copy.bumpLevel = given.fBumpLevel;
  return copyPicture(pool, given.pBump, copy.bumps);
}

// Whether shaders can calculate with all numbers of a material and its light.
bool isSound(const Template3D& templ) {
  constexpr float kMost = 1 << 20;  // far brighter than a sun among its surroundings
  const auto fit = [](std::span<const float> numbers) {
    // A comparison with NaN is false, so NaN fails here just as infinity does. That is why the
    // test asks for what is allowed and not for what is too large.
    return std::ranges::all_of(numbers, [](float number) { return std::abs(number) <= kMost; });  // never so for NaN
  };
  const auto isLight = [&](const TemplateLight& light) {
    return fit(light.direction) && fit(light.color) && fit(light.shine) &&
           fit(std::array{light.shineLevel, light.shininess});
  };
  const auto& [largeScale, smallScale] = templ.glitterScale;
  const auto& [largeDepth, smallDepth] = templ.glitterDepth;
  // The base colour isn't among these, since it is made of bytes and can't leave 0 to 1.
  return std::ranges::all_of(templ.lights, isLight) &&
         fit(std::array{templ.glitterIntensity, largeScale, smallScale, largeDepth, smallDepth, templ.materialLevel,
                        templ.metallic, templ.roughness, templ.reflectance, templ.bumpLevel,
                        templ.surroundingsLevel}) &&
         fit(templ.surroundings.values) && fit(templ.irradiance.values);
}

}  // namespace

// A view of the values as bytes, 12 for each pixel: a row of 100 pixels has 1200. It is valid only
// while the vector keeps its memory.
ConstPlane LightMap::rows() const {
  const int rowBytes = 3 * static_cast<int>(sizeof(float)) * width;
  return {reinterpret_cast<const uint8_t*>(values.data()), rowBytes, height, rowBytes};
}

Status copyTemplate(void* pool, const MakeupTemplate& given, Template3D& copy) {
  const auto kind = std::ranges::find(kKinds, given.iType, &Kind::type);
  if (kind == std::end(kKinds)) return Cause::kUnsupported;
  // Sets everything else back to its default, the id too, so the id has to be given after this
  // call. An unsupported type has returned before and leaves the copy as it was.
  copy = {.part = kind->part, .family = kind->family};
  if (copy.family == kMakeupNoLight) {
    copy.mergeType = given.iMergeType;
    KELO_RETURN_IF_ERROR(copyTriangles(given, copy.triangles));
    return copyPicture(pool, given.pTemplImg, copy.artwork);
  }
  copyLights(given, copy);
  KELO_RETURN_IF_ERROR(copyPicture(pool, given.pNormal, copy.normals));
  KELO_RETURN_IF_ERROR(copyPicture(pool, given.pMaterial, copy.material));
  const bool isPhong = copy.family == kMakeupPhongLight;
  KELO_RETURN_IF_ERROR(isPhong ? copyGloss(pool, given, copy) : copyPhysicalMaterial(pool, given, copy));
  // Comes last because it judges the values as they were stored, after limits and scaling.
  return isSound(copy) ? Status() : Cause::kInvalid;
}

}  // namespace kelo
