// A retouch feature of the face-beauty engine, and the frame that it works on. Each feature lives in a folder of its
// own and joins the engine as one row of the table in features.cpp.
#pragma once

#include <algorithm>
#include <cstdint>

#include "imagelib/base/log.h"
#include "kelo/face_beauty.h"
#include "kelo/thread_pool.h"

namespace kelo {

inline constexpr EngineLog beautyLog("OZK_FaceBeauty");

// What all features of one frame share. None of it is the feature's to release.
struct BeautyFrame {
  void* pool;  // for the feature's own memory; may be null
  vthreadpool_handle* threads;
  VImage image;  // NV21 with even sides, retouched in place
  const VFACES* faces;
  const VOUTLINES* outlines;        // at most FB_MAX_FACES faces, their points inside the image
  const VBLK* skinSegment;          // 255 on the person, of any size; null without a mask
  const VBLK* mattedSkin;           // the same with its edges fitted to the image's
  const VLROT_SILKWORM* silkworms;  // one a face; null when the local rotation has no results
  const VLROT_GLASS* glasses;
  const FaceBeautyParam* params;  // one a face

  // Whether a switch is on for any face. A feature still looks at each face's own switch.
  bool enabled(int32_t FaceBeautyParam::*bEnable) const {
    return params[0].*bEnable != 0 || std::any_of(params, params + outlines->iFacesNum,
                                                  [&](const FaceBeautyParam& face) { return face.*bEnable == 1; });
  }
};

struct BeautyFeature {
  const char* section;     // its name in the performance probes
  const char* entry;       // its name in the log
  const char* dumpSuffix;  // of the picture after it
  // Whether there is anything to do. The frame may not have its image yet.
  bool (*wanted)(const BeautyFrame& frame);
  // Takes its levels from the frame's parameters, parses its document if it has one, and retouches the image.
  int64_t (*run)(const BeautyFrame& frame);
};

}  // namespace kelo
