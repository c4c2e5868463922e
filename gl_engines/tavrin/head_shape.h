// Noses, mouths and chins that stand out more or less. From the front one hardly sees it; on heads that are turned
// away, the profile changes.
#pragma once

#include <vector>

#include "face_model/face_mesh.h"
#include "imagelib/base/face.h"

namespace kelo {

struct ProfileLevels {
  int noseHigh = 0;  // 0 to 100, the others from -100
  int mouthBulge = 0;
  int chin = 0;

  bool any() const { return noseHigh > 0 || mouthBulge != 0 || chin != 0; }
};

// The head's vertices as the levels want them, of a photo or, where everything is weaker, of a preview. The outline
// says how the head is turned.
std::vector<Point3> reshapedHead(const FaceMesh& head, OutlinePoints outline, const ProfileLevels& levels,
                                 bool isPhoto);

}  // namespace kelo
