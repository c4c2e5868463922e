/*
 * Checks the strength for faces of known size against the points of the curve, one value between
 * them, and a frame without faces.
 */
#include "engines/skin_color/common/face_size.h"

#include <gtest/gtest.h>

#include <vector>

namespace kelo {
namespace {

// A face whose contour fills this share of a frame of 1000 x 1000.
Face faceOf(float share) {
  Face face;
  face.points.count = face.landmarks = 95;
  face.points[0] = {100, 100};
  for (int i = 1; i < 95; ++i) face.points[i] = {200, 100 + static_cast<int>(share * 1e6f / 100 + 0.5f)};
  return face;
}

TEST(FaceSize, smallFacesAreCorrectedLess) {
  // For 0.004 the way back from the large end is 0.001 / 0.0017 = 0.588, so the strength is 1 -
  // 0.55 * 0.346 = 0.81.
  const struct {
    std::vector<Face> faces;
    float expected;
  } cases[] = {{{}, 1},
               {{faceOf(0.004f)}, 0.81f},
               {{faceOf(0.001f), faceOf(0.009f)}, 1},
               {{faceOf(0.0025f)}, 0},
               {{faceOf(0.0033f)}, 0.45f},
               {{faceOf(0.2f)}, 1}};
  for (const auto& c : cases)
    EXPECT_NEAR(strengthByFaceSize(1000, 1000, c.faces, kSkinColorProportion), c.expected, 0.005);
}

}  // namespace
}  // namespace kelo
