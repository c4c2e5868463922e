// What one stage stores, another takes over; what doesn't hold together it refuses.
#include <gmock/gmock.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <optional>
#include <sstream>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/vision/testing/vision.h"
#include "standins/properties/set_property.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::ElementsAreArray;

// One stage looks at a scripted picture in context_ and stores its results; a second one, replay_,
// reads them into a context of its own. Tests alter the text or the mask files in between and
// compare the two.
class VisionResultsTest : public VisionTest {
 protected:
  VisionResultsTest() {
    oqe::DebuggerEx& debugger = *oqe::DefaultEx::getDebugger();
    setSystemProperty(kDumpKey, "2");
    debugger.setDumpEnable(kDumpKey);
    debugger.setDumpPath(kDumpKey, folder_.path().c_str());
    debugger.setDumpFilePrefix(kDumpKey, "p");
    // Two faces, of which only the second has attributes given.
    script_.write("face 100 100 200 200\npose 5 6 7\nface 500 300 700 500\nattributes 0 3 0");
    VisionStage& stage = stage_.emplace(context_);
    stage.create({});
    look(stage);
    auto& faces = context_.vision->faces;
    // Not a whole number, so that the loss of its fraction shows.
    faces[1].score = 93.7f;
    // look doesn't search eyes, so their results are filled in by hand. Both faces are marked,
    // because only an unbroken run from the first face gets stored.
    faces[0].eyesSearched = faces[1].eyesSearched = true;
    faces[1].glasses = {{2, {3, 4}}, {24, {{{5, 6}}}}, {2, {0.5f, 0.25f}}};
    stage.dumpZAPTParam();
    std::stringstream text;
    text << std::ifstream(path_).rdbuf();
    document_ = text.str();
    EXPECT_FALSE(document_.empty());
    EXPECT_TRUE(replayed_.acquireFaceBuffers().ok());
  }
  ~VisionResultsTest() override {
    setSystemProperty(kDumpKey, nullptr);
    oqe::DefaultEx::getDebugger()->setDumpEnable(kDumpKey);
  }

  // Writes over the stored document itself, so the mask files beside it still belong to it. A mask
  // file that a test changes stays changed for later replays in that test.
  bool replay(const std::string& document) {
    std::ofstream(path_) << document;
    return replay_.loadZaptResult(path_, frame_.srcImg);
  }
  // The file that holds a mask of the document, gray and without a gap between its rows.
  std::string maskFile(const std::string& member) const {
    // Finds the first file name behind the member and widens it to the quotes on either side.
    const size_t name = document_.find("fenx_", document_.find(member)), start = document_.rfind('"', name) + 1;
    return folder_.file(document_.substr(start, document_.find('"', name) - start));
  }

  std::optional<VisionStage> stage_;  // made when dumps are on
  const testing::TempFolder folder_;
  // Made of the prefix set in the constructor and the name that dumpZAPTParam uses. It needs
  // folder_, which therefore stands before it.
  const std::string path_ = folder_.file("p_fenx_zapt_res.json");
  std::string document_;
  // Stands before replay_, which is made from it.
  FenxContext replayed_{nullptr};
  VisionStage replay_{replayed_};
};

// With its quotes, a name matches only as a whole: "pointNum" isn't found inside "keyPointNum".
std::string quoted(const char* text) { return std::string("\"").append(text).append("\""); }

// The document with another value for the first such member behind another. Of an array, its first number.
std::string with(std::string document, const char* member, const char* value, const char* behind = "faceInfos") {
  // Replaces what lies between the colon and the next comma or line end. Of an array such as [5,
  // 6, 7] that is "[5", so a value meant for one must bring its own opening bracket, as "[1e999"
  // does.
  const size_t start = document.find(':', document.find(quoted(member), document.find(behind))) + 1;
  return document.replace(start, document.find_first_of(",\n", start) - start, value);
}

std::string without(std::string document, const char* member) {
  // Overwrites the first letter, so "faceID" becomes "?aceID" and the reader no longer finds it,
  // while the document stays well formed. Each round removes one match, which ends the loop.
  for (size_t at; (at = document.find(quoted(member))) != std::string::npos;) document[at + 1] = '?';
  return document;
}

// Two masks that weren't found aren't the same: both must be there, with equal subjects and
// samples.
bool sameMask(const Mask& a, const Mask& b) {
  return a && b && a.subject == b.subject && testing::samePixels(a.samples, b.samples);
}

TEST_F(VisionResultsTest, storedResultsComeBack) {
  ASSERT_TRUE(replay(document_));
  const Vision &stored = *context_.vision, &read = *replayed_.vision;
  ASSERT_EQ(read.faces.count, 2);
  for (int i = 0; i < 2; ++i) {
    SCOPED_TRACE(i);
    const Face &from = stored.faces[i], &to = read.faces[i];
    EXPECT_EQ(to.id, from.id);
    EXPECT_EQ(to.box.bottom, from.box.bottom);
    // The score is stored as a whole number, unlike the pose, which has an exact copy beside its
    // rounded one.
    EXPECT_EQ(to.score, std::trunc(from.score));
    EXPECT_EQ(to.pose, from.pose);
    EXPECT_EQ(to.landmarks, 103);
    ASSERT_EQ(to.points.count, 127);
    EXPECT_THAT(to.points, ElementsAreArray(from.points));
    EXPECT_THAT(to.scores, ElementsAreArray(from.scores));
    EXPECT_THAT(to.confidences, ElementsAreArray(from.confidences));
    EXPECT_EQ(to.attributes.age, from.attributes.age);
    EXPECT_TRUE(to.eyesSearched);
    EXPECT_THAT(to.glasses.labels, ElementsAreArray(from.glasses.labels));
    EXPECT_THAT(to.glasses.points, ElementsAreArray(from.glasses.points));
    EXPECT_THAT(to.glasses.confidences, ElementsAreArray(from.glasses.confidences));
    EXPECT_EQ(to.lips.area.left, from.lips.area.left);
    EXPECT_TRUE(sameMask(to.lips, from.lips));
  }
  EXPECT_EQ(read.mask(kSegMatting).area.right, stored.mask(kSegMatting).area.right);
  EXPECT_EQ(read.matted.count, 4);
  for (const SegmentationType type : {kSegBody, kSegSkin, kSegHair, kSegBodyGray, kSegMatting})
    EXPECT_TRUE(sameMask(read.mask(type), stored.mask(type))) << segTypeName(type);
}

TEST_F(VisionResultsTest, numbersThatCantBeAreNone) {
  // Too large even for a double, so it can't arrive as a finite number.
  document_ = with(document_, "genderScore", "1e999");
  for (const char* list : {"keyPointConfs", "keyPointsScore", "keyPoses"}) document_ = with(document_, list, "[1e999");
  ASSERT_TRUE(replay(document_));
  const Face& face = replayed_.vision->faces[0];
  // For a confidence the replacement is 1; for the other numbers below it is 0.
  EXPECT_EQ(face.confidences[0], 1);
  EXPECT_EQ(face.scores[0], 0);
  EXPECT_EQ(face.pose[0], 0);
  EXPECT_EQ(face.attributes.genderScore, 0);
}

TEST_F(VisionResultsTest, membersThatMayBeMissing) {
  for (const char* member : {"faceID", "maskRect", "lipSeg", "headNum", "seg_skin"})
    document_ = without(document_, member);
  ASSERT_TRUE(replay(document_));
  // With no identifier in the document, the second face goes by its place, 1.
  EXPECT_EQ(replayed_.vision->faces[1].id, 1);
  EXPECT_FALSE(replayed_.vision->faces[1].lips);
  EXPECT_FALSE(replayed_.vision->mask(kSegSkin));
  EXPECT_TRUE(replayed_.vision->mask(kSegHair));
}

TEST_F(VisionResultsTest, masksOfOneValueShowNothing) {
  struct Case {
    SegmentationType type;
    const char* member;
    char value;
    bool isKnown;
  };
  // A body mask full of 255 is unknown while one full of 0 is known. For skin even 0 throughout
  // tells nothing.
  for (const auto& [type, member, value, isKnown] : {Case{kSegBody, "seg_body", '\xff', false},
                                                     {kSegBody, "seg_body", '\0', true},
                                                     {kSegSkin, "seg_skin", '\0', false}}) {
    // Keeps the file's size, so that the dimensions in the document still fit and only the content
    // differs.
    const std::string samples(std::filesystem::file_size(maskFile(member)), value);
    std::ofstream(maskFile(member)) << samples;
    ASSERT_TRUE(replay(document_));
    EXPECT_EQ(static_cast<bool>(replayed_.vision->mask(type)), isKnown) << member;
    // The pixels are loaded in any case; only the verdict on them differs.
    EXPECT_EQ(*replayed_.vision->masks[type].pixels.ppu8Plane[0], static_cast<uint8_t>(value));
  }
}

TEST_F(VisionResultsTest, facesTellWhichValueIsSkin) {
  const std::string path = maskFile("seg_skin");
  std::stringstream text;
  text << std::ifstream(path).rdbuf();
  std::string inverted = text.str();
  // Turns each 255 into 0 and the reverse, as if the skin had been marked the other way round.
  for (char& sample : inverted) sample = static_cast<char>(~sample);
  std::ofstream(path) << inverted;
  ASSERT_TRUE(replay(document_));
  const Mask stored = context_.vision->mask(kSegSkin), skin = replayed_.vision->mask(kSegSkin);
  EXPECT_EQ(stored.subject, 255);
  EXPECT_EQ(skin.subject, 0);
  EXPECT_EQ(skin.samples.row(0)[0], 255) << "the bytes stay";
}

TEST_F(VisionResultsTest, whatAFrameCanDoWithoutMayBeDamaged) {
  // Each value is put in place of the first such member behind the faces. That makes the three eye
  // counts those of the first face's folds, and the stride that of its lip image.
  for (const auto& [member, value] : {std::pair{"headNum", "31"},
                                      {"silkwormGlassNum", "3"},
                                      {"labelNum", "3"},
                                      {"pointNum", "25"},
                                      {"confidenceNum", "-2"},
                                      {"stride", "[4"},
                                      {"mattingBox", "[\"x\""},
                                      {"mattingObjNum", "31"}}) {
    SCOPED_TRACE(std::string(member) + " " + value);
    ASSERT_TRUE(replay(with(document_, member, value)));
    const Vision& vision = *replayed_.vision;
    const Face& face = vision.faces[0];
    // The three names that belong to eye regions are looked up in one string; for any other member
    // the folds must come back as stored.
    const bool hasEyes = std::string("labelNum pointNum confidenceNum").find(member) == std::string::npos;
    EXPECT_EQ(face.folds.labels.count, hasEyes ? context_.vision->faces[0].folds.labels.count : 0);
    EXPECT_EQ(static_cast<bool>(face.lips), member != std::string("stride"));
    EXPECT_EQ(static_cast<bool>(vision.mask(kSegMatting)), member != std::string("mattingBox"));
    // Damage to the matting box loses the objects too, because they are read after it within the
    // same part.
    EXPECT_EQ(vision.matted.count, std::string(member).starts_with("matting") ? 0 : 4);
    EXPECT_TRUE(vision.mask(kSegBody));
  }
}

TEST_F(VisionResultsTest, aDamagedDocumentIsRefusedWhole) {
  // Some numbers are merely inconsistent: there are 2 faces, not 3, and 127 points, not 128.
  // Others go beyond what a list can hold or are no possible size.
  for (const auto& [member, value] : {std::pair{"faceNum", "31"},
                                      {"faceNum", "-1"},
                                      {"faceNum", "3"},
                                      {"keyPoints", "[2147483647"},
                                      {"keyPointNum", "201"},
                                      {"keyPointNum", "128"},
                                      {"keyPointConfsNum", "21"},
                                      {"keyPartNum", "11"},
                                      {"stride", "[4"},
                                      {"stride", "[100000"},
                                      {"height", "2000000000"},
                                      {"format", "99"},
                                      {"format", "18"},
                                      {"name", "\"missing\""}}) {
    SCOPED_TRACE(std::string(member) + " " + value);
    // A good document goes first, so that the empty results below show that the refusal cleared
    // them.
    ASSERT_TRUE(replay(document_));
    // Members that first turn up behind the lips describe images. They are changed in the body
    // mask instead, since a damaged lip image would cost only the lips.
    const bool isOfMask = document_.find(quoted(member)) > document_.find("lipSeg");
    EXPECT_FALSE(replay(with(document_, member, value, isOfMask ? "seg_body" : "faceInfos")));
    EXPECT_EQ(replayed_.vision->faces.count, 0);
    EXPECT_FALSE(replayed_.vision->mask(kSegBody));
  }
  EXPECT_FALSE(replay(without(document_, "faceInfos")));
  // Cut in half, the document no longer parses.
  EXPECT_FALSE(replay(document_.substr(0, document_.size() / 2)));
}

TEST_F(VisionResultsTest, imagesLieBesideTheirDocument) {
  const size_t name = document_.find("fenx_seg_body");
  const size_t start = document_.rfind('"', name) + 1;
  // The folder in front of the name leads nowhere, yet the masks load: only the last part of the
  // name counts, looked up beside the document.
  EXPECT_TRUE(replay(document_.insert(start, "../elsewhere/")));
}

}  // namespace
}  // namespace kelo
