#include "gl_engines/dideze3d/makeup_3d.h"

#include <gtest/gtest.h>

#include "gl_engines/dideze3d/test_scene.h"

namespace kelo {
namespace {

using testing::kSceneColor;
using testing::kSceneHeight;
using testing::kSceneWidth;
using testing::PlainTemplate;

constexpr EngineLog testLog("TEST");

class Makeup3DTest : public ::testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(offscreen_.create().ok()) << offscreen_.failure();
    for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = i % 4 == 3 ? 255 : kSceneColor;
  }

  // Leaves the result in the pixels, and says where it differs from the plain picture.
  VRECT paint(const MakeupLevelRecord& levels) {
    GLContext gl(testLog);
    const Texture picture(kSceneWidth, GL_RGBA8, {pixels_.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth});
    const MadeUpFace face = {outline_, &head_, levels};
    EXPECT_TRUE(makeup_.paint(gl, picture, TextureColors::kRGB, {&face, 1}, {}).ok());
    Framebuffer result;
    EXPECT_TRUE(result.attach(picture).ok());
    result.bind();
    glReadPixels(0, 0, kSceneWidth, kSceneHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels_.data());
    VRECT changed = {kSceneWidth, kSceneHeight, -1, -1};
    for (int y = 0; y < kSceneHeight; ++y)
      for (int x = 0; x < kSceneWidth; ++x) {
        if (std::ranges::count(at(x, y).first<3>(), kSceneColor) == 3) continue;
        changed = {std::min(changed.left, x), std::min(changed.top, y), std::max(changed.right, x),
                   std::max(changed.bottom, y)};
      }
    return changed;
  }

  std::span<uint8_t, 4> at(int x, int y) {
    return std::span<uint8_t, 4>(&pixels_[size_t{4} * (y * kSceneWidth + x)], 4);
  }
  std::span<uint8_t, 4> at(int landmark) { return at(outline_[landmark].x, outline_[landmark].y); }
  VRECT boxAround(PointRange part, int margin) const {
    const VRECT box = boxOf(partOf(outline_, part));
    return {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin};
  }

  OffscreenContext offscreen_;
  Makeup3D makeup_;
  FaceMesh head_ = testing::sceneHead();
  std::vector<OutlinePoint> outline_ = testing::outlineOf(head_);
  std::vector<uint8_t> pixels_ = std::vector<uint8_t>(size_t{4} * kSceneWidth * kSceneHeight);
};

void expectInside(const VRECT& inner, const VRECT& outer) {
  EXPECT_LT(inner.left, inner.right) << "nothing changes";
  EXPECT_GE(inner.left, outer.left);
  EXPECT_GE(inner.top, outer.top);
  EXPECT_LE(inner.right, outer.right);
  EXPECT_LE(inner.bottom, outer.bottom);
}

TEST_F(Makeup3DTest, eachEyeHasItsOwnLevel) {
  const VRECT unchanged = paint({});
  EXPECT_GT(unchanged.left, unchanged.right);
  expectInside(paint({.left = {}, .right = {.iEyeBrighten = 250}}), boxAround(kRightEye, 6));
  const std::span<uint8_t, 4> pupil = at(kRightPupil);
  EXPECT_GT(pupil[0], kSceneColor + 5);
  EXPECT_LT(pupil[0], kSceneColor + 12) << "where nothing differs, nothing gets clearer";
  EXPECT_EQ(pupil[0], pupil[2]);
  EXPECT_EQ(pupil[3], 255);
}

TEST_F(Makeup3DTest, lightFallsWhereItsTemplateSays) {
  constexpr MakeupParam kAll = {
      .iLip = 100, .iFaceshadow = 100, .iLightFaceWhole3D = 100, .iLightLip3D = 100, .iWarp3D = 100};
  constexpr MakeupLevelRecord kBoth = {kAll, kAll}, kRightPlain = {{.iLip = 1}, {.iLightFaceWhole3D = 100}},
                              kRightPhysical = {{.iWarp3D = 0}, {.iWarp3D = 100}};
  const struct {
    MakeupTemplateType type;
    MakeupLevelRecord levels;
    PointRange part;
    int margin;
  } kCases[] = {
      {kMakeup3DLightLip, kBoth, kOuterLip, 12},
      {kMakeup3DLightPBRLip, kBoth, kOuterLip, 12},
      {kMakeup3DLightEye, kRightPlain, kRightEye, 40},
      {kMakeup3DLightPBREye, kRightPhysical, kRightEye, 40},
      {kMakeup3DLightFaceWhole, kBoth, kContour, 90},
      {kMakeup3DLightPBRFaceWhole, kBoth, kContour, 90},
      {kMakeup3DEyelash, {{}, {.iEyelash3D = 100}}, kRightEye, 40},
  };
  for (const auto& [type, levels, part, margin] : kCases) {
    SCOPED_TRACE(type);
    SetUp();
    if (part.first == kOuterLip.first) {
      const VRECT bare = paint(levels);
      EXPECT_GT(bare.left, bare.right) << "lips shine where they are painted";
      for (size_t i = 3; i < pixels_.size(); i += 4) pixels_[i] = 0;
    }
    makeup_.clear();
    PlainTemplate templ(type);
    ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
    const VRECT changed = paint(levels);
    expectInside(changed, boxAround(part, margin));
    const int leftEnd = part.first == kRightEye.first ? outline_[kNoseRoot].x - 15 : 0;
    EXPECT_GT(changed.left, leftEnd) << "the left eye has no level";
  }
}

TEST_F(Makeup3DTest, glossNeedsLipstickAndKeepsItsMark) {
  PlainTemplate templ(kMakeup3DLightLip);
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  for (size_t i = 3; i < pixels_.size(); i += 4) pixels_[i] = 0;
  const VRECT bare = paint({.left = {.iLightLip3D = 100}, .right = {}});
  EXPECT_GT(bare.left, bare.right);
  paint({.left = {.iLip = 50, .iLightLip3D = 100}, .right = {}});
  constexpr int kLowerLip = 84;
  const std::span<uint8_t, 4> lip = at(outline_[kLowerLip].x, outline_[kLowerLip].y - 4);
  EXPECT_GT(lip[0], kSceneColor + 30);
  EXPECT_EQ(lip[3], 0);
}

TEST_F(Makeup3DTest, skinShowsLightInItsOwnColourWhereItGetsSome) {
  constexpr std::array<uint8_t, 4> kShadow = {26, 18, 14, 255}, kLit = {150, 110, 90, 255},
                                   kAlmostWhite = {250, 240, 235, 255};
  for (const MakeupTemplateType type : {kMakeup3DLightFaceWhole, kMakeup3DLightPBRFaceWhole}) {
    SCOPED_TRACE(type);
    makeup_.clear();
    PlainTemplate templ(type);
    ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
    const auto lightOn = [&](const std::array<uint8_t, 4>& skin) {
      for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = skin[i % 4];
      paint({.left = {.iLightFaceWhole3D = 100}, .right = {.iFaceshadow = 100}});
      return at(kNoseTip);
    };
    EXPECT_LE(lightOn(kShadow)[0], kShadow[0] + 2);
    EXPECT_LE(lightOn(kAlmostWhite)[2], kAlmostWhite[2] + 2);
    const std::span<uint8_t, 4> lit = lightOn(kLit);
    EXPECT_GT(lit[0], kLit[0] + 8);
    EXPECT_GT(lit[0] - lit[2], kLit[0] - kLit[2]) << "it gets no paler";
  }
}

TEST_F(Makeup3DTest, glossFollowsTheLightOnLips) {
  PlainTemplate templ(kMakeup3DLightLip);
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  const OutlinePoint middle = outline_[84];
  const int y = middle.y - 4, aside = 12;
  for (int row = 0; row < kSceneHeight; ++row)
    for (int x = 0; x < kSceneWidth; ++x) {
      const std::span<uint8_t, 4> pixel = at(x, row);
      std::ranges::fill(pixel.first<3>(), x < middle.x ? 100 : 140);
      pixel[3] = 0;
    }
  paint({.left = {.iLip = 50, .iLightLip3D = 100}, .right = {}});
  EXPECT_GT(at(middle.x + aside, y)[0] - 140, at(middle.x - aside, y)[0] - 100 + 4);
}

TEST_F(Makeup3DTest, onlyPhysicalMaterialsSeeASecondLight) {
  for (const MakeupTemplateType type : {kMakeup3DLightFaceWhole, kMakeup3DLightPBRFaceWhole}) {
    SCOPED_TRACE(type);
    std::array<int, 2> brightness = {};
    for (const int lights : {1, 2}) {
      SetUp();
      PlainTemplate templ(type);
      templ.record.iLightNum = lights;
      ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
      paint({.left = {.iLightFaceWhole3D = 100}, .right = {.iFaceshadow = 100}});
      brightness[lights - 1] = at(kNoseTip)[0];
    }
    EXPECT_EQ(brightness[0] < brightness[1], type == kMakeup3DLightPBRFaceWhole);
  }
}

TEST_F(Makeup3DTest, theNoseHidesWhatLiesBehindIt) {
  head_ = testing::sceneHead(1.4f);
  outline_ = testing::outlineOf(head_);
  PlainTemplate templ(kMakeup3DLightEye);
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  paint({.left = {.iLightFaceWhole3D = 100}, .right = {}});
  EXPECT_GT(at(kLeftEye.first + 3)[0], kSceneColor);
  SetUp();
  paint({.left = {}, .right = {.iLightFaceWhole3D = 100}});
  EXPECT_EQ(at(kRightEye.first + 3)[0], kSceneColor);
}

TEST_F(Makeup3DTest, artworkSparesEyesAndTakesTheLightsPlace) {
  PlainTemplate artwork(kMakeup3DWarp), light(kMakeup3DLightFaceWhole);
  ASSERT_TRUE(makeup_.take({&artwork.record, 1}).ok());
  ASSERT_TRUE(makeup_.take({&light.record, 1}).ok());
  paint({.left = {.iLightFaceWhole3D = 100, .iWarp3D = 50}, .right = {}});
  EXPECT_NEAR(at(kNoseTip)[0], (kSceneColor + 255) / 2, 2);
  EXPECT_NEAR(at(kNoseTip)[1], kSceneColor / 2, 2);
  EXPECT_NEAR(at(kRightPupil)[0], kSceneColor, 12);
}

TEST_F(Makeup3DTest, artworkFadesWhereTheFaceTurnsAway) {
  head_ = testing::sceneHead(0.9f);
  outline_ = testing::outlineOf(head_);
  PlainTemplate artwork(kMakeup3DWarp);
  ASSERT_TRUE(makeup_.take({&artwork.record, 1}).ok());
  paint({.left = {.iWarp3D = 100}, .right = {}});
  constexpr int kNearNostril = 66, kFarTemple = 17;
  EXPECT_GT(at(kNearNostril)[0], 240);
  EXPECT_LT(at(kFarTemple)[0], kSceneColor + 10);
}

TEST_F(Makeup3DTest, damagedTemplatesAreRefused) {
  int32_t triangles[1][3] = {{0, 1, HeadMesh::kVertices}};
  const OwnedImage large = testing::plainImage({1, 2, 3, 4}, 1000, 600);
  VImage narrow = *testing::plainImage({1, 2, 3, 4});
  const struct {
    const char* name;
    MakeupTemplateType type;
    std::function<void(MakeupTemplate&)> damage;
  } kCases[] = {
      {"too large", kMakeup3DWarp, [&](MakeupTemplate& t) { t.pTemplImg = const_cast<VImage*>(large.get()); }},
      {"no such vertex", kMakeup3DWarp, [&](MakeupTemplate& t) { t.piTriangles = triangles, t.iTriNum = 1; }},
      {"too many triangles", kMakeup3DWarp, [&](MakeupTemplate& t) { t.piTriangles = triangles, t.iTriNum = 1480; }},
      {"no normals", kMakeup3DLightLip, [&](MakeupTemplate& t) { t.pNormal = nullptr; }},
      {"no surroundings", kMakeup3DLightPBRLip, [&](MakeupTemplate& t) { t.fIblIntensity = 1; }},
      {"no bumps", kMakeup3DLightPBRLip, [&](MakeupTemplate& t) { t.fBumpLevel = 1; }},
      {"no pixels", kMakeup3DLightLip,
       [&](MakeupTemplate& t) { narrow.ppu8Plane[0] = nullptr, t.pMaterial = &narrow; }},
      {"flat makeup", kMakeupBlush, [&](MakeupTemplate&) {}},
  };
  PlainTemplate whole(kMakeup3DLightPBRLip);
  ASSERT_TRUE(makeup_.take({&whole.record, 1}).ok());
  for (const auto& [name, type, damage] : kCases) {
    PlainTemplate templ(type);
    damage(templ.record);
    EXPECT_FALSE(makeup_.take({&templ.record, 1}).ok()) << name;
  }
  EXPECT_TRUE(makeup_.has(MakeupPart::kLips));
  EXPECT_FALSE(makeup_.has(MakeupPart::kArtwork));
}

}  // namespace
}  // namespace kelo
