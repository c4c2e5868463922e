/*
 * Warps pictures in an offscreen context and reads the middle row back. One test moves a flat
 * sheet sideways over a picture whose red tells the column, so that each colour read gives a
 * shift, and compares it with a step that the test blurs twice by itself. The other shifts a grey
 * picture with a bright stripe by a mesh and compares the brightest pixel with and without
 * sharpening. Each case gets a warp of its own, as frame and mesh are fixed when it is
 * constructed.
 */
#include "gl_engines/tavrin/picture_warp.h"

#include <gtest/gtest.h>

#include <cmath>

#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/tavrin/tavrin_log.h"

namespace kelo {
namespace {

constexpr int kRows = 360;

// Each pixel's red says how far across the picture it lies.
void drawColumns(const Framebuffer& picture) {
  const int width = picture.texture().width;
  picture.bind();
  glEnable(GL_SCISSOR_TEST);
  for (int x = 0; x < width; ++x) {
    // A clear obeys the scissor, so that each one fills a single column without any shader.
    glScissor(x, 0, 1, kRows);
    // The pixel's centre, so that red times the width gives the place back: column 100 of 512
    // holds 100.5 / 512.
    glClearColor((static_cast<float>(x) + 0.5f) / static_cast<float>(width), 0, 0, 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  glDisable(GL_SCISSOR_TEST);
}

std::vector<float> middleRow(const Framebuffer& picture) {
  const int width = picture.texture().width;
  std::vector<float> pixels(static_cast<size_t>(4 * width)), red;
  picture.bind();
  glReadPixels(0, kRows / 2, width, 1, GL_RGBA, GL_FLOAT, pixels.data());
  // Four floats were read for each pixel, of which the first is red.
  for (size_t i = 0; i < pixels.size(); i += 4) red.push_back(pixels[i]);
  return red;
}

// A sheet from the top to the bottom, in the picture's own pixels.
FaceMesh sheet(float left, float right) {
  FaceMesh head;
  for (const auto& [x, y] : {std::pair(left, 0.0f), {right, 0.0f}, {right, float{kRows}}, {left, float{kRows}}})
    head.vertices.push_back({x, y, 0});
  // The corners are counted from 1, unlike the vector that holds them.
  head.head = {{1, 2, 3}, {1, 3, 4}};
  // Three rows of four that make (x, y, 1) of a vertex: depth is dropped and nothing gets smaller
  // with distance.
  head.projection = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1};
  head.imageTransform = {1, 0, 0, 0, 1, 0};
  return head;
}

// Between two values it mixes them: place 1.25 gives three quarters of the second and a quarter of
// the third. Places outside take the value at that end, and at the last value both neighbours are
// the same, so nothing past it is read.
float valueAt(const std::vector<float>& values, float place) {
  place = std::clamp(place, 0.0f, static_cast<float>(values.size() - 1));
  const auto left = static_cast<size_t>(place), right = std::min(left + 1, values.size() - 1);
  return std::lerp(values[left], values[right], place - std::floor(place));
}

// A box blur of 2 * reach + 1 samples. Reach 2 with samples 2 apart takes those at -4, -2, 0, 2
// and 4 and divides by 5; past the ends the outermost value repeats.
std::vector<float> mean(const std::vector<float>& values, int reach, float apart) {
  std::vector<float> means;
  for (size_t x = 0; x < values.size(); ++x) {
    float sum = 0;
    for (int i = -reach; i <= reach; ++i) sum += valueAt(values, static_cast<float>(x) + static_cast<float>(i) * apart);
    means.push_back(sum / static_cast<float>(2 * reach + 1));
  }
  return means;
}

class PictureWarpTest : public ::testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(context_.create().ok()); }

  OffscreenContext context_;
};

TEST_F(PictureWarpTest, whatMovesEndsAsSoftlyAsFacesAreLarge) {
  struct Case {
    bool isPhoto;
    float faceShare;
    int first, second;  // reaches
    float apart;
  };
  constexpr int kWidth = 512;
  constexpr float kLeft = 150, kRight = 300, kMove = 16;
  Framebuffer picture, bent;
  // Half floats, as eight bits would tell columns only about two pixels apart. Near 1 a half
  // float's steps are 1 / 2048, a quarter of a pixel at this width.
  for (Framebuffer* framebuffer : {&picture, &bent})
    ASSERT_TRUE(framebuffer->create({.width = kWidth, .height = kRows, .format = GL_RGBA16F}).ok());
  drawColumns(picture);
  GLContext gl(tavrinLog);
  // The share of 1e9 shows that the reaches stop growing, however large the faces.
  for (const auto& [isPhoto, faceShare, first, second, apart] : {Case{true, 0, 2, 3, 2},
                                                                 {true, 0.0775f, 3, 6, 2},
                                                                 {true, 1e9f, 6, 12, 2},
                                                                 {false, 0, 1, 2, 2},
                                                                 {false, 0.01f, 1, 1, 1},
                                                                 {false, 1, 1, 3, 3}}) {
    SCOPED_TRACE(std::to_string(isPhoto) + " " + std::to_string(faceShare));
    // In a photo, moves are drawn in 512 rows, so that its pixels are smaller there.
    const float scale = isPhoto ? 512.0f / kRows : 1;
    const FaceMesh head = sheet(kLeft, kRight);
    PictureWarp warp(gl, {{kWidth, kRows}, faceShare, isPhoto}, {});
    ASSERT_TRUE(warp.move(std::vector{ReshapedHead{&head, sheet(kLeft + kMove, kRight + kMove).vertices}}).ok());
    ASSERT_TRUE(warp.draw(picture.texture(), bent).ok());

    // One value for each column in which moves are drawn: 728 in a photo, 512 in a preview.
    std::vector<float> shifts(static_cast<size_t>(std::lround(scale * kWidth)));
    for (size_t x = 0; x < shifts.size(); ++x) {
      // The step lies where the sheet ends up, from 166 to 316, because a pixel of the result
      // looks up its own shift there.
      const float place = (static_cast<float>(x) + 0.5f) / scale;
      shifts[x] = place > kLeft + kMove && place < kRight + kMove ? kMove : 0;
    }
    shifts = mean(mean(shifts, first, apart), second, apart);
    const std::vector<float> row = middleRow(bent);
    // The widest blur reaches (6 + 12) * 2 = 36 samples, about 25 pixels of the photo, so that
    // both soft edges lie well inside the columns compared.
    for (int x = 40; x < kWidth - 40; ++x) {
      const float from = row[x] * kWidth, place = static_cast<float>(x) + 0.5f;
      // Undoes the half-pixel offset with which the shifts were filled: sample x stands for place
      // (x + 0.5) / scale.
      ASSERT_NEAR(place - from, valueAt(shifts, place * scale - 0.5f), 0.5f) << x;
    }
  }
}

TEST_F(PictureWarpTest, onlySmallFacesAreSharpened) {
  // The mesh shifts everything by 4.5 pixels. The half makes pixels fall between two columns of
  // the picture, which costs detail.
  constexpr PointF kSize = {64, kRows};
  const PointF from[] = {{0, 0}, {63, 0}, {0, kRows - 1}, {63, kRows - 1}},
               to[] = {{4.5f, 0}, {67.5f, 0}, {4.5f, kRows - 1}, {67.5f, kRows - 1}};
  static constexpr uint32_t kTriangles[] = {0, 1, 2, 1, 3, 2};
  Framebuffer picture, bent;
  for (Framebuffer* framebuffer : {&picture, &bent})
    ASSERT_TRUE(framebuffer->create({.width = 64, .height = kRows, .format = GL_RGBA16F}).ok());
  bent.bind();
  // Were white left anywhere in the row, the brightest pixel would be 1 with and without
  // sharpening, and the first comparison would fail.
  glClearColor(1, 1, 1, 1);  // nothing of it stays where the mesh doesn't reach
  glClear(GL_COLOR_BUFFER_BIT);
  picture.bind();
  glClearColor(0.5f, 0.5f, 0.5f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  glEnable(GL_SCISSOR_TEST);
  glScissor(30, 0, 2, kRows);
  glClearColor(0.7f, 0.7f, 0.7f, 1);
  glClear(GL_COLOR_BUFFER_BIT);
  glDisable(GL_SCISSOR_TEST);
  const auto brightest = [&](float faceShare, bool sharpens) {
    GLContext gl(tavrinLog);
    PictureWarp warp(gl, {kSize, faceShare}, {from, to, kTriangles});
    if (sharpens) warp.sharpenSmallFaces();
    EXPECT_TRUE(warp.draw(picture.texture(), bent).ok());
    return std::ranges::max(middleRow(bent));
  };
  // The two shares lie just below and just above the limit. Above it the results must be equal to
  // the bit, so sharpening has to be off there, not just weak.
  EXPECT_GT(brightest(0.039f, true), brightest(0.039f, false) + 0.01f);
  EXPECT_EQ(brightest(0.041f, true), brightest(0.041f, false));
}

}  // namespace
}  // namespace kelo
