// The soften's stages on the graphics processor, each with the result of its namesake on the main processor.
#pragma once

#include "engines/face_beauty/soften/light/light_curves.h"
#include "engines/face_beauty/soften/opencl/commands.h"
#include "imagelib/filters/guided_filter.h"
#include "imagelib/filters/nonlocal_means.h"

namespace kelo {

ImageCL reduced(CommandsCL& commands, const ImageCL& fine);

// Sharpening and black heads. Masks are 255 in the parts that are protected or that fade; without an image they are 0.
struct DetailChange {
  int sharpenLevel = 0, fading = 0;  // the latter in percent
  ImageCL isProtected, blackHeads;
};
// In a part of the finer level.
void changeDetails(CommandsCL& commands, const ImageCL& fine, const ImageCL& coarse, PointCL corner, PointCL size,
                   DetailChange change);

// The weights of a window, from a mask of the whole frame.
ImageCL weightsOf(CommandsCL& commands, const ImageCL& mask, const LevelWindow& window);

// Clipped at the borders.
void smoothBox(CommandsCL& commands, const ImageCL& plane, int radius);

struct SpotMasks {
  const ImageCL &strengths, &skin;  // of the whole frame
};
void evenSpots(CommandsCL& commands, const LevelWindow& window, const ImageCL& luma, const SpotMasks& masks,
               const LightCurves& curves, int level);

void filterGuided(CommandsCL& commands, const ImageCL& plane, const GuidedFilter& filter);

// A part of the plane that starts at the corner and is as large as its weights.
void filterNonLocal(CommandsCL& commands, const ImageCL& plane, PointCL corner, const ImageCL& weights,
                    const NonLocalMeans& filter);

}  // namespace kelo
