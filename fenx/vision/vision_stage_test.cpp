#include "fenx/vision/vision_stage.h"

#include <gmock/gmock.h>

#include "fenx/vision/vision_test.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

class VisionStageTest : public VisionTest {
 protected:
  VisionStageTest() { stage_.create({}); }
  void look() { VisionTest::look(stage_); }
  const FenxFaceInfo& faces() const { return context_.detected; }

  VisionStage stage_{context_};
};

constexpr char kOneFace[] = "face 300 300 500 500\n";

TEST_F(VisionStageTest, eachFrameHasItsOwnFaces) {
  script_.write("face 100 100 200 200\nface 500 300 700 500\nattributes 0 3 0\npose 10 -20 5");
  look();
  ASSERT_EQ(faces().faceNum, 2);
  EXPECT_EQ(faces().faces[1].faceRect.left, 500);
  EXPECT_EQ(faces().faces[1].keyPointNum, 127);
  EXPECT_THAT(faces().faces[1].keyPoses, ElementsAre(10, -20, 5));
  EXPECT_EQ(faces().attributes[1].age, 4);
  EXPECT_EQ(faces().attributes[1].gender, 0);
  EXPECT_EQ(faces().lips[1].status, 0);
  EXPECT_EQ(sample(kSegBody, 600, 400), 0);

  // A detection before the frame serves the frame too.
  script_.write("face 10 10 110 110\nfail outline\nfail lip\nfail attributes");
  stage_.processOutline(frame_);
  stage_.processMod(frame_.srcImg, 1, 0);
  EXPECT_EQ(faces().faceNum, 2);
  EXPECT_EQ(faces().faces[1].keyPointNum, 127);

  // What isn't found this time isn't left over from the last.
  look();
  ASSERT_EQ(faces().faceNum, 1);
  EXPECT_EQ(faces().faces[0].faceRect.left, 10);
  EXPECT_EQ(faces().faces[0].keyPointNum, 0);
  EXPECT_EQ(faces().faces[0].keyPartPointNum[0], 0);
  EXPECT_EQ(faces().lips[0].status, -1);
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
  for (const Part& part : {Part{"cheek", 400, 420, 0, 255, 0, 255},
                           {"hair", 400, 230, 0, 0, 255, 255},
                           {"chest", 400, 800, 0, 0, 0, 255},
                           {"corner", 10, 10, 255, 0, 0, 0}}) {
    SCOPED_TRACE(part.name);
    EXPECT_EQ(sample(kSegBody, part.x, part.y), part.body);
    EXPECT_EQ(sample(kSegSkin, part.x, part.y), part.skin);
    EXPECT_EQ(sample(kSegHair, part.x, part.y), part.hair);
    const VRECT& box = context_.mattingBox;
    const VImageF& matting = *context_.segImages[kSegMatting];
    ASSERT_EQ(matting.width, box.right - box.left);
    const bool inside = part.x >= box.left && part.x < box.right && part.y >= box.top && part.y < box.bottom;
    EXPECT_NEAR(inside ? matting.data[0][(part.y - box.top) * matting.stride[0] + part.x - box.left] : 0, part.matting,
                2);
  }
  EXPECT_TRUE(context_.mattingValid);
  EXPECT_EQ(context_.mattingObjNum, 2);  // face and head
}

TEST_F(VisionStageTest, aMissingAnswerLeavesItsResultsEmpty) {
  struct Case {
    const char* disturbance;
    int32_t result;
    const char* message;
    int32_t (VisionStage::*step)(const KeloFenxProcParam&);
  };
  constexpr auto outline = &VisionStage::processOutline;
  constexpr auto lips = &VisionStage::processPortraitLipSeg;
  constexpr auto attributes = &VisionStage::processFaceAttrs;
  for (const Case& test :
       {Case{"fail outline", kFenxBadArgument, "zaptClientProcess kZAPTAbility4DetFaceOutline failed!", outline},
        {"missing outline", kFenxFailed, "data is nullptr!", outline},
        {"invalid outline 0", kFenxOk, nullptr, outline},
        {"fail pose", kFenxBadArgument, "zaptClientProcess kZAPTAbility4DetFacePose failed!", outline},
        {"missing pose", kFenxFailed, "poseData is nullptr!", outline},
        {"invalid pose 0", kFenxOk, nullptr, outline},
        {"fail lip", kFenxBadArgument, "zaptClientProcess kZAPTAbility4SegPortraitLip failed!", lips},
        {"missing lip", kFenxFailed, "data is nullptr!", lips},
        {"count lip 3", kFenxOk, "data->objNum != faceInfo.faceNum", lips},
        {"invalid lip 0", kFenxOk, nullptr, lips},
        {"fail attributes", kFenxBadArgument, "zaptClientProcess kZAPTAbility4ClsFaceAttr failed!", attributes},
        {"missing attributes", kFenxFailed, "data is nullptr!", attributes},
        {"invalid attributes 0", kFenxOk, nullptr, attributes}}) {
    SCOPED_TRACE(test.disturbance);
    script_.write(kOneFace);
    look();
    EXPECT_EQ(faces().lips[0].status, 0);
    EXPECT_EQ(faces().attributes[0].statue, 0);
    context_.endFrame();
    log_.clear();
    script_.write(std::string(kOneFace) + test.disturbance);
    EXPECT_EQ(stage_.processMod(frame_.srcImg, 1, 0), kFenxOk);
    EXPECT_EQ((stage_.*test.step)(frame_), test.result);
    EXPECT_TRUE(!test.message || log_.count(test.message) == 1);
    EXPECT_EQ(faces().faceNum, 1);
    EXPECT_EQ(faces().faces[0].keyPointNum, 0);
    EXPECT_EQ(faces().lips[0].status, -1);
    EXPECT_EQ(faces().attributes[0].statue, test.disturbance == std::string("invalid attributes 0"));
  }
}

TEST_F(VisionStageTest, listsLongerThanTheirRoomAreCut) {
  std::string text = kOneFace;
  text += "outline 10.5 -0.7";
  for (int i = 1; i < 250; ++i) text += " 1 " + std::to_string(i);
  text += "\nconfidences";
  for (int i = 0; i < 30; ++i) text += " 0.5";
  text += "\ncount attributes 99\ncount outline 99\ncount matting 99";
  script_.write(text);
  look();
  ASSERT_EQ(faces().faceNum, 1);
  const FaceEntry& face = faces().faces[0];
  EXPECT_EQ(face.keyPointNum, kMaxKeyPoints);
  EXPECT_EQ(face.keyPartPointNum[0], 103);
  EXPECT_EQ(face.keyPoints[0].x, 11);
  EXPECT_EQ(face.keyPoints[0].y, 0);
  EXPECT_EQ(face.keyPoints[199].y, 199);
  EXPECT_EQ(face.keyPointConfsNum, kMaxKeyPointConfs);
  EXPECT_EQ(context_.mattingObjNum, kMaxFaces);

  script_.write(std::string(kOneFace) + "count detection 99");
  context_.endFrame();
  stage_.processMod(frame_.srcImg, 1, 90);
  EXPECT_EQ(faces().faceNum, 1);
  EXPECT_EQ(faces().orientation, 90);
}

TEST_F(VisionStageTest, someMaskIsThereWhateverFails) {
  // The body mask's size and its samples on the person and in the corner.
  struct Case {
    const char* script;
    int width, person, corner;
    int32_t result;
  };
  constexpr int kQuarter = 200;
  script_.write(kOneFace);
  look();
  const int full = (*context_.segImages[kSegBody]).width;
  for (const Case& test : {Case{"fail portrait", full, 0, 255, kFenxOk},
                           {"fail portrait\nfail salient", kQuarter, 255, 255, kFenxOk},
                           {"fail portrait\nmissing salient", kQuarter, 255, 255, kFenxOk},
                           {"missing hair", kQuarter, 255, 255, kFenxOk},
                           {"invalid portrait", full, 0, 255, kFenxOk},
                           {"invalid detection", full, 0, 255, kFenxOk},
                           {"fail matting", full, 0, 255, kFenxBadArgument},
                           {"missing matting", full, 0, 255, kFenxFailed}}) {
    SCOPED_TRACE(test.script);
    script_.write(std::string(kOneFace) + test.script);
    context_.endFrame();
    stage_.processMod(frame_.srcImg, 1, 0);
    EXPECT_EQ(stage_.processSeg(frame_, true), test.result);
    EXPECT_EQ(context_.mattingValid, test.result == kFenxOk);
    EXPECT_EQ((*context_.segImages[kSegBody]).width, test.width);
    EXPECT_EQ(sample(kSegBody, 400, 400), test.person);
    EXPECT_EQ(sample(kSegBody, 10, 10), test.corner);
  }
}

TEST_F(VisionStageTest, withoutTheLibraryEachStepFails) {
  VisionStage blind(context_);
  script_.write(kOneFace);
  look();
  context_.endFrame();
  EXPECT_EQ(blind.processMod(frame_.srcImg, 1, 0), kFenxFailed);
  EXPECT_EQ(faces().faceNum, 0);
  EXPECT_EQ(blind.processSeg(frame_, true), kFenxFailed);
  EXPECT_EQ((*context_.segImages[kSegBody]).data[0], nullptr);
  EXPECT_EQ(log_.count("ZAPTClient is nullptr!"), 2);
}

TEST_F(VisionStageTest, anHdrFrameIsLookedAtInItsCompanion) {
  testing::GuardedImage half(kPixelNV21, 400, 500);
  frame_.companionIn = VImage2VImageF(*half);
  frame_.srcImg.colorSpace = kFenxColorSpaceHDR;
  script_.write("fail salient");
  look();
  EXPECT_EQ((*context_.segImages[kSegBody]).width, 100);
}

TEST(SegTypeName, knowsTheTypes) {
  EXPECT_STREQ(segTypeName(kSegMatting), "matting");
  EXPECT_STREQ(segTypeName(kSegTypes), "unknown");
  EXPECT_STREQ(segTypeName(-1), "unknown");
}

}  // namespace
}  // namespace kelo
