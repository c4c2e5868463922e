// Which of the detected faces the caller meant, and what each of them gets.
#pragma once

#include "fenx/base/vision.h"
#include "imagelib/base/list.h"
#include "kelo/fenx.h"

namespace kelo {

// For each wanted face the number of the caller's rectangle.
using FaceRectangles = List<int32_t, kMaxFaces>;

// Moves the faces that overlap the caller's rectangles most to the front of the list, in the order of detection; all of
// them when the caller's count is negative, as if each had its own rectangle. `rotation` is the device's.
FaceRectangles selectFaces(const KeloFenxFaces& wanted, int32_t rotation, Vision& vision);

// The caller's settings, with an entry for each wanted face in place of one for each rectangle.
class FaceSettings {
 public:
  // Makes the frame use these settings from now on.
  void takeOver(KeloFenxProcParam& frame, const FaceRectangles& rectangles);

 private:
  KeloFenxBeautyParams beauty_;
  KeloFenxGtrParams retouch_;
};

}  // namespace kelo
