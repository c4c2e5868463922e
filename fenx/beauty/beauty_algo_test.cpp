/*
 * Runs the beauty ability on a small portrait whose face is filled in by hand, and compares the
 * pixels, log lines, dumps and events that come out. The fixture holds the context and the
 * parameters; a test changes them, calls create() and then run() for each frame. A function of the
 * colour tables' library is wrapped to note the format it gets. The last test drives BasicBeauty
 * directly, without the ability around it.
 */
#include "fenx/beauty/beauty_algo.h"

#include <dlfcn.h>
#include <gmock/gmock.h>

#include <fstream>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/beauty/basic_beauty.h"
#include "fenx/testing/frame_channels.h"
#include "imagelib/outline/outline_record.h"
#include "phone/ct_lut.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"
#include "testing/temp_folder.h"

// What the colour tables' library is asked for.
static uint32_t recolouredFormat = 0;

// Stands in front of the library's function of the same name. RTLD_NEXT looks for the one behind
// this, so the real work is still done and the call doesn't come back here.
int32_t OZKCT_LUT_process(const VImage* table, const VImage* source, VImage* target) {
  recolouredFormat = source->u32PixelArrayFormat;
  const auto process = reinterpret_cast<decltype(&OZKCT_LUT_process)>(dlsym(RTLD_NEXT, "OZKCT_LUT_process"));
  return process(table, source, target);
}

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::GuardedImage;

// A portrait, with its face among the wanted ones as the vision stage leaves it.
class BeautyTest : public ::testing::Test {
 protected:
  BeautyTest() {
    // The buffers have to be there before the vision is filled below. EXPECT is used because
    // ASSERT returns from its function, which a constructor doesn't allow.
    EXPECT_TRUE(context_.acquireFaceBuffers().ok());
    Vision& vision = *context_.vision;
    vision.faces.count = vision.wanted = readOutlines(portrait_.outlines(), vision.faces.items);
    vision.faces[0].box = portrait_.faces().pRects[0];
    params_.skinColor = 50;
    // Without an entry neither the basic module nor the skin tone would run.
    params_.basicBeautyNum = 1;
    create_.ability = kKFABasicBeauty;
  }

  // Runs one frame in place on the picture.
  Status run(BeautyAlgo& algo, VImage& image) {
    KeloFenxProcParam frame = {};
    frame.srcImg = frame.dstImg = VImage2VImageF(image);
    frame.beautyParams = &params_;
    Status status = algo.init(&frame);
    if (status.ok()) status = algo.process(&frame);
    // Called after a failure too, so that the same object can take another frame. The status
    // returned is that of init() or process().
    EXPECT_TRUE(algo.deinit().ok());
    return status;
  }

  // How many luma pixels differ from the portrait, left and right of its nose.
  std::array<int, 2> changes(GuardedImage& image) {
    GuardedImage original = portrait_.nv21();
    std::array<int, 2> count = {};
    const int nose = context_.vision->faces[0].points[101].x;
    for (int y = 0; y < image->i32Height; ++y)
      for (int x = 0; x < image->i32Width; ++x)
        count[x > nose] += plane(*image).row(y)[x] != plane(*original).row(y)[x];
    return count;
  }

  testing::Portrait portrait_{300, 400};
  FenxContext context_{nullptr};
  KeloFenxCreateParam create_ = {};
  KeloFenxBeautyParams params_ = {};
};

TEST_F(BeautyTest, neutralSettingsChangeNothing) {
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  // So little whitening, beside a skin colour of 50, has to leave the pixels alone, in a second
  // frame as in the first.
  params_.skinWhiten = 4;
  GuardedImage image = portrait_.nv21(), original = portrait_.nv21();
  for (int frame = 0; frame < 2; ++frame) ASSERT_TRUE(run(algo, *image).ok());
  EXPECT_TRUE(testing::samePixels(plane(*image, 0), plane(*original, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*image, 1), plane(*original, 1)));
}

TEST_F(BeautyTest, skinToneNeedsItsTables) {
  testing::LogCapture log;
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  params_.skinWhiten = 100;
  params_.lut = "missing.lut";
  context_.vision->wanted = 0;  // the tone is for the whole frame
  GuardedImage original = portrait_.nv21(), untouched = portrait_.nv21(), white = portrait_.nv21();
  // Missing tables don't fail the frame: run() succeeds, the picture stays as it was, and only the
  // log tells.
  EXPECT_TRUE(run(algo, *untouched).ok());
  EXPECT_TRUE(testing::samePixels(plane(*untouched), plane(*original)));
  EXPECT_EQ(log.count("processLUT failed"), 1);
  EXPECT_EQ(log.count("lut is missing.lut"), 1);

  params_.lut = SKIN_TABLES;
  EXPECT_TRUE(run(algo, *white).ok());
  const VRECT& face = context_.vision->faces[0].box;
  // Halfway across the face's box and a quarter down: a box from 100 to 300 gives y = 150.
  const int x = (face.left + face.right) / 2, y = face.top + (face.bottom - face.top) / 4;
  EXPECT_GT(plane(*white).row(y)[x], plane(*original).row(y)[x] + 5);
  EXPECT_TRUE(white.intact());
}

TEST_F(BeautyTest, framesKeepTheirFormat) {
  params_.skinWhiten = 100;
  params_.basicBeauty[0] = {.eyeShine = 100, .irisShine = 100};
  params_.lut = SKIN_TABLES;
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  GuardedImage nv21 = portrait_.nv21(), nv12 = portrait_.nv21();
  // Only the name of the format changes here; swapPairs() then puts the chroma bytes in the order
  // that NV12 has.
  nv12->u32PixelArrayFormat = kPixelNV12;
  const auto swapPairs = [&] {
    const Plane chroma = plane(*nv12, 1);
    for (int y = 0; y < chroma.height; ++y)
      for (int x = 0; x < chroma.width; x += 2) std::swap(chroma.row(y)[x], chroma.row(y)[x + 1]);
  };
  swapPairs();
  ASSERT_TRUE(run(algo, *nv21).ok());
  ASSERT_TRUE(run(algo, *nv12).ok());
  // Swapping twice restores the order, so the NV12 result can be compared byte by byte with the
  // NV21 one.
  swapPairs();
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 0), plane(*nv12, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 1), plane(*nv12, 1)));
  // The NV12 frame ran last, and yet the tables were asked for NV21.
  EXPECT_EQ(recolouredFormat, kPixelNV21);

  // The finer steps of ten bits are for the colour tables, too.
  GuardedImage ten(kPixelP010, nv21->i32Width, nv21->i32Height), eight(kPixelNV21, nv21->i32Width, nv21->i32Height);
  testing::copyPicture(*portrait_.nv21(), *ten);
  ASSERT_TRUE(run(algo, *ten).ok());
  EXPECT_EQ(recolouredFormat, kPixelP010);
  // Brought back to eight bits, the result has to equal that of the NV21 frame exactly.
  testing::copyPicture(*ten, *eight);
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 0), plane(*eight, 0)));
  EXPECT_TRUE(testing::samePixels(plane(*nv21, 1), plane(*eight, 1)));
}

TEST_F(BeautyTest, dumpsShowEveryStep) {
  const testing::TempFolder folder;
  const auto switchDumps = [](const char* level) {
    // The property comes first, since setDumpEnable() is given only its key and not the level.
    setSystemProperty(kDumpKey, level);
    oqe::DefaultEx::getDebugger()->setDumpEnable(kDumpKey);
  };
  switchDumps("2");
  oqe::DefaultEx::getDebugger()->setDumpPath(kDumpKey, folder.path().c_str());
  oqe::DefaultEx::getDebugger()->setDumpFilePrefix(kDumpKey, "p");
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  params_.basicBeauty[0] = {.eyeShine = 100};
  GuardedImage image = portrait_.nv21();
  ASSERT_TRUE(run(algo, *image).ok());
  // Off again before the files are listed, as the debugger is shared with the tests that follow.
  switchDumps(nullptr);
  std::vector<std::string> steps;
  for (const auto& file : std::filesystem::directory_iterator(folder.path()))
    steps.push_back(file.path().filename().string());
  // BasicBeauty leaves two files, one from within paint() and one from the ability after it. The
  // tone's file appears although the tone is neutral. A directory is listed in no fixed order,
  // hence the unordered match.
  EXPECT_THAT(steps, ::testing::UnorderedElementsAre("p_beauty_src_300x400.nv21", "p_basicbeauty_300x400.nv21",
                                                     "p_beauty_basic_300x400.nv21", "p_beauty_lut_300x400.nv21",
                                                     "p_beauty_dst_300x400.nv21"));
}

TEST_F(BeautyTest, tellsTheCallerOfEachFrame) {
  std::vector<uint32_t> events;
  // The callback is a plain function pointer, so its lambda can't capture the list and gets it
  // through userData.
  context_.userData = &events;
  context_.callback = [](uint32_t event, const VImageF* image, uint32_t size, void* user) {
    EXPECT_EQ(size, sizeof *image);
    static_cast<std::vector<uint32_t>*>(user)->push_back(event);
  };
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  GuardedImage image = portrait_.nv21();
  ASSERT_TRUE(run(algo, *image).ok());
  EXPECT_THAT(events, ElementsAre(kFenxEventProcessed));
}

TEST_F(BeautyTest, makeupBringsTheSkinToneAndNothingOfTheOtherAbilities) {
  testing::LogCapture log;
  BeautyAlgo algo(nullptr, context_);
  create_.ability = kKFAGtrMask;
  // This ability has no bit of beauty, so create() refuses it. The same object can still be
  // created with another one.
  EXPECT_EQ(algo.create(&create_), Status(Cause::kInvalid));
  create_.ability = kKFAMakeup;
  ASSERT_TRUE(algo.create(&create_).ok());
  params_.skinWhiten = 100;
  params_.lut = SKIN_TABLES;
  GuardedImage toned = portrait_.nv21(), image = portrait_.nv21();
  EXPECT_TRUE(run(algo, *toned).ok());
  // The frame has 120000 pixels; more than 10000 have to change on each side of the nose, as the
  // tone isn't only for the eyes.
  EXPECT_GT(std::ranges::min(changes(toned)), 10000);
  // These levels belong to the module of kKFABasicBeauty, which wasn't made here, so the picture
  // has to equal the one that was only toned.
  params_.basicBeauty[0] = {.eyeShine = 100};
  EXPECT_TRUE(run(algo, *image).ok());
  EXPECT_TRUE(testing::samePicture(*image, *toned));
}

// Each frame's settings replace those of the last one whole.
TEST_F(BeautyTest, noLevelOutlivesItsFrame) {
  BeautyAlgo algo(nullptr, context_);
  ASSERT_TRUE(algo.create(&create_).ok());
  params_.basicBeauty[0] = {.eyeShine = 100, .irisShine = 100};
  GuardedImage bright = portrait_.nv21(), plain = portrait_.nv21();
  ASSERT_TRUE(run(algo, *bright).ok());
  // The smaller count is checked, so that both eyes must have changed.
  EXPECT_GT(std::ranges::min(changes(bright)), 10);
  // The same face a second time gives entry 1 something to work on. The shine moves there from
  // entry 0, and once both are cleared, neither may leave a trace in the plain frame.
  context_.vision->faces.add(context_.vision->faces[0]);
  context_.vision->wanted = 2;
  params_.basicBeauty[0] = {};
  params_.basicBeauty[1] = {.eyeShine = 100};
  ASSERT_TRUE(run(algo, *bright).ok());
  params_.basicBeauty[1] = {};
  ASSERT_TRUE(run(algo, *plain).ok());
  EXPECT_EQ(std::ranges::max(changes(plain)), 0);
}

TEST_F(BeautyTest, eyesThatMakeupBrightensAreLeftAlone) {
  params_.basicBeauty[0] = {.eyeShine = 100, .eyeClarity = 100, .irisShine = 100};
  oqe::MemAlloctor heap(nullptr, "test", "beauty");
  FaceReconstruct reconstruct;
  MakeupLook look;
  for (const bool hasBrightenedEyes : {false, true}) {
    GuardedImage image = portrait_.nv21();
    {
      Picture picture(*image, heap);
      PortraitFrame portrait = {picture, *context_.vision, params_, reconstruct, look};
      BasicBeauty beauty(nullptr);
      ASSERT_TRUE(beauty.begin(portrait));
      // Set after begin(), which fills the settings, and before measure(), which switches eye and
      // iris shine off by this flag.
      portrait.hasBrightenedEyes[0] = hasBrightenedEyes;
      ASSERT_TRUE(beauty.measure(portrait).ok());
      ASSERT_TRUE(beauty.paint(portrait).ok());
    }
    // Checks both directions: without the flag some luma pixel has to change, with it none may.
    EXPECT_EQ(std::ranges::max(changes(image)) == 0, hasBrightenedEyes);
  }
}

}  // namespace
}  // namespace kelo
