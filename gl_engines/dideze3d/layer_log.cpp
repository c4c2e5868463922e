/*
 * Writes progress lines about templates and the faces they are painted on. logTemplate describes
 * what a template brings, its textures, material and lights, while logLayer and logEyes report the
 * levels used on one face. The template's part is looked at first, and its family decides between
 * the two kinds of light. Tests search for pieces of these texts, so a changed wording can break
 * them.
 */
#include "gl_engines/dideze3d/layer_log.h"

namespace kelo {
namespace {

void logGloss(const Template3D& templ) {
  for (int i = 0; i < templ.lights.count; ++i) {
    // Unpacks by position, so the names must follow the order of the light's fields, and their
    // number must match.
    const auto& [dir, color, shine, shineLevel, shininess] = templ.lights[i];
    dideze3dLog.progress(
        "Dideze3DLightFilter: iLightNum = %d, i = %d, dir = [%f, %f, %f], color = [%f, %f, %f], specular = [%f, %f, "
        "%f]\n",
        templ.lights.count, i, dir[0], dir[1], dir[2], color[0], color[1], color[2], shine[0], shine[1], shine[2]);
    dideze3dLog.progress("Dideze3DLightFilter: specular_level:%f, shininess = %f\n", shineLevel, shininess);
  }
}

void logPhysicalMaterial(const Template3D& templ, TemplateTextures& textures) {
  // The result is dereferenced at once, so a texture must exist for each picture asked for here.
  const auto of = [&](const auto& picture) { return textures.of(templ, picture)->id; };
  // Surroundings and bumps are looked up only with a level above 0; otherwise the log shows 0 as
  // their texture.
  const bool hasSurroundings = templ.surroundingsLevel > 0;
  dideze3dLog.progress(
      "Dideze3DPBRFilter: texNormal = %d, texMtl = %d, texDFG = %d, texBump = %d, texIBLIrr = %d, texIBL = %d\n",
      of(templ.normals), of(templ.material), of(templ.mirrored), templ.bumpLevel > 0 ? of(templ.bumps) : 0,
      hasSurroundings ? of(templ.irradiance) : 0, hasSurroundings ? of(templ.surroundings) : 0);
  const ShaderVector& base = templ.baseColor;
  dideze3dLog.progress("Dideze3DPBRFilter: iblIntensity = %f, baseColor = [%f, %f, %f, %f]\n", templ.surroundingsLevel,
                       base[0], base[1], base[2], base[3]);
  dideze3dLog.progress(
      "Dideze3DPBRFilter: reflectance = %f, metallic = %f, mtlAlpha = %f, roughness = %f, bumpAlpha = %f\n",
      templ.reflectance, templ.metallic, templ.materialLevel, templ.roughness, templ.bumpLevel);
  for (int i = 0; i < templ.lights.count; ++i) {
    const ShaderVector &dir = templ.lights[i].direction, &color = templ.lights[i].color;
    dideze3dLog.progress("Dideze3DPBRFilter: iLightNum = %d, i = %d, dir = [%f, %f, %f], color = [%f, %f, %f]\n",
                         templ.lights.count, i, dir[0], dir[1], dir[2], color[0], color[1], color[2]);
  }
}

}  // namespace

void logTemplate(const Template3D& templ, int count, TemplateTextures& textures) {
  // Leaves early because the arguments below look up textures, work that would be done even if the
  // lines were then dropped.
  if (!dideze3dLog.printsProgress()) return;
  dideze3dLog.progress("uploadTemplateTex: lTemplateNum = %d, type = %d, bTemplateChanged = %d, iIs3DLight = %d\n",
                       count, templ.mergeType, 1, templ.family);
  if (templ.part == MakeupPart::kArtwork)
    dideze3dLog.progress("Dideze3DWarpFilter texTempl = %d, mergeType = %d\n", textures.of(templ, templ.artwork)->id,
                         templ.mergeType);
  else if (templ.part == MakeupPart::kLashes)
    dideze3dLog.progress("Dideze3DLashFilter texTempl = %d, mergeType = %d\n", textures.of(templ, templ.artwork)->id,
                         templ.mergeType);
  else
    templ.family == kMakeupPBRLight ? logPhysicalMaterial(templ, textures) : logGloss(templ);
}

// Needs no early exit like logTemplate, as its arguments are plain fields. FrameType is the
// negation of isPhoto: 0 for a photo, 1 otherwise.
void logLayer(const Template3D& templ, const MadeUpFace& face, bool isPhoto) {
  const MakeupLevels& levels = face.levels;
  // The flag is printed as a fixed 0 and isn't read from the face.
  constexpr int kHasHead = 0;
  if (templ.part == MakeupPart::kArtwork)
    dideze3dLog.progress("Dideze3DWarpFilter: faceID = %d, nativeFace3D.nFlag = %d, lFaceWhole3DLevel = %d\n", face.id,
                         kHasHead, levels.artwork);
  else if (templ.part == MakeupPart::kLashes)
    dideze3dLog.progress("Dideze3DLashFilter: lLevelL = %d, lLevelR = %d, lFaceCur = %d, nativeFace3D.nFlag = %d\n",
                         levels.lashes3D[0], levels.lashes3D[1], face.id, kHasHead);
  else if (templ.family == kMakeupPBRLight)
    dideze3dLog.progress(
        "Dideze3DPBRFilter: FrameType = %d, faceID = %d, nativeFace3D.nFlag = %d, iLight3D_L = %d, iLight3D_R = %d, "
        "iLightLip3D = %d, 2DLip = %d\n",
        !isPhoto, face.id, kHasHead, levels.physicalLight[0], levels.physicalLight[1], levels.lipLight,
        levels.tintedLips);
  else
    dideze3dLog.progress(
        "Dideze3DLightFilter: FrameType = %d, faceID = %d, nativeFace3D.nFlag = %d, iLight3D_L = %d, iLight3D_R = %d, "
        "iLightLip3D = %d, 2DLip = %d\n",
        !isPhoto, face.id, kHasHead, levels.light[0], levels.light[1], levels.lipLight, levels.tintedLips);
}

// Takes no template, since the brightening depends on the face's own two levels, index 0 printed
// as left and 1 as right.
void logEyes(const MadeUpFace& face) {
  dideze3dLog.progress("EyeBrightenFilter: faceID = %d, iEyeBrightenLevel: left=%d, right=%d\n", face.id,
                       face.levels.brightEyes[0], face.levels.brightEyes[1]);
}

}  // namespace kelo
