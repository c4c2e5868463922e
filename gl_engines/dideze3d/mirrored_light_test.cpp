/*
 * Checks both ends of the curve, the view from the side and from ahead, for a nearly smooth and a
 * fully rough layer.
 */
#include "gl_engines/dideze3d/mirrored_light.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(MirroredLight, roughLayersMirrorLessAndEdgesMore) {
  // 0.089 is also the least roughness that copyTemplate() lets through.
  const MirrorCurve smooth = mirroredFromAllSides(0.089f), rough = mirroredFromAllSides(1);
  EXPECT_NEAR(smooth.back()[1], 255, 1) << "a mirror loses nothing";
  EXPECT_NEAR(rough.back()[1], 79, 1) << "the known loss between facets that hide each other";
  EXPECT_LE(smooth.back()[0], 1) << "glass looked at from ahead";
  EXPECT_GT(smooth.front()[0], 150) << "and along it";
}

}  // namespace
}  // namespace kelo
