/*
 * Runs each frame through the phone's retouch library: init describes the wanted faces to it,
 * process hands over the images with either one common level or an entry for each face, and deinit
 * ends the library's frame. Free helpers turn the face data into the library's records, some of
 * which only point into that data. Creation comes once, then init, process and deinit in turn for
 * each frame, all sharing library_ and power_. When processing fails, the picture and its
 * companion are put back as they came.
 */
#include "fenx/gtr/gtr_algo.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_buffer.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/runtime_library.h"
#include "fenx/gtr/power_tool.h"
#include "imagelib/base/optional_step.h"
#include "imagelib/base/saturate.h"
#include "phone/power.h"

namespace kelo {
namespace {

constexpr const char* kAges[] = {"kPowerAgeUnknown", "kPowerAgeChild",  "kPowerAgeTeenager", "kPowerAgeYouth",
                                 "kPowerAgeMidAge",  "kPowerAgeSenior", "kPowerAgeElderly"};
constexpr const char* kGenders[] = {"kPowerGenderFemale", "kPowerGenderMale"};

// The record borrows: keyPoints, keyPointsScore and keyPointConfs point at the face's own data, so
// that data must outlive it. The pose goes in twice, saturated to int32_t as roll, yaw and pitch,
// and as it is in keyPoses. Without landmarks keyPartNum is 0, although keyPartType is still
// filled.
PowerFace recordOf(const Face& face) {
  PowerFace record = {.faceID = face.id,
                      .faceRect = face.box,
                      .score = face.score,
                      .roll = saturate<int32_t>(face.pose[0]),
                      .yaw = saturate<int32_t>(face.pose[1]),
                      .pitch = saturate<int32_t>(face.pose[2]),
                      .maskFlag = face.maskFlag,
                      .maskRect = face.maskRect,
                      .keyPoints = reinterpret_cast<const PowerPoint*>(face.points.begin()),
                      .keyPointsScore = face.scores.begin(),
                      .keyPointNum = face.points.count,
                      .keyPointConfs = face.confidences.begin(),
                      .keyPointConfsNum = face.confidences.count,
                      .keyPartNum = face.landmarks > 0,
                      .keyPartType = {1},
                      .keyPartPointNum = {face.landmarks}};
  std::ranges::copy(face.pose, record.keyPoses);
  return record;
}

PowerFaceAttributes attributesOf(const Face& face) {
  const FaceAttributes& attributes = face.attributes;
  PowerFaceAttributes entry = {};
  entry.faceID = face.id;
  // Ages outside 1 to 6 become 0, the unknown age: 7 and -1 both give 0. This also keeps the kAges
  // lookup in the log within its seven names.
  entry.age = attributes.age >= 1 && attributes.age <= 6 ? attributes.age : 0;
  entry.ageScore = attributes.ageScore;
  entry.gender = attributes.gender != 0;
  entry.genderScore = attributes.genderScore;
  return entry;
}

PowerEyes recordOf(int32_t faceID, const EyeRegions& eyes) {
  PowerEyes record = {.faceID = faceID,
                      .labelNum = eyes.labels.count,
                      .pointNum = eyes.points.count,
                      .confidenceNum = eyes.confidences.count};
  std::ranges::copy(eyes.labels, record.label);
  std::ranges::transform(eyes.points, record.points, [](Pixel point) { return PowerPoint{point.x, point.y}; });
  std::ranges::copy(eyes.confidences, record.confidences);
  return record;
}

// Statues stay as they are: the library gets neither them nor their settings.
bool isStatue(const Face& face) { return face.attributes.statue == 1; }

// The faces keep their order, and runTool drops the entries of the same statues, so the nth record
// and the nth tool entry belong to the same face.
std::vector<PowerFace> livingAmong(Faces faces) {
  std::vector<PowerFace> living;
  for (const Face& face : faces) {
    if (isStatue(face))
      FENX_LOG(Debug, "face %td(faceId:%d) is statue, skip", &face - faces.data(), face.id);
    else
      living.push_back(recordOf(face));
  }
  return living;
}

// Statues are included here, so this list can be longer than that of livingAmong: three faces with
// one statue give three entries but two records. Each entry carries its faceID.
std::vector<PowerFaceAttributes> attributesOf(Faces faces) {
  std::vector<PowerFaceAttributes> entries;
  for (const Face& face : faces) {
    const VRECT& rect = face.box;
    entries.push_back(attributesOf(face));
    FENX_LOG(Debug, "kelo_power face:%zu [l:%d, r:%d, t:%d, b:%d], age=%s, gender=%s", entries.size() - 1, rect.left,
             rect.right, rect.top, rect.bottom, kAges[entries.back().age], kGenders[entries.back().gender]);
  }
  return entries;
}

// The library takes the regions of all faces or of none.
std::vector<PowerEyes> eyesOf(Faces faces, const char* kind, EyeRegions Face::*regions) {
  std::vector<PowerEyes> entries;
  // eyesSearched covers both folds and glasses, so a single unsearched face empties both lists,
  // and the message comes once for each call.
  if (const auto searched = std::ranges::count_if(faces, &Face::eyesSearched); searched != std::ssize(faces)) {
    FENX_LOG(Error, "The number(%td) of faces with silkworm is not equal to the actual number(%td) of faces", searched,
             std::ssize(faces));
    return entries;
  }
  for (const Face& face : faces) {
    const PowerEyes& eyes = entries.emplace_back(recordOf(face.id, face.*regions));
    FENX_LOG(Debug, "face %zu, %s labelNum=%d, confidenceNum=%d, pointNum=%d", entries.size() - 1, kind, eyes.labelNum,
             eyes.confidenceNum, eyes.pointNum);
  }
  return entries;
}

Status copyTo(ImageBuffer& copy, const VImage& image, FenxContext& context) {
  KELO_RETURN_IF_ERROR(copy.create(&context.allocator, image.i32Width, image.i32Height, image.u32PixelArrayFormat));
  return copyImage(image, *copy, context.threads);
}

// The list holds only a count and a pointer, so the entries must outlive it and must not grow
// meanwhile.
template <class List, class Entry>
List listOf(const std::vector<Entry>& entries) {
  return {static_cast<int32_t>(entries.size()), entries.data()};
}

}  // namespace

Status GTRAlgo::onCreate(const KeloFenxCreateParam* param) {
  // Kept local until the handle exists: on either failure library_ and power_ stay as they were.
  PowerLibrary library("libkelo_power.so");
  if (!isComplete(library)) {
    FENX_LOG(Error, "new PowerSymbol failed!");
    return kNoLibrary;
  }

  const DumpPlace dumps = dumpPlace();
  const PowerCreateParam create = {allocator_.handle, param->gtrConfPath, dumps.folder.c_str(),
                                   param->cpuMask,    param->logLevel,    0};
  void* power = library.keloPowerCreate(&create);
  if (!power) {
    FENX_LOG(Error, "keloPowerCreate failed");
    return Cause::kFailed;
  }
  library_ = std::move(library);
  power_ = power;
  return {};
}

void GTRAlgo::setPowerParam(uint32_t key, const void* value) { library_.keloPowerSetParam(power_, key, value); }

Status GTRAlgo::onInit(const KeloFenxProcParam* param) {
  const Faces faces = context_.vision->wantedFaces();
  FENX_CHECK_OR_RETURN(!faces.empty(), Cause::kInvalid);
  // All that needs memory comes before the library begins its frame.
  const std::string prefix = dumpPlace().prefix + "_gtr";
  std::vector<PowerFace> living = livingAmong(faces);
  const std::vector<PowerFaceAttributes> attributes = attributesOf(faces);
  const std::vector<PowerEyes> folds = eyesOf(faces, "silkworm", &Face::folds),
                               glasses = eyesOf(faces, "glass", &Face::glasses);

  setPowerParam(kPowerDumpPrefix, prefix.c_str());
  PowerFrame frame = {};
  frame.width = param->srcImg.width;
  frame.height = param->srcImg.height;
  frame.devRotation = param->devRotation;
  frame.isoValue = param->isoValue;
  frame.luxIndex = param->luxIndex;
  frame.uiZoom = param->uiZoom;
  frame.faceNum = static_cast<int32_t>(living.size());
  frame.faces = living.data();
  const int32_t result = library_.keloPowerInit(power_, &frame);
  if (result != 0) {
    FENX_LOG(Error, "keloPowerInit failed! ret = %d", result);
    return Status::ofLibrary(result);
  }
  const auto attributeList = listOf<PowerAttributes>(attributes);
  const auto foldList = listOf<PowerEyeRegions>(folds), glassesList = listOf<PowerEyeRegions>(glasses);
  setPowerParam(kPowerAttributes, &attributeList);
  setPowerParam(kPowerSilkworm, &foldList);
  setPowerParam(kPowerGlasses, &glassesList);
  return {};
}

Status GTRAlgo::onProcess(KeloFenxProcParam* param) {
  FENX_CHECK_OR_RETURN(param && param->gtrParams, Cause::kInvalid);
  FENX_CHECK_OR_RETURN(param->gtrParams->gtrParamNum > 0, Cause::kInvalid);
  dumpImageIfEnabled("gtr_src", param->srcImg, dumpEnable_);

  const VImage companion = VImageF2VImage(param->companionIn), companionOut = VImageF2VImage(param->companionOut);
  const bool hasCompanion = param->companionType == kFenxCompanionPair && companion.ppu8Plane[0];
  // In place means no output image, or one with the same first plane as the input. The library
  // works on the input in both cases; a separate output gets its copy afterwards, or serves to
  // restore the input after a failure.
  const bool isInPlace = !companionOut.ppu8Plane[0] || companionOut.ppu8Plane[0] == companion.ppu8Plane[0];
  const PowerCompanion record = {kFenxCompanionPair, &companion};  // which the library reads until it is done
  ImageBuffer untouched;                                           // a companion in place as it came
  if (hasCompanion) {
    // Taken before the library learns of the companion, as afterwards there would be nothing to
    // restore it from.
    if (isInPlace) KELO_RETURN_IF_ERROR(unlessForMemory(copyTo(untouched, companion, context_)));
    setPowerParam(kPowerCompanion, &record);
  }
  const Vision& vision = *context_.vision;
  // The order is fixed: source, destination, then the masks of body, skin and hair.
  // kPowerDestination below picks from the same list.
  const VImage images[kPowerImages] = {VImageF2VImage(param->srcImg), VImageF2VImage(param->dstImg),
                                       vision.masks[kSegBody].pixels, vision.masks[kSegSkin].pixels,
                                       vision.masks[kSegHair].pixels};
  const KeloFenxGtrParams& params = *param->gtrParams;
  const int32_t result = params.useEffectCfg ? runEffect(params, images) : runTool(params, images);
  if (result != 0) {
    FENX_LOG(Error, "keloPowerProcess failed! ret = %d", result);
    // The library works in place, and may have come to some of the faces only.
    (void)copyImage(context_.sourceImage, images[kPowerDestination], context_.threads);
    // A companion that goes to another image lies there already as it came.
    if (hasCompanion) (void)copyImage(isInPlace ? *untouched : companionOut, companion, context_.threads);
  } else if (hasCompanion && !isInPlace) {
    (void)copyImage(companion, companionOut, context_.threads);
  }
  dumpImageIfEnabled("gtr_dst", param->srcImg, dumpEnable_);
  return Status::ofLibrary(result);
}

// The library's own configuration, with one level for all faces.
int32_t GTRAlgo::runEffect(const KeloFenxGtrParams& params, const VImage* images) {
  // Only the first entry counts, whatever gtrParamNum says. The switch is the reverse of the
  // caller's setting: moleRemoval 1 sends 0, and 0 sends 1. Both values go by address and live
  // until keloPowerProcess has returned.
  const int32_t level = params.simpleParam[0].skinSoften;
  const int32_t keepsMoles = params.simpleParam[0].moleRemoval == 0;
  setPowerParam(kPowerSkinSoften, &level);
  setPowerParam(kPowerMoleSwitch, &keepsMoles);
  FENX_LOG(Debug, "skinSoftLevel=%d, moleSwitch=%d", level, keepsMoles);
  return library_.keloPowerProcess(power_, images);
}

// Entries are packed without gaps: with settings for three faces and a statue at 1, entries 0 and
// 2 become 0 and 1. Settings beyond the number of faces are passed on as well, those beyond
// kFenxGtrFaces are ignored. onProcess has already refused counts below 1, which the cast to
// size_t would turn into huge ones.
int32_t GTRAlgo::runTool(const KeloFenxGtrParams& params, const VImage* images) {
  const Faces faces = context_.vision->wantedFaces();
  PowerTool tool;
  tool.count = 0;
  for (size_t i = 0; i < static_cast<size_t>(std::min<int32_t>(params.gtrParamNum, kFenxGtrFaces)); ++i)
    if (i >= faces.size() || !isStatue(faces[i])) tool.entries[tool.count++] = toolEntry(params.gtrParam[i]);
  return library_.keloGTRToolProcess(power_, images, &tool);
}

void GTRAlgo::onDeinit() { library_.keloPowerUninit(power_); }

// The handle goes before the library, since keloPowerDestroy is a function of that library. power_
// is null from then on.
void GTRAlgo::onDestroy() {
  library_.keloPowerDestroy(std::exchange(power_, nullptr));
  library_ = {};
}

// abort may be called from another thread while frames run, so this changes no member and leaves
// ending the frame to onDeinit.
void GTRAlgo::onAbort() { library_.keloPowerAbort(power_); }

}  // namespace kelo
