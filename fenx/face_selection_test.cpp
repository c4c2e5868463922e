/*
 * Tests how the faces of a Vision are matched with the caller's rectangles, and how settings given
 * per rectangle become settings per face. selectFaces runs on three faces that stand apart; it
 * reorders them in place and returns rectangle numbers. The tests of FaceSettings don't call it
 * but hand takeOver such numbers directly: {2, 0} means that face 0 belongs to rectangle 2 and
 * face 1 to rectangle 0.
 */
#include "fenx/face_selection.h"

#include <gmock/gmock.h>

#include <memory>

namespace kelo {
namespace {

using ::testing::ElementsAreArray;

constexpr int32_t kRotation = 90;

TEST(SelectFaces, putsTheBestForEachRectangleFirst) {
  const std::vector<VRECT> faces = {{0, 0, 10, 10}, {20, 0, 30, 10}, {40, 0, 50, 10}};
  // The shared area decides. {8, 0, 25, 10} has 2 x 10 = 20 in common with face 1 and 5 x 10 = 50
  // with face 2, so face 2 moves to the front. The three rectangles on face 3 share 40, 90 and 80
  // with it, which makes one wanted face with rectangle 1 as its number.
  struct {
    const char* what;
    int32_t count;  // -1: all
    std::vector<int32_t> rects;
    std::vector<int32_t> order;
    std::vector<int32_t> rectangles;  // of the wanted faces
  } const cases[] = {
      {"a negative count keeps all", -1, {}, {1, 2, 3}, {0, 1, 2}},
      {"no rectangle, no face", 0, {}, {1, 2, 3}, {}},
      {"a count without rectangles", 2, {}, {1, 2, 3}, {}},
      {"order of detection", 2, {41, 0, 50, 10, 0, 0, 5, 5}, {1, 3, 2}, {1, 0}},
      {"the best of several rectangles", 3, {41, 0, 45, 10, 40, 0, 50, 9, 42, 0, 60, 10}, {3, 1, 2}, {1}},
      {"the last alone", 1, {41, 0, 50, 10}, {3, 1, 2}, {0}},
      {"equal overlaps go to the first", 1, {5, 0, 25, 10}, {1, 2, 3}, {0}},
      {"a common edge is no overlap", 1, {10, 0, 20, 10}, {1, 2, 3}, {}},
      {"the larger overlap wins", 1, {8, 0, 25, 10}, {2, 1, 3}, {0}},
      {"the whole plane", 1, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, {1, 2, 3}, {0}},
  };
  for (const auto& [what, count, rects, order, rectangles] : cases) {
    SCOPED_TRACE(what);
    const auto vision = std::make_unique<Vision>();
    // The id is the place in the order of detection, from 1, because count is read before the add.
    // It still tells the faces apart once they are reordered.
    for (const VRECT& rect : faces) vision->faces.add({.id = vision->faces.count + 1, .box = rect});
    const FaceRectangles found = selectFaces({rects.empty() ? nullptr : rects.data(), count}, kRotation, *vision);
    EXPECT_THAT(found, ElementsAreArray(rectangles));
    EXPECT_EQ(vision->wanted, found.count);
    EXPECT_EQ(vision->orientation, found.empty() ? kRotation : 0);
    std::vector<int32_t> ids;
    for (const Face& face : vision->faces) ids.push_back(face.id);
    EXPECT_THAT(ids, ElementsAreArray(order));
  }
}

TEST(FaceSettings, belongToTheFaceOfTheirRectangle) {
  KeloFenxBeautyParams beauty = {.skinColorNum = 2, .basicBeautyNum = 2, .shapeNum = 3, .makeupNum = 3};
  KeloFenxGtrParams retouch = {.gtrParamNum = 2};
  // Entry i holds i + 1, so a value shows which entry it came from. The third is filled even where
  // the count is 2, to reveal a read past the count.
  for (int i = 0; i < 3; ++i) {
    beauty.labSkinColor[i].levelH = beauty.basicBeauty[i].eyeShine = beauty.shape[i].eyeBig = i + 1;
    beauty.makeup[i].lipBeauty = i + 1;
    retouch.gtrParam[i].faceNetParam = {.faceNetType = 3, .skinSoften = i + 1};
  }
  KeloFenxProcParam frame = {.beautyParams = &beauty, .gtrParams = &retouch};
  FaceRectangles rectangles;
  for (const int rectangle : {2, 0}) rectangles.add(rectangle);
  FaceSettings settings;
  settings.takeOver(frame, rectangles);
  const KeloFenxBeautyParams& arranged = *frame.beautyParams;
  EXPECT_EQ(arranged.basicBeautyNum, 2);
  EXPECT_EQ(arranged.basicBeauty[0].eyeShine, 0) << "the third rectangle has no entry";
  EXPECT_EQ(arranged.basicBeauty[1].eyeShine, 1);
  EXPECT_EQ(arranged.shape[0].eyeBig, 3);
  EXPECT_EQ(arranged.shape[1].eyeBig, 1);
  EXPECT_EQ(arranged.makeup[0].lipBeauty, 3);
  EXPECT_EQ(arranged.makeup[1].lipBeauty, 1);
  EXPECT_EQ(arranged.labSkinColor[0].levelH, 1) << "for all faces";
  const KeloFenxGtrParam* entries = frame.gtrParams->gtrParam;
  EXPECT_EQ(frame.gtrParams->gtrParamNum, 2);
  EXPECT_EQ(entries[0].faceNetParam.faceNetType, -1);
  EXPECT_EQ(entries[0].faceNetParam.skinSoften, 0);
  EXPECT_EQ(entries[1].faceNetParam.skinSoften, 1);

  // The same settings object serves a second frame, so anything left over from the first would
  // show.
  beauty.makeupNum = 0;
  frame = {.beautyParams = &beauty};
  settings.takeOver(frame, {});
  EXPECT_EQ(frame.beautyParams->makeupNum, 0);
  EXPECT_EQ(frame.beautyParams->basicBeautyNum, 1) << "the skin tone is for frames without faces too";
  EXPECT_EQ(frame.beautyParams->basicBeauty[0].eyeShine, 0);
}

TEST(FaceSettings, skinColorsInLabBelongToTheirPersonToo) {
  struct {
    const char* what;
    int32_t mode, entries, rects;
    std::vector<int32_t> wanted;  // the rectangles of the faces
    // With 3 entries for 2 rectangles, {1, 0} gives entry 1, entry 0 and then the entry past the
    // rectangles, which is for other skin: 2, 1, 3. If just one face is found, that last entry
    // fills the free place too: 2, 3, 3. Ten faces leave no room for it.
    std::vector<int32_t> levels;  // of all entries that count then; entry i asks for i + 1
  } const cases[] = {
      {"the other way round, then all other skin", 1, 3, 2, {1, 0}, {2, 1, 3}},
      {"nothing is said of other skin", 1, 2, 2, {1, 0}, {2, 1, 0}},
      {"a rectangle without an entry", 1, 2, 4, {3, 1}, {0, 2, 0}},
      {"one of them isn't found", 1, 3, 2, {1}, {2, 3, 3}},
      {"one for all", 1, 1, 2, {1, 0}, {1}},
      {"in HSV the first is for all", 0, 3, 2, {1, 0}, {1, 2, 3}},
      {"as many as there is room for", 1, 10, 10, {9, 8, 7, 6, 5, 4, 3, 2, 1, 0}, {10, 9, 8, 7, 6, 5, 4, 3, 2, 1}},
  };
  for (const auto& [what, mode, entries, rects, wanted, levels] : cases) {
    SCOPED_TRACE(what);
    KeloFenxBeautyParams beauty = {.skinColorNum = entries};
    for (int i = 0; i < entries; ++i)
      beauty.labSkinColor[i] = {
          .enabled = i == 0, .skinColorMode = i == 0 ? mode : 0, .targetS = i + 1, .levelH = i + 1};
    KeloFenxProcParam frame = {.faces = {.faceNum = rects}, .beautyParams = &beauty};
    FaceRectangles rectangles;
    rectangles.assign(wanted);
    FaceSettings settings;
    settings.takeOver(frame, rectangles);
    const std::span colors(frame.beautyParams->labSkinColor, frame.beautyParams->skinColorNum);
    std::vector<int32_t> found;
    for (const KeloFenxSkinColor& color : colors) {
      found.push_back(color.levelH);
      EXPECT_EQ(color.targetS, color.levelH);
    }
    EXPECT_THAT(found, ElementsAreArray(levels));
    // The caller sets these two in entry 0, which may have moved. They have to stay in the first
    // place and not travel with the entry.
    EXPECT_TRUE(colors[0].enabled);
    EXPECT_EQ(colors[0].skinColorMode, mode);
  }
}

}  // namespace
}  // namespace kelo
