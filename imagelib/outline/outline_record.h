// Where outlines change their form: exported functions take and give VOUTLINES, the library itself works on faces.
#pragma once

#include <vector>

#include "imagelib/base/face.h"
#include "imagelib/base/given_numbers.h"
#include "imagelib/base/status.h"
#include "kelo/faces.h"

namespace kelo {

// Whether a record has faces whose landmarks and confidences the outline functions know.
Status checkOutlines(const VOUTLINES* outlines);

// The outlines, confidences and poses of a record, as many as there is room for. Returns the number of faces; 0 for a
// record without points.
int readOutlines(const VOUTLINES& outlines, std::span<Face> faces);
// The same into a list of their own, at most so many.
std::vector<Face> readOutlines(const VOUTLINES& outlines, int most);
// A face with every place moved into an image of this size.
Face inside(Face face, int width, int height);
// All faces of a record, which may be null.
std::vector<Face> facesOf(const VOUTLINES* outlines);

// Faces as a record. Each has as many landmarks as the one with the fewest: the shorter outline is the beginning of the
// longer one. On request the points over the forehead follow, where all faces have them.
class OutlineRecord {
 public:
  explicit OutlineRecord(Faces faces, bool withHeadTop = false);
  const VOUTLINES& operator*() const { return record_; }

 private:
  std::vector<Pixel> points_;
  std::vector<float> confidences_, poses_;
  VOUTLINES record_;
};

}  // namespace kelo
