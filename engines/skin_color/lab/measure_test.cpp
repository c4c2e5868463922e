/*
 * Runs the measurement on drawn portraits whose skin mask is known, and in the first two tests
 * also the passes after it, to see what becomes of the picture. Colours are mostly held against
 * bounds or against another run, not against fixed numbers. Where passes run, the picture is
 * converted to Lab first and corrected there. Several tests reuse one LabSkin for successive
 * calls, so leftovers of an earlier call would show.
 */
#include "engines/skin_color/lab/measure.h"

#include <gtest/gtest.h>

#include "engines/skin_color/lab/light_map.h"
#include "engines/skin_color/lab/testing/picture.h"
#include "engines/skin_color/testing/faces.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::facesOf;
using testing::LabPicture;
using testing::Portrait;

// Another light or another skin: each channel of the picture times a factor.
void tint(const VImage& rgb, const std::array<float, 3>& factors) {
  for (int y = 0; y < rgb.i32Height; ++y)
    for (int x = 0; x < 3 * rgb.i32Width; ++x) {
      uint8_t& channel = plane(rgb).row(y)[x];
      channel = toByte(static_cast<float>(channel) * factors[x % 3]);
    }
}

const std::span<const SkinColorParam> kWanted(&kSkinColorLabDefaults, 1);

struct LabColor {
  float l, a, b;

  float chroma() const { return std::hypot(a, b); }
  float distanceTo(float otherA, float otherB) const { return std::hypot(a - otherA, b - otherB); }
};

// The mean of what a mask covers in full.
LabColor meanOf(const VImage& rgb, const VBLK& mask) {
  const LabPicture picture(rgb);
  LabColor sum = {};
  float count = 0;
  for (int y = 0; y < rgb.i32Height; ++y)
    for (int x = 0; x < rgb.i32Width; ++x) {
      // Soft edges of the mask are left out, as background may be mixed in there. At least one
      // sample must be full, else the mean divides by 0.
      if (plane(mask).row(y)[x] < 255) continue;
      sum.l += picture.lab.l.row(y)[x], sum.a += picture.lab.a.row(y)[x], sum.b += picture.lab.b.row(y)[x];
      ++count;
    }
  return {sum.l / count, sum.a / count, sum.b / count};
}

// The whole road, on light and dark skin, in warm and cold light.
TEST(SkinColorLab, movesSkinTowardsItsTargetAndNothingElse) {
  const std::array<float, 3> lights[] = {{1, 1, 1}, {0.45f, 0.38f, 0.33f}, {1, 0.85f, 0.65f}, {0.85f, 0.95f, 1.1f}};
  for (const auto& light : lights) {
    SCOPED_TRACE(::testing::Message() << light[0] << " " << light[1] << " " << light[2]);
    Portrait portrait(360, 400);
    tint(*portrait.rgb, light);
    const std::vector<Face> faces = facesOf(portrait);
    LabSkin skin;
    ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, kWanted, skin).ok());
    SkinLightMap map;
    ASSERT_TRUE(makeLightMap(nullptr, skin, faces, 360, 400, *portrait.skin, map).ok());

    // Drawn and tinted anew, because the correction is written back into portrait.rgb.
    const Portrait before = [&] {
      Portrait copy(360, 400);
      tint(*copy.rgb, light);
      return copy;
    }();
    LabPicture picture(*portrait.rgb);
    picture.correct(skin,
                    {.wanted = kWanted, .lMask = portrait.skin.get(), .abMask = portrait.skin.get(), .lightMap = &map});
    // Until here only the Lab planes have changed, while the means below read the RGB picture.
    picture.writeBack();

    const LabFace& face = skin.states[0];
    const LabColor was = meanOf(*before.rgb, *portrait.skin), is = meanOf(*portrait.rgb, *portrait.skin);
    EXPECT_LT(was.distanceTo(face.skinA, face.skinB), 3) << "the skin was measured";
    // At least 30 percent of the way to the target must be covered. Turning grey could also bring
    // the colour nearer, so chroma has a bound of its own.
    EXPECT_LT(is.distanceTo(face.targetA, face.targetB), 0.7f * was.distanceTo(face.targetA, face.targetB));
    EXPECT_GT(is.chroma(), 0.7f * was.chroma()) << "grey";
    EXPECT_GE(is.l, was.l - 0.5f);
    EXPECT_LT(is.l, was.l + 10);
    int largest = 0;
    // Looks only at pixels where the mask is 0. A difference of 2 leaves room for rounding on the
    // way to Lab and back.
    for (int y = 0; y < 400; ++y)
      for (int x = 0; x < 360; ++x)
        for (int c = 0; c < 3 && plane(*portrait.skin).row(y)[x] == 0; ++c)
          largest = std::max(largest,
                             std::abs(plane(*portrait.rgb).row(y)[3 * x + c] - plane(*before.rgb).row(y)[3 * x + c]));
    EXPECT_LE(largest, 2);
  }
}

// Two people with levels of their own; the labels are any values.
TEST(SkinColorLab, givesEachFaceItsOwnColour) {
  Portrait portrait(500, 320, {{{140, 150}, 110}, {{350, 150}, 110}});
  const std::vector<Face> faces = facesOf(portrait);
  OwnedBlock people = testing::filledBlock(250, 160, 0);
  // The labels have half the size of the frame, so the mask is read at doubled positions, and x <
  // 125 is the left person.
  for (int y = 0; y < 160; ++y)
    for (int x = 0; x < 250; ++x)
      if (plane(*portrait.skin).row(2 * y)[2 * x] > 128) plane(*people).row(y)[x] = x < 125 ? 127 : 5;
  // Lies on the left person's side but carries the label of the right one; the nose tips must
  // still be mapped to their own faces.
  fillPlane(plane(*people).part(40, 60, 60, 7), 5);  // somebody's arm

  std::array<SkinColorParam, LabSkin::kStates> params;
  params.fill(kSkinColorLabDefaults);
  // With levels of 0 the second face gets its own colour as its target and must stay unchanged.
  params[1].iLevelH = params[1].iLevelS = params[1].iLevelV = 0;
  LabSkin skin;
  float target = 0;
  for (int run = 0; run < 2; ++run) {
    ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin), plane(*people)}, params, skin).ok());
    EXPECT_EQ(skin.count, 3);
    for (int i = 0; i < 2; ++i) {
      const Pixel noseTip = faces[i].points[kNoseTip];
      EXPECT_EQ(plane(*skin.faceMap).row(noseTip.y / 2)[noseTip.x / 2], i);
    }
    EXPECT_FLOAT_EQ(skin.states[1].targetB, skin.states[1].skinB);
    // The first run compares the target with itself; the second checks that nothing of the first
    // photo is left in `skin`.
    EXPECT_EQ(run == 0 ? skin.states[0].targetB : target, skin.states[0].targetB) << "the second photo differs";
    target = skin.states[0].targetB;
  }

  const LabPicture before(*portrait.rgb);
  LabPicture after(*portrait.rgb);
  after.correct(skin, {.wanted = params, .lMask = portrait.skin.get(), .abMask = portrait.skin.get()});
  const auto change = [&](const Face& face, PlaneOf<float> LabPlanes::*channel) {
    const Pixel wing = face.points[kNoseWings[0]];
    // Halfway between the edge of the cheek and the wing of the nose, at the height of the latter.
    const int x = (face.points[kCheekEdges[0]].x + wing.x) / 2;  // on the cheek
    return (after.lab.*channel).row(wing.y)[x] - (before.lab.*channel).row(wing.y)[x];
  };
  EXPECT_GT(change(faces[0], &LabPlanes::l), 1);
  EXPECT_LT(change(faces[0], &LabPlanes::b), -2);
  EXPECT_NEAR(change(faces[1], &LabPlanes::l), 0, 0.01);
  EXPECT_NEAR(change(faces[1], &LabPlanes::b), 0, 0.01);
}

TEST(SkinColorLab, passesOverAFaceWithoutAKnownOutline) {
  Portrait portrait(600, 300, {{{150, 150}, 120}, {{450, 150}, 120}});
  std::vector<Face> faces = facesOf(portrait);
  LabSkin alone, beside;
  ASSERT_TRUE(measureSkin({*portrait.rgb, {&faces[1], 1}, maskOf(*portrait.skin)}, kWanted, alone).ok());
  // Without points the face has no outline and its skin isn't measured. Exactly one outline is
  // left, which is why the histograms are expected below.
  faces[0].setPoints({});
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, kWanted, beside).ok());
  EXPECT_EQ(beside.states[0].skinA, alone.states[0].skinA);
  EXPECT_EQ(beside.states[0].targetA, alone.states[0].targetA);
  EXPECT_TRUE(beside.states[0].hasHistograms);
}

TEST(SkinColorLab, brightensNoFurtherThanWantedAndUncertainFacesLess) {
  Portrait portrait(300, 320);
  std::vector<Face> faces = facesOf(portrait);
  SkinColorParam param = kSkinColorLabDefaults;
  LabSkin skin;
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  EXPECT_GT(skin.states[0].toneLevel, 20);
  EXPECT_GT(skin.zooms[0], 0.9f);

  faces[0].confidences[0] = 0.6f;
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  // At a confidence of 0.6 the logistic curve in zoomsOf gives 1 / (1 + 1), so 0.5, and the way
  // left is nearly 1 here.
  EXPECT_NEAR(skin.zooms[0], 0.5f, 0.01f);

  // A wanted lightness of 50 lies below the measured one, so wayLeft gives 0, and with it both the
  // tone level and the zoom.
  param.fTargetV = 0.5f;  // darker than the skin is
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  EXPECT_EQ(skin.states[0].toneLevel, 0);
  EXPECT_EQ(skin.zooms[0], 0);
}

TEST(SkinColorLab, aPhotoWithoutSkinStaysAsItIs) {
  Portrait portrait(300, 320);
  const std::vector<Face> faces = facesOf(portrait);
  LabSkin skin;
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, kWanted, skin).ok());
  EXPECT_EQ(skin.count, 1);
  const OwnedBlock none = testing::filledBlock(10, 10, 0);
  // Goes into the same `skin` as before: the failure has to clear the count of 1 which the first
  // call left.
  EXPECT_FALSE(measureSkin({*portrait.rgb, faces, maskOf(*none)}, kWanted, skin).ok());
  EXPECT_EQ(skin.count, 0);
  EXPECT_FALSE(measureSkin({*portrait.rgb, {}, maskOf(*portrait.skin)}, kWanted, skin).ok());

  // A box serves too, when there are no landmarks.
  Face box;
  // Only the box is set, so outlines() is 0 and findSkin cuts the mask to the rectangle.
  box.box = portrait.faces().pRects[0];
  ASSERT_TRUE(measureSkin({*portrait.rgb, {&box, 1}, maskOf(*portrait.skin)}, kWanted, skin).ok());
  EXPECT_GT(skin.states[0].skinL, 50);
  EXPECT_FALSE(skin.states[0].hasHistograms);
}

}  // namespace
}  // namespace kelo
