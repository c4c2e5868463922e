/*
 * Runs ops_proposal and ops_detection on tensors small enough to work out by hand. The fixture
 * supplies a net and an image of 40 x 80. Each test wraps its call in a lambda that reads a shared
 * param, changes that param between calls, and lets the same output tensors be filled again. The
 * steps of a test therefore depend on their order: a later call starts from the sizes that an
 * earlier one left behind.
 */
#include <gmock/gmock.h>

#include <array>
#include <cmath>

#include "ruva/ops/boxes.h"
#include "ruva/ruva_layers.h"
#include "ruva/testing/float_tensor.h"
#include "testing/log_capture.h"

namespace kelo {

// Stands in kelo itself and not in the unnamed namespace, as argument-dependent lookup from within
// gmock would not find it there. The comparison is exact, so the expected boxes have to be values
// that floats hold precisely.
bool operator==(const Box& a, const Box& b) { return a.y1 == b.y1 && a.x1 == b.x1 && a.y2 == b.y2 && a.x2 == b.x2; }
std::ostream& operator<<(std::ostream& out, const Box& box) {
  return out << '(' << box.y1 << ' ' << box.x1 << ' ' << box.y2 << ' ' << box.x2 << ')';
}

namespace {

using ::testing::Each;
using ::testing::ElementsAre;
using testing::floatsOf;
using testing::FloatTensor;
using ::testing::IsEmpty;

// Reads the tensor as n boxes of four floats in a row, in the order y1, x1, y2, x2. The result is
// a copy, so it outlives the next call that fills the tensor.
std::vector<Box> boxesOf(_vtensor_& tensor) {
  const auto* const boxes = reinterpret_cast<const Box*>(tensor.f32(FMT_NHWC));
  return {boxes, boxes + tensor.n};
}

class BoxLayers : public ::testing::Test {
 protected:
  BoxLayers() {
    // An EXPECT, since the fatal ASSERT macros return from the function and cannot be used in a
    // constructor.
    EXPECT_TRUE(net_.impl_init("QOPT", 1).ok());
    image_.h = 40, image_.w = 80;
  }

  // Declared before the net, so that it is there before the net is built and until after it is
  // destroyed.
  testing::LogCapture log_;
  ruva_net net_;
  _vtensor_ image_;
};

TEST_F(BoxLayers, proposeAnchorsThatHoldAnObject) {
  // One place with two anchors on the coarse level, and two places with one anchor on the other.
  FloatTensor fine(1, 1, 2, 2, 5), coarse(1, 1, 2, 2, 7);
  // Deltas of 0, so that the expected boxes are the anchors themselves, cut off at the image.
  FloatTensor fineDeltas(1, 4, 1, 2, 0), coarseDeltas(1, 8, 1, 1, 0);
  // Four numbers for each anchor, level after level: the first box is the fine level's, the other
  // two are the coarse level's. The last one has sides of 2, less than the min_size of 5, so it
  // never comes out in spite of its logit of 9.
  FloatTensor templates(1, 1, 1, 12, {0, 0, 10, 10, -5, -5, 20, 20, 0, 0, 2, 2});
  const std::array<int32_t, 2> strides = {30, 8}, anchors = {1, 2};
  proposal_param param = {.level_count = 2, .min_size = 5, .max_proposals = 9, .nms_threshold = 0.5f};
  param.level_strides = strides.data(), param.anchors_per_location = anchors.data();
  param.anchor_templates = templates.get();
  _vtensor_ boxes, crops;
  const auto propose = [&](std::vector<float> fineLogits) {
    FloatTensor fineAnswer(1, 2, 1, 2, std::move(fineLogits)), coarseAnswer(1, 4, 1, 1, {0, 1, 0, 9});
    const Status status = ops_proposal(
        "boxes", net_,
        {fine.get(), fineDeltas.get(), fineAnswer.get(), coarse.get(), coarseDeltas.get(), coarseAnswer.get(), &image_},
        {&boxes, &crops}, param);
    // Checked after the failing call at the end as well.
    EXPECT_EQ(crops.n, boxes.n);
    return status;
  };
  param.max_proposals = 1;
  ASSERT_TRUE(propose({0, 2, 0, 3}).ok());
  // The anchor at the second place of the fine level: the template 0 0 10 10 moved along x by one
  // stride of 30.
  EXPECT_THAT(boxesOf(boxes), ElementsAre(Box{0, 30, 10, 40}));
  param.max_proposals = 9;
  ASSERT_TRUE(propose({0, 0.5f, 0, 3}).ok());  // more than there was room for
  // The coarse anchor -5 -5 20 20 is cut off to 0 0 20 20. It shares 100 of 400 with 0 0 10 10, a
  // part of 0.25 and below the threshold of 0.5, so both stay.
  EXPECT_THAT(boxesOf(boxes), ElementsAre(Box{0, 30, 10, 40}, Box{0, 0, 20, 20}, Box{0, 0, 10, 10}));
  // 7 is what the coarse map holds, so all three crops come from that one, even those of boxes
  // that the fine level proposed.
  EXPECT_THAT(floatsOf(crops), ElementsAre(7, 7, 7));

  // More than the image's height of 40, so no box can pass once it is cut off. To find nothing is
  // a success with empty outputs.
  param.min_size = 50;
  ASSERT_TRUE(propose({0, 0, 0, 0}).ok());
  EXPECT_THAT(floatsOf(boxes), IsEmpty());
  EXPECT_THAT(floatsOf(crops), IsEmpty());

  // Two levels take 3 * 2 + 1 = 7 inputs, three would take 10.
  param.level_count = 3;  // with as many tensors as for two
  EXPECT_EQ(propose({0, 0, 0, 0}), Cause::kInvalid);
}

TEST_F(BoxLayers, detectObjectsOfSeveralClasses) {
  FloatTensor map(1, 2, 3, 3, 6);
  // Each box has four deltas for each of the two classes, hence 8 channels.
  FloatTensor proposals(2, 4, 1, 1, {0, 0, 10, 20, 20, 40, 40, 80}), deltas(2, 8, 1, 1, 0);
  // The second class is the more probable one, but for the second box the first is.
  FloatTensor logits(2, 3, 1, 1, {0, 1, 5, 0, 3, 2});
  detection_param param = {.feature_count = 1, .nms_threshold = 0.5f, .max_per_class = 9};
  _vtensor_ boxes, scores, classes, counted, crops;
  const auto detect = [&] {
    return ops_detection("objects", net_, {map.get(), &image_, proposals.get(), deltas.get(), logits.get()},
                         {&boxes, &scores, &classes, &counted, &crops}, param);
  };
  ASSERT_TRUE(detect().ok());
  // The proposals as parts of the image: 10 / 40 and 20 / 80 give 0.25, and 20 / 40 and 40 / 80
  // give 0.5.
  const Box first = {0, 0, 0.25f, 0.25f}, second = {0.5f, 0.5f, 1, 1};
  // Grouped by class, and the most probable first within a class. In class 0 the second box has
  // about 0.71 and the first 0.02; in class 1 the first has about 0.98 and the second 0.26.
  EXPECT_THAT(boxesOf(boxes), ElementsAre(second, first, first, second));
  EXPECT_THAT(floatsOf(classes), ElementsAre(0, 0, 1, 1));
  // The first of the three logits takes part in the sum but has no class number of its own, so
  // logit 2 belongs to class 1.
  EXPECT_NEAR(floatsOf(scores)[2], std::exp(5) / (1 + std::exp(1) + std::exp(5)), 1e-6);
  EXPECT_EQ(counted.n, 4);
  EXPECT_THAT(floatsOf(crops), Each(6));
  // Four boxes with one cell of two channels each.
  EXPECT_EQ(crops.count(), 8);

  param.top_k = 2;
  ASSERT_TRUE(detect().ok());
  // With top_k the order goes across the classes: 0.98 for the first box in class 1, then 0.71 for
  // the second box in class 0.
  EXPECT_THAT(boxesOf(boxes), ElementsAre(first, second));
  EXPECT_THAT(floatsOf(classes), ElementsAre(1, 0));
  param.top_k = 0;
  ASSERT_TRUE(detect().ok());
  EXPECT_EQ(boxes.n + scores.n + classes.n + counted.n + crops.n, 0);
  // Two maps would make six inputs, but there are five.
  param.feature_count = 2;
  EXPECT_EQ(detect(), Cause::kInvalid);
}

}  // namespace
}  // namespace kelo
