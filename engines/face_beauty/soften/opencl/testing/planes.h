// Pictures for the stages' tests, and a look at what the graphics processor made of them.
#pragma once

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <random>

#include "engines/face_beauty/soften/opencl/commands.h"
#include "imagelib/base/owned.h"

namespace kelo::testing {

// Fixture for the stages' tests. Each test gets fresh commands on the one shared processor and the
// same sequence of random numbers.
class StageTestCL : public ::testing::Test {
 protected:
  // The folder is set before the shared processor is asked for.
  static SkinSoftenCL& processor() {
    std::filesystem::current_path(OPENCL_FOLDER);
    return SkinSoftenCL::shared();
  }

  // Soft shapes with noise, as skin has them.
  OwnedBlock picture(int width, int height, int noise = 6) {
    // Samples stay within 30 and 210, give or take the noise. Noise up to 30 therefore fits a
    // byte; more could fall below 0.
    OwnedBlock block;
    EXPECT_TRUE(block.create(nullptr, width, height).ok());
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x)
        plane(*block).row(y)[x] = static_cast<uint8_t>(120 + 90 * std::sin(x * 0.09) * std::cos(y * 0.07) +
                                                       static_cast<int>(random_() % (2 * noise + 1)) - noise);
    return block;
  }

  template <class T>
  void expectNear(const ImageCL& image, const PlaneOf<T>& expected, double tolerance) {
    // A failed assertion ends only this function, so the test that called it goes on.
    const MappedCL<const T> mapped(commands_, image, CL_MAP_READ);
    ASSERT_TRUE(mapped) << commands_.status().foreign;
    ASSERT_EQ((*mapped).width, expected.width);
    ASSERT_EQ((*mapped).height, expected.height);
    for (int y = 0; y < image.height; ++y)
      for (int x = 0; x < image.width; ++x)
        ASSERT_NEAR((*mapped).row(y)[x], expected.row(y)[x], tolerance) << x << ", " << y;
  }
  void expectNear(const ImageCL& image, const OwnedBlock& expected, int tolerance) {
    expectNear(image, plane(*expected), tolerance);
  }

  // A fixed seed, so that a failure can be repeated.
  std::mt19937 random_{1};
  CommandsCL commands_{processor()};
};

}  // namespace kelo::testing
