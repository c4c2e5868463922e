/*
 * Draws frames through the exported functions in an offscreen context and checks the pixels that
 * come back. TurnedHead supplies an outline and a mesh of the same head at a chosen angle. The
 * fixture's light() sets the level, and lightAsSet() starts the engine anew, hands over outline,
 * mesh and skin, and lets processed() upload the picture, run Process and read the result. One
 * engine serves a whole test, so parameters set in one step still hold in the later ones.
 */
#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numbers>
#include <ranges>
#include <vector>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/framebuffer.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/testing/external_texture.h"
#include "kelo/rezuruzazoda3r.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

constexpr int kWidth = 320, kHeight = 240;
constexpr std::array<uint8_t, 4> kSkin = {180, 130, 110, 255};

struct Pixels {
  std::vector<uint8_t> bytes;
  int width = kWidth;

  explicit Pixels(const std::array<uint8_t, 4>& color = {}) {
    for (int i = 0; i < kWidth * kHeight; ++i) bytes.insert(bytes.end(), color.begin(), color.end());
  }
  const uint8_t* at(PointF place) const {
    return &bytes[4 * (static_cast<int>(place.y) * width + static_cast<int>(place.x))];
  }
  ConstPlane rows() const { return {bytes.data(), 4 * kWidth, kHeight, 4 * kWidth}; }
};

// The standard head in the middle of the picture, turned by an angle.
struct TurnedHead {
  // mesh points into this object's onFace, and outlines() into its points and confidences. The
  // object must stay alive during the calls that use them, and the mesh of a copy would still
  // point into the first one.
  explicit TurnedHead(float angle) : sine(std::sin(angle)), cosine(std::cos(angle)) {
    const HeadMesh& head = standardHead();
    for (const int32_t vertex : head.landmarks) {
      const PointF at = placeOf(vertex);
      points.insert(points.end(), {static_cast<int32_t>(at.x), static_cast<int32_t>(at.y)});
    }
    // The projection is three rows of four. Its last row gives w = sine * x - cosine * z + 1000,
    // and the first two, divided by w, give 160 + 1000 * (cosine * x + sine * z) / w and 120 -
    // 1000 * y / w. At angle 0, a vertex with x = 50 and z = 50 has w = 950 and lands on x =
    // 212.6, where placeOf(), which leaves out the perspective, says 210.
    constexpr float kFar = 1000, kX = kWidth / 2, kY = kHeight / 2, kHalfTurn = std::numbers::pi_v<float>;
    // fRotation is an axis times its angle, here half a turn about (cos(angle / 2), 0, sin(angle /
    // 2)). That takes x to cosine * x + sine * z, y to -y and z to sine * x - cosine * z, the same
    // turn as in the projection, so the two have to be changed together.
    mesh = {.pVertices = &head.vertices[0].x,
            .pNormals = &head.normals[0].x,
            .pTextureCoordinates = &onFace[0].x,
            .iVertexNum = HeadMesh::kVertices,
            .pTriangles = head.head[0].data(),
            .iTriangleNum = HeadMesh::kTriangles,
            .fRotation = {kHalfTurn * std::cos(angle / 2), 0, kHalfTurn * std::sin(angle / 2)},
            .fProjection = {kFar * cosine + kX * sine, 0, kFar * sine - kX * cosine, kX * kFar,  //
                            kY * sine, -kFar, -kY * cosine, kY * kFar,                           //
                            sine, 0, -cosine, kFar},
            .fImageTransform = {1, 0, 0, 0, 1, 0}};
  }

  PointF placeOf(int vertex) const {
    const Point3 at = standardHead().vertices[vertex];
    return {kWidth / 2 + cosine * at.x + sine * at.z, kHeight / 2 - at.y};
  }
  // Of the vertex that lies nearest to a place on the standard face's canvas.
  PointF placeOf(PointF canvas) const {
    const std::vector<PointF>& places = standardHead().onFace;
    const auto nearest = std::ranges::min_element(places, {}, [=](PointF place) { return length(place - canvas); });
    return placeOf(static_cast<int>(nearest - places.begin()));
  }
  VOUTLINES outlines() {
    return {.pptOutlines = points.data(),
            .iOutlineNumOneFace = kFacePoints,
            .iFacesNum = 1,
            .pOutConfidence = confidences.data(),
            .iConfidNum = 10};
  }

  // Outline and mesh move together, as they must to describe one face: the even entries of points
  // are x, and the third entry of the transform is the shift in x. placeOf() knows nothing of it,
  // so callers add the shift themselves.
  void moveRight(int way) {
    for (size_t i = 0; i < points.size(); i += 2) points[i] += way;
    mesh.fImageTransform[2] += static_cast<float>(way);
  }

  float sine, cosine;
  // The canvas is 400 x 480, and the record gets shares of it: (200, 240) becomes (0.5, 0.5).
  std::vector<PointF> onFace = [] {
    std::vector<PointF> coordinates;
    for (const PointF place : standardHead().onFace) coordinates.push_back({place.x / 400, place.y / 480});
    return coordinates;
  }();
  std::vector<int32_t> points;
  std::array<float, 10> confidences = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
  REZURUZAZODA3R_FACE_MESH mesh;
};

class RelightEngineTest : public ::testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(context_.create().ok()) << context_.failure(); }
  // Runs before the members are destroyed, so context_ is still there when the engine lets go of
  // its gpu part.
  ~RelightEngineTest() override { Rezuruzazoda3R_Destroy(engine_); }

  void set(int32_t key, uint32_t value) { EXPECT_EQ(Rezuruzazoda3R_SetParam(engine_, key, &value, 0), 0); }

  void setLevel(REZURUZAZODA3R_FACE_LEVEL level, int32_t face) {
    EXPECT_EQ(Rezuruzazoda3R_SetParam(engine_, REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL, &level, face), 0);
  }

  Pixels light(const Pixels& picture, TurnedHead& head, REZURUZAZODA3R_FACE_LEVEL level, int shrink = 1) {
    setLevel(level, -1);
    return lightAsSet(picture, head, shrink);
  }
  // Into a picture that may be smaller.
  Pixels lightAsSet(const Pixels& picture, TurnedHead& head, int shrink = 1) {
    // Init comes each time because types and locations set since the last one take effect only
    // here.
    EXPECT_EQ(Rezuruzazoda3R_Init(engine_), 0);
    const VOUTLINES outlines = head.outlines();
    EXPECT_EQ(Rezuruzazoda3R_SetFaceOutline(engine_, &outlines, kWidth, kHeight), 0);
    EXPECT_EQ(Rezuruzazoda3R_SetFace3D(engine_, &head.mesh, 1, kWidth, kHeight), 0);
    // Once given, the skin plane stays with the engine until it is replaced or Uninit runs, so
    // emptying skin_ doesn't bring back a frame without a mask.
    if (!skin_.empty())
      Rezuruzazoda3R_SetExternalData(engine_, skin_.data(), kWidth, kHeight, kWidth, REZURUZAZODA3R_DATA_SKIN);
    return processed(picture, shrink);
  }
  Pixels processed(const Pixels& picture, int shrink = 1) {
    const int width = kWidth / shrink, height = kHeight / shrink;
    const Texture input(kWidth, GL_RGBA8, picture.rows()), output(width, height, GL_RGBA8);
    EXPECT_EQ(Rezuruzazoda3R_Process(engine_, {0, input_ ? input_ : input->id, kWidth, kHeight},
                                     {0, output->id, width, height}, second_),
              0);
    Framebuffer read;
    EXPECT_TRUE(read.attach(output).ok());
    read.bind();
    // Made for 320 x 240 whatever the output's size. At 160 x 120, only the first 76800 of its
    // 307200 bytes are filled and the rest stay 0.
    Pixels result;
    result.width = width;
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, result.bytes.data());
    return result;
  }

  OffscreenContext context_;
  // Made while the fixture is constructed, before SetUp() creates the context, so Create has to
  // work without GL.
  Rezuruzazoda3RHandle* engine_ = Rezuruzazoda3R_Create();
  std::vector<uint8_t> skin_;
  GLuint input_ = 0;  // in place of the picture
  GLFramebufferArg second_ = {};
};

constexpr PointF kForehead = {200, 138}, kRidge = {200, 235}, kJaw = {112, 296}, kEye = {152, 207}, kLips = {200, 310};

TEST_F(RelightEngineTest, lightAndShadowLieWhereTheyBelongAndTurnWithTheHead) {
  const Pixels picture(kSkin);
  for (const float angle : {0.0f, 0.5f, -0.5f}) {
    TurnedHead head(angle);
    const Pixels lit = light(picture, head, {100, 0}), shaded = light(picture, head, {0, 100});
    const auto change = [&](const Pixels& result, PointF canvas) {
      return *result.at(head.placeOf(canvas)) - picture.bytes[0];
    };
    EXPECT_GT(change(lit, kForehead), 8) << angle;
    EXPECT_GT(change(lit, kRidge), 8) << angle;
    EXPECT_LT(change(shaded, kJaw), angle > 0 ? 1 : -4) << angle;  // it may be hidden
    for (const PointF place : {kEye, kLips}) {
      EXPECT_NEAR(change(lit, place), 0, 1) << angle;
      EXPECT_NEAR(change(shaded, place), 0, 1) << angle;
    }
    EXPECT_TRUE(std::equal(lit.bytes.begin(), lit.bytes.begin() + 4 * kWidth * 10, picture.bytes.begin()));
  }
}

TEST_F(RelightEngineTest, levelsEndAtHundredAndNoneChangesNothing) {
  Pixels picture(kSkin);
  for (size_t i = 0; i < picture.bytes.size(); ++i)
    picture.bytes[i] = static_cast<uint8_t>(i % 4 == 3 ? 255 : i * i / 7);
  TurnedHead head(0);
  constexpr uint32_t kMost = std::numeric_limits<int32_t>::max();  // beyond lie negative ones
  // kMost + 1 becomes the lowest int32_t and ~0u becomes -1; both have to count as no light.
  for (const uint32_t none : {0u, kMost + 1, ~0u}) EXPECT_EQ(light(picture, head, {none, 0}).bytes, picture.bytes);
  const Pixels most = light(picture, head, {100, 0});
  EXPECT_NE(most.bytes, picture.bytes);
  EXPECT_EQ(light(picture, head, {kMost, 0}).bytes, most.bytes);
  // A level of the second face only.
  setLevel({0, 0}, -1);
  // Only one outline is given, so the level of face 1 has nobody to fall on.
  setLevel({100, 0}, 1);
  EXPECT_EQ(lightAsSet(picture, head).bytes, picture.bytes);
}

TEST_F(RelightEngineTest, allChannelsGetTheirShareOfLightAndShade) {
  TurnedHead head(0);
  const auto changes = [&](const std::array<uint8_t, 4>& color, REZURUZAZODA3R_FACE_LEVEL level, PointF canvas) {
    const Pixels result = light(Pixels(color), head, level);
    const uint8_t* changed = result.at(head.placeOf(canvas));
    return std::array{changed[0] - color[0], changed[1] - color[1], changed[2] - color[2]};
  };
  const auto most = [&](uint32_t level) {
    return std::ranges::max(light(Pixels({127, 127, 127, 0}), head, {level, 0}).bytes |
                            std::views::filter([](uint8_t v) { return v < 255; })) -
           127;
  };
  EXPECT_NEAR(most(100), 23, 2) << "where the face looks at the viewer";
  EXPECT_NEAR(most(50), most(100) / 2, 1);
  for (const std::array<uint8_t, 4> color : {kSkin, {220, 160, 110, 255}, {110, 150, 60, 255}}) {
    const auto lit = changes(color, {100, 0}, kRidge), shaded = changes(color, {0, 100}, kJaw);
    EXPECT_GT(lit[0], 5);
    const uint8_t green = color[1];
    EXPECT_NEAR(lit[1], changes({green, green, green, 255}, {100, 0}, kRidge)[1], 1) << "green says how much";
    EXPECT_LT(shaded[0], -5);
    for (const int i : {1, 2}) {
      const float first = static_cast<float>(color[0]) / 255, other = static_cast<float>(color[i]) / 255;
      // Light moves a channel towards its square root and shade towards its square, by the same
      // share in all channels. For kSkin, red is 0.706 and green 0.510, so green should gain 0.204
      // / 0.134 = 1.52 times what red gains, and lose 0.250 / 0.208 = 1.20 times what red loses.
      const float more = (std::sqrt(other) - other) / (std::sqrt(first) - first);
      const float deeper = (other - other * other) / (first - first * first);
      EXPECT_NEAR(static_cast<float>(lit[i]), static_cast<float>(lit[0]) * more, 2) << int{color[0]} << " " << i;
      EXPECT_NEAR(static_cast<float>(shaded[i]), static_cast<float>(shaded[0]) * deeper, 2)
          << int{color[0]} << " " << i;
    }
  }
}

// On some of these heads, one place of the nose throws the light straight back to the viewer.
TEST_F(RelightEngineTest, evenSkinIsLitWithoutSteps) {
  const Pixels picture(kSkin);
  for (int turn = -10; turn < 10; ++turn) {
    TurnedHead head(0.05f * static_cast<float>(turn));
    head.mesh.fImageTransform[2] += 0.5f;
    const Pixels lit = light(picture, head, {100, 0});
    int step = 0;
    // Starting in the second row keeps i - 4 * kWidth from wrapping below zero. Neighbours four
    // bytes away compare a channel with itself; at the start of a row, the left one is the last
    // pixel of the row above, which has the same colour in the input.
    for (size_t i = 4 * kWidth; i < lit.bytes.size(); ++i)
      for (const size_t neighbour : {i - 4, i - 4 * kWidth})
        step = std::max(step, std::abs(lit.bytes[i] - lit.bytes[neighbour]));
    EXPECT_LE(step, 8) << turn;
  }
}

TEST_F(RelightEngineTest, lightDarkensNothing) {
  TurnedHead head(0.9f);
  for (const std::array<uint8_t, 4> dark : {std::array<uint8_t, 4>{70, 45, 35, 255}, {30, 20, 16, 255}}) {
    const Pixels lit = light(Pixels(dark), head, {100, 0});
    for (size_t i = 0; i < lit.bytes.size(); ++i) ASSERT_GE(lit.bytes[i], dark[i % 4]) << i / 4;
  }
}

TEST_F(RelightEngineTest, halfFloatsBelowBlackSpoilNothingBesideThem) {
  TurnedHead head(0);
  Framebuffer picture;
  ASSERT_TRUE(picture.create({.width = kWidth, .height = kHeight, .format = GL_RGBA16F}).ok());
  picture.bind();
  glEnable(GL_SCISSOR_TEST);
  for (int x = 0; x < kWidth; ++x) {
    const float level = x % 2 ? -0.5f : 0.4f;
    glScissor(x, 0, 1, kHeight);
    glClearColor(level, level, level, 1);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  // Takes the place of the picture passed to light(), whose pixels then don't count. The scissor
  // test is still on and covers a single column, so the engine must draw the whole target in spite
  // of it.
  input_ = picture.texture().id;
  set(REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE, 2);
  const Pixels lit = light(Pixels(), head, {100, 0});
  // Eight bytes a step visit the even columns, where 0.4 * 255 = 102 is the least they may show; a
  // darker one would have taken in its neighbours.
  for (size_t i = 0; i < lit.bytes.size(); i += 8) ASSERT_GE(lit.bytes[i], 102) << i / 4;
}

TEST_F(RelightEngineTest, shadeLeavesNoRimAndRunsOutBesideTheHead) {
  skin_.assign(kWidth * kHeight, 255);
  set(REZURUZAZODA3R_PARAM_KEY_MASK_TYPE, 1);
  for (const float angle : {0.5f, -0.5f}) {
    TurnedHead head(angle);
    const Pixels shaded = light(Pixels(kSkin), head, {0, 100});
    // The cheek that is turned away ends where the head does.
    const float row = head.placeOf(PointF{200, 285}).y, side = angle > 0 ? 1 : -1;
    // Multiplying by side lets one maximum serve both cheeks. With side -1, vertices at x = 90 and
    // 200 become -90 and -200, the maximum -90 is the left edge, and beyond = 5 is read at -(-90 +
    // 5) = 85, five pixels outside.
    float end = -kWidth;
    for (int i = 0; i < HeadMesh::kVertices; ++i)
      if (const PointF at = head.placeOf(i); std::abs(at.y - row) < 2) end = std::max(end, side * at.x);
    const auto loss = [&](float beyond) { return kSkin[0] - *shaded.at({side * (end + beyond), row}); };
    EXPECT_GT(loss(-3), 10) << angle;
    for (int beyond = -3; beyond < 12; ++beyond)
      EXPECT_LE(loss(static_cast<float>(beyond)) - loss(static_cast<float>(beyond + 1)), 8) << angle << " " << beyond;
    EXPECT_EQ(loss(12), 0) << angle;
  }
}

TEST_F(RelightEngineTest, poresKeepTheirContrastAndGreyPicturesTheirGrey) {
  TurnedHead head(0);
  Pixels picture({150, 150, 150, 255});
  // Every other pixel is 24 brighter, the contrast asked for again at the end, and filling three
  // bytes leaves alpha alone.
  for (size_t i = 0; i < picture.bytes.size(); i += 8) std::fill_n(&picture.bytes[i], 3, uint8_t{174});
  const Pixels result = light(picture, head, {100, 100});
  for (size_t i = 0; i < result.bytes.size(); i += 4) {
    ASSERT_NEAR(result.bytes[i], result.bytes[i + 1], 1) << i / 4;
    ASSERT_NEAR(result.bytes[i], result.bytes[i + 2], 1) << i / 4;
  }
  const uint8_t* forehead = result.at(head.placeOf(kForehead));
  EXPECT_GE(std::abs(forehead[0] - forehead[4]), 24);
}

TEST_F(RelightEngineTest, facesMayBeKnownFromALargerPicture) {
  TurnedHead head(0);
  const Pixels lit = light(Pixels(kSkin), head, {100, 0}, 2);
  EXPECT_GT(*lit.at(head.placeOf(kForehead) * 0.5f), kSkin[0] + 6);
  EXPECT_NEAR(*lit.at(head.placeOf(kEye) * 0.5f), kSkin[0], 2);
}

TEST_F(RelightEngineTest, facesAreLitAlikeWhereTheFrameCutsThemOff) {
  const Pixels picture(kSkin);
  TurnedHead whole(0), cut(0);
  constexpr int kBeyond = kWidth / 2;  // half of the face
  cut.moveRight(kBeyond);
  const Pixels expected = light(picture, whole, {100, 100}), lit = light(picture, cut, {100, 100});
  for (const PointF canvas : {kForehead, kRidge, kJaw}) {
    // Eight pixels to the left keep the places in the frame: x = 160 on the middle line would move
    // to 320, the first column outside, while 152 moves to 312.
    const PointF place = whole.placeOf(canvas) - PointF{8, 0};
    EXPECT_NEAR(*lit.at(place + PointF{kBeyond, 0}), *expected.at(place), 2) << canvas.x;
  }
}

TEST_F(RelightEngineTest, headsThatCantBeLeaveTheOthersTheirLight) {
  const testing::LogCapture log;
  const Pixels picture(kSkin);
  TurnedHead head(0);
  const Pixels expected = light(picture, head, {100, 100});
  ASSERT_NE(expected.bytes, picture.bytes);
  std::vector<float> vertices(head.mesh.pVertices, head.mesh.pVertices + 3 * HeadMesh::kVertices);
  // With three floats a vertex, this is the y of vertex 33; one bad number has to rule out the
  // whole head.
  vertices[100] = NAN;
  std::vector<int32_t> points = head.points;
  // Both faces have the same outline, so when the first head is refused, the second alone has to
  // give the very picture of the single head.
  points.insert(points.end(), head.points.begin(), head.points.end());
  std::vector<float> confidences(20, 1.0f);
  VOUTLINES two = head.outlines();
  two.iFacesNum = 2;
  two.pptOutlines = points.data();
  two.pOutConfidence = confidences.data();
  ASSERT_EQ(Rezuruzazoda3R_SetFaceOutline(engine_, &two, kWidth, kHeight), 0);
  const std::function<void(REZURUZAZODA3R_FACE_MESH&)> damages[] = {
      [](auto& mesh) { mesh.iVertexNum += 8; },
      [&](auto& mesh) { mesh.pVertices = vertices.data(); },
      [](auto& mesh) { mesh.fRotation[0] = NAN; },
      [](auto& mesh) { mesh.fProjection[3] = 1e30f; },
      [](auto& mesh) { mesh.fImageTransform[5] = 70000; },
  };
  for (const auto& damage : damages) {
    REZURUZAZODA3R_FACE_MESH heads[] = {head.mesh, head.mesh};
    damage(heads[0]);
    EXPECT_EQ(Rezuruzazoda3R_SetFace3D(engine_, heads, 2, kWidth, kHeight), 0);
    EXPECT_EQ(processed(picture).bytes, expected.bytes) << &damage - damages;
  }
}

TEST_F(RelightEngineTest, nobodyKeepsTheLightOfWhoHasLeft) {
  const Pixels picture(kSkin);
  TurnedHead head(0);
  (void)light(picture, head, {100, 100});
  // The call answers -1 and clears the heads all the same. The outlines stay, so it is the missing
  // head that keeps the face unlit.
  EXPECT_EQ(Rezuruzazoda3R_SetFace3D(engine_, nullptr, 0, kWidth, kHeight), -1);
  EXPECT_EQ(processed(picture).bytes, picture.bytes);
}

TEST_F(RelightEngineTest, onlySkinIsLit) {
  const Pixels picture(kSkin);
  TurnedHead head(0);
  const PointF forehead = head.placeOf(kForehead), ridge = head.placeOf(kRidge);
  for (const uint32_t type : {0, 1}) {
    const uint8_t onSkin = type == 1 ? 255 : 0;
    skin_.assign(kWidth * kHeight, onSkin);
    // Rows above the middle between forehead and ridge are marked as not skin, so one place is
    // shut out and the other isn't.
    std::fill_n(skin_.begin(), kWidth * static_cast<int>((forehead.y + ridge.y) / 2), 255 - onSkin);
    set(REZURUZAZODA3R_PARAM_KEY_MASK_TYPE, type);
    const Pixels lit = light(picture, head, {100, 0});
    EXPECT_EQ(*lit.at(forehead), kSkin[0]) << type;
    EXPECT_GT(*lit.at(ridge), kSkin[0] + 6) << type;
  }
  set(REZURUZAZODA3R_PARAM_KEY_FRAME_TYPE, 1);  // whose mask isn't used
  // skin_ still rules out the forehead from the last round, so light there shows that the mask is
  // left aside.
  EXPECT_GT(*light(picture, head, {100, 0}).at(forehead), kSkin[0] + 6);
}

TEST_F(RelightEngineTest, theCamerasTexturesAreLitToo) {
  TurnedHead head(0);
  Pixels picture(kSkin);
  // Marks the top, so that the check of row 5 below would notice a picture turned upside down.
  std::fill_n(picture.bytes.begin(), 4 * kWidth * 10, uint8_t{20});  // above the head
  const Texture shown(kWidth, GL_RGBA8, picture.rows());
  const testing::ExternalTexture input(shown);
  input_ = input.id();
  set(REZURUZAZODA3R_PARAM_KEY_INPUT_ION, 2);
  const Pixels lit = light(picture, head, {100, 0});
  EXPECT_GT(*lit.at(head.placeOf(kForehead)), kSkin[0] + 6);
  EXPECT_NEAR(*lit.at(head.placeOf(kEye)), kSkin[0], 1);
  EXPECT_EQ(lit.bytes[4 * kWidth * 5], 20);
}

TEST_F(RelightEngineTest, picturesMayComeAndGoInYuv) {
  TurnedHead head(0);
  // Red 180, green 130 and blue 110 give 0.299 * 180 + 0.587 * 130 + 0.114 * 110 = 142.7 as luma.
  // Blue is 32.7 below it and red 37.3 above, which times 0.564 and 0.713 puts the chroma at 128 -
  // 18.4 and 128 + 26.6.
  const std::array<uint8_t, 4> yuv = {143, 110, 155, 255};  // of the skin's colour
  set(REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE, 1);
  const Pixels written = light(Pixels(kSkin), head, {});
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(written.bytes[i], yuv[i], 1) << i;
  set(REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE, 1);
  set(REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE, 0);
  const Pixels read = light(Pixels(yuv), head, {});
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(read.bytes[i], kSkin[i], 2) << i;

  // In two textures, and as NV21 besides, which leaves out the chroma of odd columns.
  Pixels pairs({128, 0, 0, 128});
  constexpr int kMoreInOddRows = 20;
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; x += 2) {
      // V lies in red and U in alpha, which the engine reads in the order "ar" as U, V. Odd
      // columns keep 128 and odd rows get 20 more V, so the packed picture shows which samples it
      // was made from.
      uint8_t* const pair = &pairs.bytes[4 * (y * kWidth + x)];
      pair[0] = static_cast<uint8_t>(yuv[2] + y % 2 * kMoreInOddRows);
      pair[3] = yuv[1];
    }
  const Texture chroma(kWidth, GL_RGBA8, pairs.rows());
  EXPECT_EQ(Rezuruzazoda3R_SetExternalTexture(engine_, static_cast<int32_t>(chroma->id), kWidth, kHeight,
                                              REZURUZAZODA3R_DATA_CHROMA),
            0);
  Framebuffer packed;
  // Each texel holds four bytes of NV21. The first 80 of a row have room for 320 luma bytes, and
  // the chroma is read beside them, from x = 80.
  ASSERT_TRUE(packed.create({.width = kWidth / 2, .height = kHeight}).ok());
  second_ = {packed.id(), packed.texture().id, kWidth / 2, kHeight};
  const Pixels joined = light(Pixels({yuv[0], 0, 0, 255}), head, {});
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(joined.bytes[i], kSkin[i], 2) << i;
  packed.bind();
  std::array<uint8_t, 4> luma, vu;
  glReadPixels(0, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, luma.data());
  glReadPixels(kWidth / 4, 0, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, vu.data());
  EXPECT_NEAR(luma[3], yuv[0], 1);
  for (const int i : {0, 2}) {
    // V of rows 0 and 1 is 155 and 175, and the packed pair must hold their mean, 165.
    EXPECT_NEAR(vu[i], yuv[2] + kMoreInOddRows / 2, 1) << i;
    EXPECT_NEAR(vu[i + 1], yuv[1], 1) << i;
  }
}

TEST_F(RelightEngineTest, onlyTheChangeReachesLumaAndChroma) {
  TurnedHead head(0);
  set(REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE, 1);
  set(REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE, 1);
  // No RGB colour has these values: red would be about 200 + 1.402 * 112 = 357. Going through RGB
  // bytes and back would clip it, so equal bytes show that the picture's own values were kept.
  const Pixels beyondRgb({200, 20, 240, 255});
  EXPECT_EQ(light(beyondRgb, head, {}).bytes, beyondRgb.bytes);
  const Pixels grey({127, 128, 128, 255}), lit = light(grey, head, {100, 0});
  const uint8_t* ridge = lit.at(head.placeOf(kRidge));
  EXPECT_GT(ridge[0], 140);
  EXPECT_NEAR(ridge[1], 128, 1);
  EXPECT_NEAR(ridge[2], 128, 1);
  EXPECT_TRUE(std::equal(lit.bytes.begin(), lit.bytes.begin() + 4 * kWidth * 10, grey.bytes.begin()));
}

TEST_F(RelightEngineTest, badCallsAreRefused) {
  const testing::LogCapture log;
  const GLTextureArg input = {0, 1, 8, 8};
  EXPECT_EQ(Rezuruzazoda3R_Init(nullptr), -1);
  EXPECT_EQ(Rezuruzazoda3R_Process(engine_, input, {0, 1, 8, 8}, {}), 4) << "before Init";
  ASSERT_EQ(Rezuruzazoda3R_Init(engine_), 0);
  ASSERT_EQ(Rezuruzazoda3R_Init(engine_), 0);
  EXPECT_EQ(Rezuruzazoda3R_Process(engine_, input, {0, 1, 0, 8}, {}), 2);

  constexpr uint32_t kWrong = 3;
  // 3 lies past the largest input type, 2, and the largest mask type, 1. The plus signs turn the
  // keys into plain numbers, so that the list has one type.
  for (const int32_t key : {+REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE, +REZURUZAZODA3R_PARAM_KEY_MASK_TYPE, 264})
    EXPECT_EQ(Rezuruzazoda3R_SetParam(engine_, key, &kWrong, 0), 2) << key;
  const REZURUZAZODA3R_FACE_LEVEL level = {};
  EXPECT_EQ(Rezuruzazoda3R_SetParam(engine_, REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL, &level, 5), 0);
  const uint8_t byte = 0;
  EXPECT_EQ(Rezuruzazoda3R_SetExternalData(engine_, &byte, 1, 1, 1, 4), 2);
  EXPECT_EQ(Rezuruzazoda3R_SetExternalTexture(engine_, 0, 1, 1, 1), 2);
  EXPECT_EQ(Rezuruzazoda3R_SetLogLevel(5), 1);

  const Pixels picture(kSkin);
  TurnedHead farAway(0);
  // Taking the lowest int32_t from 0 already leaves the range, so arithmetic on outlines has to be
  // done in a wider type.
  for (int32_t& coordinate : farAway.points) coordinate = std::numeric_limits<int32_t>::min();
  (void)light(picture, farAway, {100, 0});  // nothing overflows
  EXPECT_EQ(Rezuruzazoda3R_Uninit(engine_), 0);
  EXPECT_EQ(Rezuruzazoda3R_Uninit(engine_), 0);
}

}  // namespace
}  // namespace kelo
