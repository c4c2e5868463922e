// What a whole capture costs: a 12-megapixel frame with one face of 1,000 pixels goes through the beauty engine, and
// then through every ability of the main interface. Beside it, in the same run and on as many threads, OpenCV's
// bilateral filter and plain copies of the frame.
#include <opencv2/imgproc.hpp>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>
#include <string_view>
#include <vector>

#include "fenx/base/image_descriptor.h"
#include "fenx/base/scope_trace.h"
#include "imagelib/resize/resize.h"
#include "kelo/face_beauty.h"
#include "kelo/thread_pool.h"
#include "standins/log/log_sink.h"
#include "standins/properties/set_property.h"
#include "standins/zapt/script_file.h"
#include "testing/skin_marks.h"
#include "testing/work_probe.h"

namespace {

// While a capture is measured, on its thread: what goes on beside it takes no time of its own.
thread_local kelo::testing::WorkProbe* probe = nullptr;

}  // namespace

// The beauty engine tells its steps to the phone's performance library.
extern "C" {
// The linker's wrap option leads calls of PerfProbeSectionBegin here. Outside a measured capture,
// and on other threads, probe is null and the step is ignored.
void __wrap_PerfProbeSectionBegin(const char* name) {
  if (probe) probe->begin(name);
}
void __wrap_PerfProbeSectionEnd() {
  if (probe) probe->end();
}
void __wrap_PerfProbeSectionReset(const char* name) {
  __wrap_PerfProbeSectionEnd();
  __wrap_PerfProbeSectionBegin(name);
}
}

namespace kelo {
namespace {

// The main interface logs its own, like "int FenxApp::abort() scope trace...Beg".
void followTrace(void*, int, const char* tag, const char* line) {
  if (!probe || std::strcmp(tag, "Trace") != 0) return;
  std::string_view step = line;
  // A trace line that begins no step ends the current one, so the lines have to come in pairs.
  if (step.find("...Beg") == step.npos) return probe->end();
  // In the example above, the text is cut at the bracket and then starts after its last space,
  // which leaves FenxApp::abort. Without a bracket the cut is at the words that follow the name.
  // Without a space, npos + 1 is 0 and keeps the whole text.
  step = step.substr(0, std::min(step.find('('), step.find(" scope trace")));
  probe->begin(std::string(step.substr(step.rfind(' ') + 1)));
}

// Zero is success. Callers that have a truth value pass 0 for true and 1 for false. A failure ends
// the program, so no times of a failed photo are printed.
void check(int64_t result, const char* what) {
  if (result == 0) return;
  std::fprintf(stderr, "%s failed with %ld\n", what, static_cast<long>(result));
  std::exit(1);
}

constexpr FaceBeautyParam kRetouch = {.bEnableDespot = 1,
                                      .iDespotLevel = 60,
                                      .bEnableSkinSoften = 1,
                                      .iSkinSoftLevel = 40,
                                      .bEnableLipBeauty = 1,
                                      .iLipColorLevel = 20,
                                      .iLipMoistenLevel = 20,
                                      .iLipGlossLevel = 20,
                                      .iLipSmoothLevel = 30};
constexpr KeloFenxBeautyParams kBeauty = {
    .lut = SKIN_TABLES,
    .skinWhiten = 20,
    .skinColor = 60,
    .noseHigh = 20,
    .basicBeautyNum = 1,
    .basicBeauty = {{.eyeShine = 40, .eyeClarity = 40, .irisShine = 30}},
    .shapeNum = 1,
    .shape = {{.faceCut = 10, .faceThin = 20, .eyeBig = 10, .facialStereoLight = 40, .facialStereoShadow = 30}},
    .makeupNum = 1,
    .makeup = {{.lightLip3D = 20,
                .lightFaceWhole3D = 20,
                .eyelash = 25,
                .lipBeauty = 25,
                .eyelash3D = 25,
                .eyeLine = 20,
                .blush = 20,
                .eyeshadow = 25,
                .eyeBrow = 20}},
    .makeupTemplate = {.lightLip3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightLip3D_gloss.fmd",
                       .lightFaceWhole3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightFaceWhole3D_silk.fmd",
                       .eyelash = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelash_qise.fmd",
                       .lipBeauty = MAKEUP_SAMPLES "/kelo_fmTemplate_lipcolor_qise.fmd",
                       .eyelash3D = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelash3D_long.fmd",
                       .eyeLine = MAKEUP_SAMPLES "/kelo_fmTemplate_eyeline_chun.fmd",
                       .blush = MAKEUP_SAMPLES "/kelo_fmTemplate_blush_qise.fmd",
                       .eyeshadow = MAKEUP_SAMPLES "/kelo_fmTemplate_eyeshadow_qise.fmd",
                       .eyeBrow = MAKEUP_SAMPLES "/kelo_fmTemplate_eyebrow_qise.fmd"}};

constexpr KeloFenxGtrParams kSkin = {.useEffectCfg = 1, .gtrParamNum = 1, .simpleParam = {{.skinSoften = 20}}};

// The main interface, kept from photo to photo as a camera service does.
class Camera {
 public:
  // The handle is made before measuring starts and serves all photos, so its set-up is not among
  // the measured steps.
  Camera() {
    const KeloFenxCreateParam create = {.ability =
                                            kKFABasicBeauty | kKFAShape | kKFAMakeup | kKFAGtrMask | kKFABokehMask};
    const KeloFenxInitParam init = {};
    handle_ = keloFenxCreate(&create);
    check(keloFenxInit(handle_, &init), "keloFenxInit");
  }
  ~Camera() { check(keloFenxDestroy(handle_), "keloFenxDestroy"); }

  // Changes the photo's pixels in place, although photo is const: that covers only the
  // description.
  void finish(const VImage& photo) {
    KeloFenxBokehParams blur = {
        .depthType = 6, .spotThreshDay = 250, .spotThreshNight = 250, .intensity = 17, .spotZoomRatio = 1};
    blur.depthData.data[0] = packet_.data();
    blur.depthData.size[0] = static_cast<uint32_t>(packet_.size());
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(photo),
                               .uiZoom = 1,
                               .faces = {nullptr, -1, nullptr},
                               .beautyParams = &kBeauty,
                               .bokehParams = &blur,
                               .gtrParams = &kSkin};
    frame.dstImg = frame.srcImg;
    check(keloFenxProcess(handle_, &frame), "keloFenxProcess");
  }

 private:
  void* handle_ = nullptr;
  // 64 MiB, taken once, so that no single photo pays for it.
  std::vector<uint8_t> packet_ = std::vector<uint8_t>(64 << 20);  // for the depth
};

testing::Portrait portraitOf(int width, int height, float faceWidth) {
  testing::Portrait portrait(width, height, {{{0.5f * width, 0.5f * height}, faceWidth}});
  testing::MarkPainter(portrait).paint(testing::blemishes());
  return portrait;
}

class Scene {
 public:
  // Also reduces the person mask to a quarter of each side, which is 1000x750 for a frame of
  // 4000x3000.
  Scene(int width, int height, float faceWidth) : portrait_(portraitOf(width, height, faceWidth)) {
    // As small as vision libraries find it.
    check(people_.create(nullptr, width / 4, height / 4).ok() ? 0 : 1, "the mask's memory");
    check(resizeBlock(nullptr, plane(*portrait_.person), plane(*people_), kResizeBilinear).ok() ? 0 : 1, "the mask");
  }

  const VImage& original() { return *original_; }

  // The vision library finds its face from now on.
  void pose() {
    // Static, so the scenes share one script file and each call overwrites it. A scene has to pose
    // again before finish() if another has posed since.
    static zapt::ScriptFile script("");
    script.write(zapt::scriptOf(portrait_));
  }
  // Brings back the untouched frame, as finish() works on photo_ in place. It is also the plain
  // copy that measureCapture() times.
  void expose() { copyPlanes(*original_, *photo_); }
  // The beauty engine retouches photo_ first, and the camera goes on from its result. The engine
  // is made and released for each photo, so its set-up is part of the measured time, unlike the
  // camera's.
  void finish(Camera& camera) {
    const VFACES faces = portrait_.faces();
    const VOUTLINES outlines = portrait_.outlines();
    const VImage people = VBlk2Img(people_.get());
    const FBPreProcessOption option = {.bUsingSkinSegment = 1};
    FaceBeautyEngine* engine = nullptr;
    check(OZKFB_CreateEngine(&engine, 0), "OZKFB_CreateEngine");
    OZKFB_SetParam(engine, &kRetouch);
    check(OZKFB_PreProcess(engine, &*photo_, &faces, &outlines, &option, &people), "OZKFB_PreProcess");
    check(OZKFB_Process(engine, &*photo_, &*photo_), "OZKFB_Process");
    OZKFB_ReleaseEngine(engine);
    camera.finish(*photo_);
  }

 private:
  testing::Portrait portrait_;
  testing::GuardedImage original_ = portrait_.nv21(0), photo_ = portrait_.nv21(0);
  OwnedBlock people_;
};

// Keeps the shortest time, since whatever disturbs a run makes it longer. The caller starts with a
// huge value, which the first run replaces.
template <class Work>
void keepFastest(double& milliseconds, Work&& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
  milliseconds = std::min(milliseconds, time.count());
}

// Processor time is also given in copies of the frame: 30 ms beside a copy of 2 ms make 15. Memory
// is given in frames.
void printSteps(std::vector<testing::WorkStep> steps, double copy, double frameBytes) {
  constexpr double kWorthALine = 0.5;  // milliseconds
  testing::WorkStep rest = {"all others", {}, 0, 0}, sum = {"TOTAL", {}, 0, 0};
  const auto add = [](const testing::WorkStep& step, testing::WorkStep& to) {
    for (int i = 0; i < testing::kWorkers; ++i) to.milliseconds[i] += step.milliseconds[i];
    to.ownBytes = std::max(to.ownBytes, step.ownBytes);
    to.bytes = std::max(to.bytes, step.bytes);
  };
  const auto print = [&](const testing::WorkStep& step) {
    // Takes the array apart by position, so these four names have to match its length and order.
    const auto [own, png, standIns, driver] = step.milliseconds;
    std::printf("%-32s %8.1f %8.1f %8.0f %10.1f %8.1f %10.1f %8.1f\n", step.name.c_str(), own, png, (own + png) / copy,
                standIns, driver, static_cast<double>(step.ownBytes) / frameBytes,
                static_cast<double>(step.bytes) / frameBytes);
  };
  std::printf("%-32s %26s %10s %8s %19s\n", "", "processor", "stand-ins", "GL", "frames of memory");
  std::printf("%-32s %8s %8s %8s %10s %8s %10s %8s\n", "step", "ms", "libpng", "copies", "ms", "ms", "own", "all");
  for (const testing::WorkStep& step : steps) {
    // The total gets each step before the small ones are set apart. What counts is the largest of
    // a step's four times: 0.4 ms of its own and 0.4 ms in the driver still go to the others.
    add(step, sum);
    if (*std::ranges::max_element(step.milliseconds) < kWorthALine)
      add(step, rest);
    else
      print(step);
  }
  print(rest);
  print(sum);
}

// Each round times ten copies, one capture and one bilateral filter. Only the capture runs with
// probe set, so the other two stay out of the table.
void measureCapture(Camera& camera, testing::WorkProbe& watching) {
  constexpr int kWidth = 4000, kHeight = 3000, kRounds = 10, kThreads = 4;
  Scene scene(kWidth, kHeight, 800);
  const Plane luma = plane(scene.original());
  // Wraps the luma plane's memory without copying it, so scene has to outlive it. The captures
  // leave it as it is, since they change photo_ and not the original.
  const cv::Mat source(luma.height, luma.width, CV_8U, luma.data, static_cast<size_t>(luma.pitch));
  cv::Mat filtered(source.size(), source.type());
  cv::setNumThreads(kThreads);
  scene.pose();
  double copy = 1e9, bilateral = 1e9;
  for (int round = 0; round < kRounds; ++round) {
    // The last of the ten also leaves a fresh frame for finish(), which would otherwise retouch
    // its own result from the round before.
    for (int i = 0; i < 10; ++i) keepFastest(copy, [&] { scene.expose(); });
    probe = &watching;
    watching.beginRound();
    scene.finish(camera);
    watching.endRound();
    probe = nullptr;
    keepFastest(bilateral, [&] { cv::bilateralFilter(source, filtered, 9, 50, 50); });
  }
  // NV21 takes one and a half bytes per pixel, which makes 18,000,000 for this frame.
  printSteps(watching.steps(), copy, kWidth * kHeight * 1.5);
  std::printf("%-32s %8.1f %17.0f\n", "OpenCV's bilateral filter", bilateral, bilateral / copy);
  std::printf("%-32s %8.1f %17d\n\n", "a copy of the frame", copy, 1);
}

// Smaller frames, since they take their time on a graphics processor that is none.
void measureGrowth(Camera& camera, const testing::WorkProbe& watching) {
  constexpr int kFrames = 100, kWarmUp = 10;
  std::vector<Scene> scenes;
  // The sizes are 320x640, 400x560, 480x480, 560x400 and 640x320, so a buffer kept from one photo
  // may not fit the next.
  for (int i = 0; i < 5; ++i) scenes.emplace_back(320 + 80 * i, 640 - 80 * i, 100.0f);
  int64_t before = 0;
  for (int i = 0; i < kWarmUp + kFrames; ++i) {
    // The first ten frames give each size two turns, so that memory kept for reuse is already held
    // when counting starts. What the next 100 add shows as growth.
    if (i == kWarmUp) before = watching.ownBytes();
    Scene& scene = scenes[static_cast<size_t>(i) % scenes.size()];
    scene.pose();
    scene.expose();
    scene.finish(camera);
  }
  std::printf("%d frames of changing sizes: %ld bytes more are held than before\n", kFrames,
              static_cast<long>(watching.ownBytes() - before));
}

// The sink and the property are set before the first photo, because followTrace() makes its steps
// from the trace lines. The probe is declared before the camera and so outlives it.
void run() {
  setLogSink(followTrace, nullptr);
  setSystemProperty(fenx::kTraceKey, "1");
  testing::WorkProbe watching;
  Camera camera;
  measureCapture(camera, watching);
  measureGrowth(camera, watching);
}

}  // namespace
}  // namespace kelo

int main() { kelo::run(); }
