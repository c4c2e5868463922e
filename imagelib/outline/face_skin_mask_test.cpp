/*
 * Tests both corrections of a skin mask through the exported functions, on a frame of 200 and a
 * mask of 100 samples a side, so places in the frame are halved in the mask. Faces turns boxes
 * into the outline record that the functions take, and the fixture supplies a frame whose colour
 * is either neutral or skin's. Each case refills the mask, runs the function on it and then looks
 * at the same mask.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "face_model/standard_face.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"
#include "kelo/outline.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

using testing::GuardedBlock;
using testing::GuardedImage;

constexpr int kFrame = 200, kMask = 100;  // sides of the pictures here

struct Face {
  VRECT box;  // around its outline in the frame
  float confidence = 0.9f;
};

// Owns the points and confidences that record() points to, so it has to outlive the record; the
// tests keep it in a variable for that reason.
class Faces {
 public:
  explicit Faces(const std::vector<Face>& faces) {
    for (const auto& [box, confidence] : faces) {
      const PointF topLeft = {static_cast<float>(box.left), static_cast<float>(box.top)};
      const PointF bottomRight = {static_cast<float>(box.right), static_cast<float>(box.bottom)};
      // Flattens the face into whole numbers, x before y, as the record expects.
      for (const PointF& point : standardFace(topLeft, bottomRight))
        for (const float coordinate : {point.x, point.y})
          points_.push_back(static_cast<int32_t>(std::lround(coordinate)));
      confidences_.push_back(confidence);
    }
  }
  VOUTLINES record() const {
    return {const_cast<int32_t*>(points_.data()), kFacePoints, static_cast<int32_t>(confidences_.size()),
            const_cast<float*>(confidences_.data()), 1};
  }

 private:
  std::vector<int32_t> points_;
  std::vector<float> confidences_;
};

class FaceSkinMask : public ::testing::Test {
 protected:
  // A grey frame, in which no colour is skin's.
  FaceSkinMask() { frame_.fill(0, 150).fill(1, 128); }

  void makeFrameSkin() {
    const Plane chroma = plane(*frame_, 1);
    // NV21 stores V before U, so even bytes get V = 150 and odd ones U = 110.
    for (int y = 0; y < chroma.height; ++y)
      for (int x = 0; x < chroma.width; ++x) chroma.row(y)[x] = x % 2 ? 110 : 150;
  }
  void fill(const VRECT& part, uint8_t value) {
    for (int y = part.top; y < part.bottom; ++y)
      std::fill(mask_.plane().row(y) + part.left, mask_.plane().row(y) + part.right, value);
  }

  GuardedImage frame_{kPixelNV21, kFrame, kFrame};
  GuardedBlock<uint8_t> mask_{kMask, kMask};
};

TEST_F(FaceSkinMask, FillsAroundFacesThatTheMaskMisses) {
  // A face of 40 in the frame covers 20 by 20 = 400 samples of the mask. Finding 10 by 10 is
  // exactly a quarter and too little, 10 by 12 is enough to leave the mask alone. A face of 20 is
  // below the size limit, so it's filled around even though all of it was found.
  const struct {
    const char* name;
    VRECT face;   // in the frame
    VRECT found;  // in the mask, as are the next
    VRECT filled;
  } cases[] = {{"large and missed", {80, 80, 120, 120}, {}, {0, 0, 100, 100}},
               {"a quarter found", {80, 80, 120, 120}, {40, 40, 50, 50}, {0, 0, 100, 100}},
               {"three tenths found", {80, 80, 120, 120}, {40, 40, 50, 52}, {}},
               {"small and found", {80, 80, 100, 100}, {40, 40, 50, 50}, {20, 20, 68, 68}},
               {"at the edge", {160, 160, 199, 199}, {}, {42, 42, 100, 100}}};
  makeFrameSkin();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    fill({0, 0, kMask, kMask}, 0);
    fill(c.found, 7);
    const Faces faces({{c.face}});
    const VOUTLINES outlines = faces.record();
    ASSERT_EQ(VUpdateSkinSegMskByOutline(nullptr, mask_.get(), &outlines, frame_.get(), kFrame, kFrame), kOk);
    ASSERT_TRUE(mask_.intact());
    for (int y = 0; y < kMask; ++y)
      for (int x = 0; x < kMask; ++x) {
        const auto isIn = [&](const VRECT& box) {
          return x >= box.left && x < box.right && y >= box.top && y < box.bottom;
        };
        // What was found comes first in the choice, because filling must keep the 7 inside the
        // filled part.
        ASSERT_EQ(mask_.at(x, y), isIn(c.found) ? 7 : isIn(c.filled) ? 255 : 0) << x << ", " << y;
      }
  }
}

// Centre of the lower face outline in the mask, and how far skin counts around it.
TEST_F(FaceSkinMask, FadesWithTheDistanceFromFaces) {
  // In the mask the boxes are centred on (20, 35) and (80, 35), about 10 samples wide. Their cones
  // reach at most 35 samples, so neither touches the other's centre nor (50, 90). The dot shrinks
  // to about one sample and has no inside.
  const VRECT left = {30, 60, 50, 80}, right = {150, 60, 170, 80}, dot = {100, 100, 102, 102};
  const struct {
    const char* name;
    std::vector<Face> faces;
    uint8_t found;     // the segmentation's value everywhere
    bool frameIsSkin;  // by its colour
    int64_t result;
    uint8_t nearLeft, nearRight, farAway;
  } cases[] = {{"segmentation found the face", {{left}}, 200, false, kOk, 200, 0, 0},
               {"colour finds what segmentation missed", {{left}}, 0, true, kOk, 255, 0, 0},
               {"colour alone counts for several faces", {{left}, {right}}, 200, true, kOk, 255, 255, 0},
               {"the last face is unclear", {{left}, {right, 0.3f}}, 200, true, kOk, 255, 0, 0},
               {"a face without an inside is left out", {{dot}, {right}}, 200, true, kOk, 0, 255, 0},
               {"no clear face", {{left, 0.3f}}, 200, true, kOk, 200, 200, 200},
               {"no face with an inside", {{dot}}, 200, true, kInvalidValue, 200, 200, 200}};
  const testing::LogCapture log;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    // The frame isn't turned grey again, so the case that needs no skin colour has to stay first.
    if (c.frameIsSkin) makeFrameSkin();
    fill({0, 0, kMask, kMask}, c.found);
    const Faces faces(c.faces);
    const VOUTLINES outlines = faces.record();
    // Source and output are the same mask, which also tests working in place.
    EXPECT_EQ(VCombineSkinMsk(nullptr, mask_.get(), frame_.get(), &outlines, mask_.get()), c.result);
    EXPECT_TRUE(mask_.intact());
    // A cone with a radius of 25 loses about 10 for each sample of distance, so the tolerance
    // allows for a centre that is off by one.
    EXPECT_NEAR(mask_.at(20, 35), c.nearLeft, 12);
    EXPECT_NEAR(mask_.at(80, 35), c.nearRight, 12);
    EXPECT_EQ(mask_.at(50, 90), c.farAway);
  }
}

}  // namespace
}  // namespace kelo
