/*
 * Runs the engine through its C functions, and in places through its C++ class, on small pictures
 * with known colours. Most tests draw a bright spot, give the engine a mesh, lens, face or head
 * and look where the spot's middle went. The fixture keeps one engine for a test, while process
 * makes a new GL context for each call, so settings carry over between calls and GPU state
 * doesn't. Where nothing should change, the pictures are compared byte by byte.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <limits>
#include <optional>
#include <vector>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/testing/external_texture.h"
#include "kelo/tavrin.h"
#include "kelo/tavrin_glutils.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

constexpr int kWidth = 320, kHeight = 240;

// RGBA pixels in rows without gaps.
struct Pixels {
  std::vector<uint8_t> bytes = std::vector<uint8_t>(4 * kWidth * kHeight);

  uint8_t* at(int x, int y) { return &bytes[4 * (y * kWidth + x)]; }
  // Width and stride both count bytes here: 4 * 320 = 1280.
  ConstPlane rows() const { return {bytes.data(), 4 * kWidth, kHeight, 4 * kWidth}; }
};

// Smooth colours with a bright spot.
Pixels pictureWithSpot(int spotX, int spotY) {
  Pixels picture;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      // Seven by seven pixels around the given place.
      const bool isSpot = std::abs(x - spotX) <= 3 && std::abs(y - spotY) <= 3;
      // Red reaches at most 319 / 2 = 159 outside the spot, which is below the 200 that spotIn
      // looks for.
      const uint8_t colors[] = {static_cast<uint8_t>(isSpot ? 255 : x / 2), static_cast<uint8_t>(y / 2), 60, 255};
      std::ranges::copy(colors, picture.at(x, y));
    }
  return picture;
}

// The middle of what is bright in a part of the first channel.
PointF spotIn(Pixels& picture) {
  // The mean place of the bright pixels. There has to be at least one, since the sum is divided by
  // their number.
  float count = 0;
  PointF sum;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x)
      if (*picture.at(x, y) > 200) {
        sum = sum + PointF{static_cast<float>(x), static_cast<float>(y)};
        ++count;
      }
  return sum * (1 / count);
}

// Nine nodes over the whole picture, of which the middle one moves.
struct MovingMiddle {
  explicit MovingMiddle(float right, float down) {
    for (int row = 0; row < 3; ++row)
      for (int column = 0; column < 3; ++column) {
        // Columns lie at 0, 159.5 and 319, rows at 0, 119.5 and 239, so the outer nodes are the
        // centres of the corner and border pixels.
        from.push_back({static_cast<float>(column * (kWidth - 1)) / 2, static_cast<float>(row * (kHeight - 1)) / 2});
        // Nodes of the last row and column begin no cell. The other four begin one each, cut into
        // two triangles: the first cell gives 0, 1, 4 and 0, 3, 4.
        if (row == 2 || column == 2) continue;
        const int corner = 3 * row + column;
        triangles.insert(triangles.end(), {corner, corner + 1, corner + 4, corner, corner + 3, corner + 4});
      }
    to = from;
    to[4] = to[4] + PointF{right, down};
  }
  // The record points into the vectors of this object, which has to outlive it. Numbers changed in
  // the vectors afterwards show in the record, but their sizes mustn't change.
  TAVRIN_WARP_PNT record() {
    return {
        &from[0].x, &to[0].x, static_cast<int>(from.size()), triangles.data(), static_cast<int>(triangles.size() / 3),
        1};
  }

  std::vector<PointF> from, to;
  std::vector<int32_t> triangles;
};

// Holds the engine for one test. Both picture types begin as RGBA, and tests that need others set
// them before they process.
class TavrinEngineTest : public ::testing::Test {
 protected:
  TavrinEngineTest() : engine_(keloTavrinFilterCreate()) {
    for (const int key : {TAVRIN_PARAM_KEY_INPUT_TYPE, TAVRIN_PARAM_KEY_OUTPUT_TYPE}) set(key, TAVRIN_IMAGE_RGBA);
  }
  ~TavrinEngineTest() override { keloTavrinFilterDestroy(engine_); }

  int set(int key, int32_t value) { return keloTavrinFilterSetParam(engine_, key, &value); }

  // From Init to Uninit in a GL context of its own. `give` sets what belongs to the first of the frames.
  template <class Give>
  int process(const Pixels& picture, Pixels& result, Give&& give, int frames = 1) {
    // The context goes when this function returns, so whatever the engine holds on the GPU has to
    // be released before then.
    OffscreenContext context;
    EXPECT_TRUE(context.create().ok());
    EXPECT_EQ(keloTavrinFilterInit(engine_, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
    const Texture input(kWidth, GL_RGBA8, picture.rows());
    Framebuffer output;
    EXPECT_TRUE(output.create({.width = kWidth, .height = kHeight}).ok());
    output.bind();
    // Where the engine draws nothing, zeros are read back, which tells a refused frame from an
    // unchanged picture.
    glClear(GL_COLOR_BUFFER_BIT);
    // Called when the context, the input and the output exist, so that it may make textures or
    // look at the state of GL.
    give();
    int code = 0;
    // The records given above are there for the first frame only, and the code returned is that of
    // the last one.
    for (int i = 0; i < frames; ++i)
      code = keloTavrinFilterProcess(engine_, {0, input->id, kWidth, kHeight},
                                     {output.id(), output.texture().id, kWidth, kHeight});
    tavrin::TavrinGlutils::readFramebuffer(result.bytes.data(), output.id(), kWidth, kHeight, GL_RGBA,
                                           GL_UNSIGNED_BYTE);
    // Has to succeed even where processing was refused.
    EXPECT_EQ(keloTavrinFilterUninit(engine_), 0);
    return code;
  }

  OffscreenContext driver_;  // which stays loaded: the address sanitizer would miss what it keeps
  TavrinFilter* engine_;
  Pixels result_;
};

// The same mesh gives the same bytes in each new context, and nothing of it is left for a frame
// without a mesh.
TEST_F(TavrinEngineTest, everyPhotoIsBentLikeTheFirst) {
  const Pixels picture = pictureWithSpot(160, 120);
  MovingMiddle mesh(12, -9);
  const TAVRIN_WARP_PNT record = mesh.record();
  Pixels first;
  ASSERT_EQ(process(picture, first, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &record); }), 0);
  const PointF spot = spotIn(first);
  // The spot follows the middle node: 160 + 12 = 172 and 120 - 9 = 111.
  EXPECT_NEAR(spot.x, 172, 1);
  EXPECT_NEAR(spot.y, 111, 1);
  EXPECT_EQ(std::memcmp(first.at(0, 0), &picture.bytes[0], 4), 0) << "corners stay";
  // The last four bytes are the pixel at the bottom right.
  EXPECT_EQ(std::memcmp(first.at(kWidth - 1, kHeight - 1), &*picture.bytes.end() - 4, 4), 0);
  for (int frame = 2; frame <= 4; ++frame) {
    ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &record); }), 0);
    ASSERT_EQ(result_.bytes, first.bytes) << frame;
  }
  // The last frame's mesh is forgotten, also in the same context.
  ASSERT_EQ(process(picture, result_, [] {}), 0);
  EXPECT_EQ(result_.bytes, picture.bytes);
  // Two frames with one mesh: the first is bent and the second, which is read back, isn't.
  ASSERT_EQ(process(
                picture, result_, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &record); }, 2),
            0);
  EXPECT_EQ(result_.bytes, picture.bytes);
  // A mesh of a frame twice as large does the same.
  for (std::vector<PointF>* points : {&mesh.from, &mesh.to})
    for (PointF& point : *points) point = point * 2;
  // The record still points to the vectors whose numbers were just doubled, so it needn't be made
  // again.
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &record); }), 0);
  EXPECT_NEAR(spotIn(result_).x, spot.x, 0.1f);
}

// A mask and a list of points are bent by the same mesh as the photo and fetched after the engine
// was uninitialized.
TEST_F(TavrinEngineTest, whatBelongsToAPhotoIsBentWithIt) {
  MovingMiddle mesh(12, -9);
  const TAVRIN_WARP_PNT record = mesh.record();
  // About a quarter of the photo's size, but not exactly, and with gaps of 6 bytes behind the
  // rows, so that wrong scales and strides show.
  constexpr int kMaskWidth = 79, kMaskHeight = 60, kStride = 85;
  constexpr uint8_t kLeast = 60, kMost = 200;
  std::vector<uint8_t> mask(kStride * kMaskHeight, kLeast), bent(mask.size());
  // Columns 36 to 42 and rows 27 to 33. Their middle, 39.5 * 320 / 79 = 160, is the middle of the
  // photo.
  for (int y = 27; y < 34; ++y) std::fill_n(&mask[y * kStride + 36], 7, kMost);
  // The mean column of what is brighter than 128, which lies between the mask's two values.
  const auto middle = [&](const std::vector<uint8_t>& of) {
    float count = 0, sum = 0;
    for (int y = 0; y < kMaskHeight; ++y)
      for (int x = 0; x < kMaskWidth; ++x)
        if (of[y * kStride + x] > 128) sum += static_cast<float>(x), ++count;
    return sum / count;
  };
  // Eight numbers come first, of which the last is the count of points. Two points follow, at
  // (160, 120) and (0, 0).
  int32_t points[] = {1, 0, 2, 0, 0, 0, 0, 2, /**/ 160, 120, /**/ 0, 0}, moved[std::size(points)] = {};
  constexpr int kBytes = sizeof points;
  ASSERT_EQ(process(pictureWithSpot(160, 120), result_,
                    [&] {
                      keloTavrinFilterSetCapWarpPnt(engine_, &record);
                      keloTavrinFilterSetExternalData(engine_, mask.data(), kMaskWidth, kMaskHeight, kStride,
                                                      TAVRIN_DATA_COMPANION);
                      keloTavrinFilterSetExternalBuffer(engine_, reinterpret_cast<uint8_t*>(points), kBytes,
                                                        TAVRIN_BUFFER_SHINE_POINTS);
                    }),
            0);
  ASSERT_EQ(
      keloTavrinFilterGetInternalData(engine_, bent.data(), kMaskWidth, kMaskHeight, kStride, TAVRIN_DATA_COMPANION),
      0);
  // 12 pixels of the photo are 12 * 79 / 320 = 2.96 of the mask.
  EXPECT_NEAR(middle(bent), middle(mask) + 12.0f * kMaskWidth / kWidth, 0.7f);
  // The vector began with zeros, so this also shows that the gaps behind the rows were filled.
  EXPECT_EQ(std::ranges::min(bent), kLeast);
  EXPECT_EQ(std::ranges::max(bent), kMost);
  // The size is right, but the stride is not the one that the mask was given with.
  EXPECT_EQ(
      keloTavrinFilterGetInternalData(engine_, bent.data(), kMaskWidth, kMaskHeight, kMaskWidth, TAVRIN_DATA_COMPANION),
      2);
  // No second companion was given, so there is none to fetch.
  EXPECT_EQ(
      keloTavrinFilterGetInternalData(engine_, bent.data(), kMaskWidth, kMaskHeight, kStride, TAVRIN_DATA_COMPANION_2),
      2);
  ASSERT_EQ(
      keloTavrinFilterGetInternalBuffer(engine_, reinterpret_cast<uint8_t*>(moved), kBytes, TAVRIN_BUFFER_SHINE_POINTS),
      0);
  // The point lies a little beside the middle node and moves by slightly less than 12. Its
  // fraction is cut off, not rounded.
  EXPECT_EQ(moved[8], 171) << "of 171.96";
  EXPECT_EQ(moved[9], 111);
  // The other point lies at a corner, which doesn't move.
  EXPECT_EQ(moved[10], 0);
}

// Meshes that can't be drawn make the whole frame fail, while bad points and lenses are left out
// and the frame succeeds without them.
TEST_F(TavrinEngineTest, badRecordsLeaveThePictureAlone) {
  const testing::LogCapture log;
  const Pixels picture = pictureWithSpot(160, 120);
  MovingMiddle mesh(12, -9);
  // The nodes are numbered 0 to 8, so 9 is the first that doesn't exist.
  mesh.triangles[4] = 9;
  const TAVRIN_WARP_PNT outside = mesh.record();
  Pixels untouched;
  EXPECT_EQ(process(picture, untouched, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &outside); }), 2);
  // One isn't a number, and the other is finite but far outside of anything that could be drawn.
  for (const float odd : {NAN, 1e30f}) {
    MovingMiddle torn(odd, 0);
    const TAVRIN_WARP_PNT record = torn.record();
    EXPECT_EQ(process(picture, untouched, [&] { keloTavrinFilterSetCapWarpPnt(engine_, &record); }), 2) << odd;
  }
  // Still the zero from clearing: nothing was drawn.
  EXPECT_EQ(*untouched.at(160, 120), 0);

  // More points than the buffer holds, an unknown version, and a lens for a larger photo.
  const TAVRIN_DCMesh lens = {.bEnable = 1, .iColumns = 40, .iRows = 3, .dSpacing = 10, .pGrid = nullptr};
  for (const int32_t patch : {2, 3}) {
    // The header says two points while one follows. The third number is the version, of which 2 is
    // known and 3 isn't.
    int32_t points[] = {1, 0, patch, 0, 0, 0, 0, 2, 160, 120}, kept[std::size(points)];
    constexpr int kBytes = sizeof points;
    EXPECT_EQ(process(picture, result_,
                      [&] {
                        keloTavrinFilterSetDistortMesh(engine_, &lens);
                        keloTavrinFilterSetExternalBuffer(engine_, reinterpret_cast<uint8_t*>(points), kBytes,
                                                          TAVRIN_BUFFER_SHINE_POINTS);
                      }),
              0);
    EXPECT_EQ(result_.bytes, picture.bytes);
    EXPECT_EQ(keloTavrinFilterGetInternalBuffer(engine_, reinterpret_cast<uint8_t*>(kept), kBytes,
                                                TAVRIN_BUFFER_SHINE_POINTS),
              0);
    // Points that are refused come back as they were given.
    EXPECT_TRUE(std::ranges::equal(points, kept));
    // One message after the first round and two after the second.
    EXPECT_EQ(log.count("convertShineMapData()"), patch - 1) << "each is refused";
  }
  // The two calls inside are refused, first because the input is the output's own texture, then
  // because there is no input texture. The frame that follows succeeds all the same.
  EXPECT_EQ(
      process(picture, result_,
              [&] {
                GLint texture = 0;
                glGetIntegerv(GL_TEXTURE_BINDING_2D, &texture);  // the output's
                const GLTextureArg same = {0, static_cast<uint32_t>(texture), kWidth, kHeight}, none = {0, 0, 8, 8};
                const GLFramebufferArg output = {0, same.textureID, kWidth, kHeight};
                EXPECT_EQ(keloTavrinFilterProcess(engine_, same, output), 2);
                EXPECT_EQ(keloTavrinFilterProcess(engine_, none, output), 2);
              }),
      0);
  // This machine can't write shared buffers.
  set(TAVRIN_PARAM_KEY_OUTPUT_ION, TAVRIN_LOCATION_YUV_BUFFER);
  EXPECT_NE(process(picture, result_, [] {}), 0);
  set(TAVRIN_PARAM_KEY_OUTPUT_ION, TAVRIN_LOCATION_EXTERNAL_TEXTURE);
  EXPECT_EQ(process(picture, result_, [] {}), 2);
}

// A lens is given as a grid of places, and the picture is moved back by what the lens added.
TEST_F(TavrinEngineTest, lensesAreCorrected) {
  // The lens shows everything 8 pixels further to the right.
  constexpr int kColumns = 11, kRows = 9, kSpacing = 32;
  // One half holds the x of all 99 nodes, the other half their y.
  std::vector<double> grid(2 * kColumns * kRows);
  for (int row = 0; row < kRows; ++row)
    for (int column = 0; column < kColumns; ++column) {
      // Nodes lie 32 pixels apart. Eleven columns reach 320 and nine rows 256, which covers the
      // picture.
      grid[row * kColumns + column] = column * kSpacing + 8;
      grid[kColumns * kRows + row * kColumns + column] = row * kSpacing;
    }
  const TAVRIN_DCMesh lens = {.bEnable = 1,
                              .iColumns = kColumns,
                              .iRows = kRows,
                              .dSpacing = kSpacing,
                              .pGrid = grid.data(),
                              .pGrid2 = grid.data()};
  ASSERT_EQ(process(pictureWithSpot(160, 120), result_, [&] { keloTavrinFilterSetDistortMesh(engine_, &lens); }), 0);
  // What the lens shows at 160 belongs at 160 - 8 = 152.
  EXPECT_NEAR(spotIn(result_).x, 152, 0.5f);
  EXPECT_NEAR(spotIn(result_).y, 120, 0.5f);
  const testing::LogCapture log;
  // In the half of the x, at row 4 and column 6. The record points to this grid, so it needn't be
  // made again.
  grid[50] = NAN;
  const Pixels picture = pictureWithSpot(160, 120);
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetDistortMesh(engine_, &lens); }), 0);
  EXPECT_EQ(result_.bytes, picture.bytes) << "no such lens";
}

// Two triangles move a square of 100 pixels by 10 to the right. Later parts add a large outline, a
// second face, a broken one and a face with too many points.
TEST_F(TavrinEngineTest, facesOfAPreviewMoveWithTheirPoints) {
  set(TAVRIN_PARAM_KEY_FRAME_TYPE, 0);
  // Twice the same face.
  const int32_t from[] = {110, 70, 210, 70, 210, 170, 110, 170, 110, 70, 210, 70, 210, 170, 110, 170};
  const int32_t to[] = {120, 70, 220, 70, 220, 170, 120, 170, 120, 70, 220, 70, 220, 170, 120, 170};
  // The first two make up the square. The third names point 4, which a face with points 0 to 3
  // doesn't have, and the face has to move without it.
  const uint32_t triangles[] = {0, 1, 2, 0, 2, 3, 0, 1, 4};
  TAVRIN_DEFORM_PNT points = {.pSourcePoints = from,
                              .pTargetPoints = to,
                              .iPtNumOneFace = 4,
                              .pTriangles = triangles,
                              .iTriNums = {3, 3},
                              .iFaceNum = 1};
  const Pixels picture = pictureWithSpot(160, 120);
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetDeformPnt(engine_, &points); }), 0);
  // The spot lies inside the square and moves with it: 160 + 10 = 170.
  EXPECT_NEAR(spotIn(result_).x, 170, 1);
  EXPECT_NEAR(spotIn(result_).y, 120, 1);
  // The first 50 rows are above the square, which begins at row 70, and stay as they were.
  EXPECT_TRUE(std::equal(picture.bytes.begin(), picture.bytes.begin() + 4 * kWidth * 50, result_.bytes.begin()));
  // How smoothly they move depends on their size only where heads are known.
  const Pixels smoothed = result_;
  // One point at (220, 220) and the others at (20, 20) make a face 200 pixels wide.
  std::vector<int32_t> outline(2 * kFacePoints, 20);
  outline[0] = outline[1] = 220;
  const TAVRIN_OUTLINE_OUTPUT large = {{.pptOutlines = outline.data(), .iOutlineNumOneFace = kFacePoints}};
  ASSERT_EQ(process(picture, result_,
                    [&] {
                      keloTavrinFilterSetFaceOutline(engine_, &large, 1, kWidth, kHeight);
                      keloTavrinFilterSetDeformPnt(engine_, &points);
                    }),
            0);
  EXPECT_EQ(result_.bytes, smoothed.bytes);
  points.iFaceNum = 2;
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetDeformPnt(engine_, &points); }), 0);
  // Two faces in the same place move it twice by 10.
  EXPECT_NEAR(spotIn(result_).x, 180, 1) << "moves add up";
  std::vector<int32_t> torn(std::begin(to), std::end(to));
  // The y of the second face's last point. That face is left out, while the first still moves the
  // spot to 170.
  torn.back() = std::numeric_limits<int32_t>::max();
  points.pTargetPoints = torn.data();
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetDeformPnt(engine_, &points); }), 0);
  EXPECT_NEAR(spotIn(result_).x, 170, 1) << "the second face's can't be";
  // Only so many points of a face count.
  constexpr int kMany = 400;
  std::vector<int32_t> manyFrom(from, from + 8), manyTo(to, to + 8);
  // The added points are at (0, 0) before and after, and no triangle uses them.
  for (std::vector<int32_t>* many : {&manyFrom, &manyTo}) many->resize(2 * kMany);
  points = {.pSourcePoints = manyFrom.data(),
            .pTargetPoints = manyTo.data(),
            .iPtNumOneFace = kMany,
            .pTriangles = triangles,
            .iTriNums = {2},
            .iFaceNum = 1};
  // The triangles need the first four points only, so the move is that of the face with four.
  ASSERT_EQ(process(picture, result_, [&] { keloTavrinFilterSetDeformPnt(engine_, &points); }), 0);
  EXPECT_NEAR(spotIn(result_).x, 170, 1);
}

// Gives luma and chroma in textures of different formats and reads the output as RGBA, as YUV and
// as packed NV21. Each case runs again with other textures that hold the same values, and the
// bytes have to stay the same.
TEST_F(TavrinEngineTest, colorsArriveWhateverTheTexturesHold) {
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  ASSERT_EQ(keloTavrinFilterInit(engine_, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
  const std::vector<uint8_t> luma(kWidth * kHeight, 120), vu(kWidth * kHeight / 2, 128);
  std::vector<uint8_t> pairs = vu;
  for (size_t i = 0; i < pairs.size(); i += 2) pairs[i] = 170, pairs[i + 1] = 100;  // V, U
  using tavrin::TavrinGlutils;
  const uint32_t lumaTexture = TavrinGlutils::createTexture2D(luma.data(), kWidth, kHeight, GL_LUMINANCE, 0);
  // The second value of a pair arrives in the alpha channel here, but in green with the GL_RG8
  // texture below.
  const uint32_t chroma = TavrinGlutils::createTexture2D(pairs.data(), kWidth / 2, kHeight / 2, GL_LUMINANCE_ALPHA, 0);
  Framebuffer output, packed;
  ASSERT_TRUE(output.create({.width = kWidth, .height = kHeight}).ok());
  // Each of its RGBA pixels holds four bytes, so 160 pixels take the 320 bytes of luma and the 320
  // of chroma that belong to a row.
  ASSERT_TRUE(packed.create({.width = kWidth / 2, .height = kHeight}).ok());

  const Texture redGreen(kWidth / 2, GL_RG8, ConstPlane{pairs.data(), kWidth, kHeight / 2, kWidth});
  const Texture small(1, GL_RGBA8, ConstPlane{std::array<uint8_t, 4>{90, 90, 90, 255}.data(), 4, 1, 4});

  struct Case {
    int input, output;
    std::array<int, 3> color;
  };
  // For Y 120, U 100 and V 170, red is 120 + 1.402 * 42 = 179 and blue 120 - 1.772 * 28 = 70. With
  // NV12, the same pairs are read with U first, so the two change places.
  const Case kCases[] = {{TAVRIN_IMAGE_YUV, TAVRIN_IMAGE_RGBA, {179, 100, 70}},
                         {TAVRIN_IMAGE_YUV, TAVRIN_IMAGE_YUV, {120, 100, 170}},
                         {TAVRIN_IMAGE_NV12, TAVRIN_IMAGE_YUV, {120, 170, 100}}};
  tavrin::TavrinFilterInterface engine;
  ASSERT_EQ(engine.init(TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
  for (auto [from, to, color] : kCases) {
    engine.setParameter(TAVRIN_PARAM_KEY_INPUT_TYPE, &from);
    engine.setParameter(TAVRIN_PARAM_KEY_OUTPUT_TYPE, &to);
    engine.setExternalTexture({kWidth / 2, kHeight / 2, chroma}, TAVRIN_DATA_CHROMA_TEXTURE);
    tavrin::SampleTexture input = {kWidth, kHeight, lumaTexture};
    // No framebuffer is given, just a texture, and run has to fill in the one that it drew into.
    tavrin::SampleFramebuffer target = {0, kWidth, kHeight, output.texture().id};
    ASSERT_EQ(engine.run(input, target, {packed.id(), kWidth / 2, kHeight, packed.texture().id}), 0);
    EXPECT_NE(target.fbo, 0u);
    TavrinGlutils::readFramebuffer(result_.bytes.data(), target.fbo, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE);
    const Pixels first = result_;
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(result_.at(100, 100)[i], color[i], 2) << from << " " << to << " " << i;

    const auto runAgain = [&] {
      ASSERT_EQ(engine.run(input, target, {packed.id(), kWidth / 2, kHeight, packed.texture().id}), 0);
      TavrinGlutils::readFramebuffer(result_.bytes.data(), target.fbo, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE);
      EXPECT_EQ(result_.bytes, first.bytes) << from << " " << to;
    };
    runAgain();  // with the textures of the last frame
    engine.setExternalTexture({kWidth / 2, kHeight / 2, redGreen->id}, TAVRIN_DATA_CHROMA_TEXTURE);
    // The same texture before and after means no change to carry over, so the colours have to
    // stay.
    for (const auto type : {TAVRIN_DATA_SMALL_SOURCE, TAVRIN_DATA_SMALL_RESULT})
      engine.setExternalTexture({1, 1, small->id}, type);
    runAgain();
    // Textures stay from run to run, so the small ones are taken away before the next case.
    for (const auto type : {TAVRIN_DATA_SMALL_SOURCE, TAVRIN_DATA_SMALL_RESULT}) engine.setExternalTexture({}, type);
  }
  // NV21 beside each other, of the last picture.
  std::vector<uint8_t> nv21(4 * kWidth / 2 * kHeight);
  TavrinGlutils::readFramebuffer(nv21.data(), packed.id(), kWidth / 2, kHeight, GL_RGBA, GL_UNSIGNED_BYTE);
  // Row 10: 320 bytes of luma and then pairs of V and U. The last case read the pairs as U 170 and
  // V 100, hence 100 comes first here.
  const uint8_t* row = &nv21[4 * kWidth / 2 * 10];
  EXPECT_TRUE(std::all_of(row, row + kWidth, [](int value) { return std::abs(value - 120) <= 1; }));
  EXPECT_NEAR(row[kWidth], 100, 1);
  EXPECT_NEAR(row[kWidth + 1], 170, 1);
}

// An external texture as input is bent like a plain one. The steps of process are repeated here,
// since that function gives the engine a plain texture.
TEST_F(TavrinEngineTest, theCamerasTexturesAreBentToo) {
  const Pixels picture = pictureWithSpot(160, 120);
  OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  ASSERT_EQ(keloTavrinFilterInit(engine_, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
  const Texture shown(kWidth, GL_RGBA8, picture.rows());
  // Shows the same pixels as the plain texture, so the spot has to end where it does in the first
  // test.
  const testing::ExternalTexture input(shown);
  Framebuffer output;
  ASSERT_TRUE(output.create({.width = kWidth, .height = kHeight}).ok());
  MovingMiddle mesh(12, -9);
  const TAVRIN_WARP_PNT record = mesh.record();
  set(TAVRIN_PARAM_KEY_INPUT_ION, TAVRIN_LOCATION_EXTERNAL_TEXTURE);
  keloTavrinFilterSetCapWarpPnt(engine_, &record);
  EXPECT_EQ(keloTavrinFilterProcess(engine_, {0, input.id(), kWidth, kHeight},
                                    {output.id(), output.texture().id, kWidth, kHeight}),
            0);
  tavrin::TavrinGlutils::readFramebuffer(result_.bytes.data(), output.id(), kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE);
  EXPECT_NEAR(spotIn(result_).x, 172, 1);
  EXPECT_NEAR(spotIn(result_).y, 111, 1);
  keloTavrinFilterUninit(engine_);
}

TEST_F(TavrinEngineTest, detailsComeBackToASmallPicture) {
  // A flat small picture became brighter; the input has a spot besides.
  const Pixels picture = pictureWithSpot(160, 120);
  for (const int32_t lut : {0, 1}) {
    set(TAVRIN_PARAM_KEY_LUT_TYPE, lut);
    // Empty until process has made the context, without which no texture can be created.
    std::optional<Texture> before, after;
    Pixels flat, brighter;
    for (size_t i = 0; i < flat.bytes.size(); ++i)
      flat.bytes[i] = i % 4 == 3 ? 255 : 60, brighter.bytes[i] = i % 4 == 3 ? 255 : 90;
    ASSERT_EQ(process(picture, result_,
                      [&] {
                        before.emplace(kWidth, GL_RGBA8, flat.rows());
                        after.emplace(kWidth, GL_RGBA8, brighter.rows());
                        const auto give = [&](const Texture& texture, TavrinExternalDataType type) {
                          keloTavrinFilterSetExternalTexture(engine_, static_cast<int>(texture->id), kWidth, kHeight,
                                                             type);
                        };
                        give(*before, TAVRIN_DATA_SMALL_SOURCE);
                        give(*after, TAVRIN_DATA_SMALL_RESULT);
                      }),
              0);
    // Red is 160 / 2 = 80, green 100 / 2 = 50 and blue 60, which gives a luma of 60.1. Row 100
    // lies above the spot.
    const float luma = 0.299f * 80 + 0.587f * 50 + 0.114f * 60;  // of the input at this place
    // With type 0, each channel gains the small picture's 90 - 60 = 30, so red is 110 and green
    // 80. With type 1, the small result gains the input's difference in luma, about 0.1, in each
    // channel.
    EXPECT_NEAR(result_.at(160, 100)[0], lut == 1 ? 90 + luma - 60 : 110, 2);
    EXPECT_NEAR(result_.at(160, 100)[1], lut == 1 ? 90 + luma - 60 : 80, 2);
  }
}

// The small pictures keep one order of chroma whichever type the input has, and the output here is
// read as Y, U, V.
TEST_F(TavrinEngineTest, smallPicturesHoldVBeforeU) {
  for (const int type : {TAVRIN_IMAGE_YUV, TAVRIN_IMAGE_NV12}) {
    set(TAVRIN_PARAM_KEY_INPUT_TYPE, type);
    set(TAVRIN_PARAM_KEY_OUTPUT_TYPE, type);
    const auto flat = [](std::array<uint8_t, 3> color) {
      Pixels picture;
      for (size_t i = 0; i < picture.bytes.size(); ++i) picture.bytes[i] = i % 4 == 3 ? 255 : color[i % 4];
      return picture;
    };
    const bool isNv12 = type == TAVRIN_IMAGE_NV12;
    // The same colour as the small picture before, in the order of the input's type: U comes first
    // with NV12 and V with the other.
    const Pixels picture = flat({100, uint8_t(isNv12 ? 90 : 160), uint8_t(isNv12 ? 160 : 90)});
    std::optional<Texture> before, after;
    ASSERT_EQ(process(picture, result_,
                      [&] {
                        before.emplace(kWidth, GL_RGBA8, flat({100, 160, 90}).rows());
                        after.emplace(kWidth, GL_RGBA8, flat({120, 150, 100}).rows());
                        keloTavrinFilterSetExternalTexture(engine_, static_cast<int>((*before)->id), kWidth, kHeight,
                                                           TAVRIN_DATA_SMALL_SOURCE);
                        keloTavrinFilterSetExternalTexture(engine_, static_cast<int>((*after)->id), kWidth, kHeight,
                                                           TAVRIN_DATA_SMALL_RESULT);
                      }),
              0);
    // The input equals the small picture before, so the small result comes out as it is: Y 120, V
    // 150, U 100.
    const uint8_t yuv[] = {120, 100, 150};
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(result_.at(160, 120)[i], yuv[i], 1) << type << " " << i;
  }
}

// Turns a head by 0.9 radians, puts the spot on one of its landmarks and looks how far the spot
// moves sideways when nose or chin changes.
TEST_F(TavrinEngineTest, profilesOfHeadsChange) {
  // A head that looks to the side, 120 pixels high.
  HeadMesh head = standardHead();
  std::vector<int32_t> outline;
  constexpr float kScale = 0.7f, kAngle = 0.9f;
  TAVRIN_OFRA_MESH record = {.pVertices = &head.vertices[0].x,
                             .pTriangles = head.head[0].data(),
                             .iModelVerticesNum = HeadMesh::kVertices,
                             .iModelTriangleNum = HeadMesh::kTriangles,
                             .fExtraMatrix = {1, 0, 0, 0, 1, 0}};
  constexpr float kFar = 1000;
  const float sine = std::sin(kAngle), cosine = std::cos(kAngle);
  // Three rows of four numbers. Divided by the third row, they give x = 160 + 0.7 * (cosine * x +
  // sine * z) and y = 120 - 0.7 * y for points near the head's middle. With the viewer 1000 units
  // away, perspective changes little.
  const float projection[] = {kScale * kFar * cosine + 160 * sine,
                              0,
                              kScale * kFar * sine - 160 * cosine,
                              160 * kFar,
                              120 * sine,
                              -kScale * kFar,
                              -120 * cosine,
                              120 * kFar,
                              sine,
                              0,
                              -cosine,
                              kFar};
  std::ranges::copy(projection, record.fProjection);
  for (const int32_t landmark : head.landmarks) {
    const Point3 at = head.vertices[landmark];
    // The same place without perspective, so the outline and the projected mesh lie on each other.
    outline.push_back(160 + static_cast<int>(kScale * (cosine * at.x + sine * at.z)));
    outline.push_back(120 - static_cast<int>(kScale * at.y));
  }
  const TAVRIN_OUTLINE_OUTPUT outlines = {{.pptOutlines = outline.data(), .iOutlineNumOneFace = kFacePoints}};
  TAVRIN_FB_FACEOUTLINES known;
  int scale = 1;  // of the picture that the head was measured in
  const auto giveHead = [&] {
    EXPECT_EQ(keloTavrinFilterSetFaceOutline(engine_, &outlines, 1, kWidth, kHeight), 0);
    // The outlines can be fetched as soon as they are set, before any frame is processed.
    ASSERT_EQ(keloTavrinFilterGetFaceOutlineRlt(engine_, &known), 0);
    EXPECT_EQ(known.iFacesNum, 1);
    EXPECT_TRUE(std::equal(outline.begin(), outline.end(), known.pptOutlines));
    EXPECT_EQ(keloTavrinFilterSetFace3D(engine_, &record, 1, scale * kWidth, scale * kHeight), 0);
  };
  // How far a landmark moves to the right, which is where the face looks.
  const auto moveOf = [&](int landmark, std::array<int32_t, 3> levels) {
    keloTavrinFilterSetParam(engine_, TAVRIN_PARAM_KEY_FACE3D_LEVELS, levels.data());
    Pixels picture = pictureWithSpot(outline[2 * landmark], outline[2 * landmark + 1]);
    EXPECT_EQ(process(picture, result_, giveHead), 0);
    // The head doesn't reach the first 10 rows, so nothing may move there.
    EXPECT_TRUE(std::equal(picture.bytes.begin(), picture.bytes.begin() + 4 * kWidth * 10, result_.bytes.begin()));
    return spotIn(result_).x - spotIn(picture).x;
  };
  const float nose = moveOf(kNoseTip, {100, 0, 0});
  EXPECT_GT(nose, 1.5f);
  EXPECT_GT(moveOf(kChin, {0, 0, 100}), 1);
  EXPECT_LT(moveOf(kChin, {0, 0, -100}), -1);
  scale = 2;
  // The head's places now count in a picture twice as large, whose size giveHead passes on. The
  // move in the photo has to stay the same.
  for (float& value : record.fExtraMatrix) value *= 2;
  EXPECT_NEAR(moveOf(kNoseTip, {100, 0, 0}), nose, 0.01f);
  set(TAVRIN_PARAM_KEY_FRAME_TYPE, 0);
  const float inPreview = moveOf(kNoseTip, {100, 0, 0});
  // The nose's factor is 0.7 in previews and 1.2 in photos, which is a ratio of about 0.58.
  EXPECT_GT(inPreview, 0.4f * nose);
  EXPECT_LT(inPreview, 0.8f * nose);

  ASSERT_EQ(keloTavrinFilterGetFaceOutlineRlt(engine_, &known), 0);
  EXPECT_EQ(known.iFacesNum, 0) << "they go with their GL context";

  // Heads that can't be leave those behind them as they are.
  const testing::LogCapture log;
  const Pixels picture = pictureWithSpot(outline[2 * kNoseTip], outline[2 * kNoseTip + 1]);
  Pixels expected;
  ASSERT_EQ(process(picture, expected, giveHead), 0);
  std::vector<int32_t> twice = outline;
  // Two faces with the same outline, so that each head has a face of its own.
  twice.insert(twice.end(), outline.begin(), outline.end());
  const TAVRIN_OUTLINE_OUTPUT two = {{.pptOutlines = twice.data(), .iOutlineNumOneFace = kFacePoints}};
  for (const bool hasOtherShape : {true, false}) {
    TAVRIN_OFRA_MESH heads[] = {record, record};
    // Another number of vertices fails the check of the counts, and the huge number makes the
    // projection useless.
    hasOtherShape ? void(heads[0].iModelVerticesNum = 3000) : void(heads[0].fProjection[3] = 1e30f);
    const auto giveHeads = [&] {
      EXPECT_EQ(keloTavrinFilterSetFaceOutline(engine_, &two, 2, kWidth, kHeight), 0);
      EXPECT_EQ(keloTavrinFilterSetFace3D(engine_, heads, 2, scale * kWidth, scale * kHeight), 0);
    };
    ASSERT_EQ(process(picture, result_, giveHeads), 0);
    // The first head is left out and the second one keeps its place, so the picture is that of a
    // single head.
    EXPECT_EQ(result_.bytes, expected.bytes) << hasOtherShape;
  }
}

// Three outlines are set one after another without a frame or even a GL context between them, and
// each replaces the one before.
TEST_F(TavrinEngineTest, facesOfEarlierFramesAreForgotten) {
  set(TAVRIN_PARAM_KEY_FRAME_TYPE, 0);
  for (const int32_t place : {40, 90, 60}) {
    std::vector<int32_t> outline(2 * kFacePoints, place);
    const TAVRIN_OUTLINE_OUTPUT outlines = {{.pptOutlines = outline.data(), .iOutlineNumOneFace = kFacePoints}};
    EXPECT_EQ(keloTavrinFilterSetFaceOutline(engine_, &outlines, 1, kWidth, kHeight), 0);
    TAVRIN_FB_FACEOUTLINES known;
    ASSERT_EQ(keloTavrinFilterGetFaceOutlineRlt(engine_, &known), 0);
    EXPECT_EQ(known.iFacesNum, 1);
    EXPECT_EQ(known.pptOutlines[0], place);
  }
}

// The codes are 4 for a missing engine, 1 for a missing GL context or a bad log level and 2 for a
// value or key that is refused.
TEST_F(TavrinEngineTest, argumentsAreChecked) {
  const testing::LogCapture log;
  EXPECT_EQ(keloTavrinFilterInit(nullptr, TAVRIN_FILTER_SIDE_FACE_DEFORM), 4);
  EXPECT_EQ(keloTavrinFilterInit(engine_, TAVRIN_FILTER_SIDE_FACE_DEFORM), 1) << "without a GL context";
  EXPECT_EQ(keloTavrinFilterProcess(engine_, {0, 1, 8, 8}, {0, 1, 8, 8}), 1);
  EXPECT_EQ(set(TAVRIN_PARAM_KEY_ORIENTATION, 45), 2);
  EXPECT_EQ(set(TAVRIN_PARAM_KEY_INPUT_TYPE, -1), 2);
  EXPECT_EQ(set(265, 1), 2);
  EXPECT_EQ(keloTavrinFilterSetLogLevel(-1), 1);
  EXPECT_EQ(TAVRINFILTER_GetDebugLevel(), 1);
  // Fewer points than expected are logged, but the call succeeds.
  std::vector<int32_t> withoutIrises(2 * kShortOutline);
  const TAVRIN_OUTLINE_OUTPUT outline = {{.pptOutlines = withoutIrises.data(), .iOutlineNumOneFace = kShortOutline}};
  EXPECT_EQ(keloTavrinFilterSetFaceOutline(engine_, &outline, 1, 8, 8), 0);
  EXPECT_EQ(log.count("wrong iOutlinesNum=95, while min = 103"), 1);
  tavrin::TavrinFilterInterface engine;
  int32_t value = TAVRIN_IMAGE_RGBA_HALF_FLOAT;
  EXPECT_EQ(engine.setParameter(TAVRIN_PARAM_KEY_INPUT_TYPE, &value), 0);
  EXPECT_EQ(engine.getParameter(TAVRIN_PARAM_KEY_INPUT_TYPE, &value), 0);
  // Half floats are stored as RGBA, so that is what comes back.
  EXPECT_EQ(value, TAVRIN_IMAGE_RGBA);
  // This key can be set but not asked for.
  EXPECT_EQ(engine.getParameter(TAVRIN_PARAM_KEY_INPUT_ION, &value), 2);
}

// Turns one point, (10, 10) in a frame of 200 by 100, and looks where it ends. No init is needed
// for this.
TEST_F(TavrinEngineTest, meshesTurnWithTheirFrame) {
  struct Case {
    int rotation, mirror;
    PointF place;
  };
  // A quarter turn takes x from the other end of the height, 100 - 1 - 10 = 89, and y from the old
  // x. A mirror of 1 changes nothing, 0 flips x and 90 flips y: 200 - 1 - 10 = 189.
  for (const auto& [rotation, mirror, place] : {Case{90, 1, {89, 10}},
                                                {180, 1, {189, 89}},
                                                {270, 1, {10, 189}},
                                                {0, 0, {189, 10}},
                                                {0, 1, {10, 10}},
                                                {90, 90, {89, 189}},
                                                {270, 0, {89, 189}}}) {
    float from[] = {10, 10}, to[] = {10, 10};
    TAVRIN_WARP_PNT mesh = {.pSourcePoints = from, .pTargetPoints = to, .iPtNumOneFace = 1};
    ASSERT_EQ(keloTavrinFilterRotateWarpPnt(engine_, &mesh, rotation, mirror, 200, 100), 0);
    // One coordinate of each array is compared, which shows that sources and targets are both
    // turned.
    EXPECT_EQ(from[0], place.x) << rotation << " " << mirror;
    EXPECT_EQ(to[1], place.y) << rotation << " " << mirror;
  }
}

}  // namespace
}  // namespace kelo
