#pragma once

#include "engines/face_beauty/pouches/depouch_param.h"
#include "imagelib/base/point.h"
#include "imagelib/base/status.h"
#include "imagelib/color/color_model.h"
#include "imagelib/color/lab_planes.h"

namespace kelo {

struct PouchRepair {
  float strength = 0;         // 0 to 1
  Bgr skin = {};              // the face's own colour
  Yuv cheek = {};             // the colour below the pouch
  float light = 255;          // the luma that light skin would have on this face
  Pixel alongEye = {1, 0};    // from one corner to the other
  bool fillsShadows = false;  // a small pouch shows too little skin for that
};

// Gives a pouch the light and colour of the skin around it. The pixels are so coarse that they hold no detail; the mask
// has their size and loses what is no plain skin.
Status repairPouch(void* pool, Plane mask, const PouchRepair& repair, const DepouchParam& param,
                   const YuvPlanes& pixels);

}  // namespace kelo
