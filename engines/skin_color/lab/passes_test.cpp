/*
 * Checks the three passes on small planes of one colour, with exact numbers for recolouring and
 * the light map and with bounds for shading. The skin is put together by hand rather than
 * measured, so that a test switches on just the levels and masks it needs. The last test runs all
 * passes in their order over a random picture, once whole and once cut into bands, and wants the
 * same floats. Its planes are guarded blocks, which are asked at the end whether they are still
 * intact.
 */
#include "engines/skin_color/lab/passes.h"

#include <gtest/gtest.h>

#include "engines/skin_color/lab/tone_curve.h"
#include "testing/guarded_image.h"
#include "testing/portrait_canvas.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::samePixels;

// Fields that aren't given are zero, so the second state has no hue level and no shading, and the
// states after it want nothing.
constexpr SkinColorParam kParams[LabSkin::kStates] = {
    {.bEnabled = 1, .iLevelH = 100, .iLevelS = 100, .iSkinShadingLevel = 100}, {.bEnabled = 1, .iLevelS = 50}};

// Planes of one size for a picture in Lab.
struct Picture {
  Picture(int width, int height) : l(width, height), a(width, height), b(width, height) {}
  LabPlanes planes() const { return {l.plane(), a.plane(), b.plane()}; }
  void fill(float lightness, float valueA, float valueB) {
    fillPlane(l.plane(), lightness), fillPlane(a.plane(), valueA), fillPlane(b.plane(), valueB);
  }
  bool operator==(const Picture& other) const {
    return samePixels(l.plane(), other.l.plane()) && samePixels(a.plane(), other.a.plane()) &&
           samePixels(b.plane(), other.b.plane());
  }

  GuardedBlock<float> l, a, b;
};

SkinLightMap lightMapOf(int width, int height, uint8_t light) {
  return {testing::filledBlock(width, height, light), testing::filledBlock(width, height, 255)};
}

// A face whose colour and tone shall move.
LabSkin measuredSkin() {
  LabSkin skin;
  skin.count = 1;
  // The offset from skin to target is 4.7536 in a and 0.8104 in b.
  skin.states[0] = {.targetA = 16.7536f, .targetB = 16.8104f, .skinL = 50, .targetL = 50, .skinA = 12, .skinB = 16};
  return skin;
}

// All skin moves by the face's offset; what then lies near the target is drawn to it, too.
TEST(ColorPass, movesSkinAndLeavesWhatIsOutsideOfTheMask) {
  const LabSkin skin = measuredSkin();
  // The last colour shows the plain offset: 28 and 45 become 32.754 and 45.810. The third would
  // reach 32.754 and 30.810, but is drawn back to 29.652 and 28.097, nearer to the target.
  const struct {
    float l, a, b;
    float newA, newB;
  } cases[] = {{70.5f, 8.25f, 20.5f, 12.914f, 16.487f},  // close to it
               {50, 12.5f, 16.2f, 17.201f, 17.010f},     // as good as there
               {50, 28, 30, 29.652f, 28.097f},           // warmer skin
               {50, 28, 45, 32.754f, 45.810f}};          // too far off to be drawn
  for (const auto& c : cases)
    for (const uint8_t weight : {255, 0}) {
      SCOPED_TRACE(c.b);
      // A mask of 2 by 2 for a picture of 3 by 3 makes the pass resize it.
      const OwnedBlock mask = testing::filledBlock(2, 2, weight);
      Picture picture(3, 3);
      picture.fill(c.l, c.a, c.b);
      recolorSkin(skin, {.wanted = kParams, .abMask = mask.get()}, picture.planes(),
                  {.width = 3, .frameWidth = 3, .frameHeight = 3});
      EXPECT_NEAR(picture.a.at(1, 1), weight ? c.newA : c.a, 1e-3);
      EXPECT_NEAR(picture.b.at(1, 1), weight ? c.newB : c.b, 1e-3);
      EXPECT_EQ(picture.l.at(1, 1), c.l);
    }
}

TEST(LightnessPass, appliesTheLightMapAndSparesBlack) {
  LabSkin skin = measuredSkin();
  // Level 100 with a weight of 255 gives the light its whole effect. No tone level is set, so the
  // tone curve stays out.
  skin.states[0].lightMapLevel = 100;
  // Light 255 on 50: the root of 0.5 less 0.5 is 0.2071, which times 1 + 0.8284 * 255 makes 43.96
  // of 255, a rise of 17.24. At 11 the guard in addLight is 0, so neither light changes anything.
  const struct {
    uint8_t light;
    float before, after;
  } cases[] = {{64, 50, 37.549f},  {127, 50, 49.806f}, {128, 50, 50.149f}, {192, 50, 58.761f},
               {255, 50, 67.239f}, {255, 11, 11},      {0, 11, 11}};
  for (const auto& c : cases) {
    const SkinLightMap map = lightMapOf(2, 2, c.light);
    Picture picture(3, 3);
    picture.fill(c.before, 0, 0);
    brightenSkin(skin, {.lightMap = &map}, picture.planes(), {.width = 3, .frameWidth = 3, .frameHeight = 3});
    EXPECT_NEAR(picture.l.at(1, 1), c.after, 0.002) << int{c.light};
  }
}

TEST(ShadingPass, liftsShadowsAndSpreadsLightnessAndChroma) {
  LabSkin skin = measuredSkin();
  skin.states[0].hasHistograms = true;
  for (int i = 55; i <= 65; ++i) skin.states[0].histogramL[i] = 1000;
  for (int i = 18; i <= 22; ++i) skin.states[0].histogramC[i] = 1000;
  skin.states[0].skinL = 60;
  const OwnedBlock all = testing::filledBlock(4, 4, 255), none = testing::filledBlock(4, 4, 0);
  const auto shaded = [&](float lightness, float chroma, const VBLK& lifted) {
    Picture picture(1, 1);
    // With b at 0, a is the chroma, so the pair that comes back is lightness and chroma.
    picture.fill(lightness, chroma, 0);
    shadeSkin(skin, {.wanted = kParams, .abMask = all.get(), .brightenMask = &lifted}, picture.planes(),
              {.width = 1, .frameWidth = 1, .frameHeight = 1});
    return std::pair(picture.l.at(0, 0), picture.a.at(0, 0));
  };
  const auto [dark, dull] = shaded(54, 15, *none);
  const auto [bright, colourful] = shaded(66, 25, *none);
  // They were 12 apart before, and 10 in chroma.
  EXPECT_GT(bright - dark, 14);
  EXPECT_NEAR(colourful - dull, 11, 0.3);
  EXPECT_NEAR(shaded(60, 20, *none).first, 60, 1.5);
  EXPECT_GT(shaded(54, 15, *all).first, dark + 0.5f);

  // Without histograms the pass must leave the floats exactly as they were, even where lifting is
  // allowed.
  skin.states[0].hasHistograms = false;
  EXPECT_EQ(shaded(54, 15, *all), std::pair(54.0f, 15.0f));
}

// Also for several faces, with masks of other sizes and a map that names more faces than there are.
TEST(Passes, bandsGiveWhatTheWholeFrameGives) {
  constexpr int kWidth = 43, kHeight = 31;
  std::mt19937 random(1);
  LabSkin skin = measuredSkin();
  skin.states[1] = {.targetA = 10, .targetB = 5, .skinL = 70, .targetL = 75, .skinA = 14, .skinB = 20};
  for (LabFace& face : skin.states) setToneLimits(face);
  skin.states[0].lightMapLevel = 16, skin.states[0].toneLevel = 60;
  skin.states[1].lightMapLevel = 8, skin.states[1].toneLevel = 30;
  skin.states[0].hasHistograms = true;
  skin.states[0].histogramL[60] = skin.states[0].histogramC[20] = 100;
  const auto randomBlock = [&](int width, int height) {
    OwnedBlock block = testing::filledBlock(width, height, 0);
    testing::fillRandom(plane(*block), random);
    return block;
  };
  const OwnedBlock color = randomBlock(20, 16), tone = randomBlock(kWidth, kHeight), lift = randomBlock(7, 9);
  const SkinLightMap map = {randomBlock(21, 15), randomBlock(21, 15)};
  const LabFrame frame = {
      .wanted = kParams, .lMask = tone.get(), .abMask = color.get(), .brightenMask = lift.get(), .lightMap = &map};
  const auto run = [&](const LabPlanes& band, int top) {
    // `top` tells the passes which rows of the masks belong to the band; with 0 for each band they
    // would all read the first rows.
    const FramePart place = {.top = top, .width = kWidth, .frameWidth = kWidth, .frameHeight = kHeight};
    shadeSkin(skin, frame, band, place);
    brightenSkin(skin, frame, band, place);
    recolorSkin(skin, frame, band, place);
  };

  // One face brings in shading, two the map of faces, whose value 2 then names none of them.
  for (const int faces : {1, 2}) {
    skin.count = faces;
    if (faces > 1) {
      skin.faceMap = randomBlock(13, 11);
      for (int y = 0; y < 11; ++y)
        for (int x = 0; x < 13; ++x) plane(*skin.faceMap).row(y)[x] %= 3;
    }
    Picture whole(kWidth, kHeight), inBands(kWidth, kHeight);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        whole.l.at(x, y) = inBands.l.at(x, y) = static_cast<float>(random() % 1001) / 10;
        whole.a.at(x, y) = inBands.a.at(x, y) = static_cast<float>(random() % 600) / 10 - 30;
        whole.b.at(x, y) = inBands.b.at(x, y) = static_cast<float>(random() % 600) / 10 - 30;
      }
    run(whole.planes(), 0);
    // The last band has a single row, as 31 is 5 * 6 + 1.
    for (int top = 0; top < kHeight; top += 6) {
      const int end = std::min(top + 6, kHeight);
      const LabPlanes planes = inBands.planes();
      run({planes.l.rows(top, end), planes.a.rows(top, end), planes.b.rows(top, end)}, top);
    }
    EXPECT_TRUE(whole == inBands) << faces;
    EXPECT_TRUE(whole.l.intact() && whole.a.intact() && whole.b.intact());
  }
}

}  // namespace
}  // namespace kelo
