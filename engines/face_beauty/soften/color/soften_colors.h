#pragma once

#include <optional>

#include "engines/face_beauty/soften/color/blotches.h"
#include "engines/face_beauty/soften/color/flare.h"
#include "engines/face_beauty/soften/common/soften_frame.h"
#include "engines/skin_color/consistency/body_skin.h"
#include "engines/skin_color/consistency/neck_color.h"
#include "engines/skin_color/lab/light_map.h"
#include "imagelib/color/hsv_planes.h"

namespace kelo {

// What the colour steps of one frame work with.
class SoftenColors {
 public:
  // Reads the frame as it is before the soften. What a photo doesn't show is left out, so this fails only when memory
  // runs out.
  Status prepare(const SoftenFrame& frame);

  // The pyramid levels on which colours are worked on, 0 for none. Level 1 has the chroma's own size.
  uint32_t levels() const { return levels_; }
  const Flare& flare() const { return flare_; }

  // Changes the colours of a part of the frame at the size of one of those levels, in place.
  Status process(const SoftenFrame& frame, int level, const FramePart& place, const YuvPlanes& planes) const;

  // What that does besides removing flare, for another processor to do: in Lab, unless a target colour is given in HSV,
  // skin moves to that colour on one level, and blotches are evened out.
  bool inLab() const { return !hsv_; }
  bool correctsSkin(int level) const { return (lab_ || hsv_) && level == skinLevel_; }
  void correctSkin(const SoftenFrame& frame, const FramePart& place, const LabPlanes& lab) const;
  static std::optional<BlotchFilter> blotchFilter(const SkinSoftenParam& param, int level);
  // Whether there is either of the two on a level.
  bool changesSkin(const SkinSoftenParam& param, int level) const {
    return correctsSkin(level) || blotchFilter(param, level);
  }
  const VBLK& blotchMask() const { return *blotchMask_; }
  const OwnedBlock& bodyMask() const { return body_.mask; }

 private:
  void measureFlare(const SoftenFrame& frame);
  void chooseEngine(const SoftenFrame& frame);
  Status measureBody(const SoftenFrame& frame);
  Status makeBlotchMask(const SoftenFrame& frame);
  Status correct(const SoftenFrame& frame, int level, const FramePart& place, const LabPlanes& lab) const;
  Status correct(const SoftenFrame& frame, int level, const FramePart& place, ConstPlane luma,
                 const HsvPlanes& hsv) const;

  uint32_t levels_ = 0;
  int skinLevel_ = 0;             // the one on which skin moves to its target colour
  const HsvSkin* hsv_ = nullptr;  // at most one of the two
  float hsvShare_ = 1;            // of its levels
  const LabSkin* lab_ = nullptr;
  Flare flare_;
  BodySkin body_;  // follows the face's colour; without a mask when it has it already
  HsvBodyShift bodyInHsv_;
  LabBodyShift bodyInLab_;
  SkinLightMap lightMap_;
  OwnedBlock blotchMask_;
};

}  // namespace kelo
