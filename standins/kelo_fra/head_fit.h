// The standard head turned, moved and shaped until its landmarks lie on those of a face.
#pragma once

#include "face_model/face_mesh.h"
#include "imagelib/base/face.h"
#include "phone/kelo_fra.h"

namespace kelo {

// False when the points span no face.
bool fitHead(OutlinePoints outline, const OfraCamera& camera, FaceMesh& head);

}  // namespace kelo
