// A frame on its way through the beauty modules, and what they find out for each other.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "face_model/face_mesh.h"
#include "face_model/makeup_levels.h"
#include "fenx/base/vision.h"
#include "fenx/beauty/face_reconstruct.h"
#include "fenx/beauty/makeup_look.h"
#include "fenx/beauty/picture.h"
#include "imagelib/threads/parallel.h"
#include "kelo/fenx.h"

namespace kelo {

struct PortraitFrame {
  Picture& picture;
  Vision& vision;
  const KeloFenxBeautyParams& settings;
  FaceReconstruct& reconstruct;
  MakeupLook& look;
  Threads threads = {};   // for every loop over this frame
  bool isDumped = false;  // whether modules write what they make into files

  // Findings. A module leaves them while it measures, for those after it.
  FaceMeshes heads = {};  // of the first faces, in three dimensions; some may be empty
  bool headsSearched = false;
  std::span<const MakeupLevels> makeupLevels = {};  // of the first faces, as the makeup engine has fitted them
  // Whose eyes makeup is going to brighten, so that basic beauty leaves them alone. Known before anybody measures.
  std::array<bool, kFenxBeautyFaces> hasBrightenedEyes = {};
  // Whether somebody who measures after others have painted wants to know of folds and glasses. Then they are looked
  // for before anybody measures.
  bool wantsEyes = false;
  std::optional<Status> eyesSearched = {};

  Faces faces() const { return vision.wantedFaces(); }
  // Looks for the faces' folds and glasses, unless somebody has done so. Later calls give the first one's result.
  Status findEyes();
  // The same for the heads. None without the phone's face reconstruction.
  Status findHeads();
};

}  // namespace kelo
