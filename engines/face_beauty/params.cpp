// What callers set on an engine.
#include <algorithm>
#include <initializer_list>
#include <utility>

#include "engines/face_beauty/engine.h"
#include "engines/skin_color/common/interface.h"
#include "imagelib/base/result.h"

using namespace kelo;

namespace {

using Fields = std::initializer_list<std::pair<const char*, double>>;

// Names the setter in the log, also when it gets too little to do anything.
bool checkCall(const char* setter, const void* engine, const void* param) {
  beautyLog.progress("    %s \n", setter);
  return engine && param;
}

// All values go through double, so one format serves flags, whole numbers and fractions. It keeps
// seven digits: 12345678 would be logged as 1.234568e+07.
void logFields(Fields fields) {
  for (const auto& [name, value] : fields) beautyLog.progress("    pParam %-24s = %.7g\n", name, value);
}

void logFieldsOfFace(int face, Fields fields) {
  for (const auto& [name, value] : fields)
    beautyLog.progress("    pParam  FaceID: %d, %-23s = %.7g\n", face, name, value);
}

// A face below 0 stands for all of them, and one that doesn't exist for none.
template <class Record>
void setFace(std::array<Record, FB_MAX_FACES>& faces, int32_t face, const Record& param) {
  // A face of FB_MAX_FACES or more falls through both branches, and the setters that call this
  // still log the values and return kOk.
  if (face < 0)
    faces.fill(param);
  else if (face < FB_MAX_FACES)
    faces[face] = param;
}

void logColor(const SkinColorParam& param) {
  logFields({{"bEnabled", param.bEnabled},
             {"iSkinColorMode", param.iSkinColorMode},
             {"fTargetH", param.fTargetH},
             {"fTargetS", param.fTargetS},
             {"fTargetV", param.fTargetV},
             {"iLevelH", param.iLevelH},
             {"iLevelS", param.iLevelS},
             {"iLevelV", param.iLevelV},
             {"iSkinContrastLevel", param.iSkinContrastLevel},
             {"iBackgroundContrastLevel", param.iBackgroundContrastLevel},
             {"iSkinShadingLevel", param.iSkinShadingLevel},
             {"bEnableHsvDistanceAdjust", param.bEnableHsvDistanceAdjust}});
}

}  // namespace

int64_t OZKFB_SetParam(FaceBeautyEngine* engine, const FaceBeautyParam* param) {
  // -1 gives every face the same parameters.
  return OZKFB_SetParam_EXT(engine, param, -1);
}

// Replaces the whole record of one face, or of all when the face is negative. Nothing is merged
// with what was set before.
int64_t OZKFB_SetParam_EXT(FaceBeautyEngine* engine, const FaceBeautyParam* param, int32_t face) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  setFace(engine->settings.faces, face, *param);
  logFieldsOfFace(face, {{"iSkinSoftLevel", param->iSkinSoftLevel},
                         {"iAISkinFullFusionTag", param->iAISkinFullFusionTag},
                         {"iDespotLevel", param->iDespotLevel},
                         {"iFacialStereoLevel", param->iFacialStereoLevel},
                         {"iFacialStereoShadowLevel", param->iFacialStereoShadowLevel}});
  // The two flags are only reported: the record is already stored with them, and the call
  // succeeds.
  if (param->bEnableSkinWhite) beautyLog.error("\tSkinWhite is invalid!\n");
  if (param->bEnableSkinColor) beautyLog.error("\tSkinColor is invalid!\n");
  return kOk;
}

int64_t OZKFB_SetColorParam(FaceBeautyEngine* engine, const SkinColorParam* param) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  // The engine gets the values after withinRange, while the log below shows them as the caller
  // gave them, so the two can differ.
  engine->settings.skinColors[0] = withinRange(*param);
  logColor(*param);
  return kOk;
}

// Unlike setFace, this doesn't spread a negative face over all of them: the colour then goes to
// entry 0, which OZKFB_SetColorParam sets as well.
int64_t OZKFB_SetColorParam_EXT(FaceBeautyEngine* engine, const SkinColorParam* param, int32_t face) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  logColor(*param);
  // Tested before the index is used. A face that is too high is logged and changes nothing, not
  // even perFaceSkinColor.
  if (face >= FB_MAX_FACES) return kOk;
  engine->settings.skinColors[std::max(face, 0)] = withinRange(*param);
  // The latest call decides: face 2 turns this on, and a later call for face 0 or -1 turns it off
  // again, while entry 2 keeps its colour.
  engine->settings.perFaceSkinColor = face > 0;
  beautyLog.progress("    pHandle bEnabelMultiFaceSkinColor   = %d\n", engine->settings.perFaceSkinColor);
  return kOk;
}

int64_t OZKFB_SetSkinConsistencyParam(FaceBeautyEngine* engine, const SkinConsistencyParam* param) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  // Stored as it came, without the withinRange that skin colours go through.
  engine->settings.skinConsistency = *param;
  logFields({{"bEnabledSkinConsistency", param->bEnabledSkinConsistency},
             {"iConsistencyLevelH", param->iConsistencyLevelH},
             {"iConsistencyLevelS", param->iConsistencyLevelS},
             {"iConsistencyLevelV", param->iConsistencyLevelV}});
  return kOk;
}

// One record for the whole engine, not one a face; each call replaces all of it, so callers have
// to fill in the fields they don't want to change, too.
int64_t OZKFB_SetAdvancedSoftenParam(FaceBeautyEngine* engine, const AdvancedSoftenParam* param) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  engine->settings.advancedSoften = *param;
  logFields({{"bEnAdvancedOption", param->bEnAdvancedOption},
             {"bModifyColorBlock", param->bModifyColorBlock},
             {"iDeColorBlockLevel1", param->iDeColorBlockLevel1},
             {"iDeColorBlockLevel2", param->iDeColorBlockLevel2},
             {"bModifySoften", param->bModifySoften},
             {"iSkinSoftHFreqLevel", param->iSkinSoftHFreqLevel},
             {"iSkinSoftMFreqLevel", param->iSkinSoftMFreqLevel},
             {"iSkinSoftLFreqLevel", param->iSkinSoftLFreqLevel},
             {"iSkinSoftSLFreqLevel", param->iSkinSoftSLFreqLevel},
             {"bModifyFaceContrast", param->bModifyFaceContrast},
             {"iSkinSoftCfLevel1", param->iSkinSoftCfLevel1},
             {"iSkinSoftCfLevel2", param->iSkinSoftCfLevel2},
             {"iSharpenLevel", param->iSharpenLevel},
             {"bEnableDistanceAdjust", param->bEnableDistanceAdjust},
             {"bEnableGPUProcess", param->bEnableGPUProcess}});
  return kOk;
}

int64_t OZKFB_SetAdvancedDespotParam(FaceBeautyEngine* engine, const AdvancedDespotParam* param) {
  // Sets face 0 alone, whereas OZKFB_SetParam passes -1 and reaches all faces.
  return OZKFB_SetAdvancedDespotParam_EXT(engine, param, 0);
}

int64_t OZKFB_SetAdvancedDespotParam_EXT(FaceBeautyEngine* engine, const AdvancedDespotParam* param, int32_t face) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  // The rules of setFace hold here: -1 fills the records of all faces, and a face that is too high
  // changes none.
  setFace(engine->settings.advancedDespot, face, *param);
  logFieldsOfFace(face, {{"bEnAdvancedOption", param->bEnAdvancedOption},
                         {"bDespotProtectMustache", param->bDespotProtectMustache},
                         {"bDespotProtectTilak", param->bDespotProtectTilak},
                         {"bDespotDeBlackhead", param->bDespotDeBlackhead},
                         {"bDespotDeBlacknevus", param->bDespotDeBlacknevus},
                         {"bDespotProtectfreckle", param->bDespotProtectfreckle},
                         {"bOptPerformance", param->bOptPerformance}});
  return kOk;
}

int64_t OZKFB_SetGTRParam(FaceBeautyEngine* engine, const FBGtrParam* param) {
  if (!checkCall(__func__, engine, param)) return kNullArgument;
  // The pictures are reached through plane pointers inside the record; this setter makes no copy
  // of the pixels of its own.
  engine->settings.retouchedFaces = *param;
  // New faces start as unused, whatever became of the ones set before.
  engine->retouchedFacesWereUsed = false;
  logFields({{"bEnable", param->bEnable}, {"nFace", param->nFace}});
  // The limit keeps the log within FB_MAX_FACES entries, and with a count of 0 or less no face is
  // logged.
  for (int i = 0; i < std::min<int>(param->nFace, FB_MAX_FACES); ++i) {
    const VImage& image = param->imgGtr[i];
    const VRECT& rect = param->rtFaces[i];
    beautyLog.progress("GtrImg  id=%d, Format=%d, width=%d, height=%d, pitch0=%d, pitch1=%d, data0=%p, data1=%p \n", i,
                       image.u32PixelArrayFormat, image.i32Width, image.i32Height, image.pi32Pitch[0],
                       image.pi32Pitch[1], image.ppu8Plane[0], image.ppu8Plane[1]);
    beautyLog.progress("Rect  id=%d, left=%d, right=%d, top=%d, bottom=%d \n", i, rect.left, rect.right, rect.top,
                       rect.bottom);
    beautyLog.progress("face sortID  id=%d, sortID=%d \n", i, param->sortID[i]);
  }
  return kOk;
}

// It expects an engine that exists already: a handle that is still null is refused like a missing
// argument.
int64_t OZKFB_SetAISkinParam(FaceBeautyEngine* engine, AISkinEngine** aiSkin) {
  beautyLog.progress("    call %s \n", __func__);
  // The order matters, as aiSkin has to be known not to be null before it is followed. checkCall
  // has no test for the handle behind it.
  if (!engine || !aiSkin || !*aiSkin) return kNullArgument;
  // This keeps the address of the caller's handle, not the handle. So the caller's variable has to
  // live as long as the engine may use it, and a change to it later is seen here without another
  // call.
  engine->settings.aiSkin = aiSkin;
  return kOk;
}
