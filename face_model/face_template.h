// A picture drawn on the standard face, to be laid over real ones.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "face_model/face_outline.h"
#include "face_model/standard_face.h"
#include "imagelib/threads/parallel.h"
#include "imagelib/warp/warped_mask.h"

namespace kelo {

// The points of a face, or of its part, by which a template hangs on it.
using Anchors = std::function<std::vector<Pixel>(OutlinePoints landmarks)>;

// The outline without the mouth's inner edge, which lies on itself when the mouth is closed, and the forehead.
std::vector<Pixel> withForehead(OutlinePoints landmarks);
// The first landmarks and the corners of a box around the face.
Anchors inFaceBox(const BoxMargins& margins, int landmarks = kInnerLip.first);

// How a template is made to hang.
struct TemplateDesign {
  int width = kStandardWidth, height = kStandardHeight;  // of the canvas
  OutlinePoints face = kStandardOutline;                 // the landmarks on it
  Anchors anchors;
  std::span<const uint32_t> triangles = {};  // triples of anchors; without any, their Delaunay triangulation
  uint8_t outside = 0;                       // the value beyond the triangles
};

enum class Fuse { kMax, kMin, kReplace };
// Only where the placed mask lies.
void fuse(const PlacedMask& placed, Fuse how, Plane mask);

class FaceTemplate {
 public:
  // `draw` paints on zeros. This takes its time: make each template once.
  FaceTemplate(const TemplateDesign& design, const std::function<void(Plane canvas)>& draw);

  std::vector<Pixel> pointsOn(OutlinePoints landmarks) const { return anchors_(landmarks); }

  // `places` has one for each anchor, here and below. The mask spans them all.
  Status lay(void* pool, OutlinePoints places, PlacedMask& out) const;
  // Fills a whole mask; the places are its pixels.
  Status layInto(void* pool, OutlinePoints places, Plane mask) const;
  // For a template of labels, where none is mixed with its neighbour: each pixel takes the label next to its place. The
  // mask keeps its values where no triangle lies, and outside of the rows that are asked for.
  void layLabels(OutlinePoints places, Plane mask, int firstRow, int endRow) const;

  // On a face of a frame, for a mask that covers it. kInvalid without an outline.
  Status lay(void* pool, const Face& face, int frameWidth, int frameHeight, ConstPlane mask, PlacedMask& out) const;
  // Over all faces that are certain enough. Fails when it can be laid over none.
  Status layOver(void* pool, Faces faces, int frameWidth, int frameHeight, Fuse how, Plane mask,
                 float leastConfidence = 0) const;

 private:
  Plane canvas() const { return {const_cast<uint8_t*>(pixels_.data()), width_, height_, width_}; }

  int width_, height_;
  uint8_t outside_;
  std::vector<uint8_t> pixels_;
  Anchors anchors_;
  std::vector<Pixel> points_;  // the anchors on the canvas
  std::vector<uint32_t> triangles_;
};

}  // namespace kelo
