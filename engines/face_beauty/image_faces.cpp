/*
 * Copies the caller's records into arrays of fixed size and points its own records at them, so
 * that later reads don't depend on the caller's memory. Counts are cut to what the arrays hold,
 * and places are moved into the image.
 */
#include "engines/face_beauty/image_faces.h"

#include <algorithm>

namespace kelo {
namespace {

// Copies the first `kept` of each face's values without gaps between the faces.
template <class T>
void copyPerFace(const T* values, int64_t perFace, int faces, int kept, T* copy) {
  // The source advances by its full stride, the copy only by what is kept. With 40 values a face
  // and 32 kept, face 1 is read from 40 and written at 32.
  for (int face = 0; face < faces; ++face) copy = std::copy_n(values + face * perFace, kept, copy);
}

}  // namespace

void ImageFaces::copy(const VFACES& faces, const VOUTLINES& outlines, int width, int height) {
  // Done first, so that missing parts leave empty records and not those of the image before.
  clear();
  // Width and height must be at least 1, or the range for clamp is upside down.
  const auto insideX = [=](int32_t x) { return std::clamp(x, 0, width - 1); };
  const auto insideY = [=](int32_t y) { return std::clamp(y, 0, height - 1); };

  if (faces.pRects) {
    const int count = std::clamp<int>(faces.iFaceNum, 0, FB_MAX_FACES);
    for (int i = 0; i < count; ++i) {
      const VRECT& rect = faces.pRects[i];
      rects_[i] = {insideX(rect.left), insideY(rect.top), insideX(rect.right), insideY(rect.bottom)};
      rolls_[i] = faces.pFaceData0 ? faces.pFaceData0[i] : 0;
    }
    faces_ = {rects_.data(), count, rolls_.data(), scores_.data()};
  }

  // The rectangles taken above stay valid without outlines.
  if (!outlines.pptOutlines || outlines.iOutlineNumOneFace < 1) return;
  const int count = std::clamp<int>(outlines.iFacesNum, 0, FB_MAX_FACES);
  const int points = std::min(outlines.iOutlineNumOneFace, kMaxPoints);
  copyPerFace(outlines.pptOutlines, int64_t{2} * outlines.iOutlineNumOneFace, count, 2 * points, points_.data());
  for (int i = 0; i < count * points; ++i) {
    points_[2 * i] = insideX(points_[2 * i]);
    points_[2 * i + 1] = insideY(points_[2 * i + 1]);
  }
  outlines_ = {points_.data(), points, count};
  if (outlines.pOutConfidence && outlines.iConfidNum > 0) {
    outlines_.pOutConfidence = confidences_.data();
    outlines_.iConfidNum = std::min(outlines.iConfidNum, kMaxValues);
    copyPerFace(outlines.pOutConfidence, outlines.iConfidNum, count, outlines_.iConfidNum, confidences_.data());
  }
  if (outlines.pOutPose && outlines.iPoseNum > 0) {
    outlines_.pOutPose = poses_.data();
    outlines_.iPoseNum = std::min(outlines.iPoseNum, kMaxValues);
    copyPerFace(outlines.pOutPose, outlines.iPoseNum, count, outlines_.iPoseNum, poses_.data());
  }
}

}  // namespace kelo
