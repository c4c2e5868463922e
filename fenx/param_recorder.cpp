/*
 * Turns the parameter structs of the library's calls into one JSON document and puts the images
 * and buffers they point to into separate files. Each recordParam overload opens an object under
 * its own key in the shared jsonWriter_, and the helpers in the unnamed namespace fill the nested
 * objects. Counts are recorded as the caller gave them, while reads of motion samples, face
 * rectangles and gtrParam entries are clamped. Earlier calls only collect in memory: the document
 * reaches the disk at the end of the overload for KeloFenxProcParam. With recording off, an
 * overload does no more than trace its call.
 */
#include "fenx/param_recorder.h"

#include <algorithm>
#include <cinttypes>
#include <cstring>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/json_record.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "fenx/base/vision.h"
#include "fenx/beauty/makeup_look.h"

namespace kelo {
namespace {

// addColumns gets these names and the entries, but nothing that ties a name to a member. The
// position of a name decides which member it labels, so the order has to follow the struct's
// members.
constexpr const char* kSkinColorKeys[] = {"enabled",
                                          "skinColorMode",
                                          "targetH",
                                          "targetS",
                                          "targetV",
                                          "levelH",
                                          "levelS",
                                          "levelV",
                                          "skinContrastLevel",
                                          "backgroundContrastLevel",
                                          "skinShadingLevel",
                                          "enableHsvDistanceAdjust"};
constexpr const char* kSkinConsistencyKeys[] = {"enabled", "levelH", "levelS", "levelV"};
constexpr const char* kBasicBeautyKeys[] = {"eyeShine", "eyeClarity", "irisShine"};
// The order matters here as well: chinLong is the eighth name and so labels the eighth level of
// each shape entry.
constexpr const char* kShapeKeys[] = {
    "faceCut",  "faceThin",  "eyeBig",        "eyeDist",      "noseThin",          "noseLong",          "mouthShape",
    "chinLong", "foreHead",  "wholeFaceThin", "bigSmallFace", "shortFace",         "distortCorrect",    "cheekbones",
    "philtrum", "symmetric", "smallHead",     "higherCalva",  "facialStereoLight", "facialStereoShadow"};
constexpr const char* kGtrSimpleKeys[] = {"moleRemoval", "skinSoften", "depouch", "deblemish"};

// The text may fill its array without a zero at the end.
template <size_t N>
std::string boundedText(const char (&text)[N]) {
  // strnlen stops at N, so a full array yields all its N characters and no byte behind it is read.
  // A calibPath of 256 letters without a zero becomes a text of 256.
  return {text, strnlen(text, N)};
}

// Writes a buffer to a file and returns the file's name; an empty text where there is nothing, or it failed.
std::string dumpBuffer(const std::string& stage, const char* name, const uint8_t* data, int32_t size) {
  // The pointer and the size are both checked, since a caller may give one without the other: a
  // null pointer with a size of 100 yields an empty name.
  if (!data || size < 1) return "";
  const std::string path = dumpFilePath(stage + "_" + name + ".bin");
  // A short write counts as a failure too: the name is returned only if the number of bytes
  // written equals the size, so the document names no file that was cut off.
  const int64_t written = oqe::FileOps::write(path.c_str(), data, size, false);
  if (written == size) return oqe::FileOps::basename(path.c_str());
  FENX_LOG(Error, "write %s failed, written=%" PRId64 " size=%d", name, written, size);
  return "";
}

// The size is recorded even where no file results, so a reader can tell a buffer with a size but
// no data from one that was left empty. FIELD supplies a key and its value as two arguments, which
// is why a pair spelled out by hand can follow it. The key also becomes part of the file's name,
// after the stage.
void addBuffer(JsonRecord& parent, const char* key, const KeloFenxBufferData& buffer, const char* stage) {
  parent.object(key).add(FIELD(buffer, size), "name", dumpBuffer(stage, key, buffer.data, buffer.size));
}

// For companions and depth, whose colour space is the frame's.
JsonRecord addImage(JsonRecord& parent, const char* key, const VImageF& image) {
  // The record is handed back so that the caller can pass it to dump(), which adds the name of the
  // image's file to the same object. A caller that drops it records the description alone.
  JsonRecord record = parent.object(key);
  record.add(FIELD(image, width), FIELD(image, height), FIELD(image, format), FIELD(image, stride));
  return record;
}

JsonRecord addFrame(JsonRecord& parent, const char* key, const VImageF& image) {
  JsonRecord record = parent.object(key);
  record.add(FIELD(image, width), FIELD(image, height), FIELD(image, colorSpace), FIELD(image, format),
             FIELD(image, stride));
  return record;
}

// The record is taken by value but still refers to its place in the document, so the name lands
// beside the width and height that addFrame or addImage wrote. Only the file's base name is kept,
// which stays right when the folder is moved as a whole.
void dump(JsonRecord record, const VImageF& image, const char* dumpName, bool raw = false) {
  record.add("name", oqe::FileOps::basename(dumpImageIfEnabled(dumpName, image, true, raw).c_str()));
}

void recordOisInfo(JsonRecord& parent, const char* key, const KeloFenxOisInfo& ois) {
  JsonRecord record = parent.object(key);
  record.add(FIELD(ois, oisValidNum));
  // The caller's count is not trusted as a length. 200 samples are cut to the 128 an array holds,
  // and -5 stays negative and fails the test below, so no array is written. The count recorded
  // above remains 200 or -5.
  const int32_t samples = std::min<int32_t>(ois.oisValidNum, kFenxMotionSamples);
  if (samples > 0) {
    record.addArray(FIELD(ois, oisTimestamp), samples);
    record.addArray(FIELD(ois, oisPosX), samples);
    record.addArray(FIELD(ois, oisPosY), samples);
  }
  // These belong to the frame and not to its samples, so they are recorded even when there are
  // none.
  record.add(FIELD(ois, frameCameraId), FIELD(ois, frameSensorROIRatio), FIELD(ois, frameExpTime),
             FIELD(ois, frameTimestamp), FIELD(ois, frameRsSkew));
  record.add("frameEisCalibPath", boundedText(ois.frameEisCalibPath));
}

void recordGyroInfo(JsonRecord& parent, const char* key, const KeloFenxGyroInfo& gyro) {
  JsonRecord record = parent.object(key);
  record.add(FIELD(gyro, gyroValidNum));
  const int32_t samples = std::min<int32_t>(gyro.gyroValidNum, kFenxMotionSamples);
  // Leaving early is fine here because nothing but sample arrays follows; a field that doesn't
  // depend on the samples would have to go above this line.
  if (samples < 1) return;
  record.addArray(FIELD(gyro, gyroTimestamp), samples);
  record.addArray(FIELD(gyro, gyroX), samples);
  record.addArray(FIELD(gyro, gyroY), samples);
  record.addArray(FIELD(gyro, gyroZ), samples);
}

// Records the faces the caller asks for. faceNum can be -1, as well as larger than kMaxFaces, so
// it is written as it is and clamped before it serves as a length.
void addFaces(JsonRecord& parent, const KeloFenxFaces& faces) {
  FENX_LOG(Debug, "param.faces.faceNum=%d", faces.faceNum);
  JsonRecord record = parent.object("faceInfos");
  record.add(FIELD(faces, faceNum));
  const int32_t count = std::min(faces.faceNum, kMaxFaces);
  if (count < 1) return;
  // A rectangle is four numbers, hence 4 * count. A null array leaves its key out altogether,
  // which differs from an array of zeros.
  if (faces.faceRect) record.addArray(FIELD(faces, faceRect), 4 * count);
  if (faces.faceRolls) record.addArray(FIELD(faces, faceRolls), count);
}

// Writes the levels as columns: one text per level with a value for each entry, rather than one
// object per face. Three skin colour entries with the modes 1, 0 and -2 become skinColorMode "1 0
// -2". Each count is recorded beside its columns, because a count beyond the array isn't visible
// in them: shapeNum 12 still gives ten values.
void addBeauty(JsonRecord& parent, const KeloFenxBeautyParams& beauty) {
  JsonRecord record = parent.object("beautyParams");
  record.add(FIELD(beauty, lut), FIELD(beauty, skinWhiten), FIELD(beauty, skinColor), FIELD(beauty, noseHigh),
             FIELD(beauty, mouthBulge), FIELD(beauty, chin));

  JsonRecord skinColor = record.object("labSkinColor");
  skinColor.add(FIELD(beauty, skinColorNum));
  skinColor.addColumns(kSkinColorKeys, beauty.labSkinColor, beauty.skinColorNum);
  // There is a single skinConsistency, not one per face. The braces make it an array of one entry,
  // so that it can go through addColumns like the others.
  record.object("skinConsistency").addColumns(kSkinConsistencyKeys, {beauty.skinConsistency}, 1);
  JsonRecord basicBeauty = record.object("basicBeauty");
  basicBeauty.add(FIELD(beauty, basicBeautyNum));
  basicBeauty.addColumns(kBasicBeautyKeys, beauty.basicBeauty, beauty.basicBeautyNum);
  JsonRecord shape = record.object("shape");
  shape.add(FIELD(beauty, shapeNum));
  shape.addColumns(kShapeKeys, beauty.shape, beauty.shapeNum);
  JsonRecord makeup = record.object("makeup");
  makeup.add(FIELD(beauty, makeupNum));
  makeup.addColumns(kMakeupNames, beauty.makeup, beauty.makeupNum);

  // One template for each kind of makeup, in the order of the levels; eyeBrighten has none.
  using Paths = std::array<const char*, std::size(kMakeupNames) - 1>;
  JsonRecord templates = record.object("makeupTemplate");
  // The struct of paths is read as an array of pointers so that the loop can pair path and name by
  // index. std::bit_cast compiles only if both have the same size, so a path added to the struct
  // without a name in kMakeupNames stops the build. A new order of the members would not, and
  // would swap the labels.
  const auto paths = std::bit_cast<Paths>(beauty.makeupTemplate);
  for (size_t i = 0; i < paths.size(); ++i) templates.add(kMakeupNames[i], paths[i]);
}

// Writes the blur's parameters. Images without a first plane are left out, and of the images only
// spotDetectImage gets a file; depthData is described by its size and format.
void addBokeh(JsonRecord& parent, const KeloFenxBokehParams& bokeh) {
  JsonRecord record = parent.object("bokehParams");
  if (bokeh.spotDetectImage.data[0])
    dump(addFrame(record, "spotDetectImage", bokeh.spotDetectImage), bokeh.spotDetectImage,
         "fenx_bokeh_spotDetectImage", true);
  if (bokeh.depthData.data[0]) addImage(record, "depthData", bokeh.depthData);
  const KeloFenxSpotTemplate& spot = bokeh.spotTemplet;
  record.add(FIELD(spot, spotShape), FIELD(spot, spotSize));
  // spotSize is the length of the template's data in bytes, so it is both a recorded field and the
  // size of the dump. The fields of the template lie directly in bokehParams and not in an object
  // of their own.
  record.add("spotTemplateName", dumpBuffer("bokeh", "spotTemplate", spot.data, spot.spotSize));
  addBuffer(record, "spotData", bokeh.spotData, "bokeh");
  record.add(FIELD(bokeh, depthType), FIELD(bokeh, bokehScene), FIELD(bokeh, bokehType), FIELD(bokeh, spotScene),
             FIELD(bokeh, isNight), FIELD(bokeh, spotThreshDay), FIELD(bokeh, spotThreshNight), FIELD(bokeh, focusPtX),
             FIELD(bokeh, focusPtY), FIELD(bokeh, intensity));

  const KeloFenxFocusInfo& focus = bokeh.afFocusInfo;
  JsonRecord focusRecord = record.object("afFocusInfo");
  focusRecord.add(FIELD(focus, AFFocusType), FIELD(focus, AFFocusRect), FIELD(focus, AFFocusPosition),
                  FIELD(focus, AFFocusPositionThreshold), FIELD(focus, AFFocusForegroundRatio));

  record.add(FIELD(bokeh, niceMode), FIELD(bokeh, spotZoomRatio), FIELD(bokeh, detectSpotInRGB), FIELD(bokeh, isFront),
             FIELD(bokeh, noiseEnable), FIELD(bokeh, spanHaloOn), FIELD(bokeh, bokehDofExpand),
             FIELD(bokeh, bokehDofRange), FIELD(bokeh, bokehDofRatio), FIELD(bokeh, bokehDofExpandVal),
             FIELD(bokeh, bokehDofHistThred), FIELD(bokeh, ratioConfidence), FIELD(bokeh, ratioExpandDefocus),
             FIELD(bokeh, gardientBG), FIELD(bokeh, gardientFG));
}

// Writes one entry of gtrParam, with an object for each of its nets. Single values go through add,
// while the arrays of weights go through addText, which makes one text of them: seven ratios of
// which the last is 7 read "0 0 0 0 0 0 7".
void addGtrEntry(JsonRecord& parent, const char* key, const KeloFenxGtrParam& param) {
  JsonRecord record = parent.object(key);
  const auto& body = param.bodyNetParam;
  JsonRecord bodyRecord = record.object("bodyNetParam");
  bodyRecord.add(FIELD(body, bodyNetType));
  bodyRecord.addText(FIELD(body, bodyNetOutRatios), FIELD(body, bodydetailRatios));

  const auto& hd = param.hdNetParam;
  JsonRecord hdRecord = record.object("hdNetParam");
  hdRecord.add(FIELD(hd, hdNetType), FIELD(hd, scene));
  hdRecord.addText(FIELD(hd, hdNetOutRatios), FIELD(hd, blendRatios));

  const auto& face = param.faceNetParam;
  JsonRecord faceRecord = record.object("faceNetParam");
  faceRecord.add(FIELD(face, faceNetType), FIELD(face, moleRemoval), FIELD(face, skinSoften), FIELD(face, depouch),
                 FIELD(face, deblemish));
  const auto& ratios = face.ratios;
  JsonRecord ratioRecord = faceRecord.object("ratios");
  ratioRecord.addText(FIELD(ratios, fiveSenseRatios), FIELD(ratios, faceSkinRatios), FIELD(ratios, faceHairRatios),
                      FIELD(ratios, bodyOtherRatios), FIELD(ratios, silkwormRatios), FIELD(ratios, faceGainR),
                      FIELD(ratios, faceGainG), FIELD(ratios, faceGainB), FIELD(ratios, blendRatios),
                      FIELD(ratios, struFusionRatios));

  const auto& mole = param.moleNetParam;
  JsonRecord moleRecord = record.object("moleNetParam");
  moleRecord.add(FIELD(mole, moleNetType), FIELD(mole, score), FIELD(mole, c0), FIELD(mole, c1));

  record.add(FIELD(param, colorFix));
  record.addText(FIELD(param, detailFusionRatios), FIELD(param, sharpenWeights));
}

void addGtr(JsonRecord& parent, const KeloFenxGtrParams& gtr) {
  JsonRecord record = parent.object("gtrParams");
  record.add(FIELD(gtr, useEffectCfg), FIELD(gtr, gtrParamNum));
  record.object("simpleParam").addColumns(kGtrSimpleKeys, gtr.simpleParam, gtr.gtrParamNum);
  // Entries beyond the array are skipped. With room for 30, a gtrParamNum of 31 gives gtrParam0 to
  // gtrParam29, while the number 31 stays in the document.
  for (int i = 0; i < std::min<int32_t>(gtr.gtrParamNum, kFenxGtrFaces); ++i)
    addGtrEntry(record, ("gtrParam" + std::to_string(i)).c_str(), gtr.gtrParam[i]);
}

}  // namespace

// The setting is read once, here. Switching dumps on or off later has no effect on a recorder that
// already exists.
ParamRecorder::ParamRecorder() : dumpEnable_(dumpsEnabled("FenxApp", kDumpParameters)) {}

void ParamRecorder::recordParam(const KeloFenxCreateParam& param, const VVersion2& version) {
  // The trace stands before the test of dumpEnable_, so calls are traced even when nothing is
  // recorded. Its text is matched literally by a test of the traces, so it is not free to change.
  fenx::ScopeTrace trace(fenx::kTraceKey, "void FenxApp::recordParam(const KeloFenxCreateParam &, VVersion2 &)");
  if (!dumpEnable_) return;
  JsonRecord record = JsonRecord(jsonWriter_).object("createParam");
  record.add(FIELD(param, gtrConfPath), FIELD(param, depthConfPath), FIELD(param, bokehConfPath),
             FIELD(param, aiRefineConfPath), FIELD(param, dumpPath), FIELD(param, dumpPrefix));
  std::string cpus;
  // Without a mask the loop doesn't run and the text stays empty. Otherwise each byte that isn't
  // zero gives a 1, the first CPU at the left: seven ones and a zero become "11111110".
  for (int i = 0; param.cpuMask && i < kCpuMaskLength; ++i) cpus += param.cpuMask[i] ? '1' : '0';
  record.add("cpuMask", cpus);
  record.add(FIELD(param, logLevel), FIELD(param, ability));
  record.add("algoVersion", std::string(version.name) + " " + version.build);
}

void ParamRecorder::recordParam(const KeloFenxInitParam&) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void FenxApp::recordParam(const KeloFenxInitParam &)");
  // The empty object is the whole record: its key shows that the call took place.
  if (dumpEnable_) JsonRecord(jsonWriter_).object("initParam");
}

void ParamRecorder::recordParam(const KeloFenxPreProcParam&) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void FenxApp::recordParam(const KeloFenxPreProcParam &)");
  if (dumpEnable_) JsonRecord(jsonWriter_).object("preProcParam");
}

// Records the depth stage, which comes with a pair of images. Nothing is written to the JSON file
// here; the object waits in jsonWriter_ until a frame is recorded. The two images and the
// calibration data get their files at once.
void ParamRecorder::recordParam(const KeloFenxSparseDepthParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void FenxApp::recordParam(const KeloFenxSparseDepthParam &)");
  if (!dumpEnable_) return;
  JsonRecord record = JsonRecord(jsonWriter_).object("sparseDepthParam");
  record.add(FIELD(param, size), FIELD(param, stage));
  dump(addFrame(record, "mainImage", param.mainImage), param.mainImage, "fenx_sparse_mainImage");
  dump(addFrame(record, "auxImage", param.auxImage), param.auxImage, "fenx_sparse_auxImage");
  record.add(FIELD(param, depthType), FIELD(param, bokehScene), FIELD(param, binocularConfPath),
             FIELD(param, sensorDirection), FIELD(param, devRotation), FIELD(param, uiZoom), FIELD(param, roiEnable),
             FIELD(param, roiRect), FIELD(param, depthCorrectByFusion), FIELD(param, afFovcMaster),
             FIELD(param, afFovcSlave), FIELD(param, afDistanceMaster), FIELD(param, afDistanceSlave));
  addBuffer(record, "calibData", param.calibData, "sparse");

  const KeloFenxCalibInfo& calib = param.calibInfo;
  JsonRecord calibRecord = record.object("calibInfo");
  // The path is a fixed array inside the struct, so it goes through boundedText, unlike
  // binocularConfPath above.
  calibRecord.add("calibPath", boundedText(calib.calibPath));
  calibRecord.add(FIELD(calib, cropWidthMaster), FIELD(calib, cropHeightMaster), FIELD(calib, cropWidthSlave),
                  FIELD(calib, cropHeightSlave), FIELD(calib, resizeWidthMaster), FIELD(calib, resizeHeightMaster),
                  FIELD(calib, resizeWidthSlave), FIELD(calib, resizeHeightSlave));

  recordOisInfo(record, "oisMaster", param.oisMaster);
  recordOisInfo(record, "oisSlave", param.oisSlave);
  recordGyroInfo(record, "gyroMaster", param.gyroMaster);
  recordGyroInfo(record, "gyroSlave", param.gyroSlave);
}

void ParamRecorder::recordParam(const KeloFenxProcParam& param) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "void FenxApp::recordParam(const KeloFenxProcParam &)");
  if (!dumpEnable_) return;
  JsonRecord record = JsonRecord(jsonWriter_).object("procParam");
  dump(addFrame(record, "srcImg", param.srcImg), param.srcImg, "fenx_srcImg");
  // The target is described but its pixels are not dumped; only the source gets a file.
  addFrame(record, "dstImg", param.dstImg);
  record.add(FIELD(param, devRotation), FIELD(param, isoValue), FIELD(param, luxIndex), FIELD(param, uiZoom));
  addFaces(record, param.faces);
  record.add(FIELD(param, companionType));
  // A companion without a first plane is absent, and so is its key. The same holds below for the
  // three optional structs, whose pointers may be null.
  if (param.companionIn.data[0])
    dump(addImage(record, "companionIn", param.companionIn), param.companionIn, "fenx_companionIn");
  if (param.companionOut.data[0]) addImage(record, "companionOut", param.companionOut);
  if (param.beautyParams) addBeauty(record, *param.beautyParams);
  if (param.bokehParams) addBokeh(record, *param.bokehParams);
  if (param.gtrParams) addGtr(record, *param.gtrParams);

  // This has to stay last, since it writes whatever jsonWriter_ holds by now: this frame together
  // with the create, init and depth parameters recorded before it. It happens for each frame, so
  // the file on disk follows the latest one.
  const std::string path = oqe::DefaultEx::getDebugger()->dumpJsonFile(kDumpKey, "fenx_param", jsonWriter_);
  FENX_LOG(Debug, "dumpParam %s", path.c_str());
}

}  // namespace kelo
