// All passes over a whole picture, for tests and the gallery. The skin soften runs them band by band on a coarse level.
#pragma once

#include <vector>

#include "engines/skin_color/lab/light_map.h"
#include "engines/skin_color/lab/passes.h"
#include "imagelib/color/color_model.h"

namespace kelo::testing {

// An RGB picture as Lab planes, until it is written back.
class LabPicture {
 public:
  // Goes through YUV rounded to bytes, so Lab starts from 8-bit values. Unlike in NV21, U and V
  // have a sample for every pixel.
  explicit LabPicture(const VImage& rgb)
      : rgb_(rgb),
        bytes_(size_t{3} * pixels()),
        samples_(size_t{3} * pixels()),
        lab{planeAt(samples_, 0), planeAt(samples_, 1), planeAt(samples_, 2)} {
    forPixels([](const uint8_t* pixel, uint8_t& y, uint8_t& u, uint8_t& v) {
      // The picture has red in its first byte, Bgr takes blue first: hence the reversed order.
      const Yuv yuv =
          toYuv(Bgr{static_cast<float>(pixel[2]), static_cast<float>(pixel[1]), static_cast<float>(pixel[0])});
      y = toByte(yuv.y), u = toByte(yuv.u), v = toByte(yuv.v);
    });
    yuvToLab(yuv(), lab);
  }

  // Overwrites the byte planes with the corrected colours. Until this is called, the RGB picture
  // shows nothing of what was done to `lab`.
  void writeBack() {
    labToYuv(lab, yuv());
    forPixels([](uint8_t* pixel, uint8_t y, uint8_t u, uint8_t v) {
      const Bgr color = toBgr(Yuv{static_cast<float>(y), static_cast<float>(u), static_cast<float>(v)});
      pixel[0] = toByte(color.r), pixel[1] = toByte(color.g), pixel[2] = toByte(color.b);
    });
  }

  // The picture is a frame of its own, as wide as the part. The passes work on the same planes one
  // after another, so each starts from what the one before has left.
  void correct(const LabSkin& skin, const LabFrame& frame) {
    const FramePart place = {.width = lab.l.width, .frameWidth = lab.l.width, .frameHeight = lab.l.height};
    shadeSkin(skin, frame, lab, place);
    brightenSkin(skin, frame, lab, place);
    recolorSkin(skin, frame, lab, place);
  }

 private:
  int pixels() const { return rgb_.i32Width * rgb_.i32Height; }
  template <class T>
  PlaneOf<T> planeAt(std::vector<T>& memory, int i) {
    // Planes follow one another without padding: in a picture of 4 x 3 pixels, plane 2 starts at
    // sample 24.
    return {&memory[static_cast<size_t>(i) * pixels()], rgb_.i32Width, rgb_.i32Height, rgb_.i32Width};
  }
  YuvPlanes yuv() { return {planeAt(bytes_, 0), planeAt(bytes_, 1), planeAt(bytes_, 2)}; }

  template <class Body>
  void forPixels(Body&& body) {
    const YuvPlanes planes = yuv();
    for (int y = 0; y < rgb_.i32Height; ++y)
      for (int x = 0; x < rgb_.i32Width; ++x)
        body(plane(rgb_).row(y) + 3 * x, planes.y.row(y)[x], planes.u.row(y)[x], planes.v.row(y)[x]);
  }

  // Members are initialised in the order of declaration: the size must be known before the memory
  // is allocated, and the memory must exist before `lab` points into it.
  const VImage rgb_;
  std::vector<uint8_t> bytes_;
  std::vector<float> samples_;

 public:
  const LabPlanes lab;
};

}  // namespace kelo::testing
