// Frames on their way to the graphics processor and back.
#include <dlfcn.h>
#include <gmock/gmock.h>

#include <algorithm>
#include <optional>

#include "fenx/beauty/picture.h"
#include "fenx/testing/frame_channels.h"
#include "gl_engines/framework/testing/yuv_target.h"
#include "imagelib/base/exception_guard.h"
#include "standins/calls/calls.h"
#include "testing/failing_memory.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/missing_library.h"

static bool hasFramebuffers = true;

// Stands before the driver's function of the same name, which RTLD_NEXT finds. While the flag is
// off, all names are 0, which GL never gives to a new framebuffer, so creating one fails without a
// broken driver.
void glGenFramebuffers(GLsizei count, GLuint* names) {
  if (hasFramebuffers)
    reinterpret_cast<decltype(&glGenFramebuffers)>(dlsym(RTLD_NEXT, "glGenFramebuffers"))(count, names);
  else
    std::fill_n(names, count, 0);
}

namespace kelo {
namespace {

using testing::GuardedImage;

constexpr uint32_t kFrames[] = {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010};

class PictureOnGpu : public ::testing::Test {
 protected:
  oqe::MemAlloctor heap_{nullptr, "test", "test"};
  // A fixed seed, so that a failure can be repeated with the same pixels.
  std::mt19937 random_{3};
};

// The left half of the picture.
void paintGray(const Framebuffer& picture, float level) {
  picture.bind();
  glEnable(GL_SCISSOR_TEST);
  // Rounded down for odd widths: of 35 columns, 17 are painted and 18 must stay.
  glScissor(0, 0, picture.texture().width / 2, picture.texture().height);
  glClearColor(level, level, level, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  // The scissor would also clip the draws that bring the picture back.
  glDisable(GL_SCISSOR_TEST);
}

// Goes to the graphics processor, back to memory, and there again, with a change made on each
// side. The frame is checked after the inner block, because the end of the Picture is what writes
// the last changes back.
TEST_F(PictureOnGpu, onlyWhatIsPaintedThereChangesTheFrame) {
  for (const uint32_t format : kFrames)
    for (const auto& [width, height, gap] : {std::array{16, 8, 0}, {46, 34, 6}, {35, 19, 4}, {2, 2, 0}}) {
      SCOPED_TRACE(std::string(pixelFormat(format).name) + " " + std::to_string(width));
      GuardedImage frame(format, width, height, gap), before(format, width, height, gap);
      frame.fillRandom(random_);
      copyPlanes(*frame, *before);
      {
        Picture picture(*frame, heap_);
        FrameTexture* texture = nullptr;
        ASSERT_TRUE(picture.texture(texture).ok());
        paintGray(texture->picture(), 0.2f);
        VImage nv21;
        ASSERT_TRUE(picture.pixels(nv21).ok());
        // A grey level of 0.2 is 0.2 * 255 = 51 in luma, and grey has neutral chroma, 128.
        EXPECT_EQ(plane(nv21).row(0)[0], 51);
        // In a frame two pixels wide the only chroma pair covers a painted and an unpainted
        // column, so it needn't be neutral.
        EXPECT_TRUE(width == 2 || plane(nv21, 1).row(0)[1] == 128);
        plane(nv21).row(1)[0] = 77;  // and back once more
        ASSERT_TRUE(picture.texture(texture).ok());
      }
      EXPECT_TRUE(frame.intact());
      // Offsets in bytes: a P010 frame 35 wide has 17 * 2 = 34 painted bytes in a row and 18 * 2 =
      // 36 others.
      const int sampleBytes = format == kPixelP010 ? 2 : 1, left = width / 2 * sampleBytes;
      const Plane luma = plane(*frame), old = plane(*before);
      const int rest = (width - width / 2) * sampleBytes;
      EXPECT_TRUE(testing::samePixels(luma.part(left, 0, rest, height), old.part(left, 0, rest, height)));
      // The 8-bit value lands in the upper byte of a P010 word, which is the second one in memory,
      // hence index 1 there and 0 elsewhere.
      EXPECT_EQ(luma.row(1)[sampleBytes - 1], 77);
    }
}

TEST_F(PictureOnGpu, whatNobodyPaintsKeepsItsBytes) {
  for (const uint32_t format : kFrames) {
    SCOPED_TRACE(pixelFormat(format).name);
    GuardedImage frame(format, 131, 67, 5), before(format, 131, 67, 5);
    frame.fillRandom(random_);
    copyPlanes(*frame, *before);
    // The second round starts from what the first one wrote, so bytes that drift a little with
    // each trip show up as well.
    for (int i = 0; i < 2; ++i) {
      Picture picture(*frame, heap_);
      FrameTexture* texture = nullptr;
      ASSERT_TRUE(picture.texture(texture).ok());
    }
    EXPECT_TRUE(testing::samePicture(*frame, *before));
  }
}

TEST_F(PictureOnGpu, whatWasPaintedComesBackThoughALaterStepFailed) {
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 16, 8);
  frame.fill(0, 90);
  Picture picture(*frame, heap_);
  FrameTexture* texture = nullptr;
  ASSERT_TRUE(picture.texture(texture).ok());
  paintGray(texture->picture(), 0.2f);
  // Leaves an error pending in GL, as a careless painter would. store has to forget it before its
  // own checks, or the painted half would be given up.
  glEnable(GL_TEXTURE_2D);  // which this kind of GL doesn't have
  EXPECT_TRUE(picture.finish().ok());
  EXPECT_EQ(plane(*frame).row(0)[0], 51);
}

TEST_F(PictureOnGpu, aFailedStartIsNone) {
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 16, 8);
  frame.fill(0, 90);
  Picture picture(*frame, heap_);
  FrameTexture* texture = nullptr;
  hasFramebuffers = false;
  EXPECT_FALSE(picture.texture(texture).ok());
  hasFramebuffers = true;
  // A FrameTexture keeps the failure of its start, so this succeeds only if the Picture makes a
  // new one after the failed attempt.
  ASSERT_TRUE(picture.texture(texture).ok());
  paintGray(texture->picture(), 0.2f);
  EXPECT_TRUE(picture.finish().ok());
  EXPECT_EQ(plane(*frame).row(0)[0], 51);
  // Column 15 lies outside the eight painted ones.
  EXPECT_EQ(plane(*frame).row(0)[15], 90);
}

// Luma and chroma packed below each other would need one and a half times the height of the frame,
// more than a texture can have. This holds the driver's way to one plane at a time.
TEST_F(PictureOnGpu, framesMayBeAsHighAsTextures) {
  GLint most = 0;
  {
    // Only for asking the limit, which needs a current context. It is gone before the frame gets
    // its own.
    OffscreenContext context;
    ASSERT_TRUE(context.create().ok());
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &most);
  }
  GuardedImage frame(kPixelNV21, 8, most);
  frame.fill(0, 90).fill(1, 128);
  {
    Picture picture(*frame, heap_);
    FrameTexture* texture = nullptr;
    ASSERT_TRUE(picture.texture(texture).ok());
    paintGray(texture->picture(), 0.2f);
    EXPECT_TRUE(picture.finish().ok());
  }
  // The last row shows that nothing was cut off at the bottom.
  EXPECT_EQ(plane(*frame).row(most - 1)[0], 51);
  EXPECT_EQ(plane(*frame).row(most - 1)[7], 90);
}

TEST_F(PictureOnGpu, aLackOfMemoryIsToldAndLeavesTheFrameWhole) {
  GuardedImage frame(kPixelP010, 16, 8), before(kPixelP010, 16, 8);
  frame.fillRandom(random_);
  copyPlanes(*frame, *before);
  int shortages = 0;
  for (testing::FailingMemory memory; memory.nextRound();) {
    copyPlanes(*before, *frame);
    {
      Picture picture(*frame, heap_);
      FrameTexture* texture = nullptr;
      ASSERT_TRUE(picture.texture(texture).ok());
      paintGray(texture->picture(), 0.2f);
      // Memory runs short only while the picture is written back, as loading and painting lie
      // outside. guarded is within, so that an exception for lack of memory becomes a status to
      // compare.
      const Status status = memory.during([&] { return guarded([&] { return picture.finish(); }); });
      EXPECT_EQ(status, memory.hasFailed() ? Status(Cause::kNoMemory) : Status());
    }
    // Holds in both directions: after a shortage the frame must be as before, and without one it
    // must differ, since its left half was painted.
    EXPECT_EQ(testing::samePicture(*frame, *before), memory.hasFailed());
    shortages += memory.hasFailed();
  }
  // Without a single shortage the rounds above would have proved nothing.
  EXPECT_GT(shortages, 0);
}

// A failed ASSERT_TRUE leaves only this function, so the calling test goes on to its own checks.
void paintLeftHalf(const VImage& frame, oqe::MemAlloctor& heap) {
  Picture picture(frame, heap);
  FrameTexture* texture = nullptr;
  ASSERT_TRUE(picture.texture(texture).ok());
  paintGray(texture->picture(), 0.2f);
  EXPECT_TRUE(picture.finish().ok());
}

TEST_F(PictureOnGpu, aSharedFrameIsTheOneThatTheDriverWouldCopy) {
  const testing::YuvTarget processor;
  for (const uint32_t format : kFrames)
    for (const auto& [width, height, gap] : {std::array{46, 34, 6}, {35, 19, 4}, {2, 2, 0}}) {
      SCOPED_TRACE(std::string(pixelFormat(format).name) + " " + std::to_string(width));
      GuardedImage shared(format, width, height, gap), copied(format, width, height, gap);
      shared.fillRandom(random_);
      // The low byte of a P010 word comes first, so steps of two meet only low bytes. Their upper
      // two bits belong to the sample: 0xB7 becomes 0x80. With the spare bits cleared, the two
      // ways can be compared byte for byte.
      if (format == kPixelP010)  // whose words have six bits to spare
        for (int i = 0; i < 2; ++i)
          for (int y = 0; y < plane(*shared, i).height; ++y)
            for (int x = 0; x < plane(*shared, i).width; x += 2) plane(*shared, i).row(y)[x] &= 0xC0;
      copyPlanes(*shared, *copied);
      {
        testing::LogCapture log;
        // Without the library the driver has to copy, which gives the result to compare with.
        const testing::MissingLibrary missing("libozk_mem_share.so");
        paintLeftHalf(*copied, heap_);
        EXPECT_EQ(log.count("dlopen(libozk_mem_share.so) failed!"), 1);
      }
      (void)standins::takeCalls();
      paintLeftHalf(*shared, heap_);
      // Shows that the shared way was really taken. Both ways give the same pixels, so the
      // comparison below couldn't tell a silent change to the driver's copy.
      EXPECT_THAT(standins::takeCalls(),
                  ::testing::ElementsAre(::testing::StartsWith("ozkMemShareCreate"), "ozkMemShareGetTextureID",
                                         "ozkMemShareGetData", "ozkMemShareDestroy"));
      EXPECT_TRUE(testing::samePicture(*shared, *copied));
      EXPECT_TRUE(shared.intact());
    }
}

TEST_F(PictureOnGpu, theDriverCopiesWhatCantBeShared) {
  constexpr char kCreate[] = "ozkMemShareCreate 16x8 format 18", kTexture[] = "ozkMemShareGetTextureID",
                 kData[] = "ozkMemShareGetData", kDestroy[] = "ozkMemShareDestroy";
  // Each case stops the shared way at another step. The expected calls end where it stops, with
  // the buffer destroyed wherever one was created, and the painted frame must arrive all the same.
  struct {
    const char* failing;
    bool hasYuvTarget;
    std::vector<std::string> calls;
    const char* line;
  } const kCases[] = {
      {"ozkMemShareCreate", true, {kCreate}, "memShareHandle == nullptr"},
      {"ozkMemShareGetTextureID", true, {kCreate, kTexture, kDestroy}, "RGBA2OutputType failed ret = "},
      {"", false, {}, "GL_EXT_YUV_target not supported"},
      {"ozkMemShareGetData", true, {kCreate, kTexture, kData, kDestroy}, "ozkMemShareGetData failed ret = 77"},
  };
  for (const auto& [failing, hasYuvTarget, calls, line] : kCases) {
    SCOPED_TRACE(line);
    std::optional<testing::YuvTarget> processor;
    if (hasYuvTarget) processor.emplace();
    testing::LogCapture log;
    GuardedImage frame(kPixelNV21, 16, 8);
    frame.fill(0, 90).fill(1, 128);
    (void)standins::takeCalls();
    standins::failCalls(failing);
    paintLeftHalf(*frame, heap_);
    standins::failCalls("");
    // Exact lists: a call after the failed step, or a second try, would show here.
    EXPECT_EQ(standins::takeCalls(), calls);
    EXPECT_EQ(log.count(line), 1);
    EXPECT_EQ(plane(*frame).row(0)[0], 51);
    EXPECT_EQ(plane(*frame).row(0)[15], 90);
  }
  const testing::YuvTarget processor;
  testing::LogCapture log;
  GuardedImage frame(kPixelNV21, 16, 8);
  frame.fill(0, 90).fill(1, 128);
  // The call reports success here and leaves only a GL error. share sees it when it asks for the
  // GL status before it touches the frame, and the driver copies instead.
  standins::setFinding("hidden failure of ozkMemShareGetData", 1);
  paintLeftHalf(*frame, heap_);
  standins::setFinding("hidden failure of ozkMemShareGetData", std::nullopt);
  EXPECT_EQ(plane(*frame).row(0)[0], 51) << "only GL knows of the failure";
  EXPECT_EQ(plane(*frame).row(0)[15], 90);
  // Counts over all the cases above: a path that forgot to destroy its buffer would leave a
  // handle.
  EXPECT_EQ(standins::livingHandles(), 0);
}

TEST_F(PictureOnGpu, aFrameThatCantBeSharedNorCopiedStaysWhole) {
  const testing::YuvTarget processor;
  GuardedImage frame(kPixelNV21, 16, 8), before(kPixelNV21, 16, 8), painted(kPixelNV21, 16, 8);
  before.fillRandom(random_);
  Picture picture(*frame, heap_);
  const auto paint = [&] {
    copyPlanes(*before, *frame);
    FrameTexture* texture = nullptr;
    ASSERT_TRUE(picture.texture(texture).ok());
    paintGray(texture->picture(), 0.2f);
  };
  const auto readBack = [&] {
    VImage nv21;
    return guarded([&] { return picture.pixels(nv21); });
  };
  // Turns each way back into a copy by the driver, after the shared way has got as far as its last
  // library call.
  standins::failCalls("ozkMemShareGetData");
  paint();
  // A first round with enough memory gives the painted frame that later rounds are compared with.
  ASSERT_TRUE(readBack().ok());
  copyPlanes(*frame, *painted);
  int failures = 0;
  for (testing::FailingMemory memory; memory.nextRound();) {
    paint();
    const Status status = memory.during(readBack);
    // Nothing in between is allowed: the frame is either painted as a whole or untouched, even
    // where memory ran out between the two ways.
    EXPECT_TRUE(testing::samePicture(*frame, status.ok() ? *painted : *before));
    failures += !status.ok();
  }
  EXPECT_GT(failures, 0);
  standins::failCalls("");
}

}  // namespace
}  // namespace kelo
