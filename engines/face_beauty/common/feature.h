// A retouch feature of the face-beauty engine, and the frame that it works on. Each feature is a room of its own above
// this one, and joins the engine as one row of the table in features.cpp.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string>

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/face_beauty/common/settings.h"
#include "engines/skin_color/skin_color.h"
#include "imagelib/base/face.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/parallel.h"

namespace kelo {

// What features leave for those after them, empty at the start of each frame.
struct BeautyFindings {
  OwnedBlock spots;  // 255 on nevi, freckles and marks that stay, in the frame's size; without samples for none
  bool removesBlackHeads = false;  // on faces that come retouched from elsewhere
  float flare = 0;                 // how strongly stray light veils the photo, as skin soften measures it
};

// Faces, and what a caller asks for them.
struct BeautyRequest {
  Faces faces;  // at most FB_MAX_FACES
  const BeautySettings& settings;

  const FaceBeautyParam& levels(int face) const { return settings.faces[face]; }
  // Whether a switch is on for any face. A feature still looks at each face's own switch.
  bool enabled(int32_t FaceBeautyParam::*bEnable) const {
    const auto* levels = settings.faces.data();
    return levels->*bEnable != 0 ||
           std::any_of(levels, levels + faces.size(), [&](const FaceBeautyParam& face) { return face.*bEnable == 1; });
  }
};

// What all features of one frame share. None of it but the findings is the feature's to change.
struct BeautyFrame {
  void* pool = nullptr;  // for the feature's own memory; may be null
  Threads threads;
  VImage image = {};      // NV21 with even sides, retouched in place
  BeautyRequest request;  // the faces' points are inside the image
  // The image may have margins around the caller's frame: left and above, from where his places count, and opposite.
  Pixel corner = {}, farMargin = {};
  Mask people;           // 255 on them, of any size; none when nobody looked
  Mask mattedPeople;     // the same with soft edges, fitted to the image's
  Mask hair;             // 255 on theirs; none when nobody looked
  ConstPlane instances;  // which of them it is, a label for each face; none when all have one skin colour
  // What the skin-colour engines measured on the image as it came; null where nobody asked for it.
  const HsvSkin* skinColor = nullptr;
  const LabSkin* skinColorLab = nullptr;
  BeautyFindings& findings;
  std::string dumps;  // how the paths of this frame's dumps begin; empty when they are off
};

// What a feature reads besides faces and settings. It is made only when a feature that needs it will run, from the
// image as it came.
enum BeautyNeeds : uint32_t {
  kNeedsMattedPeople = 1,
  kNeedsEyeRegions = 2,  // folds and glasses of the faces
  kNeedsSkinColor = 4,
  kNeedsEverything = ~0u,
};

// For the log: a face that stays as it is although its levels ask for more.
inline void logSkipped(const char* feature, int face, const Face& reason) {
  beautyLog.progress("%s: FaceID = %d, confidence = %f, outline = %d\n", feature, face, reason.confidence(),
                     reason.landmarks);
}

struct BeautyFeature {
  const char* section;     // its name in the performance probes
  const char* entry;       // its name in the log
  const char* dumpSuffix;  // of the picture after it; null for none
  uint32_t needs;          // BeautyNeeds
  // Whether there is anything to do.
  bool (*wanted)(const BeautyRequest& request);
  // Takes its levels from the request and retouches the image.
  Status (*run)(const BeautyFrame& frame);
};

}  // namespace kelo
