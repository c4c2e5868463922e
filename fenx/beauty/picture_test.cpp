/*
 * Checks that a frame in any of five formats reaches its user as NV21, and that changes made there
 * come back in the frame's own format once the Picture goes. Formats that aren't served must be
 * refused with the frame left as it was.
 */
#include "fenx/beauty/picture.h"

#include <gtest/gtest.h>

#include "fenx/testing/frame_channels.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedImage;

constexpr uint32_t kFrames[] = {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010};

class PictureTest : public ::testing::Test {
 protected:
  oqe::MemAlloctor heap_{nullptr, "test", "test"};
  std::mt19937 random_{3};
};

TEST_F(PictureTest, modulesWorkOnOneFormatAndOnlyTheirChangesReachTheFrame) {
  for (const uint32_t format : kFrames)
    for (const auto& [width, height, gap] : {std::array{16, 8, 0}, {46, 34, 6}, {35, 19, 4}, {2, 2, 0}}) {
      SCOPED_TRACE(std::string(pixelFormat(format).name) + " " + std::to_string(width));
      GuardedImage frame(format, width, height, gap), before(format, width, height, gap);
      frame.fillRandom(random_);
      copyPlanes(*frame, *before);
      GuardedImage expected(kPixelNV21, width, height);
      testing::copyPicture(*frame, *expected);
      {
        // No test calls finish() itself: the destructor at the end of this block writes the
        // changes back, so the frame may be compared only after it.
        Picture picture(*frame, heap_);
        VImage image, again;
        ASSERT_TRUE(picture.pixels(image).ok());
        EXPECT_EQ(image.u32PixelArrayFormat, kPixelNV21);
        const VImage even = evenPart(*expected);
        EXPECT_TRUE(testing::samePicture(evenPart(image), even));

        // One module paints, and the next one finds it.
        if (width > 2) {
          // The assignment runs from right to left, so the expected picture takes the byte the
          // module has just flipped. A frame of 2 by 2 has one chroma row of two bytes, so row 2
          // and byte 7 need a larger one.
          plane(*expected).row(1)[3] = plane(image).row(1)[3] ^= 0xFF;
          plane(*expected, 1).row(2)[7] = plane(image, 1).row(2)[7] ^= 0xFF;
        }
        ASSERT_TRUE(picture.pixels(again).ok());
        // The same plane shows that the second request converts nothing anew, which would lose the
        // painting.
        EXPECT_EQ(again.ppu8Plane[0], image.ppu8Plane[0]);
      }
      EXPECT_TRUE(frame.intact());
      testing::copyPicture(*expected, *before);
      EXPECT_TRUE(testing::samePicture(*frame, *before));
    }
}

TEST_F(PictureTest, framesThatCantBeWorkedOnStayAsTheyAre) {
  testing::LogCapture log;
  for (const uint32_t format : {kPixelGray, kPixelBGRA, kPixelU16}) {
    GuardedImage frame(format, 8, 8), before(format, 8, 8);
    frame.fillRandom(random_);
    copyPlanes(*frame, *before);
    VImage image;
    // The temporary Picture is gone at the end of this statement, so the next line also sees what
    // its destructor does to a refused frame.
    EXPECT_EQ(Picture(*frame, heap_).pixels(image), Status(Cause::kUnsupported));
    EXPECT_TRUE(testing::samePicture(*frame, *before));
  }
}

}  // namespace
}  // namespace kelo
