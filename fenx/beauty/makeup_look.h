// The makeup that a frame's settings name: templates from up to 14 files.
//
//   KELO_RETURN_IF_ERROR(portrait.look.read(portrait.settings.makeupTemplate));
//   for (const TemplateSet& set : portrait.look.sets()) engine.update(set.templates());
//
// Flat templates and those in three dimensions (iIs3D) come in files of their own.
#pragma once

#include <array>

#include "engines/face_makeup/templates/template_set.h"
#include "fenx/beauty/settings_file.h"
#include "kelo/fenx.h"

namespace kelo {

// In the order of KeloFenxMakeup's levels and of its templates; the last kind needs none.
inline constexpr const char* kMakeupNames[] = {
    "lightLip3D", "lightFaceWhole3D", "bling",      "irisSticker", "eyelight", "makeupFacialStereo",
    "eyelash",    "lipBeauty",        "eyelash3D",  "eyeLine",     "warp3D",   "blush",
    "eyeshadow",  "eyeBrow",          "eyeBrighten"};

class MakeupLook {
 public:
  static constexpr size_t kFiles = sizeof(KeloFenxMakeupTemplate) / sizeof(const char*);

  // Only files that it doesn't have yet are read. One that can't be read leaves its kind of makeup out, with a log
  // line.
  Status read(const KeloFenxMakeupTemplate& files);
  // Warns of levels that change nothing, since no file has a template for them.
  void logIdleLevels(const KeloFenxBeautyParams& settings) const;

  // In the order in which engines take them: each takes the place of earlier templates of the same types. Sets may be
  // empty.
  const std::array<TemplateSet, kFiles>& sets() const { return sets_; }
  // Another one whenever any of them is, for engines that keep templates. It is never 0.
  uint32_t edition() const { return edition_; }

 private:
  bool has(size_t kind) const;

  std::array<TemplateSet, kFiles> sets_;
  std::array<FileState, kFiles> states_;
  uint32_t edition_ = 1;
};

}  // namespace kelo
