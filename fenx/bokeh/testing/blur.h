// A drawn portrait before a wall with a fine pattern, which shows how sharp each part of a photo is.
#pragma once

#include <gmock/gmock.h>

#include <sstream>

#include "fenx/base/image_descriptor.h"
#include "fenx/bokeh/picture_geometry.h"
#include "fenx/testing/frame_channels.h"
#include "standins/calls/calls.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {

// A test sets wishes_ or frame_, hands a photo to take(), which blurs it in place, and judges it
// by detail() in kWall and kFace. script_ makes the vision library find the drawn person.
class BlurTest : public ::testing::Test {
 protected:
  using Photo = testing::GuardedImage;

  BlurTest() {
    // Where the person mask is 0, the wall gets squares of two pixels in 90 and 150: in row 0,
    // columns 0 and 1 are 90, columns 2 and 3 are 150. A blur evens them out.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < kWidth; ++x)
        if (plane(*portrait_.person).row(y)[x] == 0) plane(*photo_).row(y)[x] = (x / 2 + y / 2) % 2 ? 150 : 90;
    standins::takeCalls();
  }
  ~BlurTest() override { standins::failCalls(""); }

  // A copy in any format of frames.
  Photo photoIn(uint32_t format) {
    Photo copy(format, kWidth, kHeight);
    testing::copyPicture(*photo_, *copy);
    return copy;
  }

  // The caller owns the handle and has to destroy it. A failed keloFenxInit marks the test as
  // failed, but the handle is returned all the same.
  void* createHandle(uint32_t ability, int32_t bokehMode = 0) {
    const KeloFenxCreateParam create = {.depthConfPath = "depth.cfg",
                                        .bokehConfPath = "bokeh.cfg",
                                        .dumpPath = dumpPath_,
                                        .dumpPrefix = dumpPath_ ? "p" : nullptr,
                                        .logLevel = 1,
                                        .bokehMode = bokehMode,
                                        .ability = ability};
    const KeloFenxInitParam init = {};
    void* handle = keloFenxCreate(&create);
    EXPECT_EQ(keloFenxInit(handle, &init), kFenxOk);
    return handle;
  }
  int32_t take(void* handle, Photo& photo) {
    frame_.srcImg = frame_.dstImg = VImage2VImageF(*photo);
    const int32_t result = keloFenxProcess(handle, &frame_);
    EXPECT_TRUE(photo.intact());
    return result;
  }
  // The vision library sees the portrait turned.
  void showTurned(const Turn& turn) {
    const VRECT& box = portrait_.faces().pRects[0];
    // A turn can exchange the corners: after half a turn, the former top left lies at the bottom
    // right. That is why the smaller and larger coordinates are picked below.
    const Pixel a = turn({box.left, box.top}, kWidth, kHeight), b = turn({box.right, box.bottom}, kWidth, kHeight);
    std::ostringstream script;
    script << "face " << std::min(a.x, b.x) << ' ' << std::min(a.y, b.y) << ' ' << std::max(a.x, b.x) << ' '
           << std::max(a.y, b.y) << "\noutline";
    const VOUTLINES outlines = portrait_.outlines();
    // The points lie in a row as x and y, so point 3 begins at value 6. The portrait has one
    // person, so one outline is enough.
    for (int i = 0; i < outlines.iOutlineNumOneFace; ++i) {
      const auto* point = outlines.pptOutlines + 2 * i;
      const Pixel turned = turn({static_cast<int32_t>(point[0]), static_cast<int32_t>(point[1])}, kWidth, kHeight);
      script << ' ' << turned.x << ' ' << turned.y;
    }
    script_.write(script.str());
  }
  // With a handle of its own.
  int32_t take(Photo& photo, uint32_t ability = kKFABokehMask, int32_t bokehMode = 0) {
    void* handle = createHandle(ability, bokehMode);
    const int32_t result = take(handle, photo);
    EXPECT_EQ(keloFenxDestroy(handle), kFenxOk);
    return result;
  }

  // How much luma changes from pixel to pixel.
  static double detail(const VImage& photo, const VRECT& area) {
    int64_t sum = 0;
    const testing::Channel luma = testing::channelsOf(photo)[0];
    for (int y = area.top; y < area.bottom; ++y)
      for (int x = area.left; x < area.right; ++x) {
        const uint8_t* sample = luma.data + y * luma.pitch + x * luma.step;
        sum += std::abs(sample[0] - sample[2 * luma.step]);
      }
    return static_cast<double>(sum) / ((area.right - area.left) * (area.bottom - area.top));
  }
  static bool samePhoto(const VImage& a, const VImage& b) {
    for (int i = 0; i < pixelFormat(a.u32PixelArrayFormat).planes; ++i)
      if (!testing::samePixels(plane(a, i), plane(b, i))) return false;
    return true;
  }
  // The sharp wall has 60, so 10 allows for faint remains of the pattern.
  static bool isBlurred(const VImage& photo) { return detail(photo, kWall) < 10; }

  static constexpr int kWidth = 480, kHeight = 600;
  static constexpr VRECT kWall = {10, 10, 80, 200}, kFace = {190, 200, 290, 330};

  const testing::LogCapture log_;
  const char* dumpPath_ = nullptr;
  // Has to stand before photo_ and script_, which are made from it, because members are
  // initialised in the order of their declaration.
  testing::Portrait portrait_{kWidth, kHeight, {{{240, 270}, 150}}};
  Photo photo_ = portrait_.nv21();
  zapt::ScriptFile script_{zapt::scriptOf(portrait_)};
  KeloFenxBokehParams wishes_ = {.depthType = 5,
                                 .spotThreshDay = 250,
                                 .spotThreshNight = 250,
                                 .intensity = 100,
                                 .spotZoomRatio = 1,
                                 .noiseEnable = 1,
                                 .bokehDofExpand = 100,
                                 .bokehDofRange = 5,
                                 .bokehDofRatio = 0.2f,
                                 .ratioConfidence = 0.9f,
                                 .ratioExpandDefocus = 1.2f,
                                 .gardientBG = 0.35f,
                                 .gardientFG = 0.25f};
  KeloFenxBeautyParams beauty_ = {
      .skinColor = 50, .basicBeautyNum = 1, .basicBeauty = {{.eyeShine = 80, .irisShine = 80}}};
  // Points to beauty_ and wishes_, so what a test changes there counts from the next take() on.
  KeloFenxProcParam frame_ = {
      .uiZoom = 1, .faces = {nullptr, -1, nullptr}, .beautyParams = &beauty_, .bokehParams = &wishes_};
};

}  // namespace kelo
