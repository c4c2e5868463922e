#include "gl_engines/dideze3d/light.h"

#include <algorithm>

#include "face_model/head_mesh.h"
#include "gl_engines/dideze3d/head_regions.h"

namespace kelo {
namespace {

constexpr char kGloss[] =
#include "shaders/light.glsl.inc"
#include "shaders/light_gloss.frag.inc"
    ;
constexpr char kPhysicalLight[] =
#include "shaders/light.glsl.inc"
#include "shaders/light_physical.frag.inc"
    ;

constexpr float kGrain = 0.045f;  // of the skin, in widths of the face
constexpr float kLeastGrain = 4;  // of glitter, in pixels

// A part of the face that has a level of its own.
struct Region {
  std::span<const MeshTriangle> triangles;
  std::span<const PointF> places;  // on its sheet
  int32_t level;
};

std::vector<Region> regionsOf(const MadeUpFace& face, const Template3D& templ) {
  const HeadRegions& regions = headRegions();
  const auto& [left, right] = face.levels;
  const bool isPhysical = templ.family == kMakeupPBRLight;
  // The two levels of physically based light stand on the right.
  const std::array lights = {isPhysical ? right.iFaceshadow : left.iLightFaceWhole3D,
                             isPhysical ? right.iWarp3D : right.iLightFaceWhole3D};
  switch (templ.part) {
    case MakeupPart::kLips:
      return {{regions.lips, regions.onLipSheet, left.iLip > 0 ? left.iLightLip3D : 0}};
    case MakeupPart::kLids:
      return {{regions.lids[0], regions.onLidSheet, lights[0]}, {regions.lids[1], regions.onLidSheet, lights[1]}};
    default:
      return {{face.head->face, regions.onFaceSheet, lights[0]}};
  }
}

Texture textureOf(const OwnedImage& image) { return Texture(image->i32Width, GL_RGBA8, plane(*image)); }

Texture textureOf(const LightMap& map) { return Texture(map.width, GL_R11F_G11F_B10F, map.rows()); }

// The textures stay until the layer is drawn.
std::vector<Texture> setGloss(GLProgram& layer, const Template3D& templ, float faceWidth) {
  std::vector<Texture> textures;
  // A second light only counts for physical materials.
  const TemplateLight light = templ.lights.empty() ? TemplateLight() : templ.lights[0];
  ShaderVector shine;
  std::ranges::transform(light.shine, light.color, shine.begin(), std::multiplies());
  layer.set("lightDirection", light.direction);
  layer.set("shine", shine);
  layer.set("shininess", light.shininess);
  layer.set("glitter", templ.glitterIntensity);
  if (templ.glitterIntensity > 0) {
    // Grains get no smaller than a few pixels.
    const float finest = faceWidth / (2 * 10 * kLeastGrain);
    layer.set("glitterScale", PointF{std::min(templ.glitterScale.x, finest), std::min(templ.glitterScale.y, finest)});
    layer.set("glitterDepth", templ.glitterDepth);
    layer.set("glitterColors", textures.emplace_back(textureOf(templ.glitterColors)));
  }
  return textures;
}

std::vector<Texture> setPhysicalMaterial(GLProgram& layer, const Template3D& templ) {
  std::vector<Texture> textures;
  layer.set("lights", templ.lights.count);
  for (int i = 0; i < templ.lights.count; ++i) {
    constexpr const char* kDirections[] = {"lightDirections[0]", "lightDirections[1]"};
    constexpr const char* kColors[] = {"lightColors[0]", "lightColors[1]"};
    layer.set(kDirections[i], templ.lights[i].direction);
    layer.set(kColors[i], templ.lights[i].color);
  }
  layer.set("baseColor", templ.baseColor);
  layer.set("materialLevel", templ.materialLevel);
  layer.set("metallic", templ.metallic);
  layer.set("roughness", templ.roughness);
  layer.set("reflectance", templ.reflectance);
  layer.set("bumpLevel", templ.bumpLevel);
  if (templ.bumpLevel > 0) layer.set("bumps", textures.emplace_back(textureOf(templ.bumps)));
  layer.set("surroundingsLevel", templ.surroundingsLevel);
  if (templ.surroundingsLevel > 0) {
    layer.set("surroundings", textures.emplace_back(textureOf(templ.surroundings)));
    layer.set("irradiance", textures.emplace_back(textureOf(templ.irradiance)));
  }
  return textures;
}

// From one landmark to another, in the photo.
PointF between(const FaceMesh& head, int from, int to) {
  const std::span<const int32_t> landmarks = standardHead().landmarks;
  return inPhoto(head, head.vertices[landmarks[to]]) - inPhoto(head, head.vertices[landmarks[from]]);
}

}  // namespace

Status paintLight(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ) {
  const std::vector<Region> regions = regionsOf(face, templ);
  if (std::ranges::none_of(regions, [](const Region& region) { return region.level > 0; })) return {};
  const FaceMesh& head = *face.head;
  const bool isPhysical = templ.family == kMakeupPBRLight;
  const float faceWidth = length(between(head, kContour.first, kContour.end - 1));
  GLProgram* layer = canvas.startLayerOnHead(isPhysical ? kPhysicalLight : kGloss, head);
  if (!layer) return Cause::kFailed;
  const Texture normals = textureOf(templ.normals), material = textureOf(templ.material);
  const std::vector<Texture> more =
      isPhysical ? setPhysicalMaterial(*layer, templ) : setGloss(*layer, templ, faceWidth);
  layer->set("normals", normals);
  layer->set("material", material);
  layer->set("isOnLipstick", templ.part == MakeupPart::kLips);
  layer->set("isOnSkin", templ.part == MakeupPart::kFace);
  layer->set("mouth", between(head, kOuterLip.first, kOuterLip.first + 6));
  layer->set("grain", kGrain * faceWidth);
  const std::span<const PointF> onFace = templ.usesOwnPlaces ? head.textureCoordinates : headRegions().onFaceSheet;
  for (const auto& [triangles, places, level] : regions) {
    if (level <= 0) continue;
    layer->set("level", std::min(static_cast<float>(level) / 100, 1.0f));
    canvas.drawOnHead(*layer, head, onFace, templ.usesOwnPlaces ? onFace : places, triangles);
  }
  return {};
}

}  // namespace kelo
