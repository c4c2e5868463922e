// A person before a wall, whose depth the phone's libraries find.
#pragma once

#include <gtest/gtest.h>

#include <random>
#include <utility>

#include "fenx/bokeh/depth/depth_sources.h"
#include "standins/calls/calls.h"
#include "testing/guarded_image.h"

namespace kelo {

inline constexpr int kWidth = 160, kHeight = 120;
inline constexpr VRECT kPerson = {64, 30, 112, 120};
// The person is nearer than the wall and so moves further from one picture to the other, by 12
// pixels against 4.
inline constexpr int kPersonPixels = 12, kWallPixels = 4;  // between the two pictures of a pair

// The constructor puts the photo and the body mask into the context. A test may add a second
// camera with takePair(), then calls run() and reads the result with depthAt().
class DepthTest : public ::testing::Test {
 protected:
  DepthTest() {
    std::mt19937 random(1);
    // The 100 extra columns leave room for the shift: the farthest column read is 159 + 12 = 171.
    testing::GuardedImage wall(kPixelGray, kWidth + 100, kHeight), person(kPixelGray, kWidth + 100, kHeight);
    wall.fillRandom(random);
    person.fillRandom(random);
    draw(*photo_, wall, person, 0, 0);
    draw(*other_, wall, person, kWallPixels, kPersonPixels);
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x) plane(*body_).row(y)[x] = isPerson(x, y) ? 0 : 255;

    context_.photo.srcImg = context_.photo.dstImg = VImage2VImageF(*photo_);
    context_.photo.uiZoom = 1;
    fenx_.sourceImage = *photo_;
    context_.people.body = context_.people.bodyGray = *body_;
    context_.settings = {"bokeh.cfg", kDepthConfPath, "refine.cfg"};
    standins::takeCalls();
  }
  ~DepthTest() override { standins::failCalls(""); }

  static bool isPerson(int x, int y) {
    return x >= kPerson.left && x < kPerson.right && y >= kPerson.top && y < kPerson.bottom;
  }
  // Each pixel looks up its place in the unshifted scene. In other_, column 52 asks for 52 + 12 =
  // 64, the person's left edge, so the person spans columns 52 to 99 there, but 64 to 111 in
  // photo_.
  static void draw(VImage& picture, testing::GuardedImage& wall, testing::GuardedImage& person, int wallShift,
                   int personShift) {
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        plane(picture).row(y)[x] =
            isPerson(x + personShift, y) ? plane(*person).row(y)[x + personShift] : plane(*wall).row(y)[x + wallShift];
  }

  // As the stage that comes before a photo of two cameras.
  void takePair() {
    StereoCapture& stereo = context_.stereo;
    for (auto [copy, picture] : {std::pair(&stereo.mainImage, &photo_), std::pair(&stereo.auxImage, &other_)}) {
      // A copy of the description only: the new format relabels the same pixels and leaves the
      // test's own picture as it is.
      VImage source = **picture;
      source.u32PixelArrayFormat = kPixelNV12;
      ASSERT_TRUE(copy->create(&fenx_.allocator, kWidth, kHeight, kPixelNV12).ok());
      ASSERT_TRUE(copyImage(source, **copy).ok());
    }
    stereo.calibration = {1, 2, 3};
    stereo.binocularConfPath = kDepthConfPath;
    stereo.param.uiZoom = 1;
  }

  // Measures the size first, then runs the sparse depth if makeSparseDepth() returns one, then the
  // dense depth. The first step that fails ends the run with its status.
  Status run(int32_t depthType) {
    depth_.type = depthType;
    KELO_RETURN_IF_ERROR(measureDepthSize(context_, kWidth, kHeight, depth_));
    if (const auto sparse = makeSparseDepth(context_, depth_)) {
      // The pictures of a pair come before the photo.
      context_.photo.srcImg = context_.stereo ? VImageF{} : context_.photo.dstImg;
      KELO_RETURN_IF_ERROR(sparse->init());
      context_.photo.srcImg = context_.photo.dstImg;
      KELO_RETURN_IF_ERROR(sparse->process());
    }
    const auto dense = makeDenseDepth(context_, depth_);
    KELO_RETURN_IF_ERROR(dense->init());
    return dense->process();
  }
  // Takes a place in the photo and scales it to the depth's size: with a depth 80 wide, column 112
  // of 160 is read at 112 * 80 / 160 = 56.
  int depthAt(int x, int y) const {
    const Plane depth = plane(*depth_.denseDepth);
    return depth.row(y * depth.height / kHeight)[x * depth.width / kWidth];
  }

  // Too long for a string's own room: what is freed changes, so that the phone's libraries notice.
  static constexpr const char* kDepthConfPath = "/vendor/etc/camera/depth/networks.cfg";

  // Stands before context_, which is built from it and so must not outlive it.
  FenxContext fenx_{nullptr};
  std::shared_ptr<const DualCamLibrary> dualCamLibrary_;
  BokehContext context_{.allocator = fenx_.allocator, .fenx = fenx_, .dualCamLibrary = dualCamLibrary_};
  FoundDepth depth_;
  testing::GuardedImage photo_{kPixelNV21, kWidth, kHeight}, other_{kPixelNV21, kWidth, kHeight};
  testing::GuardedImage body_{kPixelGray, kWidth, kHeight};
};

}  // namespace kelo
