/*
 * Paints into an offscreen context and judges the pixels that come back. The fixture holds a
 * session, a Makeup3D, a head with its outline, and a picture of one plain colour. Its paint
 * uploads the pixels, runs one frame, reads the result back over them and returns the box of what
 * changed. So a second paint starts from the first one's result unless the picture is refilled,
 * and templates stay in place until they are cleared or replaced.
 */
#include "gl_engines/dideze3d/makeup_3d.h"

#include <gtest/gtest.h>

#include <cmath>

#include "gl_engines/dideze3d/lip_blend.h"
#include "gl_engines/dideze3d/testing/scene.h"
#include "imagelib/base/exception_guard.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::kSceneColor;
using testing::kSceneHeight;
using testing::kSceneWidth;
using testing::PlainTemplate;

class Makeup3DTest : public ::testing::Test {
 protected:
  void SetUp() override {
    // The session comes after the context, and without a context the test ends here.
    ASSERT_TRUE(offscreen_.create().ok()) << offscreen_.failure();
    session_.emplace();
    clearPicture();
  }
  void clearPicture() {
    // Alpha is 255, which stands for lips without lipstick; tests that need lipstick set it to 0.
    for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = i % 4 == 3 ? 255 : kSceneColor;
  }

  // Leaves the result in the pixels, and says where it differs from the plain picture.
  VRECT paint(const MakeupLevels& levels) {
    const Texture picture(kSceneWidth, GL_RGBA8, {pixels_.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth});
    const MadeUpFace face = {outline_, &head_, levels};
    const Mask skin = {.samples = {&skin_, 1, 1, 1}, .subject = 255};
    EXPECT_TRUE(makeup_.paint(*session_, picture, TextureColors::kRGB, {&face, 1}, skin, isPhoto_).ok());
    read(picture);
    // Starts inside out, so a picture without changes gives a left edge at its full width and a
    // right edge of -1. Tests take left > right to mean that nothing changed. Right and bottom are
    // the last changed pixels, not one past them.
    VRECT changed = {kSceneWidth, kSceneHeight, -1, -1};
    for (int y = 0; y < kSceneHeight; ++y)
      for (int x = 0; x < kSceneWidth; ++x) {
        // Compares colour alone, so a change of alpha doesn't show in the box. The box means
        // something just for pictures that started in the plain colour.
        if (std::ranges::count(at(x, y).first<3>(), kSceneColor) == 3) continue;
        changed = {std::min(changed.left, x), std::min(changed.top, y), std::max(changed.right, x),
                   std::max(changed.bottom, y)};
      }
    return changed;
  }

  void read(const Texture& picture) {
    Framebuffer result;
    EXPECT_TRUE(result.attach(picture).ok());
    result.bind();
    glReadPixels(0, 0, kSceneWidth, kSceneHeight, GL_RGBA, GL_UNSIGNED_BYTE, pixels_.data());
  }

  // A view into the pixels and no copy: after another paint or a refill, the same span shows the
  // new values.
  std::span<uint8_t, 4> at(int x, int y) {
    return std::span<uint8_t, 4>(&pixels_[size_t{4} * (y * kSceneWidth + x)], 4);
  }
  std::span<uint8_t, 4> at(int landmark) { return at(outline_[landmark].x, outline_[landmark].y); }
  VRECT boxAround(PointRange part, int margin) const {
    const VRECT box = boxOf(partOf(outline_, part));
    return {box.left - margin, box.top - margin, box.right + margin, box.bottom + margin};
  }

  // Declared before the session and so destroyed after it, while the session can still release
  // what it holds in the context.
  OffscreenContext offscreen_;
  std::optional<MakeupSession> session_;
  Makeup3D makeup_;
  uint8_t skin_ = 255;  // the mask's value all over the picture
  bool isPhoto_ = true;
  FaceMesh head_ = testing::sceneHead();
  // Made from the head, which must therefore be declared first. A test that swaps in another head
  // has to make the outline anew, or its landmarks point at the old one.
  std::vector<Pixel> outline_ = testing::outlineOf(head_);
  std::vector<uint8_t> pixels_ = std::vector<uint8_t>(size_t{4} * kSceneWidth * kSceneHeight);
};

void expectInside(const VRECT& inner, const VRECT& outer) {
  // An empty box would pass the four checks below by its inverted edges, so it is ruled out first.
  EXPECT_LT(inner.left, inner.right) << "nothing changes";
  EXPECT_GE(inner.left, outer.left);
  EXPECT_GE(inner.top, outer.top);
  EXPECT_LE(inner.right, outer.right);
  EXPECT_LE(inner.bottom, outer.bottom);
}

// The unchanged first frame leaves the picture plain for the second. There just the right eye has
// a level, and the box of changes must keep within 6 pixels of it, which rules out the left eye.
// The pupil gets a little brighter, equally in red and blue, and its alpha stays.
TEST_F(Makeup3DTest, eachEyeHasItsOwnLevel) {
  const VRECT unchanged = paint({});
  EXPECT_GT(unchanged.left, unchanged.right);
  expectInside(paint({.brightEyes = {0, 250}}), boxAround(kRightEye, 6));
  const std::span<uint8_t, 4> pupil = at(kRightPupil);
  EXPECT_GT(pupil[0], kSceneColor + 5);
  EXPECT_LT(pupil[0], kSceneColor + 12) << "where nothing differs, nothing gets clearer";
  EXPECT_EQ(pupil[0], pupil[2]);
  EXPECT_EQ(pupil[3], 255);
}

// By a picture's copies at half and a quarter of its size.
TEST_F(Makeup3DTest, eyesGetClearerByWhatTheirCopiesLack) {
  constexpr MakeupLevels kEyes = {.brightEyes = {100, 100}};
  const Pixel pupil = outline_[kRightPupil];
  // Steps of 12 between 90 and 126, three pixels wide and five high, so that they don't line up
  // with the blocks of 2 and 4 pixels that the copies average.
  const auto lumaAt = [](int x, int y) { return 90 + 12 * ((x / 3 + y / 5) % 4); };
  const auto copyAt = [&](int size, int x, int y) {  // smooth between its pixels
    const auto mean = [&](int column, int row) {
      float sum = 0;
      for (int i = 0; i < size * size; ++i)
        sum += static_cast<float>(lumaAt(column * size + i % size, row * size + i / size));
      return sum / static_cast<float>(size * size);
    };
    // Pixel centres, measured in pixels of the copy: at size 2, pixel 5 lies at 5.5 / 2 - 0.5 =
    // 2.25, which mixes three quarters of column 2 with a quarter of column 3.
    const auto at = [=](int pixel) { return (static_cast<float>(pixel) + 0.5f) / static_cast<float>(size) - 0.5f; };
    const int column = static_cast<int>(at(x)), row = static_cast<int>(at(y));
    const float right = at(x) - static_cast<float>(column), down = at(y) - static_cast<float>(row);
    return std::lerp(std::lerp(mean(column, row), mean(column + 1, row), right),
                     std::lerp(mean(column, row + 1), mean(column + 1, row + 1), right), down);
  };
  // Runs smoothly from 0 to 1 and is 0.5 where the difference equals the middle.
  const auto gain = [](float difference, float middle) { return 1 / (1 + std::exp(-0.06f * (difference - middle))); };
  for (int y = 0; y < kSceneHeight; ++y)
    for (int x = 0; x < kSceneWidth; ++x) std::ranges::fill(at(x, y).first<3>(), static_cast<uint8_t>(lumaAt(x, y)));
  paint(kEyes);
  const std::vector<uint8_t> painted = pixels_;
  for (const int x : {pupil.x - 2, pupil.x, pupil.x + 1}) {
    const float near = copyAt(2, x, pupil.y), far = copyAt(4, x, pupil.y);
    // What the half-size copy lacks against the picture, and what the quarter-size copy lacks
    // against the half-size one.
    const float fine = static_cast<float>(lumaAt(x, pupil.y)) - near, coarse = near - far;
    const float clear =
        near + fine + (fine > 0 ? gain(fine, 20) * fine : 0) + (coarse < 0 ? 0.5f : 2 * gain(coarse, 2)) * coarse;
    // A picture of one value has no differences left to strengthen, so painting it shows what else
    // brightening does to that value. It must then agree with the patterned picture at this pixel.
    for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = static_cast<uint8_t>(clear + 0.5f);
    paint(kEyes);
    EXPECT_NEAR(painted[size_t{4} * (pupil.y * kSceneWidth + x)], at(x, pupil.y)[0], 2) << x;
  }
}

TEST_F(Makeup3DTest, catchLightsInSmallEyesDontBurnOut) {
  for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = i % 4 == 3 ? 255 : 60;
  // One bright pixel among 60s. By the formula of the test before, the half-size copy has about 80
  // here, the fine difference is 120, and nearly all of it would be added again: 200 + 120 is far
  // above 255. The result must stay near 237.
  std::ranges::fill(at(kRightPupil).first<3>(), uint8_t{200});
  paint({.brightEyes = {0, 100}});
  EXPECT_NEAR(at(kRightPupil)[0], 237, 3);
}

TEST_F(Makeup3DTest, lightFallsWhereItsTemplateSays) {
  // The artwork level does no harm to the lights here, because no artwork template is taken and
  // paintHead asks for both.
  constexpr MakeupLevels kBoth = {.tintedLips = 100,
                                  .light = {100, 100},
                                  .physicalLight = {100, 100},
                                  .lipLight = 100,
                                  .artwork = 100},
                         kRightPlain = {.tintedLips = 1, .light = {0, 100}},
                         kRightPhysical = {.physicalLight = {0, 100}};
  const struct {
    MakeupTemplateType type;
    MakeupLevels levels;
    PointRange part;
    int margin;
  } kCases[] = {
      {kMakeup3DLightLip, kBoth, kOuterLip, 12},
      {kMakeup3DLightPBRLip, kBoth, kOuterLip, 12},
      {kMakeup3DLightEye, kRightPlain, kRightEye, 40},
      {kMakeup3DLightPBREye, kRightPhysical, kRightEye, 40},
      {kMakeup3DLightFaceWhole, kBoth, kContour, 90},
      {kMakeup3DLightPBRFaceWhole, kBoth, kContour, 90},
      {kMakeup3DEyelash, {.lashes3D = {0, 100}}, kRightEye, 40},
  };
  for (const auto& [type, levels, part, margin] : kCases) {
    SCOPED_TRACE(type);
    clearPicture();
    if (part.first == kOuterLip.first) {
      const VRECT bare = paint(levels);
      EXPECT_GT(bare.left, bare.right) << "lips shine where they are painted";
      // Marks the whole picture as lipstick, so that where the lips shine is decided by the
      // template's triangles.
      for (size_t i = 3; i < pixels_.size(); i += 4) pixels_[i] = 0;
    }
    makeup_.clear();
    PlainTemplate templ(type);
    ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
    const VRECT changed = paint(levels);
    expectInside(changed, boxAround(part, margin));
    // For the right eye, changes must begin no more than 15 pixels left of the nose root; the
    // other parts just have to stay off the picture's edge.
    const int leftEnd = part.first == kRightEye.first ? outline_[kNoseRoot].x - 15 : 0;
    EXPECT_GT(changed.left, leftEnd) << "the left eye has no level";
  }
}

TEST_F(Makeup3DTest, glossNeedsLipstickAndKeepsItsMark) {
  PlainTemplate templ(kMakeup3DLightLip);
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  for (size_t i = 3; i < pixels_.size(); i += 4) pixels_[i] = 0;
  // All pixels bear the mark of lipstick, yet tintedLips is 0, so regionsOf gives the lips no
  // level. The picture is still plain for the next frame.
  const VRECT bare = paint({.lipLight = 100});
  EXPECT_GT(bare.left, bare.right);
  paint({.tintedLips = 50, .lipLight = 100});
  constexpr int kLowerLip = 84;
  // Four pixels above the landmark, to be on the lip and not at its rim.
  const std::span<uint8_t, 4> lip = at(outline_[kLowerLip].x, outline_[kLowerLip].y - 4);
  EXPECT_GT(lip[0], kSceneColor + 30);
  EXPECT_EQ(lip[3], 0);
}

// At the tip of a nose that faces the viewer and the light.
TEST_F(Makeup3DTest, glossAddsItsColourAndMaterialsCoverWithTheirs) {
  constexpr std::array<uint8_t, 4> kSkin = {150, 110, 90, 255};
  const auto painted = [&](const PlainTemplate& templ, int level) {
    // Taking the same kind again replaces the template before it, so the light of two rounds
    // doesn't add up.
    EXPECT_TRUE(makeup_.take({&templ.record, 1}).ok());
    for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = kSkin[i % 4];
    paint({.light = {level, 0}, .physicalLight = {level, 0}});
    return at(kNoseTip);
  };
  PlainTemplate gloss(kMakeup3DLightFaceWhole);
  float red[] = {255, 0, 0};
  gloss.record.pfLightColor = red;
  for (const int level : {50, 100}) {
    const std::span<uint8_t, 4> lit = painted(gloss, level);
    // Red light reaches red alone: level 50 gives 150 + 25.5, level 100 gives 150 + 51, and green
    // and blue keep their values exactly.
    EXPECT_NEAR(lit[0], kSkin[0] + 0.2f * 255 * static_cast<float>(level) / 100, 2) << level;
    EXPECT_EQ(lit[1], kSkin[1]);
    EXPECT_EQ(lit[2], kSkin[2]);
  }
  // Gloss and physical light on a face don't replace each other, and both have a level here.
  // Without this the red gloss would still be added on top.
  makeup_.clear();
  PlainTemplate paintwork(kMakeup3DLightPBRFaceWhole);
  paintwork.record.uColor = 0xFF000080;  // blue, half covering
  paintwork.record.fReflectance = 0;
  paintwork.record.fRoughness = 1;
  const std::span<uint8_t, 4> covered = painted(paintwork, 100);
  EXPECT_NEAR(covered[0], kSkin[0] / 2, 2);
  EXPECT_NEAR(covered[1], kSkin[1] / 2, 2);
  // Half of the skin's 90 stays, which is 45, and the lit blue adds 0.3 * 255 / 3.14159, about 24,
  // so about 69 is expected. Red and green just lose half.
  EXPECT_NEAR(covered[2], kSkin[2] / 2 + 0.5f * 1.2f * 0.5f * 255 / 3.14159f, 2);
  const OwnedImage hidden = testing::plainImage({0, 255, 255, 255});  // from all light
  paintwork.record.fMtlLevel = 1;
  paintwork.record.pMaterial = const_cast<VImage*>(hidden.get());
  // Where the material lets no light through, the colour doesn't cover either: red is back at
  // exactly 150.
  EXPECT_EQ(painted(paintwork, 100)[0], kSkin[0]);
}

// The rotation changes but the mesh and its outline don't, so the same pixel can be compared
// throughout. Gloss loses its shine with a nod or a turn. For physical lips a nod changes nothing,
// and both sideways turns end at the same limit: 0.7 * 0.9 = 0.63 and 0.7 * 1.8 = 1.26 are each
// held at 0.6.
TEST_F(Makeup3DTest, whatPhysicalLipsMirrorTurnsLessThanTheHead) {
  constexpr float kHalfTurn = 3.14159265f;
  constexpr Point3 kAhead = {kHalfTurn, 0, 0}, kNod = {kHalfTurn + 0.5f, 0, 0}, kAside = {kHalfTurn, 0, 0.9f},
                   kFarAside = {kHalfTurn, 0, 1.8f};
  const auto shineAt = [&](MakeupTemplateType type, Point3 rotation) {
    head_.rotation = rotation;  // for the light only
    makeup_.clear();
    PlainTemplate templ(type);
    templ.record.fRoughness = 0.3f;
    float shininess = 200;
    templ.record.pfLightShininess = &shininess;
    EXPECT_TRUE(makeup_.take({&templ.record, 1}).ok());
    for (size_t i = 0; i < pixels_.size(); ++i) pixels_[i] = i % 4 == 3 ? 0 : kSceneColor;
    paint({.tintedLips = 100, .lipLight = 100});
    constexpr int kLowerLip = 84;
    return at(outline_[kLowerLip].x, outline_[kLowerLip].y - 3)[0] - kSceneColor;
  };
  EXPECT_GT(shineAt(kMakeup3DLightLip, kAhead), 15);
  EXPECT_LT(shineAt(kMakeup3DLightLip, kNod), 2);
  EXPECT_LT(shineAt(kMakeup3DLightLip, kAside), 2);
  const int ahead = shineAt(kMakeup3DLightPBRLip, kAhead), aside = shineAt(kMakeup3DLightPBRLip, kAside);
  EXPECT_NEAR(shineAt(kMakeup3DLightPBRLip, kNod), ahead, 1);
  EXPECT_LT(aside, ahead - 10);
  EXPECT_NEAR(shineAt(kMakeup3DLightPBRLip, kFarAside), aside, 1);
}

TEST_F(Makeup3DTest, glitterTakesThePlaceOfGloss) {
  PlainTemplate templ(kMakeup3DLightFaceWhole);
  const OwnedImage white = testing::plainImage({255, 255, 255, 255});
  const float params[] = {0, 3, 5, 0, 0.2f, 0.3f};
  templ.record.fGlitterIntensity = 2;
  templ.record.pfGlitterParams = const_cast<float*>(params);
  templ.record.pGlitter = const_cast<VImage*>(white.get());
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  paint({.light = {100, 0}});
  const VRECT cheek = boxAround({64, 74}, 10);
  int plain = 0, sparks = 0, light = 0;
  for (int y = cheek.top; y < cheek.bottom; ++y)
    for (int x = cheek.left; x < cheek.right; ++x) {
      // Pixels that gain between 1 and 40 are neither plain nor sparks, but they do count towards
      // the light.
      plain += at(x, y)[0] == kSceneColor;
      sparks += at(x, y)[0] > kSceneColor + 40;
      light += at(x, y)[0] - kSceneColor;
    }
  const int all = widthOf(cheek) * heightOf(cheek);
  EXPECT_GT(plain, all / 4) << "bare skin between them";
  EXPECT_GT(sparks, all / 100);
  EXPECT_LT(sparks, all / 3);
  // The mean gain over the whole box, bare skin included, so that many weak sparks and a few
  // strong ones can come to the same.
  EXPECT_NEAR(static_cast<float>(light) / static_cast<float>(all), 7, 0.5f) << "as strong as the template says";
}

TEST_F(Makeup3DTest, onlyPhysicalMaterialsSeeASecondLight) {
  for (const MakeupTemplateType type : {kMakeup3DLightFaceWhole, kMakeup3DLightPBRFaceWhole}) {
    SCOPED_TRACE(type);
    std::array<int, 2> brightness = {};
    for (const int lights : {1, 2}) {
      clearPicture();
      PlainTemplate templ(type);
      templ.record.iLightNum = lights;
      ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
      paint({.light = {100, 0}, .physicalLight = {100, 0}});
      // Index 0 is for one light, 1 for two. In the second round the gloss of the first is still
      // on the face, but it adds the same to both values, so a difference must come from the
      // physical light.
      brightness[lights - 1] = at(kNoseTip)[0];
    }
    // Demands both directions: physical light has to get brighter, and gloss must not.
    EXPECT_EQ(brightness[0] < brightness[1], type == kMakeup3DLightPBRFaceWhole);
  }
}

TEST_F(Makeup3DTest, theNoseHidesWhatLiesBehindIt) {
  // Turned so far that the nose stands before the right eye. The left lid must still be lit, which
  // shows that the template works at this angle, while the right one stays exactly plain although
  // it has the level.
  head_ = testing::sceneHead(1.4f);
  outline_ = testing::outlineOf(head_);
  PlainTemplate templ(kMakeup3DLightEye);
  ASSERT_TRUE(makeup_.take({&templ.record, 1}).ok());
  paint({.light = {100, 0}});
  EXPECT_GT(at(kLeftEye.first + 3)[0], kSceneColor);
  clearPicture();
  paint({.light = {0, 100}});
  EXPECT_EQ(at(kRightEye.first + 3)[0], kSceneColor);
}

TEST_F(Makeup3DTest, artworkSparesEyesAndTakesTheLightsPlace) {
  PlainTemplate artwork(kMakeup3DWarp), light(kMakeup3DLightFaceWhole);
  ASSERT_TRUE(makeup_.take({&artwork.record, 1}).ok());
  ASSERT_TRUE(makeup_.take({&light.record, 1}).ok());
  // Artwork at 50 mixes half of its red with the plain colour. Gloss on the nose would make it
  // brighter than that, so the middle value shows that the light was left out.
  paint({.light = {100, 0}, .artwork = 50});
  EXPECT_NEAR(at(kNoseTip)[0], (kSceneColor + 255) / 2, 2);
  EXPECT_NEAR(at(kNoseTip)[1], kSceneColor / 2, 2);
  EXPECT_NEAR(at(kRightPupil)[0], kSceneColor, 12);
}

TEST_F(Makeup3DTest, artworkIsAsStrongAsTheMaskInPhotos) {
  PlainTemplate artwork(kMakeup3DWarp);
  ASSERT_TRUE(makeup_.take({&artwork.record, 1}).ok());
  for (const uint8_t share : {0, 128, 180, 255}) {
    skin_ = share;
    clearPicture();
    paint({.artwork = 100});
    // The mask's share is what the artwork covers: at 128 green keeps 127 / 255 of its value,
    // about half, and at 255 nothing.
    EXPECT_NEAR(at(kNoseTip)[1], kSceneColor * (255 - share) / 255, 2) << int{share};
  }
  // In a picture that is no photo the artwork covers fully even where the mask is 0.
  skin_ = 0;
  isPhoto_ = false;
  clearPicture();
  paint({.artwork = 100});
  EXPECT_LE(at(kNoseTip)[1], 2);
}

TEST_F(Makeup3DTest, eachFamilyHasOneLightOnSkinAndLipsKeepTheirs) {
  const PlainTemplate face(kMakeup3DLightFaceWhole), lids(kMakeup3DLightEye), lips(kMakeup3DLightLip),
      material(kMakeup3DLightPBRFaceWhole);
  const MakeupTemplate both[] = {face.record, lids.record};
  const auto take = [&](std::span<const MakeupTemplate> set) { ASSERT_TRUE(makeup_.take(set).ok()); };
  take({&lips.record, 1});
  take(both);
  EXPECT_TRUE(makeup_.has(MakeupPart::kFace) && makeup_.has(MakeupPart::kLids)) << "in one set";
  take({&material.record, 1});
  // Gloss for lids removes the gloss for face and lids taken before, but the physical light on the
  // face stays, so the part is still there.
  take({&lids.record, 1});
  EXPECT_TRUE(makeup_.has(MakeupPart::kFace)) << "of another family";
  makeup_.clear();
  take({&lips.record, 1});
  take({&face.record, 1});
  // Now there is gloss alone. Taken in separate sets, the lids push out the face, while the lips,
  // having a place of their own, remain.
  take({&lids.record, 1});
  EXPECT_FALSE(makeup_.has(MakeupPart::kFace));
  EXPECT_TRUE(makeup_.has(MakeupPart::kLips));
}

TEST_F(Makeup3DTest, materialsLieBelowGlossWhateverTheirPart) {
  PlainTemplate gloss(kMakeup3DLightFaceWhole), lids(kMakeup3DLightPBREye);
  lids.record.uColor = 0x000000FF;  // black, and nothing shines through
  lids.record.fReflectance = 0;
  // Taken in the order that would put black over gloss. The list is sorted by kind, so the
  // material is painted first and the gloss still brightens it; in the order of taking, the lid
  // would end up black.
  ASSERT_TRUE(makeup_.take({&gloss.record, 1}).ok());
  ASSERT_TRUE(makeup_.take({&lids.record, 1}).ok());
  paint({.light = {100, 0}, .physicalLight = {100, 0}});
  EXPECT_GT(at(outline_[kLeftEye.first + 3].x, outline_[kLeftEye.first + 3].y - 4)[0], 20);
}

TEST_F(Makeup3DTest, texturesAreMadeOnceForATemplate) {
  PlainTemplate artwork(kMakeup3DWarp), other(kMakeup3DWarp);
  Template3D templ;
  ASSERT_TRUE(copyTemplate(nullptr, artwork.record, templ).ok());
  // Given by hand, since only take hands out ids.
  templ.id = 1;
  TemplateTextures& textures = session_->templates;
  const GLuint made = textures.of(templ, templ.artwork)->id;
  textures.keep({&templ, 1});
  EXPECT_EQ(textures.of(templ, templ.artwork)->id, made);
  // Keeping nothing drops the textures of id 1. That matters below, where the first template taken
  // by the fixture gets id 1 as well.
  textures.keep({});
  EXPECT_FALSE(textures.has(templ));

  const OwnedImage green = testing::plainImage({0, 255, 0, 255});
  other.record.pTemplImg = const_cast<VImage*>(green.get());
  for (const MakeupTemplate& record : {artwork.record, other.record}) {
    ASSERT_TRUE(makeup_.take({&record, 1}).ok());
    paint({.artwork = 100});
  }
  // The first artwork has no green and covers fully. Were its textures used for the second
  // template too, green would stay near 0.
  EXPECT_EQ(at(kNoseTip)[1], 255) << "a new template has new ones";
}

TEST_F(Makeup3DTest, withoutMemoryThePictureStaysWhole) {
  PlainTemplate light(kMakeup3DLightFaceWhole);
  ASSERT_TRUE(makeup_.take({&light.record, 1}).ok());
  const Texture picture(kSceneWidth, GL_RGBA8, {pixels_.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth});
  const MadeUpFace face = {outline_, &head_, {.light = {100, 0}}};
  for (testing::FailingMemory memory(5); memory.nextRound();) {
    // A new session in each round, so that nothing kept from an earlier one saves the allocations
    // that are meant to fail.
    session_.emplace();
    const Status status = memory.during([&] {
      return guarded([&] { return makeup_.paint(*session_, picture, TextureColors::kRGB, {&face, 1}, {}); });
    });
    EXPECT_EQ(status.ok(), !memory.hasFailed());
    // A frame that breaks off must leave the context as others expect it, with colours written and
    // no depth test.
    GLboolean mask[4];
    glGetBooleanv(GL_COLOR_WRITEMASK, mask);
    EXPECT_TRUE(mask[0]);
    EXPECT_FALSE(glIsEnabled(GL_DEPTH_TEST));
    read(picture);
    // The texture serves all rounds and may already carry light from one of them, so the check is
    // just that the nose hasn't become darker.
    EXPECT_GE(at(kNoseTip)[0], kSceneColor);
  }
}

TEST_F(Makeup3DTest, lipsBlendAsFarAsTheyArePainted) {
  for (size_t i = 0; i < pixels_.size(); ++i) {
    const size_t column = i / 4 % kSceneWidth;
    // Stripes four pixels wide, 100 and 200 in turn, with the mark of lipstick everywhere.
    pixels_[i] = i % 4 == 3 ? 0 : column / 4 % 2 ? 200 : 100;
  }
  const std::vector<uint8_t> before = pixels_;
  const Texture picture(kSceneWidth, GL_RGBA8, {pixels_.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth});
  const MadeUpFace face = {outline_, &head_, {.tintedLips = 100, .physicalLight = {100, 0}}};
  // Nothing in Makeup3D calls blendLips, so the test goes through the canvas's steps itself: open,
  // start the face, blend, finish.
  MakeupCanvas canvas(*session_, false, 0);
  ASSERT_TRUE(canvas.open(picture, TextureColors::kRGB, {&face, 1}, {}).ok());
  canvas.startFace(face);
  EXPECT_TRUE(blendLips(canvas, face).ok());
  EXPECT_TRUE(canvas.finish().ok());
  read(picture);
  constexpr int kLowerLip = 84;
  // Rounded down to a multiple of 8, x is the first column of a dark stripe with a bright one on
  // its left. The expected 125 is 100 plus a quarter of the step to 200.
  const int y = outline_[kLowerLip].y - 4, x = outline_[kLowerLip].x / 8 * 8;
  EXPECT_NEAR(at(x, y)[0], 125, 2) << "beside an edge";
  EXPECT_EQ(at(x, y)[3], 0);
  EXPECT_EQ(at(kNoseTip)[0], before[size_t{4} * (outline_[kNoseTip].y * kSceneWidth + outline_[kNoseTip].x)]);
}

// At this turn the nostril on the near side faces the viewer and gets nearly the full red, while
// the temple on the far side is seen edge-on and must stay almost plain.
TEST_F(Makeup3DTest, artworkFadesWhereTheFaceTurnsAway) {
  head_ = testing::sceneHead(0.9f);
  outline_ = testing::outlineOf(head_);
  PlainTemplate artwork(kMakeup3DWarp);
  ASSERT_TRUE(makeup_.take({&artwork.record, 1}).ok());
  paint({.artwork = 100});
  constexpr int kNearNostril = 66, kFarTemple = 17;
  EXPECT_GT(at(kNearNostril)[0], 240);
  EXPECT_LT(at(kFarTemple)[0], kSceneColor + 10);
}

TEST_F(Makeup3DTest, damagedTemplatesArePassedOver) {
  // One past the last vertex, the smallest index that is out of range. The array holds a single
  // triangle, so the case that claims 1480 has to be refused by its count, before the triangles
  // are read.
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
      {"light from nowhere", kMakeup3DLightLip, [&](MakeupTemplate& t) { t.pfLightDir[1] = NAN; }},
      {"endless shine", kMakeup3DLightLip, [&](MakeupTemplate& t) { t.pfLightSpecLevel[0] = 1e30f; }},
      {"no roughness", kMakeup3DLightPBRLip, [&](MakeupTemplate& t) { t.fRoughness = NAN; }},
  };
  const PlainTemplate lips(kMakeup3DLightPBRLip);
  for (const auto& [name, type, damage] : kCases) {
    const testing::LogCapture log;
    makeup_.clear();
    // Made anew for each case, so that damage doesn't carry over to the next one.
    PlainTemplate templ(type);
    damage(templ.record);
    // The damaged template comes first: passing over it must not keep the one behind it from being
    // taken.
    const MakeupTemplate set[] = {templ.record, lips.record};
    EXPECT_TRUE(makeup_.take(set).ok()) << name;
    EXPECT_TRUE(makeup_.has(MakeupPart::kLips)) << name;
    EXPECT_EQ(log.count("UpdateTemplate"), 1) << name;
    makeup_.clear();
    // Takes the damaged one alone, as otherwise the good lips would hide whether a damaged lip
    // template got in. An unusable set still counts as a success.
    EXPECT_TRUE(makeup_.take({set, 1}).ok());
    EXPECT_FALSE(makeup_.has(MakeupPart::kLips) || makeup_.has(MakeupPart::kArtwork)) << name;
  }
}

}  // namespace
}  // namespace kelo
