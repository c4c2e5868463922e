// The passes that move the skin of a photo to its target colour, in the order in which they run on each band of it.
// They change the band in place. Several bands may be on their way at once, and bands give what the whole frame gives.
#pragma once

#include "engines/skin_color/skin_color.h"
#include "imagelib/color/lab_planes.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {

// Gives flat skin more depth, by its parameters' shading level. Only for a single face, whose histograms are known.
void OSCHLAB_ImgTuneShading2(const SkinColorLabHandle& handle, const SkinColorLabFrame& frame, const LabPlanes& band,
                             const FramePart& place);
// Brightens the skin by the light map and by each face's tone curve.
void OSCHLAB_ImgTuneLMultifaces_opt(const SkinColorLabHandle& handle, const SkinColorLabFrame& frame,
                                    const LabPlanes& band, const FramePart& place);
// Moves the colours, which leaves greys alone.
void OSCHLAB_ImgTuneABMultifaces_opt(const SkinColorLabHandle& handle, const SkinColorLabFrame& frame,
                                     const LabPlanes& band, const FramePart& place);

}  // namespace kelo
