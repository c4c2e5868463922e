/*
 * Translates between the flat arrays of VOUTLINES and the library's faces. Reading cuts each
 * face's share out of the arrays and limits the numbers, so that later arithmetic can rely on
 * them. OutlineRecord goes the other way: it gathers the faces' values in vectors of its own and
 * points a record at them, so the record is valid as long as that object lives.
 */
#include "imagelib/outline/outline_record.h"

#include <algorithm>
#include <climits>

namespace kelo {
namespace {

// The values of one face; none where the record has no such list.
template <class T>
std::span<const T> valuesOf(const T* values, int32_t perFace, int face) {
  if (!values || perFace < 1) return {};
  // The offset is computed in 64 bits. With 95 values per face, face 2 begins at 95 * 2 = 190.
  return {values + int64_t{perFace} * face, static_cast<size_t>(perFace)};
}

}  // namespace

Status checkOutlines(const VOUTLINES* outlines) {
  if (!outlines) return Cause::kMissing;
  // Tested before the pointers, so an unknown number of points is reported as such even if the
  // points are missing as well.
  if (!isOutline(outlines->iOutlineNumOneFace)) return Cause::kNoPixels;
  return outlines->iFacesNum > 0 && outlines->pptOutlines && outlines->pOutConfidence ? Status() : Cause::kMissing;
}

int readOutlines(const VOUTLINES& outlines, std::span<Face> faces) {
  if (!outlines.pptOutlines || outlines.iOutlineNumOneFace < 1) return 0;
  const int count = std::clamp<int>(outlines.iFacesNum, 0, static_cast<int>(faces.size()));
  for (int i = 0; i < count; ++i) {
    Face& face = faces[i];
    // Reads the x, y pairs as Pixel, which therefore has to consist of exactly two 32-bit integers
    // in this order.
    const auto* points = reinterpret_cast<const Pixel*>(outlines.pptOutlines);
    face.setPoints(valuesOf(points, outlines.iOutlineNumOneFace, i));
    // Keeps far-off places small enough for sums and differences of several of them to fit into 32
    // bits.
    for (Pixel& point : face.points) point = {withinReach(point.x), withinReach(point.y)};
    face.confidences.assign(valuesOf(outlines.pOutConfidence, outlines.iConfidNum, i));
    std::ranges::transform(face.confidences, face.confidences.begin(), confidenceOf);
    const auto pose = valuesOf(outlines.pOutPose, outlines.iPoseNum, i);
    // A record with fewer angles than a face holds leaves the remaining ones as they were; surplus
    // angles are dropped.
    std::transform(pose.begin(), pose.begin() + std::min<ptrdiff_t>(std::ssize(pose), std::ssize(face.pose)),
                   face.pose.begin(), angleOf);
  }
  return count;
}

std::vector<Face> readOutlines(const VOUTLINES& outlines, int most) {
  std::vector<Face> faces(static_cast<size_t>(std::clamp(outlines.iFacesNum, 0, most)));
  // Shrinks to what was really read: a record that announces two faces but has no points ends up
  // with none.
  faces.resize(static_cast<size_t>(readOutlines(outlines, faces)));
  return faces;
}

// Width and height must be at least 1, since std::clamp needs a lower bound that is not above the
// upper one.
Face inside(Face face, int width, int height) {
  face.limit([=](Pixel place) -> Pixel {
    return {std::clamp(place.x, 0, width - 1), std::clamp(place.y, 0, height - 1)};
  });
  return face;
}

std::vector<Face> facesOf(const VOUTLINES* outlines) {
  if (!outlines) return {};
  std::vector<Face> faces = readOutlines(*outlines, INT_MAX);
  // Without a number of confidences, the one that there is belongs to every face.
  if (outlines->pOutConfidence && outlines->iConfidNum == 0)
    for (Face& face : faces) face.confidences.add(confidenceOf(outlines->pOutConfidence[0]));
  return faces;
}

OutlineRecord::OutlineRecord(Faces faces, bool withHeadTop) : record_() {
  if (faces.empty()) return;
  int points = kHeadTop.end, confidences = faces[0].confidences.count;
  for (const Face& face : faces) {
    // The record has one number of points for all faces, so a single face without points over the
    // forehead takes them from the others too.
    points = std::min(points, withHeadTop && !face.headTop().empty() ? kHeadTop.end : face.landmarks);
    confidences = std::min(confidences, face.confidences.count);
  }
  for (const Face& face : faces) {
    points_.insert(points_.end(), face.points.begin(), face.points.begin() + points);
    confidences_.insert(confidences_.end(), face.confidences.begin(), face.confidences.begin() + confidences);
    poses_.insert(poses_.end(), face.pose.begin(), face.pose.end());
  }
  // Filled after the loop, because the vectors may move their contents while they grow. An empty
  // vector has no first element to point at, hence the null.
  record_ = {.pptOutlines = points ? &points_[0].x : nullptr,
             .iOutlineNumOneFace = points,
             .iFacesNum = static_cast<int32_t>(faces.size()),
             .pOutConfidence = confidences_.data(),
             .iConfidNum = confidences,
             .pOutPose = poses_.data(),
             .iPoseNum = 3};
}

}  // namespace kelo
