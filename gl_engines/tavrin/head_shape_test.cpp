/*
 * Moves mouth and chin of the standard head out and in and measures the largest move along z of
 * any vertex, for photos and for previews. The outline comes from the head's own landmarks without
 * a turn, so that the weights are those of a face seen from the front.
 */
#include "gl_engines/tavrin/head_shape.h"

#include <gtest/gtest.h>

#include <cmath>

#include "face_model/head_mesh.h"

namespace kelo {
namespace {

// On a head that looks at the viewer: by how much its profile moves where it does most.
TEST(HeadShape, mouthsAndChinsMoveBothWaysAndLessInPreviews) {
  const HeadMesh& standard = standardHead();
  FaceMesh head;
  head.vertices = standard.vertices;
  std::vector<Pixel> outline;
  for (const int32_t landmark : standard.landmarks) {
    const Point3& at = standard.vertices[landmark];
    // Five pixels per unit around (500, 500). The head's y points up and the picture's down.
    outline.push_back({static_cast<int32_t>(500 + 5 * at.x), static_cast<int32_t>(500 - 5 * at.y)});
  }
  // Half the level gives half the move. Previews are weaker by the ratio of their factors: a chin
  // pushed out moves 0.9 / 1.5 * 9.3 = 5.6, one pushed in 1.26 / 1.5 * 9.3 = 7.8.
  for (const auto& [levels, inPhoto, inPreview] : {std::tuple(ProfileLevels{.mouthBulge = 100}, 6.6f, 3.1f),
                                                   {{.mouthBulge = -100}, -6.6f, -3.1f},
                                                   {{.mouthBulge = 50}, 3.3f, 1.55f},
                                                   {{.chin = 100}, 9.3f, 5.6f},
                                                   {{.chin = -100}, -9.3f, -7.8f}}) {
    SCOPED_TRACE(::testing::Message() << "mouth " << levels.mouthBulge << ", chin " << levels.chin);
    for (const bool isPhoto : {true, false}) {
      const std::vector<Point3> reshaped = reshapedHead(head, outline, levels, isPhoto);
      float most = 0;
      for (size_t i = 0; i < reshaped.size(); ++i) {
        const float move = reshaped[i].z - head.vertices[i].z;
        // Compares sizes but keeps the sign, so a move in the wrong direction fails.
        if (std::abs(move) > std::abs(most)) most = move;
      }
      const float expected = isPhoto ? inPhoto : inPreview;
      EXPECT_NEAR(most, expected, 0.07f * std::abs(expected)) << isPhoto;
    }
  }
}

}  // namespace
}  // namespace kelo
