#include "fenx/base/draw_text.h"

#include <gtest/gtest.h>

#include "fenx/base/debugger.h"
#include "imagelib/base/plane.h"
#include "standins/properties/set_property.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using oqe::ImgOps::drawText;
using testing::GuardedImage;

int inked(const VImage& image, int left, int top, int width, int height) {
  const Plane cell = plane(image).part(left, top, width, height);
  int count = 0;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) count += cell.row(y)[x] == 255;
  return count;
}

TEST(DrawText, charactersFillTheirCells) {
  GuardedImage image(kPixelNV21, 100, 100);
  image.fill(0, 20).fill(1, 128);
  ASSERT_TRUE(drawText(*image, "IL\n-\x80", {0, 0}, 1, false).ok());
  EXPECT_EQ(inked(*image, 0, 0, 16, 32), 11 * 8) << "I has 11 dots of 5 x 7, each 2 x 4 pixels";
  EXPECT_EQ(inked(*image, 16, 0, 16, 32), 11 * 8);
  EXPECT_EQ(inked(*image, 0, 48, 16, 32), 5 * 8);
  EXPECT_GT(inked(*image, 16, 48, 16, 32), 0);
  EXPECT_EQ(inked(*image, 0, 0, 100, 100), (11 + 11 + 5) * 8 + inked(*image, 16, 48, 16, 32));
  EXPECT_EQ(plane(*image, 1).row(0)[0], 128);

  image.fill(0, 200);
  EXPECT_TRUE(drawText(*image, "I", {0, 0}, 1, false).ok());
  EXPECT_EQ(plane(*image).row(2)[8], 0) << "black on bright ground";
}

TEST(DrawText, breaksLinesAtTheEdge) {
  GuardedImage image(kPixelNV12, 60, 100);
  image.fill(0, 20);
  EXPECT_TRUE(drawText(*image, "---\n--", {10, 0}, 1, false).ok());
  EXPECT_EQ(inked(*image, 10, 0, 50, 48), 3 * 5 * 8);
  EXPECT_EQ(inked(*image, 10, 48, 50, 52), 2 * 5 * 8);
  image.fill(0, 20);
  EXPECT_TRUE(drawText(*image, "---------", {10, 0}, 1, false).ok());  // three lines, of which two fit
  EXPECT_EQ(inked(*image, 0, 0, 60, 100), 6 * 5 * 8);
}

TEST(DrawText, staysInsideImagesThatAreTooSmall) {
  for (const bool turned : {false, true})
    for (const int scale : {1, 3, INT32_MAX})
      for (const VPoint at : {VPoint{0, 0}, VPoint{9, 5}, VPoint{-4, 700}}) {
        GuardedImage image(kPixelNV21, 10, 6);
        image.fill(0, 20);
        EXPECT_TRUE(drawText(*image, "@@\n@", at, scale, turned).ok());
        EXPECT_TRUE(image.intact()) << scale << " at " << at.x << ", " << at.y;
      }
}

TEST(DrawText, turnedTextIsUprightAfterAQuarterTurn) {
  GuardedImage upright(kPixelNV21, 60, 80), turned(kPixelNV21, 80, 60);
  upright.fill(0, 20);
  turned.fill(0, 20);
  EXPECT_TRUE(drawText(*upright, "Ry", {5, 9}, 1, false).ok());
  EXPECT_TRUE(drawText(*turned, "Ry", {5, 9}, 1, true).ok());
  for (int y = 0; y < 80; ++y)
    for (int x = 0; x < 60; ++x) ASSERT_EQ(plane(*upright).row(y)[x], plane(*turned).row(x)[79 - y]);
}

TEST(DrawText, refusesOtherImages) {
  testing::LogCapture log;
  GuardedImage bgr(kPixelBGR, 100, 100), nv21(kPixelNV21, 100, 100);
  EXPECT_EQ(drawText(*bgr, "text", {0, 0}, 1, false).cause, Cause::kInvalid);
  EXPECT_EQ(drawText(*nv21, "", {0, 0}, 1, false).cause, Cause::kInvalid);
  EXPECT_EQ(log.count("invalid param!"), 2);
}

TEST(Watermark, needsADumpLevel) {
  testing::LogCapture log;
  GuardedImage image(kPixelNV21, 100, 100);
  image.fill(0, 20);
  oqe::DebuggerEx debugger;
  EXPECT_EQ(debugger.addWatermark("", "I", *image, {0, 0}, 1, false), kFenxBadArgument);
  EXPECT_EQ(debugger.addWatermark("test.dump", "I", *image, {0, 0}, 1, false), kFenxFailed);
  debugger.setDumpEnable("test.dump");
  EXPECT_EQ(debugger.addWatermark("test.dump", "I", *image, {0, 0}, 1, false), kFenxOk);
  EXPECT_EQ(inked(*image, 0, 0, 100, 100), 0);
  setSystemProperty("test.dump", "1");
  debugger.setDumpEnable("test.dump");
  EXPECT_EQ(debugger.addWatermark("test.dump", "I", *image, {0, 0}, 1, false), kFenxOk);
  EXPECT_GT(inked(*image, 0, 0, 100, 100), 0);
  setSystemProperty("test.dump", nullptr);
}

}  // namespace
}  // namespace kelo
