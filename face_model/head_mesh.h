// The standard head in three dimensions: one mesh for the reconstruction of heads and for all that is drawn on them.
#pragma once

#include <array>
#include <vector>

#include "face_model/face_mesh.h"
#include "imagelib/base/landmarks.h"

namespace kelo {

// Seen from the front, x runs to the right and y up, and z towards the viewer. The face is about 141 wide. Triangles
// run counter-clockwise. The eyes and the mouth are open.
struct HeadMesh {
  enum {
    kVertices = 3144,
    kFaceVertices = 766,  // those of the face itself, from the hairline to the jaw, come first
    kTriangles = 6120,
    kFaceTriangles = 1479,  // with the eyes and the mouth closed
    kRim = 86,              // vertices around the whole
    kBorderVertices = 8,
  };

  std::vector<Point3> vertices;
  std::vector<Point3> normals;
  std::vector<PointF> onFace;  // where each lies on the standard face's canvas; the sides of the head lie beyond it
  std::vector<MeshTriangle> head;
  std::vector<MeshTriangle> face;
  std::vector<MeshTriangle> eyes;    // of the face's triangles, those that close them
  std::vector<MeshTriangle> mouth;   // the same
  std::vector<MeshTriangle> border;  // from the rim to 8 more vertices: the corners and sides of a picture around it,
                                     // from its lower left corner to the right
  std::vector<int32_t> rim;          // in a circle
  std::array<int32_t, kFacePoints> landmarks;  // those of the irises lie on the lids
};

// Made when it is first asked for.
const HeadMesh& standardHead();

}  // namespace kelo
