// A makeup template for three dimensions, as the engine keeps it.
#pragma once

#include <array>
#include <vector>

#include "face_model/face_mesh.h"
#include "gl_engines/dideze3d/mirrored_light.h"
#include "imagelib/base/list.h"
#include "imagelib/base/owned.h"
#include "kelo/makeup_template.h"

namespace kelo {

// What a template is for.
enum class MakeupPart { kFace, kLids, kLips, kArtwork, kLashes };

// As shaders take them; the fourth value isn't used.
using ShaderVector = std::array<float, 4>;

struct TemplateLight {
  ShaderVector direction;  // in which it shines: to the viewer's right, up and towards him
  ShaderVector color;      // from 0 to 1
  ShaderVector shine;      // how much of it a glossy place mirrors
  float shineLevel, shininess;
};

// Three floats a pixel.
struct LightMap {
  int width = 0, height = 0;
  std::vector<float> values;

  ConstPlane rows() const;
};

struct Template3D {
  int id = 0;  // from 1 on, another one for each template
  MakeupPart part = MakeupPart::kFace;
  MakeupLightFamily family = kMakeupNoLight;

  // Artwork.
  int32_t mergeType = kMakeupAlpha;
  OwnedImage artwork;                   // BGRA, as all of these images
  std::vector<MeshTriangle> triangles;  // none: the whole face

  // Light on a material.
  List<TemplateLight, 2> lights;
  OwnedImage normals;          // of the whole face
  OwnedImage material;         // of the part
  bool usesOwnPlaces = false;  // a face's artwork lies where the head's own texture coordinates say
  float glitterIntensity = 0;
  PointF glitterScale, glitterDepth;  // of large and of small grains
  OwnedImage glitterColors;

  // Physically based only.
  ShaderVector baseColor = {};
  float materialLevel = 0, metallic = 0, roughness = 0, reflectance = 0;
  MirrorCurve mirrored = {};
  float bumpLevel = 0;
  OwnedImage bumps;
  float surroundingsLevel = 0;
  LightMap surroundings, irradiance;
};

// kUnsupported for what isn't makeup in three dimensions, kInvalid for a damaged template. The pool may be null.
Status copyTemplate(void* pool, const MakeupTemplate& given, Template3D& copy);

}  // namespace kelo
