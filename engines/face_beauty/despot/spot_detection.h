// Finds the blemishes of one face.
#pragma once

#include <vector>

#include "engines/face_beauty/despot/spot_repair.h"
#include "imagelib/base/face.h"

namespace kelo {

// A face cut out of its frame.
struct DespotFace {
  VImage image;                // NV21
  std::vector<Pixel> outline;  // inside of it
  ConstPlane skin;             // not 0 where there is skin, of any size; without samples when nobody knows
  bool glasses;
};

struct FaceSpots {
  OwnedBlock lift;                 // how much lighter the face gets where it has blackheads; without samples for none
  PerClass<OwnedBlock> masks;      // of the lists
  PerClass<DespotSpotList> lists;  // to be repaired one after the other
  std::vector<VRECT> kept;         // rows of marks that stay, in pixels of the face
};

Status findBlemishes(void* pool, Threads threads, const DespotFace& face, const DespotParam& param, FaceSpots& spots);

}  // namespace kelo
