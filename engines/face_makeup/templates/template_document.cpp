// Makeup described in JSON: an object for each kind.
#include <algorithm>
#include <cmath>
#include <span>

#include "engines/face_makeup/makeup_log.h"
#include "engines/face_makeup/templates/flat_kind.h"
#include "engines/face_makeup/templates/stored_picture.h"
#include "engines/face_makeup/templates/template_fields.h"
#include "engines/face_makeup/templates/template_set.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/json_document.h"
#include "kelo/face_makeup.h"

namespace kelo {
namespace {

// Levels up to this count as zero, and the pictures that belong to them aren't read.
constexpr float kNothing = 0.000001f;
constexpr char kNotFound[] = "Can not find key \"%s\"",
               kTooShort[] = "error! json %s failed! json too less parameter!\n";

// The light family also chooses the reader: readFlatKind without one, readLightKind with one.
struct Kind {
  const char* key;
  MakeupTemplateType type;
  MakeupLightFamily light = kMakeupNoLight;  // none: flat
};
// Templates enter the set in this order, whatever the order in the document. 3DEyelash and 3DWarp
// have no light family and thus take the flat path.
constexpr Kind kKinds[] = {
    {"Blush", kMakeupBlush},
    {"Eyebrow", kMakeupEyebrow},
    {"LipColor", kMakeupLipColor},
    {"Eyelash", kMakeupEyelash},
    {"Eyeline", kMakeupEyeline},
    {"Eyeshadow", kMakeupEyeshadow},
    {"Iris", kMakeupIris},
    {"IrisClip", kMakeupIrisClip},
    {"Eyelight", kMakeupEyelight},
    {"EyelightClip", kMakeupEyelightClip},
    {"Faceshadow", kMakeupFaceshadow},
    {"Bling", kMakeupBling},
    {"3DLightFaceWhole", kMakeup3DLightFaceWhole, kMakeupPhongLight},
    {"3DLightLip", kMakeup3DLightLip, kMakeupPhongLight},
    {"3DLightEye", kMakeup3DLightEye, kMakeupPhongLight},
    {"3DLightPBRLip", kMakeup3DLightPBRLip, kMakeupPBRLight},
    {"3DLightPBREye", kMakeup3DLightPBREye, kMakeupPBRLight},
    {"3DLightPBRFaceWhole", kMakeup3DLightPBRFaceWhole, kMakeupPBRLight},
    {"3DEyelash", kMakeup3DEyelash},
    {"3DWarp", kMakeup3DWarp},
};

// Reads light and material of one kind into a template.
class LightReader {
 public:
  LightReader(JsonValue kind, MakeupTemplate& templ) : kind_(kind), t_(templ) {}

  // Type and light family must already be set in the template, because the lights and the glitter
  // depend on the family. The first step that fails ends the reading and leaves the template half
  // filled.
  Status read() {
    if (!kind_["Is3D"]) makeupLog.error(kNotFound, "Is3D");
    t_.iIs3D = kind_["Is3D"].number();
    // The counterpart of the flat reader, which refuses artwork for anything but 0.
    if (t_.iIs3D == 0) {
      makeupLog.error("pTemplate[0].iIs3D = 0, Use 2D JSON Parse !!!");
      return Cause::kInvalid;
    }
    if (!kind_["UVsType"]) makeupLog.progress("Can not find key \"UVsType\", init as 0");
    t_.iUVsType = kind_["UVsType"].number();
    // Comes before the rest, which writes through these pointers without looking for null.
    KELO_RETURN_IF_ERROR(allocateFields());
    KELO_RETURN_IF_ERROR(readLights());
    readBaseColor();
    t_.fMtlLevel = real("fMtlLevel", 0);
    t_.fMetallic = real("fMetallic", 0);
    t_.fRoughness = real("fRoughness", 0.5f);
    t_.fReflectance = real("fReflectance", 0.5f);
    t_.fBumpLevel = real("fBumpLevel", 0);
    // Only a level that has an effect makes the "Bump" key necessary.
    if (t_.fBumpLevel > kNothing) KELO_RETURN_IF_ERROR(readTexture("Bump", t_.pBumpPath, &MakeupTemplate::pBump));
    t_.fIblIntensity = real("fIblIntensity", 0);
    // Both maps need their keys then, but a map that can't be loaded is merely left empty.
    if (t_.fIblIntensity > kNothing) {
      KELO_RETURN_IF_ERROR(
          readSurroundings("IBL_HDRI", kMostSurroundingsWidth, kMostSurroundingsHeight, t_.pIblHdriPath, *t_.pIblHdri));
      KELO_RETURN_IF_ERROR(readSurroundings("IBL_IRR", 256, 128, t_.pIblIrrPath, *t_.pIblIrr));
    }
    if (t_.iIs3DLight == kMakeupPhongLight) KELO_RETURN_IF_ERROR(readGlitter());
    // These two keys must be there for every light family, though their paths may be empty.
    KELO_RETURN_IF_ERROR(readTexture("Normal", t_.pNormalPath, &MakeupTemplate::pNormal));
    return readTexture("Material", t_.pMaterialPath, &MakeupTemplate::pMaterial);
  }

 private:
  Status allocateFields() {
    // There is room for the largest number of lights, with three floats each, so the number
    // needn't be known yet.
    for (float** list : {&t_.pfLightColor, &t_.pfLightDir, &t_.pfLightSpecVec3})
      KELO_RETURN_IF_ERROR(allocate(*list, 3 * kMostLights));
    for (float** list : {&t_.pfLightSpecLevel, &t_.pfLightShininess})
      KELO_RETURN_IF_ERROR(allocate(*list, kMostLights));
    KELO_RETURN_IF_ERROR(allocate(t_.pfMtlParams, kMaterialValues));
    KELO_RETURN_IF_ERROR(allocate(t_.pfGlitterParams, kGlitterValues));
    for (char** path :
         {&t_.pNormalPath, &t_.pMaterialPath, &t_.pIblHdriPath, &t_.pIblIrrPath, &t_.pGlitterPath, &t_.pBumpPath})
      KELO_RETURN_IF_ERROR(allocate(*path, MAKEUP_MAX_PATH));
    for (VImage** image : {&t_.pNormal, &t_.pMaterial, &t_.pGlitter, &t_.pBump})
      KELO_RETURN_IF_ERROR(allocate(*image, 1));
    for (MakeupFloatImage** image : {&t_.pIblHdri, &t_.pIblIrr}) KELO_RETURN_IF_ERROR(allocate(*image, 1));
    return {};
  }

  float real(const char* key, float otherwise) const { return static_cast<float>(kind_[key].real(otherwise)); }

  static Status readValues(JsonValue list, std::span<float> values) {
    // Too few items are an error, while surplus ones are ignored. Callers that need an exact
    // number check it first.
    if (list.size() < static_cast<int>(values.size())) return Cause::kInvalid;
    for (size_t i = 0; i < values.size(); ++i) {
      // NAN marks an item that isn't a number, which a fallback of 0 would hide among real zeros.
      values[i] = static_cast<float>(list.item(static_cast<int>(i)).real(NAN));
      if (std::isnan(values[i])) return Cause::kInvalid;
    }
    return {};
  }

  Status readLights() {
    if (!kind_["LightNum"]) makeupLog.error(kNotFound, "LightNum");
    // Keeps later writes within the arrays: a negative number becomes 0, a large one kMostLights.
    // The lists are then compared with the limited number, not with the one in the document.
    t_.iLightNum = std::clamp<int32_t>(kind_["LightNum"].number(), 0, kMostLights);
    KELO_RETURN_IF_ERROR(readVectors("LightColor", t_.pfLightColor));
    KELO_RETURN_IF_ERROR(readVectors("LightDir", t_.pfLightDir));
    // The other family needs nothing but colours and directions.
    if (t_.iIs3DLight != kMakeupPhongLight) return {};
    KELO_RETURN_IF_ERROR(readVectors("LightSpecVec3", t_.pfLightSpecVec3));
    KELO_RETURN_IF_ERROR(readPerLight("LightSpecLevel", t_.pfLightSpecLevel));
    return readPerLight("LightShininess", t_.pfLightShininess);
  }

  // A list with an item for each light.
  Status lightList(const char* key, JsonValue& list) const {
    list = kind_[key];
    // Without lights it doesn't matter whether the list exists or how long it is.
    if (t_.iLightNum == 0 || list.size() == t_.iLightNum) return {};
    makeupLog.error(list ? kTooShort : kNotFound, key);
    return Cause::kInvalid;
  }
  Status readVectors(const char* key, float* vectors) const {
    JsonValue list;
    KELO_RETURN_IF_ERROR(lightList(key, list));
    // Light i takes the floats from 3 * i on, so the third one has 6, 7 and 8.
    for (int i = 0; i < t_.iLightNum; ++i) KELO_RETURN_IF_ERROR(readValues(list.item(i), {vectors + 3 * i, 3}));
    return {};
  }
  Status readPerLight(const char* key, float* values) const {
    JsonValue list;
    KELO_RETURN_IF_ERROR(lightList(key, list));
    return readValues(list, {values, static_cast<size_t>(t_.iLightNum)});
  }

  void readBaseColor() {
    const JsonValue color = kind_["BaseColor"];
    // A missing or malformed colour is no reason to refuse the template; readBgr leaves the old
    // value alone then.
    if (!color)
      makeupLog.progress(kNotFound, "BaseColor");
    else if (!readBgr(color, t_.uColor))
      makeupLog.progress("json BaseColor failed! BaseColor Size = %d, != 3 or 4, init as 0", color.size());
  }

  // It may be empty.
  Status readPath(const char* key, char* path) const {
    const std::string_view text = kind_[key].text();
    // A null pointer means that the key has no text, which is an error, unlike an empty text.
    // Equal length is refused to leave a place for the terminating zero.
    if (!text.data() || text.size() >= MAKEUP_MAX_PATH) {
      makeupLog.error(kNotFound, key);
      return Cause::kInvalid;
    }
    std::ranges::copy(text, path);
    return {};
  }

  // A picture that can't be read leaves its record empty.
  static Status withoutPicture(const Status& status, const char* path) {
    // Lack of memory must reach the caller, as the following pictures would hardly fare better.
    // Other failures are logged and count as success.
    if (status == Cause::kNoMemory) return status;
    if (!status.ok()) makeupLog.error("Fail to load %s, %d", path, __LINE__);
    return {};
  }
  Status readTexture(const char* key, char* path, VImage* MakeupTemplate::*field) const {
    KELO_RETURN_IF_ERROR(readPath(key, path));
    // An empty path means that no texture is wanted, so nothing is logged.
    if (*path == 0) return {};
    // The field must be listed in kTextureFields, whose entry tells how large the picture may be.
    const TextureField& texture = *std::ranges::find(kTextureFields, field, &TextureField::field);
    return withoutPicture(loadPng(path, texture.mostWidth, texture.mostHeight, *(t_.*field)), path);
  }
  Status readSurroundings(const char* key, int mostWidth, int mostHeight, char* path, MakeupFloatImage& image) const {
    KELO_RETURN_IF_ERROR(readPath(key, path));
    return withoutPicture(readLightMap(path, mostWidth, mostHeight, image), path);
  }

  Status readGlitter() {
    t_.fGlitterIntensity = real("fGlitterIntensity", 0);
    // Put as a negation so that NaN, too, means no glitter.
    if (!(t_.fGlitterIntensity > kNothing)) return {};
    const JsonValue params = kind_["pfGlitterParams"];
    // The number must be exact here, as readValues alone would accept a longer list.
    if (params.size() != kGlitterValues) {
      makeupLog.error("json pfGlitterParams failed! pfGlitterParams Num = %d, != %d", params.size(),
                      int{kGlitterValues});
      return Cause::kInvalid;
    }
    KELO_RETURN_IF_ERROR(readValues(params, {t_.pfGlitterParams, kGlitterValues}));
    return readTexture("Glitter", t_.pGlitterPath, &MakeupTemplate::pGlitter);
  }

  const JsonValue kind_;
  MakeupTemplate& t_;
};

// Unlike a flat kind, this one gives a single template.
Status readLightKind(JsonValue kind, MakeupTemplateType type, MakeupLightFamily light, TemplateSet& set) {
  MakeupTemplate* templ = set.unfinished();
  if (!templ) return Cause::kInvalid;
  templ->iType = type;
  templ->iIs3DLight = light;
  KELO_RETURN_IF_ERROR(LightReader(kind, *templ).read());
  set.finish();
  return {};
}

Status readDocument(const char* text, TemplateSet& set) {
  KELO_RETURN_IF_ERROR(set.create());
  const JsonDocument document(text);
  if (!document.root()) {
    makeupLog.progress("ERROR! json格式错误！ Can not parse %s", text);
    return Cause::kInvalid;
  }
  // A kind that is missing or damaged doesn't keep the others from being read. Only lack of memory
  // ends the loop early.
  for (const auto& [key, type, light] : kKinds) {
    const JsonValue kind = document.root()[key];
    if (!kind) {
      makeupLog.progress(kNotFound, key);
      continue;
    }
    const Status status =
        light == kMakeupNoLight ? readFlatKind(kind, type, set) : readLightKind(kind, type, light, set);
    if (status == Cause::kNoMemory) return status;
    // Clears away the template that failed, so that the next kind starts afresh; finished ones of
    // the same kind remain.
    if (!status.ok()) set.discardUnfinished();
  }
  // This is success even if no kind was found or each one failed, so the set may be empty.
  return {};
}

}  // namespace
}  // namespace kelo

using namespace kelo;

int64_t KELOFM_CreateMakeupTemplateFromJson(const char* text, MakeupTemplateSet* set) {
  if (!text || !set) return kNullArgument;
  // The set must come without templates, since it is overwritten below and they would be lost.
  if (set->pTemplates) return makeupLog.failure(__func__, kOutOfMemory);
  // Filled apart from the caller's set, which receives the templates after success and is emptied
  // after a failure.
  TemplateSet read;
  const Status status = guarded([&] { return readDocument(text, read); });
  *set = status.ok() ? read.release() : MakeupTemplateSet();
  return makeupLog.answer(__func__, status);
}
