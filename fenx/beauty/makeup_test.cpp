/*
 * Checks makeup from settings to pixels on a drawn picture of two people. Tests change the
 * fixture's settings or vision data, wrap a fresh NV21 image in a Picture and a PortraitFrame, and
 * call begin, measure and paint in that order. Some stop after measure and look at the levels;
 * others compare the painted image with a bare one or count log lines. The fixture's Makeup and
 * MakeupLook live through all photos of a test, so what one photo leaves behind would show in the
 * next. Calls of the phone's library can be made to fail by name, which shows where our own engine
 * takes over.
 */
#include "fenx/beauty/makeup.h"

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <fstream>
#include <tuple>

#include "engines/face_lrot/testing/drawn_eyes.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/beauty/beauty_algo.h"
#include "gl_engines/framework/testing/failing_gpu.h"
#include "imagelib/outline/outline_record.h"
#include "standins/calls/calls.h"
#include "testing/log_capture.h"
#include "testing/missing_library.h"
#include "testing/portrait.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using testing::GuardedImage;

constexpr char kLips[] = MAKEUP_SAMPLES "/kelo_fmTemplate_lipcolor_qise.fmd";
constexpr char kCoveringLips[] = MAKEUP_SAMPLES "/kelo_fmTemplate_lipcolor_gangfeng.fmd";

// Two people beside each other, one with an open mouth.
class MakeupTest : public ::testing::Test {
 protected:
  MakeupTest() {
    vision_.faces.count = vision_.wanted = readOutlines(pair_.outlines(), vision_.faces.items);
    // Lowers the second person's lower lip by 15 pixels, as y grows downwards. Only the found
    // points move; the picture stays as drawn.
    for (const int lower : {82, 83, 84, 85, 86, 92, 93, 94}) vision_.faces[1].points[lower].y += 15;
    vision_.masks[kSegSkin] = {.pixels = VBlk2Img(pair_.skin.get()), .subject = 255, .isFound = true};
    wishes_.makeupNum = 2;
    wishes_.makeup[0] = wishes_.makeup[1] = {.irisSticker = 100,
                                             .eyelight = 100,
                                             .eyelash = 100,
                                             .lipBeauty = 100,
                                             .eyeLine = 100,
                                             .blush = 100,
                                             .eyeshadow = 100,
                                             .eyeBrow = 100};
    // The same eight kinds as in the levels above, so that no level of the fixture lacks its
    // template.
    wishes_.makeupTemplate = {.irisSticker = MAKEUP_SAMPLES "/kelo_fmTemplate_iris_babi.fmd",
                              .eyelight = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelight_twoPoints.fmd",
                              .eyelash = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelash_qise.fmd",
                              .lipBeauty = kLips,
                              .eyeLine = MAKEUP_SAMPLES "/kelo_fmTemplate_eyeline_qise.fmd",
                              .blush = MAKEUP_SAMPLES "/kelo_fmTemplate_blush_qise.fmd",
                              .eyeshadow = MAKEUP_SAMPLES "/kelo_fmTemplate_eyeshadow_qise.fmd",
                              .eyeBrow = MAKEUP_SAMPLES "/kelo_fmTemplate_eyebrow_qise.fmd"};
  }

  // Takes one fresh photo through all three steps. The inner block ends the Picture before the
  // image that it refers to is handed back.
  GuardedImage paint() {
    GuardedImage image = pair_.nv21();
    {
      Picture picture(*image, heap_);
      PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
      EXPECT_TRUE(makeup_.begin(portrait));
      EXPECT_TRUE(makeup_.measure(portrait).ok());
      EXPECT_TRUE(makeup_.paint(portrait).ok());
    }
    return image;
  }

  // Of the left and of the right person, how many pixels have changed.
  std::array<int, 2> changes(GuardedImage image) {
    GuardedImage before = pair_.nv21();
    // The halves are told apart by whole-number division: in a picture 1000 wide, x = 499 gives
    // 998 / 1000 = 0 and x = 500 gives 1. Only brightness is compared, so a change of colour alone
    // doesn't count.
    std::array<int, 2> count = {};
    for (int y = 0; y < image->i32Height; ++y)
      for (int x = 0; x < image->i32Width; ++x)
        count[2 * x / image->i32Width] += plane(*image).row(y)[x] != plane(*before).row(y)[x];
    return count;
  }

  // One face lies around x = 250 and the other around x = 750, so each stays in the half that
  // changes counts for it.
  testing::Portrait pair_{1000, 500, {{{250, 250}, 260}, {{750, 250}, 260}}};
  oqe::MemAlloctor heap_{nullptr, "test", "makeup"};
  FaceReconstruct reconstruct_;
  MakeupLook look_;
  Vision vision_;
  KeloFenxBeautyParams wishes_ = {};
  Makeup makeup_{nullptr};
};

// The mean absolute difference per sample of one plane; for NV21, 0 is brightness and 1 is colour.
// Both images need the same size, as the first one's sets the loops.
double meanDifference(const VImage& a, const VImage& b, int index) {
  double sum = 0;
  const ConstPlane first = plane(a, index), second = plane(b, index);
  for (int y = 0; y < first.height; ++y)
    for (int x = 0; x < first.width; ++x) sum += std::abs(first.row(y)[x] - second.row(y)[x]);
  return sum / first.height / first.width;
}

// Of what a mask covers, the share that looks alike in two pictures.
double alikeOn(const VBLK& mask, const VImage& a, const VImage& b) {
  int covered = 0, alike = 0;
  for (int y = 0; y < a.i32Height; ++y)
    for (int x = 0; x < a.i32Width; ++x) {
      // Only full cover counts, so the soft edge of a mask, where makeup is blended, doesn't blur
      // the result. The mask needs at least one such pixel, or the share is 0 / 0.
      if (plane(mask).row(y)[x] != 255) continue;
      ++covered;
      alike += std::abs(plane(a).row(y)[x] - plane(b).row(y)[x]) < 3;
    }
  return static_cast<double>(alike) / covered;
}

// Each round paints the same photo twice, first by the library and then with one of its calls
// failing, so that our own engine has to paint. The rounds pair both lip templates with and
// without a lip mask, and let the library fail both before it has an engine and after.
TEST_F(MakeupTest, thePhonesLibraryPaintsWhatOurEngineWould) {
  testing::LogCapture log;
  const Mask seen = maskOf(*pair_.lips);
  constexpr char kCreate[] = "keloMakeupEngineCreate", kInit[] = "keloMakeupEffectInit";
  for (const auto& [lips, mask, failing] : {std::tuple(kLips, Mask(), kCreate),
                                            {kCoveringLips, Mask(), kInit},
                                            {kLips, seen, kInit},
                                            {kCoveringLips, seen, kCreate}}) {
    SCOPED_TRACE(lips);
    wishes_.makeupTemplate.lipBeauty = lips;
    for (Face& face : vision_.faces) face.lips = mask;
    GuardedImage bare = pair_.nv21(), painted = paint();
    EXPECT_EQ(log.count("without the phone's library"), 0);
    standins::failCalls(failing);
    GuardedImage own = paint();
    standins::failCalls("");
    EXPECT_EQ(log.count("without the phone's library"), 1);
    // The counts above are per round, so the line about the fallback must not carry over to the
    // next.
    log.clear();
    for (const int index : {0, 1}) {
      EXPECT_GT(meanDifference(*bare, *own, index), 0.2);
      // The two results may differ by 15% of what makeup changes at all: where our engine changes
      // a plane by 2 on average, the library's picture has to be within 0.3 of ours.
      EXPECT_LT(meanDifference(*painted, *own, index), 0.15 * meanDifference(*bare, *own, index));
    }
    // With a mask, less than 3% of the lips may look as before, in either picture. Without one, it
    // is enough that some pixel of them has changed.
    for (const VImage* made : {painted.get(), own.get()})
      EXPECT_LT(alikeOn(*pair_.lips, *bare, *made), mask ? 0.03 : 1);
    EXPECT_TRUE(painted.intact());
  }
  // Whatever the library has handed out is given back, also in the rounds where its init failed
  // halfway.
  EXPECT_EQ(standins::livingHandles(), 0);
}

// The level set here has to arrive in the library's create call, together with the size of the
// frame. Calls noted earlier are thrown away first, so a match can only come from this paint.
TEST_F(MakeupTest, thePhonesLibraryLogsAsMuchAsOurs) {
  const int32_t usual = logLevel();
  setLogLevel(2);
  (void)standins::takeCalls();
  (void)paint();
  // EXPECT rather than ASSERT, which would return before the usual level is set again for later
  // tests.
  EXPECT_THAT(standins::takeCalls(), ::testing::Contains("keloMakeupEngineCreate 1000x500 log 2"));
  setLogLevel(usual);
}

// When processing fails, the library may have drawn already, so paint reports the error instead of
// letting our own engine paint over it, as it does after a failed create or init. The photo has to
// come out unchanged.
TEST_F(MakeupTest, aLibraryThatFailsHalfwayLeavesThePicture) {
  GuardedImage image = pair_.nv21();
  standins::failCalls("keloMakeupEffectProcess");
  {
    Picture picture(*image, heap_);
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    ASSERT_TRUE(makeup_.begin(portrait));
    ASSERT_TRUE(makeup_.measure(portrait).ok());
    EXPECT_FALSE(makeup_.paint(portrait).ok());
    GLint isRead = 0;
    glGetVertexAttribiv(0, GL_VERTEX_ATTRIB_ARRAY_ENABLED, &isRead);
    EXPECT_EQ(isRead, 0) << "the next module would read the library's vertices, which are gone";
  }
  standins::failCalls("");
  EXPECT_EQ(changes(std::move(image)), (std::array{0, 0}));
}

// Runs whole frames through BeautyAlgo while the graphics processor runs out of memory, a new
// image for each round.
TEST_F(MakeupTest, aGraphicsProcessorWithoutMemoryLeavesThePicture) {
  const testing::LogCapture log;
  FenxContext context(nullptr);
  ASSERT_TRUE(context.acquireFaceBuffers().ok());
  *context.vision = std::move(vision_);
  BeautyAlgo algo(nullptr, context);
  const KeloFenxCreateParam create = {.ability = kKFAMakeup};
  ASSERT_TRUE(algo.create(&create).ok());
  int shortages = 0;
  for (testing::FailingGpu gpu; gpu.nextRound();) {
    GuardedImage image = pair_.nv21();
    KeloFenxProcParam frame = {.srcImg = VImage2VImageF(*image), .beautyParams = &wishes_};
    // The result goes into the source image, so a half-finished frame would show there.
    frame.dstImg = frame.srcImg;
    ASSERT_TRUE(algo.init(&frame).ok());
    const Status status = algo.process(&frame);
    ASSERT_TRUE(algo.deinit().ok());
    // Success and a changed picture have to go together: a round ends either painted with an ok
    // status or untouched with kNoMemory.
    const bool isPainted = changes(std::move(image)) != std::array{0, 0};
    // Our own engine paints frames that can't go there.
    EXPECT_EQ(status, isPainted ? Status() : Status(Cause::kNoMemory));
    shortages += !status.ok();
  }
  // Without a single failed round, the loop would have shown nothing about shortages.
  EXPECT_GT(shortages, 0);
}

// Confidence is judged for each eye: at 0.25 the right one loses its eyeshadow, eyeline and
// lashes, while the left one at 1 keeps them.
TEST_F(MakeupTest, anEyeBehindHairGetsNone) {
  Face& face = vision_.faces[0];
  face.confidences.count = 12;  // as the vision library has them with a head's top
  std::ranges::fill(face.confidences, 1.0f);
  face.confidences[kRightEyePart] = 0.25f;
  GuardedImage image = pair_.nv21();
  Picture picture(*image, heap_);
  PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
  ASSERT_TRUE(makeup_.begin(portrait));
  ASSERT_TRUE(makeup_.measure(portrait).ok());
  ASSERT_FALSE(portrait.makeupLevels.empty());
  const MakeupLevels& levels = portrait.makeupLevels[0];
  for (const auto& [left, right] : {levels.eyeshadow, levels.eyelines, levels.lashes}) {
    EXPECT_GT(left, 20);
    EXPECT_EQ(right, 0);
  }
}

// Glasses are drawn on the pair before its image is taken. Only the first face is marked as
// searched, so the test covers both a face whose eyes were looked at earlier and one where makeup
// has to do so itself. Lips keep their colour.
TEST_F(MakeupTest, eyesBehindDarkLensesGetNone) {
  wearGlasses(pair_, true);
  vision_.faces[0].eyesSearched = true;  // by the retouch, which looks at five people of a group
  GuardedImage image = pair_.nv21();
  Picture picture(*image, heap_);
  PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
  ASSERT_TRUE(makeup_.begin(portrait));
  ASSERT_TRUE(makeup_.measure(portrait).ok());
  for (const MakeupLevels& levels : std::span(portrait.makeupLevels).first(2)) {
    EXPECT_EQ(levels.eyeshadow, (std::array{0, 0}));
    EXPECT_GT(levels.tintedLips, 0);
  }
}

// Sets one wish at a time and reads the level that it should reach. As the person's other wishes
// are 0, a level that follows the wrong wish reads 0 and fails: eyelines that took the eyelash
// wish would do so in the eyeLine round.
TEST_F(MakeupTest, eachLevelIsForItsOwnKind) {
  using Levels = const MakeupLevels&;
  const struct {
    int32_t KeloFenxMakeup::*wish;
    int32_t (*level)(Levels);
  } kinds[] = {{&KeloFenxMakeup::eyeBrow, [](Levels face) { return face.brows[0]; }},
               {&KeloFenxMakeup::eyeLine, [](Levels face) { return face.eyelines[0]; }},
               {&KeloFenxMakeup::eyelash, [](Levels face) { return face.lashes[0]; }},
               {&KeloFenxMakeup::eyeshadow, [](Levels face) { return face.eyeshadow[0]; }},
               {&KeloFenxMakeup::eyelight, [](Levels face) { return face.eyelights[0]; }},
               {&KeloFenxMakeup::irisSticker, [](Levels face) { return face.irises[0]; }},
               {&KeloFenxMakeup::blush, [](Levels face) { return face.blush; }},
               {&KeloFenxMakeup::lipBeauty, [](Levels face) { return face.tintedLips; }},
               {&KeloFenxMakeup::makeupFacialStereo, [](Levels face) { return face.contour; }},
               {&KeloFenxMakeup::bling, [](Levels face) { return face.glitter[0]; }},
               {&KeloFenxMakeup::lightFaceWhole3D, [](Levels face) { return face.light[0]; }},
               {&KeloFenxMakeup::lightLip3D, [](Levels face) { return face.lipLight; }},
               {&KeloFenxMakeup::warp3D, [](Levels face) { return face.artwork; }},
               {&KeloFenxMakeup::eyelash3D, [](Levels face) { return face.lashes3D[0]; }},
               {&KeloFenxMakeup::eyeBrighten, [](Levels face) { return face.brightEyes[0]; }}};
  GuardedImage image = pair_.nv21();
  // One Picture serves all rounds, since nothing is painted. The PortraitFrame is new in each, so
  // levels of an earlier round can't pass for this one's.
  Picture picture(*image, heap_);
  for (const auto& kind : kinds) {
    SCOPED_TRACE(&kind - kinds);
    wishes_.makeup[0] = {};
    wishes_.makeup[0].*kind.wish = 100;
    PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
    ASSERT_TRUE(makeup_.begin(portrait));
    ASSERT_TRUE(makeup_.measure(portrait).ok());
    ASSERT_FALSE(portrait.makeupLevels.empty());
    EXPECT_GT(kind.level(portrait.makeupLevels[0]), 0);
  }
}

// Three photos share one Makeup and one MakeupLook: with makeup for both people, for the first
// alone, and with no templates. The last must stay bare although the files were read for the
// photos before it.
TEST_F(MakeupTest, eachFaceGetsItsOwnAndNothingOutlivesItsPhoto) {
  EXPECT_GT(std::ranges::min(changes(paint())), 500);
  wishes_.makeupNum = 1;
  const std::array<int, 2> first = changes(paint());
  EXPECT_GT(first[0], 500);
  EXPECT_EQ(first[1], 0);
  wishes_.makeupTemplate = {};
  EXPECT_EQ(changes(paint()), (std::array{0, 0}));
}

// Painted lips leave a mark in the alpha of the frame's texture, which light on lips can go by.
// Other makeup must leave alpha at 255, or it would be taken for lips.
TEST_F(MakeupTest, lightOnLipsSeesWhereTheyArePainted) {
  GuardedImage image = pair_.nv21();
  Picture picture(*image, heap_);
  PortraitFrame portrait = {picture, vision_, wishes_, reconstruct_, look_};
  ASSERT_TRUE(makeup_.begin(portrait));
  ASSERT_TRUE(makeup_.measure(portrait).ok());
  ASSERT_FALSE(portrait.makeupLevels.empty());
  EXPECT_GT(portrait.makeupLevels[0].tintedLips, 0);
  ASSERT_TRUE(makeup_.paint(portrait).ok());
  FrameTexture* frame = nullptr;
  ASSERT_TRUE(picture.texture(frame).ok());
  frame->picture().bind();
  // Reads alpha halfway between two outline points. Their y is used as it is, because the
  // texture's first row is the top of the picture.
  const auto alphaBetween = [&](int a, int b) {
    const OutlinePoints points = vision_.faces[0].outline();
    std::array<uint8_t, 4> pixel;
    glReadPixels((points[a].x + points[b].x) / 2, (points[a].y + points[b].y) / 2, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE,
                 pixel.data());
    return pixel[3];
  };
  EXPECT_LT(alphaBetween(84, 93), 150) << "lower lip";
  EXPECT_EQ(alphaBetween(22, 27), 255) << "brow, which is painted, too";
}

TEST_F(MakeupTest, whatIsMissingLeavesTheRest) {
  testing::LogCapture log;
  const testing::TempFolder folder;
  const std::string damaged = folder.file("damaged.fmd");
  std::ofstream(damaged) << "no makeup";
  // The settings keep only a pointer, so the string has to live until the last paint.
  wishes_.makeupTemplate.blush = damaged.c_str();
  wishes_.makeupTemplate.eyeBrow = "/no/such/file";
  const testing::MissingLibrary missing("libkelo_makeup.so");
  const std::array<int, 2> rest = changes(paint());
  EXPECT_GT(std::ranges::min(rest), 500);
  EXPECT_EQ(log.count("beautyCreateMakeupTemplateFromFmd ret="), 2);
  // A file that failed is tried again for the next photo, so the same two log lines come once
  // more: 2, then 4.
  EXPECT_EQ(changes(paint()), rest);
  EXPECT_EQ(log.count("beautyCreateMakeupTemplateFromFmd ret="), 4) << "each photo's log says what it lacks";
}

TEST_F(MakeupTest, levelsWithoutATemplateSayWhyTheyChangeNothing) {
  const int32_t usual = logLevel();
  setLogLevel(2);
  testing::LogCapture log;
  (void)paint();
  EXPECT_EQ(log.count("changes nothing"), 0);
  wishes_.makeupTemplate.blush = nullptr;
  // The brow file can be read but holds no lip template. The message then names the file, unlike
  // that for blush, which has none.
  wishes_.makeupTemplate.lipBeauty = wishes_.makeupTemplate.eyeBrow;
  (void)paint();
  EXPECT_EQ(log.count("blush changes nothing: it has no template"), 1);
  EXPECT_EQ(log.count("lipBeauty changes nothing: " + std::string(wishes_.makeupTemplate.eyeBrow)), 1);
  EXPECT_EQ(log.count("changes nothing"), 2);
  setLogLevel(usual);
}

// A read that fails for a passing reason must not be remembered as final. read itself still
// returns ok, and only the count of sets with templates shows the gap.
TEST_F(MakeupTest, aTemplateThatCanNotBeOpenedOnceIsThereForTheNextPhoto) {
  testing::LogCapture log;
  const auto lipTemplates = [&] {
    EXPECT_TRUE(look_.read({.lipBeauty = kLips}).ok());
    return std::ranges::count_if(look_.sets(), [](const TemplateSet& set) { return !set.templates().empty(); });
  };
  (void)look_.read({.eyeBrow = wishes_.makeupTemplate.eyeBrow});  // sanitizers open files, too, for a first stream
  rlimit usual;
  ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
  // A soft limit of 0 makes every new open fail, while files already open keep working. The hard
  // limit is kept, so the soft one can be raised again afterwards.
  const rlimit none = {0, usual.rlim_max};  // as in a process that has too many files open
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
  EXPECT_EQ(lipTemplates(), 0);
  ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &usual), 0);
  // Taken after the failed read, so the change below comes from the lips' arrival alone. Engines
  // that keep templates would miss them if the edition stayed the same.
  const uint32_t edition = look_.edition();
  EXPECT_EQ(lipTemplates(), 1);
  EXPECT_NE(look_.edition(), edition);
}

}  // namespace
}  // namespace kelo
