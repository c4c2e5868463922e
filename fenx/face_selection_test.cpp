#include "fenx/face_selection.h"

#include <gmock/gmock.h>

#include <memory>

namespace kelo {
namespace {

using ::testing::ElementsAreArray;

constexpr int32_t kRotation = 90;

TEST(SelectFaces, putsTheBestForEachRectangleFirst) {
  const std::vector<VRECT> faces = {{0, 0, 10, 10}, {20, 0, 30, 10}, {40, 0, 50, 10}};
  struct {
    const char* what;
    int32_t count;  // -1: all
    std::vector<int32_t> rects;
    int wanted;
    std::vector<int32_t> order;
  } const cases[] = {
      {"a negative count keeps all", -1, {}, 3, {1, 2, 3}},
      {"no rectangle, no face", 0, {}, 0, {1, 2, 3}},
      {"a count without rectangles", 2, {}, 0, {1, 2, 3}},
      {"order of detection, each once", 3, {41, 0, 50, 10, 0, 0, 5, 5, 42, 0, 60, 10}, 2, {1, 3, 2}},
      {"the last alone", 1, {41, 0, 50, 10}, 1, {3, 1, 2}},
      {"equal overlaps go to the first", 1, {5, 0, 25, 10}, 1, {1, 2, 3}},
      {"a common edge is no overlap", 1, {10, 0, 20, 10}, 0, {1, 2, 3}},
      {"the larger overlap wins", 1, {8, 0, 25, 10}, 1, {2, 1, 3}},
      {"the whole plane", 1, {INT32_MIN, INT32_MIN, INT32_MAX, INT32_MAX}, 1, {1, 2, 3}},
  };
  for (const auto& [what, count, rects, wanted, order] : cases) {
    SCOPED_TRACE(what);
    const auto vision = std::make_unique<Vision>();
    for (const VRECT& rect : faces) vision->faces.add({.id = vision->faces.count + 1, .box = rect});
    selectFaces({rects.empty() ? nullptr : rects.data(), count, nullptr}, kRotation, *vision);
    EXPECT_EQ(vision->wanted, wanted);
    EXPECT_EQ(vision->orientation, wanted ? 0 : kRotation);
    std::vector<int32_t> found;
    for (const Face& face : vision->faces) found.push_back(face.id);
    EXPECT_THAT(found, ElementsAreArray(order));
  }
}

}  // namespace
}  // namespace kelo
