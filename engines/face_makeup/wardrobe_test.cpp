/*
 * Drives the wardrobe through the engine's public calls and judges it mostly by what gets painted,
 * since the stored templates can't be read from there. Most tests hand over drawn templates, set a
 * level and compare the changes of luma that paint() returns. Equal changes show that the wardrobe
 * kept its contents, and a minimum sum shows that something was painted at all. Each wish() passes
 * a parameter set in which all other levels are 0.
 */
#include "engines/face_makeup/wardrobe.h"

#include <algorithm>
#include <fstream>

#include "engines/face_makeup/samples/template_writer.h"
#include "engines/face_makeup/templates/template_set.h"
#include "engines/face_makeup/testing/makeup.h"
#include "testing/log_capture.h"
#include "testing/new_image.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::sum;
using testing::TestEngine;

TEST(Wardrobe, DamagedTemplatesAreRefusedAndOthersStay) {
  Portrait portrait(600, 660);
  TestEngine engine;
  engine.wear(kMakeupLipColor, &MakeupParam::iLip);
  const int64_t before = sum(engine.paint(portrait));
  // No artwork, rows too short for their pixels, a wrong format, and a table that is switched on
  // but doesn't fit.
  const std::function<void(MakeupTemplate&)> damages[] = {
      [](MakeupTemplate& t) { t.pTemplImg = nullptr; },
      [](MakeupTemplate& t) { t.pTemplImg->pi32Pitch[0] = 8; },
      [](MakeupTemplate& t) { t.pTemplImg->u32PixelArrayFormat = kPixelGray; },
      [](MakeupTemplate& t) { t.iLutEnable = 1; },
  };
  for (const auto& damage : damages) {
    // Drawn anew for each damage, so that they don't add up. The second template is hit, which a
    // check of the first alone would miss.
    DrawnMakeup makeup(kMakeupLipColor);
    damage(makeup.templates()[1]);
    EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, makeup.templates().data(), 2), kInvalidValue);
  }
  EXPECT_EQ(sum(engine.paint(portrait)), before);
}

TEST(Wardrobe, ArtworkThatIsTooLargeIsLeftOut) {
  Portrait portrait(600, 660);
  TestEngine engine;
  ASSERT_EQ(engine.take(kMakeupLipColor), kOk);
  // All levels are up from the start, so an iris or blush that got in would show at once.
  const MakeupParam all = {.iIris = 100, .iBlush = 100, .iLip = 100};
  KELOFM_SetParam(engine, &all, -1);
  const int64_t withLips = sum(engine.paint(portrait));

  DrawnMakeup lips(kMakeupLipColor), iris(kMakeupIris), blush(kMakeupBlush);
  OwnedImage large;
  ASSERT_TRUE(large.create(nullptr, 401, 560, kPixelBGRA).ok());
  fillPlane(plane(*large), 255);
  // 401 x 560 is one column more than allowed. One lip template and one of the iris get it, and
  // the other of each pair has to go too, which leaves nothing to store.
  lips.templates()[0].pTemplImg = iris.templates()[1].pTemplImg = large.get();
  std::vector<MakeupTemplate> set = lips.templates();
  set.insert(set.end(), iris.templates().begin(), iris.templates().end());
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, set.data(), static_cast<uint32_t>(set.size())), kInvalidValue);
  EXPECT_EQ(sum(engine.paint(portrait)), withLips);
  // Now one type fits, so the call succeeds. The earlier lips stay and the blush is painted in
  // addition.
  set.push_back(blush.templates()[0]);
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, set.data(), static_cast<uint32_t>(set.size())), kOk);
  EXPECT_GT(sum(engine.paint(portrait)), withLips);
  // An empty set brings nothing and takes nothing away.
  const int64_t withBlush = sum(engine.paint(portrait));
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, set.data(), 0), kOk);
  EXPECT_EQ(sum(engine.paint(portrait)), withBlush);
  // What a head in three dimensions wears is larger, and no fault of a look.
  const testing::LogCapture log;
  MakeupTemplate lashes = blush.templates()[0];
  lashes.iType = kMakeup3DEyelash;
  lashes.pTemplImg = large.get();
  // The type has no flat kind, so the set counts as done without a stored template or a line in
  // the log.
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, &lashes, 1), kOk);
  EXPECT_TRUE(log.lines().empty());
}

TEST(Wardrobe, TemplatesOfUnknownTypesLeaveTheOthersTheirEffect) {
  Portrait portrait(600, 660);
  TestEngine usual, damaged;
  usual.wear(kMakeupBlush, &MakeupParam::iBlush);
  DrawnMakeup blush(kMakeupBlush);
  std::vector<MakeupTemplate> set = blush.templates();
  for (const int32_t type : {-1, 0x7FFFFFFF}) {
    // Shares the artwork of the blush, so only the type sets it apart.
    set.push_back(set[0]);
    set.back().iType = type;
  }
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(damaged, set.data(), static_cast<uint32_t>(set.size())), kOk);
  damaged.wish(&MakeupParam::iBlush, 100);
  EXPECT_EQ(damaged.paint(portrait), usual.paint(portrait));
}

TEST(Wardrobe, IsHeavyWhileOneOfItsTemplatesIs) {
  TestEngine engine;
  const auto isHeavy = [&] {
    // Neither of the expected answers, so a call that writes nothing is noticed.
    int32_t answer = -1;
    EXPECT_EQ(KELOFM_IsHeavyMakeup(engine, &answer), kOk);
    return answer;
  };
  EXPECT_EQ(isHeavy(), 0);
  const struct {
    MakeupTemplateType type;
    int last;  // of the type's templates
    // The cases build on each other in one engine. Light lips give 0, and lips whose last template
    // is heavy give 1. Light blush still gives 1, because the lips stay, until light lips replace
    // them and it is 0 again.
    int expected;
  } kCases[] = {{kMakeupLipColor, 0, 0}, {kMakeupLipColor, 1, 1}, {kMakeupBlush, 0, 1}, {kMakeupLipColor, 0, 0}};
  for (const auto& [type, last, expected] : kCases) {
    DrawnMakeup makeup(type);
    for (MakeupTemplate& templ : makeup.templates()) templ.iIsHeavyMakeUp = 0;
    makeup.templates().back().iIsHeavyMakeUp = last;
    ASSERT_EQ(KELOFM_UpdateMakeupTemplate(engine, makeup.templates().data(), TestEngine::size(makeup)), kOk);
    EXPECT_EQ(isHeavy(), expected) << type;
  }
}

TEST(Wardrobe, ACallersClipStaysWhenTheEyelightComesLater) {
  Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  TestEngine engine;
  DrawnMakeup clip(kMakeupIrisClip);
  // The colour marks the caller's clip. A built-in one would have the same type and so push it
  // out, and makeEyelightClip sets no colour.
  for (MakeupTemplate& templ : clip.templates()) templ.iType = kMakeupEyelightClip, templ.uColor = 77;
  ASSERT_EQ(KELOFM_UpdateMakeupTemplate(engine, clip.templates().data(), 2), kOk);
  engine.wear(kMakeupEyelight, &MakeupParam::iEyelight);
  ASSERT_EQ(KELOFM_PreCalcPoints(engine, 600, 660, &outlines, 0, nullptr), kOk);
  const MakeupDeformOutput output = engine.output();
  ASSERT_EQ(output.iEntryNum, 4);
  EXPECT_EQ(output.pEntries[0].uColor, 77u);
}

TEST(Wardrobe, VersionsOfGlitterTakeTurnsInOneArtwork) {
  Portrait portrait(600, 660);
  DrawnMakeup glitter(kMakeupBling);
  std::vector<OwnedImage> stacked;
  for (MakeupTemplate& templ : glitter.templates()) {
    const VImage& drawn = *templ.pTemplImg;
    // Twice as high: the drawing lies in the upper half and the lower half stays empty, so the
    // second version paints nothing.
    VImage& both = *stacked.emplace_back(testing::newImage(drawn.i32Width, 2 * drawn.i32Height, kPixelBGRA));
    fillPlane(plane(both), 0);
    copyPlanes(drawn, imagePart(both, 0, 0, drawn.i32Width, drawn.i32Height));
  }
  for (size_t i = 0; i < stacked.size(); ++i) {
    glitter.templates()[i].pTemplImg = stacked[i].get();
    glitter.templates()[i].iImgNum = 2;
    glitter.templates()[i].iTempLoopNum = 3;
  }
  TestEngine engine;
  ASSERT_EQ(KELOFM_UpdateMakeupTemplate(engine, glitter.templates().data(), 3), kOk);
  engine.wish(&MakeupParam::iBling, 100);
  const int64_t first = sum(engine.paint(portrait));
  EXPECT_GT(first, 500);
  // Each version lasts three frames. Frames 0 to 2 show the drawing, 3 to 5 the empty half, where
  // frame / 3 is 1, and frame 6 starts over with the drawing.
  for (int frame = 1; frame < 7; ++frame) EXPECT_EQ(sum(engine.paint(portrait)), frame / 3 == 1 ? 0 : first) << frame;
}

TEST(Wardrobe, ArtworkThatNamesNoWayToMergeIsNotPainted) {
  Portrait portrait(600, 660);
  TestEngine engine;
  DrawnMakeup shadow(kMakeupEyeshadow);
  for (MakeupTemplate& templ : shadow.templates()) templ.iMergeType = 0;
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(engine, shadow.templates().data(), TestEngine::size(shadow)), kOk);
  EXPECT_EQ(engine.take(kMakeupLipColor), kOk);
  const MakeupParam both = {.iEyeshadow = 100, .iLip = 100};
  KELOFM_SetParam(engine, &both, -1);
  const std::vector<int> changes = engine.paint(portrait);
  EXPECT_GT(sum(changes), 500);
  // Takes the eyeshadow's level back to 0. If the picture stays the same, the eyeshadow had no
  // part in it before.
  engine.wish(&MakeupParam::iLip, 100);
  EXPECT_EQ(engine.paint(portrait), changes);
}

TEST(Wardrobe, EachWayToMergePaintsAnotherPicture) {
  Portrait portrait(200, 220);
  const VOUTLINES outlines = portrait.outlines();
  std::vector<std::vector<uint8_t>> painted;
  for (int way = kMakeupMultiply; way <= kMakeupFacialDark; ++way) {
    // The values between these two are no ways to merge that this test covers.
    if (way > kMakeupColor && way < kMakeupFacialLight) continue;
    TestEngine engine;
    DrawnMakeup shadow(kMakeupEyeshadow);
    for (MakeupTemplate& templ : shadow.templates()) templ.iMergeType = way;
    ASSERT_EQ(KELOFM_UpdateMakeupTemplate(engine, shadow.templates().data(), TestEngine::size(shadow)), kOk);
    engine.wish(&MakeupParam::iEyeshadow, 100);
    testing::GuardedImage image = portrait.nv21(0);
    ASSERT_EQ(KELOFM_PreMakeup(engine, image.get(), &outlines), kOk);
    // Source and target are the same image, so the result is painted in place.
    ASSERT_EQ(KELOFM_RunMakeup(engine, image.get(), image.get()), kOk);
    std::vector<uint8_t> pixels(image->ppu8Plane[0], image->ppu8Plane[0] + 200 * 220);
    // Chroma counts as well: 44000 bytes of luma and 22000 of chroma, so ways that differ only in
    // colour are told apart.
    pixels.insert(pixels.end(), image->ppu8Plane[1], image->ppu8Plane[1] + 200 * 110);
    EXPECT_EQ(std::ranges::count(painted, pixels), 0) << "way " << way;
    painted.push_back(std::move(pixels));
  }
}

TEST(Wardrobe, MakeupFromADocumentIsPaintedAsItWasDrawn) {
  Portrait portrait(600, 660);
  const testing::TempFolder folder;
  DrawnMakeup drawn(kMakeupEyeshadow);
  std::string list;
  for (const MakeupTemplate& templ : drawn.templates()) {
    // The length of the list so far is the file's name. It starts at 0 and grows with each path,
    // so no name comes twice.
    const std::string path = folder.file(std::to_string(list.size()) + ".png");
    const std::vector<uint8_t> png = pngOf(*templ.pTemplImg);
    std::ofstream(path, std::ios::binary) << std::string(png.begin(), png.end());
    list += (list.empty() ? "\"" : ", \"") + path + "\"";
  }
  const std::string text =
      R"({"Eyeshadow": {"TempNumber": 2, "Enable": 1, "MergeType": ["MULTIPLY", "MULTIPLY"], "TempList": [)" + list +
      "]}}";
  MakeupTemplateSet set = {};
  ASSERT_EQ(KELOFM_CreateMakeupTemplateFromJson(text.c_str(), &set), kOk);
  // Copies the pointers and frees them at the end of the test. `set` still points to the same
  // templates and may be read until then, but not released again.
  const TemplateSet owner(set);

  TestEngine described, usual;
  EXPECT_EQ(KELOFM_UpdateMakeupTemplate(described, set.pTemplates, static_cast<uint32_t>(set.iTemplateNum)), kOk);
  EXPECT_EQ(usual.take(kMakeupEyeshadow), kOk);
  for (TestEngine* engine : {&described, &usual}) engine->wish(&MakeupParam::iEyeshadow, 100);
  const std::vector<int> changes = described.paint(portrait);
  // Without this, two engines that both paint nothing would pass as equal.
  EXPECT_GT(sum(changes), 500);
  EXPECT_EQ(changes, usual.paint(portrait));
}

}  // namespace
}  // namespace kelo
