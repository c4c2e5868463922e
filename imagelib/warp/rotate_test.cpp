/*
 * Checks the turns and flips at two levels. The functions for bare planes move small pictures made
 * of letters, whose results can be read off the expected strings. The image functions move random
 * pictures, and each byte is looked up at the place that target() computes for it. The last test
 * fixes the result codes for arguments that don't go together.
 */
#include <gtest/gtest.h>

#include <random>
#include <string>

#include "imagelib/base/result.h"
#include "kelo/rotate.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(RotatePlane, MovesElementsOfAnySize) {
  // The source has the rows abcd and efgh. Turned anticlockwise its last column comes out on top,
  // so the rows are dh, cg, bf and ae.
  const struct {
    decltype(&VRotate_Clockwise) rotate;
    int width, height;
    std::string expected;
  } turns[] = {{VRotate_Clockwise, 2, 4, "eafbgchd"},
               {VRotate_antiClockwise, 2, 4, "dhcgbfae"},
               {VRotate_Flip_UpDown, 4, 2, "efghabcd"}};
  const std::string letters = "abcdefgh";
  for (const auto& turn : turns)
    for (int size = 1; size <= 4; ++size) {
      SCOPED_TRACE(::testing::Message() << turn.expected << " of " << size << " bytes");
      // No letter is a dot, so an element that was never written shows up in the comparison.
      std::string source, expected, actual(8 * size, '.');
      // An element is its letter repeated: with 3 bytes, b becomes bbb.
      for (const char letter : letters) source.append(size, letter);
      for (const char letter : turn.expected) expected.append(size, letter);
      auto* out = reinterpret_cast<uint8_t*>(actual.data());
      const auto* in = reinterpret_cast<const uint8_t*>(source.data());
      // The width is one too large, which must give -5 before anything is written. Pitches are in
      // bytes, hence the factor `size`, while widths and heights count elements.
      EXPECT_EQ(turn.rotate(in, 4 * size, 4, 2, out, turn.width * size, turn.width + 1, turn.height, size), -5);
      EXPECT_EQ(actual[0], '.');
      EXPECT_EQ(turn.rotate(in, 4 * size, 4, 2, out, turn.width * size, turn.width, turn.height, size), kOk);
      EXPECT_EQ(actual, expected);
    }
}

// Where a source element lands.
std::pair<int, int> target(int x, int y, int width, int height, int type) {
  // In a picture of 4 x 2, element (0, 0) goes to column 1, row 0: the top row becomes the
  // rightmost column.
  if (type == kRotateClockwise) return {height - 1 - y, x};
  if (type == kRotateAntiClockwise) return {y, width - 1 - x};
  return {x, height - 1 - y};
}

TEST(RotateImage, EveryFormatAndType) {
  std::mt19937 random(1);
  for (const int format : {kPixelBGR, kPixelRGB, kPixelNV21, kPixelYV12})
    for (int type = kRotateClockwise; type <= kRotateFlipVertical; ++type)
      for (int round = 0; round < 4; ++round) {
        // Even sizes from 2 to 80, as the chroma planes have half of each. They lie on both sides
        // of the 16 elements that the vector code moves at once, so its blocks and the leftover
        // edges both get work.
        const int width = 2 * (1 + random() % 40), height = 2 * (1 + random() % 40);
        SCOPED_TRACE(::testing::Message()
                     << "format " << format << " type " << type << ", " << width << " x " << height);
        const bool turned = type != kRotateFlipVertical;
        GuardedImage source(format, width, height, 7);
        GuardedImage destination(format, turned ? height : width, turned ? width : height, 12);
        source.fillRandom(random);
        ASSERT_EQ(VRotateImg(source.get(), destination.get(), type), kOk);
        ASSERT_TRUE(destination.intact());
        for (int i = 0; i < pixelFormat(format).planes; ++i) {
          // Bytes of an element: a whole pixel in the first plane, 3 for BGR, then a pair for the
          // chroma of NV21 and a single byte for that of YV12.
          const int bytes = i == 0 ? pixelFormat(format).pixelBits / 8 : format == kPixelNV21 ? 2 : 1;
          const Plane from = plane(*source, i), to = plane(*destination, i);
          // Plane widths count bytes, so they are divided to walk over elements.
          for (int y = 0; y < from.height; ++y)
            for (int x = 0; x < from.width / bytes; ++x) {
              const auto [column, row] = target(x, y, from.width / bytes, from.height, type);
              for (int byte = 0; byte < bytes; ++byte)
                ASSERT_EQ(to.row(row)[column * bytes + byte], from.row(y)[x * bytes + byte]);
            }
        }
      }
}

TEST(RotateImage, ReportsWhatItCannotDo) {
  GuardedImage nv21(kPixelNV21, 4, 2), other(kPixelNV21, 4, 2), turned(kPixelNV21, 2, 4);
  GuardedImage nv12(kPixelNV12, 4, 2), turned12(kPixelNV12, 2, 4);
  EXPECT_EQ(VRotateImg(nullptr, other.get(), kRotateClockwise), kNullArgument);
  EXPECT_EQ(VRotateImg(nv21.get(), nv12.get(), kRotateClockwise), kFormatMismatch);
  // 4 is no type, and this is found before the sizes are looked at.
  EXPECT_EQ(VRotateImg(nv21.get(), turned.get(), 4), kInvalidValue);
  // The destination has the source's own size, which fits a flip but not a quarter turn.
  EXPECT_EQ(VRotateImg(nv21.get(), other.get(), kRotateClockwise), kInvalidValue);
  // VRotateImg() doesn't take NV12, while the function named for it in the next line does.
  EXPECT_EQ(VRotateImg(nv12.get(), turned12.get(), kRotateClockwise), kInvalidValue);
  EXPECT_EQ(VRotClockWise90_NV21orNV12u8_opt(turned12.get(), nv12.get()), kOk);
  EXPECT_EQ(VRotClockWise90_YV12u8_opt(turned.get(), nv21.get()), kInvalidValue);
}

}  // namespace
}  // namespace kelo
