/*
 * Relights a synthetic portrait evenly, from one side and along the nose's ridge, and checks that
 * shadow and highlight drop where they should.
 */
#include "engines/face_beauty/stereo/light_on_face.h"

#include <gtest/gtest.h>

#include <array>

#include "engines/face_beauty/testing/frame.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::relight;
using testing::TestFrame;

TEST(LightOnFace, tellsSideLightAndShine) {
  const auto lightOn = [](Portrait& portrait, bool glasses = false) {
    TestFrame frame(portrait);
    if (glasses) frame.faces[0].glasses.labels.assign(std::array{1, 1});
    return lightOnFace(*frame.image, plane(*portrait.person), frame.faces[0], 1);
  };
  Portrait even(600, 700), fromSide(600, 700), shiny(600, 700);
  relight(even, 115, 0, 600);
  relight(fromSide, 115, 0, 600);
  // Goes over one half of what the call before has lit, so the nose's two sides differ.
  relight(fromSide, 50, 300, 600);
  relight(shiny, 112, 286, 314);  // the nose's ridge
  EXPECT_GT(lightOn(even).shadow, 0.8f);
  EXPECT_LT(lightOn(fromSide).shadow, 0.5f);
  EXPECT_LT(lightOn(shiny).highlight, 0.9f);
  // Exactly 1, since two glasses end the function before it touches the highlight.
  EXPECT_EQ(lightOn(shiny, true).highlight, 1);
}

}  // namespace
}  // namespace kelo
