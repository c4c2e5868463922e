// One photo through everything on a phone that lacks a part, or where one fails in the middle of the photo: the rest is
// still done, and the log names what is missing.
#include <gmock/gmock.h>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/log.h"
#include "standins/calls/calls.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/missing_library.h"

namespace kelo {
namespace {

// Has to be even, as change() walks the picture in pairs of rows and columns.
constexpr int kSide = 600;

// Takes one portrait through a handle of its own for each capture and measures how far the result
// is from the untouched photo. The tests compare these measures between a complete phone and one
// that lacks something.
class MissingParts : public ::testing::Test {
 protected:
  // How far each part of the picture moves away from the photo, in levels of its samples.
  struct Changes {
    double skin, lips, eyes, background;
  };

  // The frame is processed in place, so a second copy of the portrait serves as the picture
  // before. Without settings the three pointers are null. The result has to be kFenxOk whatever is
  // missing, since a lost part mustn't cost the photo.
  Changes capture(bool hasSettings = true, uint32_t ability = kKFABeautyMask | kKFAGtrMask | kKFABokehMask) {
    testing::GuardedImage photo = portrait_.nv21(), frame = portrait_.nv21();
    const KeloFenxCreateParam create = {.logLevel = 2, .ability = ability};
    const KeloFenxInitParam init = {};
    void* handle = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle, &init), kFenxOk);
    KeloFenxProcParam param = {.srcImg = VImage2VImageF(*frame),
                               .uiZoom = 1,
                               .beautyParams = hasSettings ? &beauty_ : nullptr,
                               .bokehParams = hasSettings ? &blur_ : nullptr,
                               .gtrParams = hasSettings ? &retouch_ : nullptr};
    param.dstImg = param.srcImg;
    param.faces.faceNum = -1;
    EXPECT_EQ(keloFenxProcess(handle, &param), kFenxOk);
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
    EXPECT_TRUE(frame.intact());
    // For the background the pixels count where the person's mask is 0, that is, all that surely
    // isn't the person.
    return {change(*photo, *frame, *portrait_.skin), change(*photo, *frame, *portrait_.lips),
            change(*photo, *frame, *portrait_.eyes), change(*photo, *frame, *portrait_.person, 0)};
  }

  // Averages, over the pixels where the mask has the value covered, the difference in luma plus
  // that in chroma: 3 levels of luma and 2 of chroma give 5. Only even luma rows are read, each
  // with its one chroma row.
  static double change(const VImage& before, const VImage& after, const VBLK& mask, int covered = 255) {
    double sum = 0;
    int count = 0;
    for (int y = 0; y < kSide / 2; ++y)
      for (int x = 0; x < kSide; ++x) {
        // The two chroma values of a pair lie side by side, so columns 6 and 7 both go by the mask
        // at column 6.
        if (plane(mask).row(2 * y)[x & ~1] != covered) continue;
        sum += std::abs(plane(before).row(2 * y)[x] - plane(after).row(2 * y)[x]) +
               std::abs(plane(before, 1).row(y)[x] - plane(after, 1).row(y)[x]);
        ++count;
      }
    // Where no pixel counts this divides 0 by 1 and gives no change.
    return sum / std::max(count, 1);
  }

  testing::LogCapture log_;
  // Has to stay in front of script_, which is made from it, as members are initialised in the
  // order of their declaration.
  testing::Portrait portrait_{kSide, kSide, {{{300, 300}, 240}}};
  const zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  const KeloFenxBeautyParams beauty_ = {
      .skinColor = 50,
      .basicBeautyNum = 1,
      .basicBeauty = {{.eyeShine = 80, .irisShine = 80}},
      .shapeNum = 1,
      .shape = {{.faceThin = 20, .facialStereoLight = 80, .facialStereoShadow = 80}},
      .makeupNum = 1,
      .makeup = {{.lightLip3D = 30, .lipBeauty = 100}},
      .makeupTemplate = {.lightLip3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightLip3D_gloss.fmd",
                         .lipBeauty = MAKEUP_SAMPLES "/kelo_fmTemplate_lipcolor_qise.fmd"}};
  const KeloFenxBokehParams blur_ = {
      .depthType = 6, .spotThreshDay = 250, .spotThreshNight = 250, .intensity = 50, .spotZoomRatio = 1};
  const KeloFenxGtrParams retouch_ = {.useEffectCfg = 1, .gtrParamNum = 1, .simpleParam = {{.skinSoften = 100}}};
};

// With settings the photo has to change somewhere; without them not a single compared sample may.
TEST_F(MissingParts, WhereNothingIsMissingNothingIsWrong) {
  for (const bool hasSettings : {true, false}) {
    const Changes changes = capture(hasSettings);
    EXPECT_EQ(changes.skin + changes.lips + changes.eyes + changes.background > 0, hasSettings);
  }
  const zapt::ScriptFile nobody("");
  capture();
  // The log isn't cleared in between, so the lines of all three captures are judged.
  for (const auto& [priority, tag, text] : log_.lines()) {
    const bool isTiming = text.find(" time: ") != std::string::npos;  // which have the same priority
    EXPECT_TRUE(priority < kLogError || isTiming) << tag << ": " << text;
  }
}

// Runs one ability at a time and looks at the part that it has to change: the eyes, the skin or
// the lips, by more than 3 levels.
TEST_F(MissingParts, EachAbilityDoesItsWorkAlone) {
  for (const auto& [ability, part] :
       {std::pair(kKFABasicBeauty, &Changes::eyes), {kKFAShape, &Changes::skin}, {kKFAMakeup, &Changes::lips}})
    EXPECT_GT(capture(true, ability).*part, 3) << ability;
}

TEST_F(MissingParts, TheRestOfThePhotoIsStillDone) {
  const Changes whole = capture();
  // These measures are the divisors below, so each has to be clearly above 0 for the shares to
  // mean anything.
  ASSERT_GT(std::min({whole.skin, whole.lips, whole.eyes, whole.background}), 1);
  struct Case {
    const char *library, *failingCall;
    // The part that the photo loses, or null where all parts have to come out as on the complete
    // phone.
    double Changes::*lost;
    const char* message;
  };
  constexpr double Changes::*kBackground = &Changes::background;
  // Each case lacks either a library or the success of one call, and the other name is empty. The
  // failing calls return 77, which the log has to repeat.
  for (const auto& [library, failingCall, lost, message] :
       {Case{"libkelo_power.so", "", nullptr, "dlopen(libkelo_power.so) failed!"},
        {"libkelo_fra.so", "", &Changes::skin, "dlopen(libkelo_fra.so) failed!"},
        {"libkelo_makeup.so", "", nullptr, "dlopen(libkelo_makeup.so) failed!"},
        {"libozk_mem_share.so", "", nullptr, "dlopen(libozk_mem_share.so) failed!"},
        {"libkelo_mono_depth.so", "", kBackground, "dlopen(libkelo_mono_depth.so) failed!"},
        {"libkelo_bokeh.so", "", kBackground, "dlopen(libkelo_bokeh.so) failed!"},
        {"", "keloMakeupEffectProcess", &Changes::lips, "Makeup process failed, ret=77"},
        {"", "keloMonoDepthProcess", kBackground, "keloMonoDepthProcess failed ret = 77"},
        {"", "VBokehProcess", kBackground, "VBokehProcess failed ret = 77"}}) {
    SCOPED_TRACE(std::string(library) + failingCall);
    // Leaves only the lines of this capture to be counted, as the message has to come exactly once
    // for each photo.
    log_.clear();
    // Lasts until the end of the round, so it covers the whole capture.
    const testing::MissingLibrary missing(library);
    standins::failCalls(failingCall);
    const Changes changes = capture();
    standins::failCalls("");
    EXPECT_EQ(log_.count(message), 1);
    for (double Changes::*part : {&Changes::skin, &Changes::lips, &Changes::eyes, kBackground}) {
      // A measure of 10 on the complete phone has to fall below 5 where the part is lost and to
      // stay between 7 and 13 elsewhere. The lost part needn't fall to 0, as other effects may
      // touch the same pixels.
      const double share = changes.*part / whole.*part;
      if (part == lost)
        EXPECT_LT(share, 0.5);
      else
        EXPECT_NEAR(share, 1, 0.3);
    }
  }
}

}  // namespace
}  // namespace kelo
