/*
 * Checks non_max_suppression with a table of cases and roi_align with maps whose values give away
 * which map and which cells were read. The expected numbers can be worked out by hand from the
 * boxes and sizes given.
 */
#include "ruva/ops/boxes.h"

#include <gmock/gmock.h>

#include <cmath>

#include "ruva/testing/float_tensor.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;
using testing::floatsOf;
using testing::FloatTensor;

TEST(NonMaxSuppression, keepsTheMostProbableOfOverlappingBoxes) {
  // half shares 50 of the 100 that it and box cover, a part of exactly 0.5, hence the thresholds
  // of 0.49 and 0.5 below. turned is box with its corners swapped and has to count as the same
  // area. flat has no area, so two of them stay even at a threshold of 0.
  const Box box = {0, 0, 10, 10}, half = {0, 0, 10, 5}, turned = {10, 5, 0, 0}, flat = {0, 0, 0, 10},
            far = {20, 20, 30, 30};
  const float kNan = std::nanf("");
  const struct {
    std::vector<Box> boxes;
    std::vector<float> scores;
    int most;
    float threshold;
    std::vector<int> kept;
  } kCases[] = {
      {{box, half, far}, {0.5f, 0.9f, 0.7f}, 9, 0.49f, {1, 2}},
      {{box, half, far}, {0.5f, 0.9f, 0.7f}, 9, 0.5f, {1, 2, 0}},  // just as much as allowed
      {{box, turned}, {0.5f, 0.9f}, 9, 0.49f, {1}},
      {{flat, flat, box}, {0.9f, 0.8f, 0.7f}, 9, 0, {0, 1, 2}},
      {{box, far, flat}, {kNan, 0.1f, 0.1f}, 9, 0.5f, {1, 2, 0}},
      {{box, far, flat}, {1, 1, 1}, 2, 0.5f, {0, 1}},
      {{box, far}, {1, 1}, 0, 0.5f, {}},
      {{box, far}, {1, 1}, -1, 0.5f, {}},
      {{}, {}, 1, 0.5f, {}},
  };
  // The index of the row is printed if it fails, as the rows have no names.
  for (const auto& row : kCases)
    EXPECT_EQ(non_max_suppression(row.boxes, row.scores, row.most, row.threshold), row.kept) << &row - kCases;
}

TEST(RoiAlign, takesTheMapForTheSizeOfABox) {
  // Each map holds a single number throughout, so the output tells which one was chosen.
  FloatTensor small(1, 1, 2, 2, 1), middle(1, 1, 2, 2, 2), large(1, 1, 2, 2, 3);
  const auto centred = [](float side) {
    return Box{0.5f - side / 2, 0.5f - side / 2, 0.5f + side / 2, 0.5f + side / 2};
  };
  _vtensor_ output;
  // The image's side of 1792 is 8 * 224, so the first map's range ends between 0.25 and its
  // neighbours: 0.126 is about 226 pixels and still on map 1, 0.2501 about 448 and on map 2. A
  // side of 0 falls below the first map and a side of 1 lies beyond the third, and both are held
  // at the nearest one.
  const std::vector<Box> boxes = {centred(0), centred(0.1249f), centred(0.126f), centred(0.2501f), centred(1)};
  ASSERT_TRUE(roi_align({small.get(), middle.get(), large.get()}, boxes, {1792, 1792, 1, 1, 2}, output).ok());
  EXPECT_THAT(floatsOf(output), ElementsAre(1, 1, 1, 2, 3));
}

TEST(RoiAlign, interpolatesInsideOfTheMap) {
  // The value at row y and column x is 3 * y + x, so each result shows the place it was taken
  // from.
  FloatTensor map(1, 1, 3, 3, {0, 1, 2, 3, 4, 5, 6, 7, 8});
  _vtensor_ output;
  ASSERT_TRUE(roi_align({map.get()}, {{0, 0, 1, 1}}, {9, 9, 1, 1, 2}, output).ok());
  // A single cell looks at the middle of the box, row 1 and column 1.
  EXPECT_THAT(floatsOf(output), ElementsAre(4));
  ASSERT_TRUE(roi_align({map.get()}, {{0, 0.25f, 0.75f, 1.25f}, {0, 0, 0, 0}}, {9, 9, 2, 3, 2}, output).ok());
  // The first box has rows at 0 and 1.5 and columns at 0.5, 1.5 and 2.5; the last column is
  // outside and gives 0. At 1.5 and 0.5 the value is 3 * 1.5 + 0.5 = 5. The second box is a point,
  // and its six zeros are the map's first value.
  EXPECT_THAT(floatsOf(output), ElementsAre(0.5f, 1.5f, 0, 5, 6, 0, 0, 0, 0, 0, 0, 0));
  // Survives the refused call and sets the channels for the call without maps.
  output.c = 2;
  EXPECT_EQ(roi_align({map.get(), FloatTensor(1, 2, 1, 1, 0).get()}, {}, {9, 9, 1, 1, 2}, output), Cause::kInvalid);
  ASSERT_TRUE(roi_align({}, {{0, 0, 1, 1}}, {9, 9, 1, 1, 2}, output).ok());
  EXPECT_THAT(floatsOf(output), ElementsAre(0, 0));
}

}  // namespace
}  // namespace kelo
