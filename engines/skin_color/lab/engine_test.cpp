/*
 * Runs the Lab engine on drawn portraits, from measuring to the corrected picture, and through its
 * C interface. measureSkin comes first and fills a LabSkin, the light map is made from that, and
 * LabPicture corrects with both and writes back. The first tests look at colours, at which face
 * owns a pixel and at the light map; the later ones keep a preview handle over many frames, check
 * status codes and let memory run out. Many expectations are bounds rather than exact values.
 */
#include "engines/skin_color/lab/measure.h"

#include <gtest/gtest.h>

#include "engines/skin_color/common/test_faces.h"
#include "engines/skin_color/lab/document.h"
#include "engines/skin_color/lab/light_map.h"
#include "engines/skin_color/lab/test_picture.h"
#include "kelo/skin_color_lab.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"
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
  // The mean is taken in Lab. At least one pixel of the mask has to be 255, or the division is 0
  // by 0.
  const LabPicture picture(rgb);
  LabColor sum = {};
  float count = 0;
  for (int y = 0; y < rgb.i32Height; ++y)
    for (int x = 0; x < rgb.i32Width; ++x) {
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
    ASSERT_TRUE(OSCHLAB_GetWarpLTemplFaces(nullptr, skin, faces, 360, 400, *portrait.skin, map).ok());

    // The correction is written back into the portrait, so the picture before it is drawn and
    // tinted a second time.
    const Portrait before = [&] {
      Portrait copy(360, 400);
      tint(*copy.rgb, light);
      return copy;
    }();
    LabPicture picture(*portrait.rgb);
    picture.correct(skin,
                    {.wanted = kWanted, .lMask = portrait.skin.get(), .abMask = portrait.skin.get(), .lightMap = &map});
    picture.writeBack();

    const SkinColorLabFaceState& face = skin.states[0];
    const LabColor was = meanOf(*before.rgb, *portrait.skin), is = meanOf(*portrait.rgb, *portrait.skin);
    EXPECT_LT(was.distanceTo(face.fSkinA, face.fSkinB), 3) << "the skin was measured";
    // At least 30 percent of the distance to the target has to be gone, and the next bound sees to
    // it that the colour isn't just washed out.
    EXPECT_LT(is.distanceTo(face.fTargetA, face.fTargetB), 0.7f * was.distanceTo(face.fTargetA, face.fTargetB));
    EXPECT_GT(is.chroma(), 0.7f * was.chroma()) << "grey";
    EXPECT_GE(is.l, was.l - 0.5f);
    EXPECT_LT(is.l, was.l + 10);
    // Outside of the mask nothing should be corrected, but a channel may still change by up to 2,
    // which leaves room for rounding on the way to Lab and back.
    int largest = 0;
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
  // The people map has half the size of the picture, so its pixel x, y is looked up at 2x, 2y of
  // the skin mask; x below 125 is the first person.
  OwnedBlock people = testing::filledBlock(250, 160, 0);
  for (int y = 0; y < 160; ++y)
    for (int x = 0; x < 250; ++x)
      if (plane(*portrait.skin).row(2 * y)[2 * x] > 128) plane(*people).row(y)[x] = x < 125 ? 127 : 5;
  // The arm has the second person's label in the first one's half, yet the nose tip there still
  // has to belong to face 0.
  fillPlane(plane(*people).part(40, 60, 60, 7), 5);  // somebody's arm

  std::array<SkinColorParam, LabSkin::kStates> params;
  params.fill(kSkinColorLabDefaults);
  // With all levels at 0 the second face has its own skin for a target, and its cheek mustn't
  // change below.
  params[1].iLevelH = params[1].iLevelS = params[1].iLevelV = 0;
  LabSkin skin;
  float target = 0;
  // The second run measures into the same LabSkin, which by then holds the first result; nothing
  // of it may show in the new one.
  for (int run = 0; run < 2; ++run) {
    ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin), plane(*people)}, params, skin).ok());
    EXPECT_EQ(skin.count, 3);
    for (int i = 0; i < 2; ++i) {
      const OutlinePoint noseTip = faces[i].points[102];
      EXPECT_EQ(plane(*skin.faceMap).row(noseTip.y / 2)[noseTip.x / 2], i);
    }
    EXPECT_FLOAT_EQ(skin.states[1].fTargetB, skin.states[1].fSkinB);
    EXPECT_EQ(run == 0 ? skin.states[0].fTargetB : target, skin.states[0].fTargetB) << "the second photo differs";
    target = skin.states[0].fTargetB;
  }

  const LabPicture before(*portrait.rgb);
  LabPicture after(*portrait.rgb);
  after.correct(skin, {.wanted = params, .lMask = portrait.skin.get(), .abMask = portrait.skin.get()});
  const auto change = [&](const Face& face, PlaneOf<float> LabPlanes::*channel) {
    const OutlinePoint wing = face.points[66];
    const int x = (face.points[3].x + wing.x) / 2;  // on the cheek
    return (after.lab.*channel).row(wing.y)[x] - (before.lab.*channel).row(wing.y)[x];
  };
  EXPECT_GT(change(faces[0], &LabPlanes::l), 1);
  EXPECT_LT(change(faces[0], &LabPlanes::b), -2);
  EXPECT_NEAR(change(faces[1], &LabPlanes::l), 0, 0.01);
  EXPECT_NEAR(change(faces[1], &LabPlanes::b), 0, 0.01);
}

// A big face in front of small ones, of which the last two share a colour.
TEST(SkinColorLab, givesPeopleWhoShareALabelTheNearestFacesColour) {
  Portrait portrait(900, 400,
                    {{{150, 190}, 240}, {{350, 120}, 80}, {{500, 120}, 80}, {{650, 120}, 80}, {{800, 120}, 80}});
  const std::vector<Face> faces = facesOf(portrait);
  std::array<SkinColorParam, LabSkin::kStates> params;
  params.fill(kSkinColorLabDefaults);
  LabSkin skin;
  const SkinScene scene = {*portrait.rgb, faces, maskOf(*portrait.skin), plane(*portrait.person)};
  ASSERT_TRUE(measureSkin(scene, params, skin).ok());
  EXPECT_EQ(skin.count, 4);
  const auto ownerAt = [&](int x, int y) { return int{plane(*skin.faceMap).row(y)[x]}; };
  for (int i = 0; i < 5; ++i) {
    const OutlinePoint chin = faces[i].points[9];
    // Owner 3 is the last there is: faces 3 and 4 and the background share it.
    EXPECT_EQ(ownerAt(chin.x, chin.y), std::min(i, 3));
  }
  // The pixel is about 112 from the middle of the big face and 103 from that of the small one, so
  // going by the nearest middle would pick the wrong owner.
  EXPECT_EQ(ownerAt(260, 170), 0) << "the big face's cheek, nearer to the small one's middle";
  EXPECT_EQ(ownerAt(2, 2), 3) << "the background";

  // Now only two faces are to be corrected. The three bystanders are known, but all of them get
  // the one owner after those two.
  const Faces retouched(faces.data(), 2), bystanders(faces.data() + 2, 3);
  ASSERT_TRUE(measureSkin({.image = *portrait.rgb,
                           .faces = retouched,
                           .skin = maskOf(*portrait.skin),
                           .people = plane(*portrait.person),
                           .bystanders = bystanders},
                          params, skin)
                  .ok());
  for (int i = 0; i < 5; ++i) {
    const OutlinePoint chin = faces[i].points[9];
    EXPECT_EQ(ownerAt(chin.x, chin.y), std::min(i, 2));
  }
}

TEST(SkinColorLab, passesOverAFaceWithoutAKnownOutline) {
  Portrait portrait(600, 300, {{{150, 150}, 120}, {{450, 150}, 120}});
  std::vector<Face> faces = facesOf(portrait);
  // The second face is measured alone, then beside a first one without points. It has to come out
  // the same and at place 0, since a face that is passed over takes no state.
  LabSkin alone, beside;
  ASSERT_TRUE(measureSkin({*portrait.rgb, {&faces[1], 1}, maskOf(*portrait.skin)}, kWanted, alone).ok());
  faces[0].setPoints({});
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, kWanted, beside).ok());
  EXPECT_EQ(beside.states[0].fSkinA, alone.states[0].fSkinA);
  EXPECT_EQ(beside.states[0].fTargetA, alone.states[0].fTargetA);
  EXPECT_EQ(beside.states[0].lLabHist, 1);
}

// A confidence of 0.6 halves the zoom, and a target darker than the skin makes both level and zoom
// 0 rather than negative.
TEST(SkinColorLab, brightensNoFurtherThanWantedAndUncertainFacesLess) {
  Portrait portrait(300, 320);
  std::vector<Face> faces = facesOf(portrait);
  SkinColorParam param = kSkinColorLabDefaults;
  LabSkin skin;
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  EXPECT_GT(skin.states[0].lToneLevel, 20);
  EXPECT_GT(skin.zooms[0], 0.9f);

  faces[0].confidences[0] = 0.6f;
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  EXPECT_NEAR(skin.zooms[0], 0.5f, 0.01f);

  param.fTargetV = 0.5f;  // darker than the skin is
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, {&param, 1}, skin).ok());
  EXPECT_EQ(skin.states[0].lToneLevel, 0);
  EXPECT_EQ(skin.zooms[0], 0);
}

TEST(SkinColorLab, aPhotoWithoutSkinStaysAsItIs) {
  Portrait portrait(300, 320);
  const std::vector<Face> faces = facesOf(portrait);
  LabSkin skin;
  // A measurement that works comes first, so that the count of 0 further down shows that a failure
  // clears the old result.
  ASSERT_TRUE(measureSkin({*portrait.rgb, faces, maskOf(*portrait.skin)}, kWanted, skin).ok());
  EXPECT_EQ(skin.count, 1);
  const OwnedBlock none = testing::filledBlock(10, 10, 0);
  EXPECT_FALSE(measureSkin({*portrait.rgb, faces, maskOf(*none)}, kWanted, skin).ok());
  EXPECT_EQ(skin.count, 0);
  EXPECT_FALSE(measureSkin({*portrait.rgb, {}, maskOf(*portrait.skin)}, kWanted, skin).ok());

  // A box serves too, when there are no landmarks.
  Face box;
  box.box = portrait.faces().pRects[0];
  ASSERT_TRUE(measureSkin({*portrait.rgb, {&box, 1}, maskOf(*portrait.skin)}, kWanted, skin).ok());
  EXPECT_GT(skin.states[0].fSkinL, 50);
  // With a box alone this is 0, while a face with landmarks gives 1 in an earlier test.
  EXPECT_EQ(skin.states[0].lLabHist, 0);
}

TEST(LightMap, keepsToTheMaskAndToRealFaces) {
  Portrait portrait(300, 320);
  std::vector<Face> faces = facesOf(portrait);
  LabSkin skin;
  // Only the zooms of the skin are filled, not its states: they scale the weight, so that half a
  // zoom gives 127 where a full one gives 255.
  const auto mapFor = [&](float zoom) {
    skin.zooms.fill(zoom);
    SkinLightMap map;
    EXPECT_TRUE(OSCHLAB_GetWarpLTemplFaces(nullptr, skin, faces, 300, 320, *portrait.skin, map).ok());
    return map;
  };
  const SkinLightMap map = mapFor(1), half = mapFor(0.5f);
  const OutlinePoint nose = faces[0].points[102];
  EXPECT_EQ(plane(*map.weight).row(nose.y)[nose.x], 255);
  EXPECT_EQ(plane(*half.weight).row(nose.y)[nose.x], 127);
  EXPECT_GT(plane(*map.light).row(nose.y)[nose.x], 130);
  for (int y = 0; y < 320; ++y)
    for (int x = 0; x < 300; ++x) ASSERT_LE(plane(*map.weight).row(y)[x], plane(*portrait.skin).row(y)[x]);

  // mapFor holds faces by reference, so the next map sees the moved eye. The face then gets no
  // weight at its nose, even with a zoom of 1.
  faces[0].points[45] = {0, 0};  // an eye outside of the face
  const SkinLightMap none = mapFor(1);
  EXPECT_EQ(plane(*none.weight).row(nose.y)[nose.x], 0);
}

// An empty document passes and keeps the 1, while a section that is switched off sets it to 0.
TEST(Document, isRefusedWhenItAsksForMoreThanThereIs) {
  EXPECT_EQ(skinColorLabConfig().TemplNumber, 1);
  SkinColorLabConfig config = {.TemplNumber = 1};
  for (const char* text : {"{", R"({"SkinColorLab": {"Enable": true, "TemplNumber": 5}})",
                           R"({"SkinColorLab": {"Enable": true, "ImgFormat": "nv21"}})"})
    EXPECT_FALSE(OSCHLAB_ParseSkinColorLabJson(text, config).ok()) << text;
  EXPECT_TRUE(OSCHLAB_ParseSkinColorLabJson("{}", config).ok());
  EXPECT_EQ(config.TemplNumber, 1);
  EXPECT_TRUE(OSCHLAB_ParseSkinColorLabJson(R"({"SkinColorLab": {"Enable": false}})", config).ok());
  EXPECT_EQ(config.TemplNumber, 0);
}

// Keeps one handle over many frames, for results that depend on the frames before. Members are
// initialised in their order and before the constructor's body, so frame and outlines can be made
// from portrait, and param has the defaults before its target is raised.
class Preview : public ::testing::Test {
 protected:
  Preview() {
    EXPECT_EQ(OSCHLAB_Create(&handle, 1), 0);
    param.fTargetV = 1;
    EXPECT_EQ(OSCHLAB_SetPreviewParam(handle, &param), 0);
  }
  ~Preview() override { OSCHLAB_Release(handle); }

  SkinColorLabOutputParam show(const VOUTLINES* outlines) {
    EXPECT_EQ(OSCHLAB_Preprocess(handle, frame.get(), outlines, nullptr, nullptr), 0);
    SkinColorLabOutputParam output;
    EXPECT_EQ(OSCHLAB_GetOutputParam(handle, &output), 0);
    return output;
  }

  Portrait portrait{300, 320};
  testing::GuardedImage frame = portrait.nv21();
  VOUTLINES outlines = portrait.outlines();
  SkinColorParam param = kSkinColorLabDefaults;
  SkinColorLabHandle* handle = nullptr;
};

// Steps of at most 0.14 need at least 8 frames to reach 1, and 40 have to be enough to reach it
// exactly.
TEST_F(Preview, fadesInAndFollowsTheBrightnessSlider) {
  float factor = 0;
  SkinColorLabOutputParam output;
  for (int i = 0; i < 40; ++i) {
    output = show(&outlines);
    EXPECT_LE(output.fLevelFactor, factor + 0.14f) << i;
    factor = output.fLevelFactor;
  }
  EXPECT_EQ(factor, 1);
  const int bright = output.iLevelL;
  EXPECT_GT(bright, 20);

  // The slider drops to 0 at once, but the level may move by no more than a quarter of its first
  // height and 1 per frame: from 24, by 7.
  param.iLevelV = 0;
  for (int i = 0; i < 80; ++i) {
    ASSERT_EQ(OSCHLAB_SetPreviewParam(handle, &param), 0);
    const int level = output.iLevelL;
    output = show(&outlines);
    EXPECT_LE(std::abs(output.iLevelL - level), bright / 4 + 1) << i;
  }
  EXPECT_LE(output.iLevelL, 1);

  // Null outlines stand for frames without a face, over which the factor has to fall back to
  // exactly 0.
  for (int i = 0; i < 40; ++i) output = show(nullptr);
  EXPECT_EQ(output.fLevelFactor, 0);
}

// A handle made with 0 is for photos, so both preview calls give -1. Without outlines and boxes
// the status is 2, as it is with 94 points a face, while 121 points give 3.
TEST(Interface, refusesWhatItCannotMeasure) {
  Portrait portrait(300, 320);
  VOUTLINES outlines = portrait.outlines();
  const VFACES boxes = portrait.faces();
  SkinColorLabHandle* handle = nullptr;
  ASSERT_EQ(OSCHLAB_Create(&handle, 0), 0);
  SkinColorParam param;
  SkinColorLabOutputParam output;
  EXPECT_EQ(OSCHLAB_GetDefaultParam(handle, &param), 0);
  EXPECT_EQ(param.iSkinShadingLevel, 75);
  EXPECT_EQ(OSCHLAB_SetPreviewParam(handle, &param), -1);
  EXPECT_EQ(OSCHLAB_GetOutputParam(handle, &output), -1);

  const VImage* image = portrait.rgb.get();
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 0);
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, nullptr, nullptr, &boxes), 0);
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, nullptr, nullptr, nullptr), 2);
  EXPECT_EQ(OSCHLAB_Preprocess(nullptr, image, &outlines, nullptr, nullptr), -1);
  outlines.iOutlineNumOneFace = 121;
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 3);
  outlines.iOutlineNumOneFace = 94;
  EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 2);

  VImage skin;
  outlines = portrait.outlines();
  ASSERT_EQ(OSCHLAB_GetSkinSegMask(handle, image, &outlines, &skin), 0);
  EXPECT_EQ(skin.i32Width, 320);
  EXPECT_EQ(skin.u32PixelArrayFormat, kPixelGray);
  OSCHLAB_Release(handle);
}

TEST(Interface, tellsOfFramesThatNoCameraDelivers) {
  Portrait portrait(300, 320);
  testing::GuardedImage nv21 = portrait.nv21();
  const VOUTLINES outlines = portrait.outlines();
  SkinColorLabHandle* handle = nullptr;
  ASSERT_EQ(OSCHLAB_Create(&handle, 0), 0);
  // Both formats are measured, but the one that isn't NV21 also has to leave exactly one such line
  // in the log, as the comparison gives 0 or 1.
  for (const VImage* image : {nv21.get(), portrait.rgb.get()}) {
    const testing::LogCapture log;
    EXPECT_EQ(OSCHLAB_Preprocess(handle, image, &outlines, nullptr, nullptr), 0);
    EXPECT_EQ(log.count("Input image's format is WRONG!!"), image != nv21.get());
  }
  OSCHLAB_Release(handle);
}

TEST(Interface, reportsWhenMemoryRunsOut) {
  Portrait portrait(100, 120);
  const VOUTLINES outlines = portrait.outlines();
  const VImage skin = VBlk2Img(portrait.skin.get());
  // Goes the whole road through the interface, skips the steps after the first status that isn't
  // kOk and hands that status back. Release is called after any outcome, a failed Create too.
  const auto measure = [&](int32_t isVideo, VImage& mask) {
    SkinColorLabHandle* handle = nullptr;
    int32_t status = OSCHLAB_Create(&handle, isVideo);
    if (status == kOk && isVideo) status = OSCHLAB_SetPreviewParam(handle, &kSkinColorLabDefaults);
    if (status == kOk) status = OSCHLAB_Preprocess(handle, portrait.rgb.get(), &outlines, &skin, nullptr);
    if (status == kOk) status = OSCHLAB_GetSkinSegMask(handle, portrait.rgb.get(), &outlines, &mask);
    OSCHLAB_Release(handle);
    return status;
  };
  VImage mask;
  for (const int32_t isVideo : {0, 1}) {
    // The first run has all of its memory, so a failure below can only come from what is taken
    // away.
    ASSERT_EQ(measure(isVideo, mask), kOk);
    for (testing::FailingMemory memory; memory.nextRound();) {
      const int32_t result = memory.during([&] { return measure(isVideo, mask); });
      // A round in which no allocation failed has to succeed; in the others the failure has to
      // come out as kOutOfMemory, whichever step it hit.
      EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
    }
  }
}

}  // namespace
}  // namespace kelo
