// The passes that move the skin of a photo to its target colour, in the order in which they run on each band of it.
// They change the band in place. Several bands may be on their way at once, and bands give what the whole frame gives.
#pragma once

#include <span>

#include "engines/skin_color/lab/light_map.h"
#include "imagelib/color/lab_planes.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

// What the passes of one frame read besides its skin. The masks may have any size and cover the whole frame; without
// one, what it weighs doesn't happen.
struct LabFrame {
  std::span<const SkinColorParam> wanted;  // one for each state of the skin
  const VBLK* lMask = nullptr;             // weight of the tone curves
  const VBLK* abMask = nullptr;            // weight of the a/b pass and of shading
  const VBLK* brightenMask = nullptr;      // where shading lifts shadows
  const SkinLightMap* lightMap = nullptr;
};

// Gives flat skin more depth, by the wanted shading level. Only for a single face, whose histograms are known.
void shadeSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place);
// Brightens the skin by the light map and by each face's tone curve.
void brightenSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place);
// Moves the colours, which leaves greys alone.
void recolorSkin(const LabSkin& skin, const LabFrame& frame, const LabPlanes& band, const FramePart& place);

}  // namespace kelo
