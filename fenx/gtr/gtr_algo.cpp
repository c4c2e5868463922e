#include "fenx/gtr/gtr_algo.h"

#include <algorithm>
#include <array>
#include <utility>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "fenx/gtr/power_tool.h"
#include "phone/power.h"

namespace kelo {
namespace {

constexpr const char* kAges[] = {"kPowerAgeUnknown", "kPowerAgeChild",  "kPowerAgeTeenager", "kPowerAgeYouth",
                                 "kPowerAgeMidAge",  "kPowerAgeSenior", "kPowerAgeElderly"};
constexpr const char* kGenders[] = {"kPowerGenderFemale", "kPowerGenderMale"};

PowerFaceAttributes attributesOf(const FaceEntry& face, const FaceAttributes& attributes) {
  PowerFaceAttributes entry = {};
  entry.faceID = face.faceID;
  entry.age = attributes.age >= 1 && attributes.age <= 6 ? attributes.age : 0;
  entry.ageScore = attributes.ageScore;
  entry.gender = attributes.gender != 0;
  entry.genderScore = attributes.genderScore;
  return entry;
}

bool withinLimit(const char* what, const char* kind, int32_t count, size_t limit) {
  if (count >= 0 && static_cast<size_t>(count) <= limit) return true;
  FENX_LOG(Error, "There are too many %s for %s(%d > %zu)", what, kind, count, limit);
  return false;
}

}  // namespace

GTRAlgo::~GTRAlgo() {
  if (mState == kASInited) GTRAlgo::deinit();
  GTRAlgo::destroy();
}

int32_t GTRAlgo::create(const KeloFenxCreateParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASDestroyed, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param, kFenxBadArgument);
  constexpr char kPath[] = "libkelo_power.so";
  PowerLibrary library(kPath);
  if (!isComplete(library, kPath)) return kFenxOutOfMemory;

  const std::string dumpPath = oqe::DefaultEx::getDebugger()->getDumpPath(kDumpKey);
  const PowerCreateParam create = {mAllocator.handle, param->gtrConfPath, dumpPath.c_str(),
                                   param->cpuMask,    param->logLevel,    0};
  void* power = library.keloPowerCreate(&create);
  if (!power) {
    FENX_LOG(Error, "keloPowerCreate failed");
    return kFenxFailed;
  }
  mLibrary = std::move(library);
  mPower = power;
  mState = kASCreated;
  return kFenxOk;
}

int32_t GTRAlgo::setParam(uint32_t key, const void* value) {
  FENX_CHECK_OR_RETURN(value, kFenxBadArgument);
  FENX_LOG(Error, "unsupported key 0x%x", key);
  return kFenxUnsupported;
}

void GTRAlgo::setPowerParam(uint32_t key, const void* value) {
  mLibrary.keloPowerSetParam(mPower, key, value);
}

int32_t GTRAlgo::init(const KeloFenxProcParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASCreated || mState == kASDeinited, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param, kFenxBadArgument);
  const FenxFaceInfo& selected = mContext.selected;
  FENX_CHECK_OR_RETURN(selected.faceNum > 0, kFenxBadArgument);

  const std::string prefix = oqe::DefaultEx::getDebugger()->getDumpFilePrefix(kDumpKey) + "_gtr";
  setPowerParam(kPowerDumpPrefix, prefix.c_str());

  std::array<FaceEntry, kMaxFaces> living;
  int32_t count = 0;
  for (int i = 0; i < selected.faceNum; ++i) {
    if (selected.attributes[i].statue == 1)
      FENX_LOG(Debug, "face %d(faceId:%d) is statue, skip", i, selected.faces[i].faceID);
    else
      living[count++] = selected.faces[i];
  }
  PowerFrame frame = {};
  frame.width = param->srcImg.width;
  frame.height = param->srcImg.height;
  frame.devRotation = param->devRotation;
  frame.isoValue = param->isoValue;
  frame.luxIndex = param->luxIndex;
  frame.uiZoom = param->uiZoom;
  frame.faceNum = count;
  frame.faces = living.data();
  const int32_t result = mLibrary.keloPowerInit(mPower, &frame);
  if (result != 0) {
    FENX_LOG(Error, "keloPowerInit failed! ret = %d", result);
    return result;
  }
  mState = kASInited;

  sendAttributes();
  sendEyeRegions(kPowerSilkworm, "silkworm", selected.silkworm.data());
  sendEyeRegions(kPowerGlasses, "glasses", selected.glass.data());
  return kFenxOk;
}

void GTRAlgo::sendAttributes() {
  const FenxFaceInfo& selected = mContext.selected;
  std::array<PowerFaceAttributes, kMaxFaces> entries;
  for (int i = 0; i < selected.faceNum; ++i) {
    entries[i] = attributesOf(selected.faces[i], selected.attributes[i]);
    const VRECT& rect = selected.faces[i].faceRect;
    FENX_LOG(Debug, "kelo_power face:%d [l:%d, r:%d, t:%d, b:%d], age=%s, gender=%s", i, rect.left, rect.right,
             rect.top, rect.bottom, kAges[entries[i].age], kGenders[entries[i].gender]);
  }
  const PowerAttributes attributes = {selected.faceNum, entries.data()};
  setPowerParam(kPowerAttributes, &attributes);
}

// The library takes the regions of all faces or of none.
void GTRAlgo::sendEyeRegions(uint32_t key, const char* kind, const EyeRegions* regions) {
  const FenxFaceInfo& selected = mContext.selected;
  bool valid = selected.silkwormGlassNum == selected.faceNum;
  if (!valid)
    FENX_LOG(Error, "The number(%d) of faces with silkworm is not equal to the actual number(%d) of faces",
             selected.silkwormGlassNum, selected.faceNum);

  std::array<EyeRegions, kMaxFaces> entries = {};
  for (int i = 0; valid && i < selected.faceNum; ++i) {
    const EyeRegions& from = regions[i];
    EyeRegions& to = entries[i];
    valid = withinLimit("labels", kind, from.labelNum, from.label.size()) &&
            withinLimit("points", kind, from.pointNum, from.points.size()) &&
            withinLimit("confidences", kind, from.confidenceNum, from.confidences.size());
    if (!valid) break;
    to.faceID = selected.faces[i].faceID;
    to.labelNum = from.labelNum;
    to.pointNum = from.pointNum;
    to.confidenceNum = from.confidenceNum;
    std::copy_n(from.label.begin(), from.labelNum, to.label.begin());
    std::copy_n(from.points.begin(), from.pointNum, to.points.begin());
    std::copy_n(from.confidences.begin(), from.confidenceNum, to.confidences.begin());
  }
  const PowerEyeRegions list = {valid ? selected.faceNum : 0, entries.data()};
  setPowerParam(key, &list);
}

int32_t GTRAlgo::process(KeloFenxProcParam* param) {
  fenx::ScopeTrace trace;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  FENX_CHECK_OR_RETURN(param && param->gtrParams, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(param->gtrParams->gtrParamNum > 0, kFenxBadArgument);
  dumpImageIfEnabled("gtr_src", param->srcImg, mDumpEnable);

  const bool hasCompanion = param->companionType == kFenxCompanionPair && param->companionIn.data[0];
  if (hasCompanion) {
    const VImage image = VImageF2VImage(param->companionIn);
    const PowerCompanion companion = {kFenxCompanionPair, &image};
    setPowerParam(kPowerCompanion, &companion);
  }
  const VImage images[kPowerImages] = {
      VImageF2VImage(param->srcImg), VImageF2VImage(param->dstImg), VImageF2VImage(*mContext.segImages[kSegBody]),
      VImageF2VImage(*mContext.segImages[kSegSkin]), VImageF2VImage(*mContext.segImages[kSegHair])};
  const KeloFenxGtrParams& params = *param->gtrParams;
  const int32_t result = params.useEffectCfg ? runEffect(params, images) : runTool(params, images);
  if (result != 0) FENX_LOG(Error, "keloPowerProcess failed! ret = %d", result);

  dumpImageIfEnabled("gtr_dst", param->srcImg, mDumpEnable);
  if (hasCompanion && param->companionOut.data[0] && param->companionOut.data[0] != param->companionIn.data[0])
    copyImage(param->companionIn, param->companionOut);
  return result;
}

// The library's own configuration, with one level for all faces.
int32_t GTRAlgo::runEffect(const KeloFenxGtrParams& params, const VImage* images) {
  const int32_t level = params.simpleParam[0].skinSoften;
  const int32_t keepsMoles = params.simpleParam[0].moleRemoval == 0;
  setPowerParam(kPowerSkinSoften, &level);
  setPowerParam(kPowerMoleSwitch, &keepsMoles);
  FENX_LOG(Debug, "skinSoftLevel=%d, moleSwitch=%d", level, keepsMoles);
  return mLibrary.keloPowerProcess(mPower, images);
}

int32_t GTRAlgo::runTool(const KeloFenxGtrParams& params, const VImage* images) {
  PowerTool tool;
  tool.count = std::min<int32_t>(params.gtrParamNum, kFenxGtrFaces);
  std::transform(params.gtrParam, params.gtrParam + tool.count, tool.entries, toolEntry);
  return mLibrary.keloGTRToolProcess(mPower, images, &tool);
}

int32_t GTRAlgo::deinit() {
  fenx::ScopeTrace trace;
  std::lock_guard guard(mAbortLock);
  if (mState == kASDeinited) return kFenxOk;
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  mState = kASDeinited;
  mLibrary.keloPowerUninit(mPower);
  return kFenxOk;
}

int32_t GTRAlgo::destroy() {
  fenx::ScopeTrace trace;
  std::lock_guard guard(mAbortLock);
  if (mState == kASDestroyed) return kFenxOk;
  FENX_CHECK_OR_RETURN(mState == kASDeinited || mState == kASCreated, kFenxWrongState);
  mState = kASDestroyed;
  mLibrary.keloPowerDestroy(std::exchange(mPower, nullptr));
  mLibrary = {};
  return kFenxOk;
}

int32_t GTRAlgo::abort() {
  std::lock_guard guard(mAbortLock);
  FENX_CHECK_OR_RETURN(mState == kASInited, kFenxWrongState);
  mLibrary.keloPowerAbort(mPower);
  return kFenxOk;
}

}  // namespace kelo
