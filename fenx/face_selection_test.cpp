#include "fenx/face_selection.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

constexpr int32_t kRotation = 90;

FenxFaceInfo detect(const std::vector<VRECT>& rects, int32_t tracked) {
  FenxFaceInfo info = {};
  info.silkwormGlassNum = tracked;
  for (const VRECT& rect : rects) {
    const int i = info.faceNum++;
    info.faces[i].faceID = info.attributes[i].age = info.lips[i].status = info.silkworm[i].faceID =
        info.glass[i].faceID = i + 1;
    info.faces[i].faceRect = rect;
  }
  return info;
}

TEST(SelectFaces, keepsTheBestForEachRectangle) {
  const std::vector<VRECT> faces = {{0, 0, 10, 10}, {20, 0, 30, 10}, {40, 0, 50, 10}};
  struct {
    const char* what;
    int32_t count;  // -1: all
    std::vector<int32_t> rects;
    std::vector<int32_t> selected;
  } const cases[] = {
      {"a negative count keeps all", -1, {}, {1, 2, 3}},
      {"no rectangle, no face", 0, {}, {}},
      {"a count without rectangles", 2, {}, {}},
      {"order of detection, each once", 3, {41, 0, 50, 10, 0, 0, 5, 5, 42, 0, 60, 10}, {1, 3}},
      {"equal overlaps go to the first", 1, {5, 0, 25, 10}, {1}},
      {"a common edge is no overlap", 1, {10, 0, 20, 10}, {}},
      {"the larger overlap wins", 1, {8, 0, 25, 10}, {2}},
      {"the whole plane", 1, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, {1}},
  };
  for (const auto& [what, count, rects, selected] : cases)
    for (const int32_t tracked : {3, 2}) {
      SCOPED_TRACE(std::string(what) + ", tracked " + std::to_string(tracked));
      const KeloFenxFaces wanted = {rects.empty() ? nullptr : rects.data(), count, nullptr};
      const FenxFaceInfo info = selectFaces(wanted, detect(faces, tracked), kRotation);
      ASSERT_EQ(info.faceNum, static_cast<int32_t>(selected.size()));
      EXPECT_EQ(info.silkwormGlassNum, count < 0 ? tracked : tracked == 3 ? info.faceNum : 0);
      for (int i = 0; i < info.faceNum; ++i) {
        EXPECT_EQ(info.faces[i].faceID, selected[i]);
        EXPECT_EQ(info.attributes[i].age, selected[i]);
        EXPECT_EQ(info.lips[i].status, selected[i]);
        if (i >= info.silkwormGlassNum) continue;
        EXPECT_EQ(info.silkworm[i].faceID, selected[i]);
        EXPECT_EQ(info.glass[i].faceID, selected[i]);
      }
    }
}

TEST(SelectFaces, turnsWithTheDeviceWhereNothingWasSelected) {
  EXPECT_EQ(selectFaces({nullptr, 0, nullptr}, detect({{0, 0, 1, 1}}, 1), kRotation).orientation, kRotation);
}

}  // namespace
}  // namespace kelo
