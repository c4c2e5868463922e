/*
 * Writes the counts, confidences, rectangles and angles of a call to the engine's log, without
 * changing or refusing any of them. Odd counts go out as errors, the rest as progress. Outlines
 * given and outlines moved both end in logConfidences, which reads the caller's array only when
 * the counts fit it.
 */
#include "engines/face_shape/call_log.h"

#include <tuple>

#include "engines/face_shape/face_shape_log.h"
#include "imagelib/base/landmarks.h"

namespace kelo {
namespace {

void logConfidences(const VOUTLINES& outlines) {
  // Twelve confidences a face, as with head tops, would shift the places in the flat array, so
  // they are skipped. A face count below 0 passes, but then the loop doesn't run.
  if (outlines.iConfidNum != kFaceConfidences || outlines.iFacesNum > OFS_MAX_FACES || !outlines.pOutConfidence) return;
  // Faces follow each other in one flat array: index 23 is confidence 3 of face 2.
  for (int i = 0; i < outlines.iFacesNum * kFaceConfidences; ++i)
    shapeLog.progress("OFS_faceSeq=%d, OFS_confid[%d]=%.2f\n", i / kFaceConfidences, i % kFaceConfidences,
                      static_cast<double>(outlines.pOutConfidence[i]));
}

}  // namespace

void logOddCounts(const char* function, const VOUTLINES& outlines) {
  const auto [faces, confidences, points] =
      std::tuple(outlines.iFacesNum, outlines.iConfidNum, outlines.iOutlineNumOneFace);
  if (faces < 0 || faces > OFS_MAX_FACES) shapeLog.error("%s ERROR! OFS_face=%d\n", function, faces);
  if (confidences != kFaceConfidences) shapeLog.error("%s ERROR! OFS_confidence=%d\n", function, confidences);
  if (points != kFacePoints) shapeLog.error("%s ERROR! OFS_outline=%d\n", function, points);
}

void logGivenOutlines(const char* function, const VOUTLINES& outlines, int mode) {
  shapeLog.progress("%s OFS_faceNum=%d\n", function, outlines.iFacesNum);
  shapeLog.progress("%s OFS_confidenceNum=%d\n", function, outlines.iConfidNum);
  shapeLog.progress("%s OFS_outlineNum=%d\n", function, outlines.iOutlineNumOneFace);
  shapeLog.progress("OFS_lOutlineMode=%d\n", mode);
  logConfidences(outlines);
}

// Needs at least as many angles as rectangles, since both are read at the same index.
void logGivenFaces(const char* function, std::span<const VRECT> rects, std::span<const int32_t> angles) {
  shapeLog.progress("%s OFS_faceNum=%d\n", function, static_cast<int>(rects.size()));
  for (size_t i = 0; i < rects.size(); ++i) {
    const auto& [left, top, right, bottom] = rects[i];
    shapeLog.progress(
        "OFS_faceSeq=%d,OFS_faceAngles=%d, OFS_face_left=%d,OFS_face_right=%d,OFS_face_top=%d,OFS_face_bottom=%d\n",
        static_cast<int>(i), angles[i], left, right, top, bottom);
  }
}

void logMovedOutlines(const char* function, const VOUTLINES& outlines) {
  shapeLog.progress("%s OFS_face=%d\n", function, outlines.iFacesNum);
  shapeLog.progress("%s OFS_confidence=%d\n", function, outlines.iConfidNum);
  shapeLog.progress("%s OFS_outline=%d\n", function, outlines.iOutlineNumOneFace);
  logConfidences(outlines);
}

}  // namespace kelo
