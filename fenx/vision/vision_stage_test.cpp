/*
 * Runs VisionStage against a vision library that answers from a script, and checks what ends up in
 * context_.vision. A test writes script lines such as faces, outlines and failures, then sends a
 * new frame through the steps with look(), or calls single steps itself. The stage remembers which
 * steps have succeeded on a frame, so a test that changes the script and calls steps itself ends
 * the frame first, unless that memory is what it checks.
 */
#include "fenx/vision/vision_stage.h"

#include <gmock/gmock.h>

#include "engines/face_lrot/eye_regions.h"
#include "engines/face_lrot/testing/drawn_eyes.h"
#include "fenx/testing/frame_channels.h"
#include "fenx/vision/testing/vision.h"

// The caller's allocator comes through here, so that it can run out.
static bool isMemoryShort = false;
// The linker's --wrap option sends calls of a symbol to __wrap_ plus its name and keeps the real
// function under __real_. The rest is the mangled name of oqe::MemAlloctor::malloc(unsigned long),
// so a change of its signature needs both names changed. As it is a member function, the object
// comes as the first argument.
extern "C" void* __real__ZN3oqe11MemAlloctor6mallocEm(oqe::MemAlloctor* allocator, size_t size);
extern "C" void* __wrap__ZN3oqe11MemAlloctor6mallocEm(oqe::MemAlloctor* allocator, size_t size) {
  return isMemoryShort ? nullptr : __real__ZN3oqe11MemAlloctor6mallocEm(allocator, size);
}

namespace kelo {
namespace {

using ::testing::ElementsAre;
using ::testing::ElementsAreArray;

class VisionStageTest : public VisionTest {
 protected:
  VisionStageTest() { stage_.create({}); }
  void look() { VisionTest::look(stage_); }

  // Keeps a reference to context_, which belongs to the base class and so is built before the
  // stage and destroyed after it.
  VisionStage stage_{context_};
};

// Left, top, right and bottom in the 800 x 1000 picture. The line break at the end lets tests
// append further script lines.
constexpr char kOneFace[] = "face 300 300 500 500\n";

TEST_F(VisionStageTest, eachFrameHasItsOwnFaces) {
  script_.write("face 100 100 200 200\nface 500 300 700 500\nattributes 0 3 0\npose 10 -20 5");
  look();
  ASSERT_EQ(faces().count, 2);
  EXPECT_EQ(faces()[1].box.left, 500);
  EXPECT_EQ(faces()[1].points.count, 127);
  EXPECT_EQ(faces()[1].landmarks, 103);
  EXPECT_THAT(faces()[1].pose, ElementsAre(10, -20, 5));
  EXPECT_EQ(faces()[1].attributes.age, 4);
  EXPECT_EQ(faces()[1].attributes.gender, 0);
  EXPECT_TRUE(faces()[1].lips);
  // The body mask is 0 on people and 255 elsewhere; this place lies in the second face's box.
  EXPECT_EQ(sample(kSegBody, 600, 400), 0);

  // A detection before the frame serves the frame too.
  script_.write("face 10 10 110 110\nfail outline\nfail lip\nfail attributes");
  // Both steps have already succeeded on this frame, so the new script isn't asked: its failing
  // outline does no harm and its single face doesn't replace the two.
  EXPECT_TRUE(stage_.processOutline(frame_).ok());
  EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 0).ok());
  EXPECT_EQ(faces().count, 2);
  EXPECT_EQ(faces()[1].points.count, 127);

  // What isn't found this time isn't left over from the last.
  look();
  ASSERT_EQ(faces().count, 1);
  EXPECT_EQ(faces()[0].box.left, 10);
  EXPECT_EQ(faces()[0].points.count, 0);
  EXPECT_EQ(faces()[0].landmarks, 0);
  EXPECT_FALSE(faces()[0].lips);
  // The same place as above, now background, since the only face ends at 110.
  EXPECT_EQ(sample(kSegBody, 600, 400), 255);
}

TEST_F(VisionStageTest, masksTellPeopleFromTheRest) {
  script_.write(kOneFace);
  look();
  struct Part {
    const char* name;
    int x, y;
    int body, skin, hair, matting;
  };
  // Skin and hair are 255 where they are found, the body mask the other way round. The hair is
  // sampled above the face's box, which begins at y = 300.
  for (const Part& part : {Part{"cheek", 400, 420, 0, 255, 0, 255},
                           {"hair", 400, 230, 0, 0, 255, 255},
                           {"chest", 400, 800, 0, 0, 0, 255},
                           {"corner", 10, 10, 255, 0, 0, 0}}) {
    SCOPED_TRACE(part.name);
    EXPECT_EQ(sample(kSegBody, part.x, part.y), part.body);
    EXPECT_EQ(sample(kSegSkin, part.x, part.y), part.skin);
    EXPECT_EQ(sample(kSegHair, part.x, part.y), part.hair);
    const Mask matting = context_.vision->mask(kSegMatting);
    const VRECT& box = matting.area;
    ASSERT_EQ(matting.samples.width, box.right - box.left);
    // The matting mask covers only its area, so a place is first moved by the area's corner, and
    // one outside counts as 0.
    const bool inside = part.x >= box.left && part.x < box.right && part.y >= box.top && part.y < box.bottom;
    EXPECT_NEAR(inside ? matting.samples.row(part.y - box.top)[part.x - box.left] : 0, part.matting, 2);
  }
  EXPECT_EQ(context_.vision->matted.count, 2);  // face and head
}

TEST_F(VisionStageTest, findsTheSameGlassesInFramesOfEachFormat) {
  testing::Portrait portrait(600, 700);
  wearGlasses(portrait);
  script_.write(zapt::scriptOf(portrait));
  testing::GuardedImage nv21 = portrait.nv21();
  EyeRegions expected;
  // NV21 must stay first: its result is what the other formats are compared with.
  for (const uint32_t format : {kPixelNV21, kPixelNV12, kPixelI420, kPixelYV12, kPixelP010, kPixelGray}) {
    SCOPED_TRACE(pixelFormat(format).name);
    testing::GuardedImage image(format, 600, 700);
    testing::copyPicture(*nv21, *image);
    frame_.srcImg = VImage2VImageF(*image);
    look();
    EXPECT_TRUE(stage_.processFot(frame_).ok());
    ASSERT_EQ(faces().count, 1);
    const EyeRegions& glasses = faces()[0].glasses;
    EXPECT_THAT(glasses.labels, ElementsAre(kClearGlasses, kClearGlasses));
    if (format == kPixelNV21) expected = glasses;
    // A gray picture has no colour to go by, so only its labels have to agree, not the exact
    // points.
    if (format != kPixelGray) {
      EXPECT_THAT(glasses.points, ElementsAreArray(expected.points));
    }
  }
  EXPECT_EQ(log_.count("ozkflrot"), 0);
}

// Each case first fills the results with a good frame, then disturbs one answer in the next, so
// that anything left over would show.
TEST_F(VisionStageTest, aMissingAnswerLeavesItsResultsEmpty) {
  struct Case {
    const char* disturbance;
    Cause result;
    const char* message;
    Status (VisionStage::*step)(const KeloFenxProcParam&);
  };
  constexpr auto outline = &VisionStage::processOutline;
  constexpr auto lips = &VisionStage::processPortraitLipSeg;
  constexpr auto attributes = &VisionStage::processFaceAttrs;
  // "fail" gives no result at all and ends in kInvalid; "missing" gives a result without the
  // record and ends in kFailed. "invalid" marks only the face's own entry, so the step succeeds
  // and the face stays empty. Outline and pose are kept together: without a pose the points are
  // dropped too. Three lips for one face can't be matched, so none is taken.
  for (const Case& test :
       {Case{"fail outline", Cause::kInvalid, "zaptClientProcess kZAPTAbility4DetFaceOutline failed!", outline},
        {"missing outline", Cause::kFailed, "data is nullptr!", outline},
        {"fail outline\nfail pose", Cause::kInvalid, "zaptClientProcess kZAPTAbility4DetFaceOutline failed!", outline},
        {"invalid outline 0", Cause::kNone, nullptr, outline},
        {"fail pose", Cause::kInvalid, "zaptClientProcess kZAPTAbility4DetFacePose failed!", outline},
        {"missing pose", Cause::kFailed, "poseData is nullptr!", outline},
        {"invalid pose 0", Cause::kNone, nullptr, outline},
        {"fail lip", Cause::kInvalid, "zaptClientProcess kZAPTAbility4SegPortraitLip failed!", lips},
        {"missing lip", Cause::kFailed, "data is nullptr!", lips},
        {"count lip 3", Cause::kNone, "data->objNum != faceInfo.faceNum", lips},
        {"invalid lip 0", Cause::kNone, nullptr, lips},
        {"fail attributes", Cause::kInvalid, "zaptClientProcess kZAPTAbility4ClsFaceAttr failed!", attributes},
        {"missing attributes", Cause::kFailed, "data is nullptr!", attributes},
        {"invalid attributes 0", Cause::kNone, nullptr, attributes}}) {
    SCOPED_TRACE(test.disturbance);
    script_.write(kOneFace);
    look();
    EXPECT_TRUE(faces()[0].lips);
    EXPECT_EQ(faces()[0].attributes.statue, 0);
    // Without this the steps would count as done and the disturbed script would never be asked.
    stage_.endFrame();
    log_.clear();
    script_.write(std::string(kOneFace) + test.disturbance);
    EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 0).ok());
    EXPECT_EQ((stage_.*test.step)(frame_), Status(test.result));
    EXPECT_TRUE(!test.message || log_.count(test.message) == 1);
    EXPECT_EQ(faces().count, 1);
    EXPECT_EQ(faces()[0].points.count, 0);
    EXPECT_FALSE(faces()[0].lips);
    // Becomes 1 only when the library marks the face's attributes invalid; an answer that fails or
    // is missing leaves 0.
    EXPECT_EQ(faces()[0].attributes.statue, test.disturbance == std::string("invalid attributes 0"));
  }
}

TEST_F(VisionStageTest, listsLongerThanTheirRoomAreCut) {
  std::string text = kOneFace;
  text += "outline 10.5 -0.7";
  // Each point's y is its index, so the last one kept, number 199, must have y = 199. In all there
  // are 250 points for 200 places and 30 confidences for 20.
  for (int i = 1; i < 250; ++i) text += " 1 " + std::to_string(i);
  text += "\nconfidences";
  for (int i = 0; i < 30; ++i) text += " 0.5";
  // Counts far beyond the records that the script describes; they must neither add faces nor
  // overrun the lists.
  text += "\ncount attributes 99\ncount outline 99\ncount matting 99";
  script_.write(text);
  look();
  ASSERT_EQ(faces().count, 1);
  const Face& face = faces()[0];
  EXPECT_EQ(face.points.count, kMaxKeyPoints);
  EXPECT_EQ(face.landmarks, 103);
  // Adding a half and dropping the fraction gives this: 10.5 becomes 11, and -0.7 becomes -0.2 and
  // then 0.
  EXPECT_EQ(face.points[0], (Pixel{11, 0}));
  EXPECT_EQ(face.points[199].y, 199);
  EXPECT_EQ(face.confidences.count, kMaxKeyPointConfs);
  EXPECT_EQ(context_.vision->matted.count, kMaxFaces);

  script_.write(std::string(kOneFace) + "count detection 99");
  stage_.endFrame();
  EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 90).ok());
  EXPECT_EQ(faces().count, 1);
  EXPECT_EQ(context_.vision->orientation, 90);
}

TEST_F(VisionStageTest, lipsWithoutMemoryAreReported) {
  script_.write(kOneFace);
  EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 0).ok());
  EXPECT_TRUE(stage_.processOutline(frame_).ok());
  // The short round must come first: a failed step isn't remembered, so the second round asks
  // again on the same frame and succeeds. It also leaves isMemoryShort false for the tests that
  // follow.
  for (const bool isShort : {true, false}) {
    isMemoryShort = isShort;
    EXPECT_EQ(stage_.processPortraitLipSeg(frame_), Status(isShort ? Cause::kNoMemory : Cause::kNone));
    EXPECT_EQ(static_cast<bool>(faces()[0].lips), !isShort);
  }
}

TEST_F(VisionStageTest, placesAndAnglesStayWithinReach) {
  script_.write("face -100000000 300 100000000 500\noutline 65536 -65536\npose 5 2147483647 -361");
  look();
  ASSERT_EQ(faces().count, 1);
  const Face& face = faces()[0];
  // The box of 200000000 pixels is cut to a width of 2097152.
  EXPECT_EQ(widthOf(face.box), 1 << 21);
  EXPECT_THAT(face.points, ElementsAre(Pixel{65536, -65535}));  // rounded up
  // Angles out of range become 0 instead of being moved to the nearest limit.
  EXPECT_THAT(face.pose, ElementsAre(5, 0, 0));
}

TEST_F(VisionStageTest, numbersThatCantBeCostTheirFaceAlone) {
  const std::string other = "face 500 300 700 500\n";
  // Not a number, infinite, too large for 32 bits, and one beyond the -65536 that is still
  // accepted. The good point 5 5 before them is lost as well, since an outline is kept whole or
  // not at all.
  for (const char* points : {"nan 5", "5 inf", "3e9 5", "5 -65537"}) {
    script_.write(std::string(kOneFace) + "outline 5 5 " + points + "\n" + other);
    look();
    ASSERT_EQ(faces().count, 2);
    EXPECT_FALSE(faces()[0].hasOutline() || faces()[0].points.count) << points;
    EXPECT_TRUE(faces()[1].hasOutline());
  }
  script_.write(std::string(kOneFace) + "confidences nan inf -inf 0.5\n" + other);
  look();
  EXPECT_TRUE(faces()[0].hasOutline());
  // Confidences are brought into 0 to 1 and NaN becomes 0; unlike a bad point, a bad confidence
  // doesn't cost the outline.
  EXPECT_THAT(faces()[0].confidences, ElementsAre(0, 1, 0, 0.5f));
  EXPECT_EQ(faces()[0].scores[0], 0);
}

TEST_F(VisionStageTest, masksThatNobodyFoundGoToThePhonesLibrariesOnly) {
  // The body mask's size and its samples on the person and in the corner, and which masks were found.
  struct Case {
    const char* script;
    int width, person, corner;
    bool body, skin;
    Cause result;
  };
  // The width of the blank mask that stands in where no body was found: a quarter of the picture's
  // 800.
  constexpr int kQuarter = 200;
  script_.write(kOneFace);
  look();
  const int full = context_.vision->masks[kSegBody].pixels.i32Width;
  // When the portrait fails, the salient answer still gives a body, but no skin or hair. When that
  // fails too, or hair is missing, all three are blank. A failing matting is reported by
  // processSeg, yet the other masks stay.
  for (const Case& test : {Case{"", full, 0, 255, true, true, Cause::kNone},
                           {"fail portrait", full, 0, 255, true, false, Cause::kNone},
                           {"fail portrait\nfail salient", kQuarter, 255, 255, false, false, Cause::kNone},
                           {"fail portrait\nmissing salient", kQuarter, 255, 255, false, false, Cause::kNone},
                           {"missing hair", kQuarter, 255, 255, false, false, Cause::kNone},
                           {"invalid portrait", full, 0, 255, true, true, Cause::kNone},
                           {"invalid detection", full, 0, 255, true, false, Cause::kNone},
                           {"fail matting", full, 0, 255, true, true, Cause::kInvalid},
                           {"missing matting", full, 0, 255, true, true, Cause::kFailed}}) {
    SCOPED_TRACE(test.script);
    script_.write(std::string(kOneFace) + test.script);
    stage_.endFrame();
    EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 0).ok());
    EXPECT_EQ(stage_.processSeg(frame_, true), Status(test.result));
    const Vision& vision = *context_.vision;
    EXPECT_EQ(static_cast<bool>(vision.mask(kSegMatting)), test.result == Cause::kNone);
    const VImage& body = vision.masks[kSegBody].pixels;
    EXPECT_EQ(body.i32Width, test.width);
    EXPECT_EQ(sample(plane(body), 400, 400), test.person);
    EXPECT_EQ(sample(plane(body), 10, 10), test.corner);
    // Hair that was found is 0 in the corner, while a blank mask is 255 everywhere.
    EXPECT_EQ(sample(plane(vision.masks[kSegHair].pixels), 10, 10), test.skin ? 0 : 255);
    // mask() gives nothing for a blank mask, although its pixels can still be read from masks.
    EXPECT_EQ(static_cast<bool>(vision.mask(kSegBody)), test.body);
    EXPECT_EQ(static_cast<bool>(vision.mask(kSegSkin)), test.skin);
    EXPECT_EQ(static_cast<bool>(vision.mask(kSegHair)), test.skin);
  }
}

TEST_F(VisionStageTest, withoutTheLibraryEachStepFails) {
  // Never created, so it has no client. It shares the context with stage_, whose faces and masks
  // its failing steps must clear.
  VisionStage blind(context_);
  script_.write(kOneFace);
  look();
  stage_.endFrame();
  EXPECT_EQ(blind.processMod(frame_.srcImg, 1, 0), Status(Cause::kFailed));
  EXPECT_EQ(faces().count, 0);
  EXPECT_EQ(blind.processSeg(frame_, true), Status(Cause::kFailed));
  EXPECT_FALSE(context_.vision->mask(kSegBody));
  // Once for processMod and once for processSeg.
  EXPECT_EQ(log_.count("ZAPTClient is nullptr!"), 2);
}

TEST_F(VisionStageTest, anHdrFrameIsLookedAtInItsCompanion) {
  testing::GuardedImage half(kPixelNV21, 400, 500);
  frame_.companionIn = VImage2VImageF(*half);
  frame_.srcImg.colorSpace = kFenxColorSpaceHDR;
  script_.write("fail salient");
  look();
  // A quarter of the companion's 400, not of the frame's 800: the script has no face, so the mask
  // is blank.
  EXPECT_EQ(context_.vision->masks[kSegBody].pixels.i32Width, 100);

  // A pair's stage may have seen the frame in its own size.
  script_.write(kOneFace);
  stage_.endFrame();
  EXPECT_TRUE(stage_.processMod(frame_.srcImg, 1, 0).ok());
  // Doesn't detect again but rescales what was found in the larger picture: the right side goes
  // from 500 to 500 * 400 / 800 = 250.
  EXPECT_TRUE(stage_.processMod(frame_.companionIn, 1, 0).ok());
  EXPECT_EQ(faces()[0].box.right, 250);

  script_.write("face 150 150 250 250");
  look();
  // Copies, because placeInFrame changes the places where they are stored. The frame is twice the
  // companion's size, so each place must double.
  const Face seen = faces()[0];
  const VRECT matte = context_.vision->mask(kSegMatting).area, matted = context_.vision->matted[1];
  stage_.placeInFrame(frame_);
  const Face& face = faces()[0];
  EXPECT_EQ(face.box.right, 500);
  EXPECT_EQ(face.points[kNoseTip], (Pixel{2 * seen.points[kNoseTip].x, 2 * seen.points[kNoseTip].y}));
  EXPECT_EQ(face.lips.area.top, 2 * seen.lips.area.top);
  EXPECT_EQ(context_.vision->mask(kSegMatting).area.bottom, 2 * matte.bottom);
  EXPECT_EQ(context_.vision->matted[1].left, 2 * matted.left);
}

TEST(SegTypeName, knowsTheTypes) {
  EXPECT_STREQ(segTypeName(kSegMatting), "matting");
  // The number of types is itself one past the last valid type.
  EXPECT_STREQ(segTypeName(kSegTypes), "unknown");
  EXPECT_STREQ(segTypeName(-1), "unknown");
}

}  // namespace
}  // namespace kelo
