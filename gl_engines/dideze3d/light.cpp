/*
 * Lays one light template on a head, as plain gloss or as a physical material. The template's part
 * is first turned into regions, which pair triangles with their places on a sheet and a level from
 * the face. If no region has a level, nothing is started on the canvas. Otherwise a single layer
 * gets the values of its family and the textures common to both families, and the regions are
 * drawn from it one after the other, with only level, places and triangles changing.
 */
#include "gl_engines/dideze3d/light.h"

#include <algorithm>

#include "face_model/head_mesh.h"
#include "gl_engines/dideze3d/head_regions.h"
#include "gl_engines/framework/head_drawing.h"

namespace kelo {
namespace {

constexpr char kGloss[] =
#include "shaders/light.glsl.inc"
#include "shaders/light_glitter.glsl.inc"
#include "shaders/light_gloss.frag.inc"
    ;
constexpr char kPhysicalLight[] =
#include "shaders/light.glsl.inc"
#include "shaders/light_physical.frag.inc"
    ;

// A part of the face that has a level of its own.
struct Region {
  // Spans own nothing: the head and the regions they look into must outlive the drawing.
  std::span<const MeshTriangle> triangles;
  std::span<const PointF> places;  // on its sheet
  int32_t level;
};

std::vector<Region> regionsOf(const MadeUpFace& face, const Template3D& templ) {
  const HeadRegions& regions = headRegions();
  const MakeupLevels& levels = face.levels;
  const MakeupLevels::Pair& lights = templ.family == kMakeupPBRLight ? levels.physicalLight : levels.light;
  switch (templ.part) {
    case MakeupPart::kLips:
      // Light on lips needs lipstick: with tintedLips at 0 the level becomes 0, whatever lipLight
      // says, and paintLight draws nothing.
      return {{regions.lips, regions.onLipSheet, levels.tintedLips > 0 ? levels.lipLight : 0}};
    case MakeupPart::kLids:
      return {{regions.lids[0], regions.onLidSheet, lights[0]}, {regions.lids[1], regions.onLidSheet, lights[1]}};
    default:
      return {{face.head->face, regions.onFaceSheet, lights[0]}};
  }
}

void setGloss(GLProgram& layer, const Template3D& templ, TemplateTextures& textures) {
  // A second light only counts for physical materials.
  const TemplateLight light = templ.lights.empty() ? TemplateLight() : templ.lights[0];
  ShaderVector shine;
  // Multiplies channel by channel: a shineLevel of 0.5, a part of 0.8 and a colour of 1 give 0.4.
  std::ranges::transform(light.shine, light.color, shine.begin(),
                         [&](float part, float color) { return light.shineLevel * part * color; });
  layer.set("lightDirection", light.direction);
  layer.set("shine", shine);
  layer.set("shininess", light.shininess);
  layer.set("glitter", templ.glitterIntensity);
  if (templ.glitterIntensity <= 0) return;
  layer.set("glitterScale", templ.glitterScale);
  layer.set("glitterDepth", templ.glitterDepth);
  layer.set("glitterColors", textures.of(templ, templ.glitterColors));
}

void setPhysicalMaterial(GLProgram& layer, const Template3D& templ, TemplateTextures& textures) {
  layer.set("lights", templ.lights.count);
  for (int i = 0; i < templ.lights.count; ++i) {
    // There are names for two lights, so a count above 2 would read past the end of both arrays.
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
  layer.set("mirroredFromAllSides", textures.of(templ, templ.mirrored));
  layer.set("bumpLevel", templ.bumpLevel);
  if (templ.bumpLevel > 0) layer.set("bumps", textures.of(templ, templ.bumps));
  layer.set("surroundingsLevel", templ.surroundingsLevel);
  if (templ.surroundingsLevel <= 0) return;
  layer.set("surroundings", textures.of(templ, templ.surroundings));
  layer.set("irradiance", textures.of(templ, templ.irradiance));
}

// What physical lips mirror stays on them: they turn less than the head, and only sideways.
std::array<float, 9> turnOfLips(const FaceMesh& head) {
  constexpr float kHalfTurn = 3.14159265f, kMost = 0.6f;
  // Takes over 0.7 of the sideways turn, at most 0.6 either way: 0.5 becomes 0.35, while 0.9 would
  // give 0.63 and is held at 0.6. A nod, in rotation.x, is left out.
  std::array<float, 9> rows = rotationOf({kHalfTurn, 0, std::clamp(0.7f * head.rotation.z, -kMost, kMost)});
  constexpr float kUpright[] = {0, -1, 0};
  std::ranges::copy(kUpright, rows.begin() + 3);
  return rows;
}

}  // namespace

Status paintLight(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ) {
  const std::vector<Region> regions = regionsOf(face, templ);
  // Comes before the layer is started, so a template without a level costs no drawing.
  if (std::ranges::none_of(regions, [](const Region& region) { return region.level > 0; })) return {};
  const FaceMesh& head = *face.head;
  const bool isPhysical = templ.family == kMakeupPBRLight, isOnLips = templ.part == MakeupPart::kLips;
  GLProgram* layer = canvas.startLayerOnHead(isPhysical ? kPhysicalLight : kGloss, head);
  if (!layer) return Cause::kFailed;
  TemplateTextures& textures = canvas.textures();
  isPhysical ? setPhysicalMaterial(*layer, templ, textures) : setGloss(*layer, templ, textures);
  if (isPhysical && isOnLips) layer->setMatrix("rotation", turnOfLips(head));
  layer->set("normals", textures.of(templ, templ.normals));
  layer->set("material", textures.of(templ, templ.material));
  layer->set("isOnLipstick", isOnLips);
  layer->set("isOnSkin", templ.part == MakeupPart::kFace);
  // A template with its own places uses the head's texture coordinates for both sheets, and the
  // places of the regions are ignored.
  const std::span<const PointF> onFace = templ.usesOwnPlaces ? head.textureCoordinates : headRegions().onFaceSheet;
  for (const auto& [triangles, places, level] : regions) {
    if (level <= 0) continue;
    // Levels are percentages: 50 becomes 0.5, and 250 is held at 1.
    layer->set("level", std::min(static_cast<float>(level) / 100, 1.0f));
    canvas.drawOnHead(*layer, head, onFace, templ.usesOwnPlaces ? onFace : places, triangles);
  }
  return {};
}

}  // namespace kelo
