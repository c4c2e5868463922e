/*
 * Runs the colour steps on both processors over the same picture of 60 by 44 pixels and compares
 * the results. The fixture fills planes in main memory and uploads copies of them; a test then
 * applies a step to each side, and expectNear compares what came out. Tolerances leave room for
 * floats that round differently, but there is none where whole numbers are merely moved.
 */
#include "engines/face_beauty/soften/opencl/colors.h"

#include "engines/face_beauty/soften/opencl/stages.h"
#include "engines/face_beauty/soften/opencl/testing/planes.h"

namespace kelo {
namespace {

constexpr int kWidth = 60, kHeight = 44;

class SoftenColorsCL : public testing::StageTestCL {
 protected:
  SoftenColorsCL() {
    // Skin and all sorts of other colours.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) {
        // Squeezes the left half into a narrow range, u into 95 to 126 and v into 140 to 171: a
        // sample of 200 becomes 120 in u and 165 in v. This has to come before the uploads, or the
        // two sides would start from different samples.
        planes_.u.row(y)[x] = static_cast<uint8_t>(x < 30 ? planes_.u.row(y)[x] / 8 + 95 : planes_.u.row(y)[x]);
        planes_.v.row(y)[x] = static_cast<uint8_t>(x < 30 ? planes_.v.row(y)[x] / 8 + 140 : planes_.v.row(y)[x]);
      }
    images_ = {commands_.upload(planes_.y), commands_.upload(planes_.u), commands_.upload(planes_.v)};
    for (OwnedBlockF32& block : floats_) EXPECT_TRUE(block.create(nullptr, kWidth, kHeight).ok());
    lab_ = {planeOf<float>(*floats_[0]), planeOf<float>(*floats_[1]), planeOf<float>(*floats_[2])};
  }

  void expectNear(const YuvCL& images, int tolerance) {
    for (const auto& [image, expected] :
         {std::pair(&images.y, planes_.y), std::pair(&images.u, planes_.u), std::pair(&images.v, planes_.v)})
      StageTestCL::expectNear(*image, expected, tolerance);
  }
  void expectNear(const LabCL& images, double tolerance) {
    for (const auto& [image, expected] :
         {std::pair(&images.l, lab_.l), std::pair(&images.a, lab_.a), std::pair(&images.b, lab_.b)})
      StageTestCL::expectNear(*image, expected, tolerance);
  }

  OwnedBlock blocks_[3] = {picture(kWidth, kHeight), picture(kWidth, kHeight, 20), picture(kWidth, kHeight, 20)};
  OwnedBlockF32 floats_[3];
  // Views into blocks_ and not copies, so blocks_ has to be declared first.
  YuvPlanes planes_ = {plane(*blocks_[0]), plane(*blocks_[1]), plane(*blocks_[2])};
  LabPlanes lab_;
  YuvCL images_;
};

TEST_F(SoftenColorsCL, flareGoes) {
  const Flare flare = {60, 64, 40, 20};
  removeFlare(commands_, flare, images_);
  removeFlare(flare, planes_);
  expectNear(images_, 1);
}

TEST_F(SoftenColorsCL, thereAndBackThroughLab) {
  const LabCL lab = toLab(commands_, images_);
  yuvToLab(planes_, lab_);
  expectNear(lab, 0.05);
  labToYuv(lab_, planes_);
  // By now planes_ holds the main processor's way back, so this compares the two conversions with
  // each other and not with the first picture.
  expectNear(toYuv(commands_, lab), 1);
}

TEST_F(SoftenColorsCL, blotchesAreEvenedOut) {
  const OwnedBlock mask = picture(11, 9);
  const FramePart place = {2, 3, kWidth, 70, 60};
  for (const BlotchFilter& filter : {BlotchFilter{6, 25, true}, BlotchFilter{12, 90, false}}) {
    // Made afresh for each filter, since evenBlotches changes its Lab planes in place.
    const LabCL lab = toLab(commands_, images_);
    yuvToLab(planes_, lab_);
    const LevelWindow window = {planes_.y, place.left, place.top, place.frameWidth, place.frameHeight};
    evenBlotches(commands_, weightsOf(commands_, commands_.upload(plane(*mask)), window), filter, lab);
    ASSERT_TRUE(evenBlotches(nullptr, place, *mask, filter, lab_).ok());
    expectNear(lab, 0.1);
  }
}

TEST_F(SoftenColorsCL, coloursMoveAsFarAsTheirCopies) {
  const YuvCL same = {commands_.upload(planes_.y), commands_.upload(planes_.u), commands_.upload(planes_.v)};
  const YuvCL moved = {commands_.upload(planes_.u), commands_.upload(planes_.v), commands_.upload(planes_.y)};
  applyChange(commands_, same, moved, images_);
  // images_ began equal to same, so moving by the difference between same and moved lands on
  // moved: with 100 in y and 120 in u, y becomes 100 + (120 - 100) = 120.
  planes_ = {planes_.u, planes_.v, planes_.y};
  expectNear(images_, 0);
}

}  // namespace
}  // namespace kelo
