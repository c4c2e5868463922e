// The soften's work on colours on the graphics processor, each with the result of its namesake on the main processor.
#pragma once

#include "engines/face_beauty/soften/color/blotches.h"
#include "engines/face_beauty/soften/color/flare.h"
#include "engines/face_beauty/soften/opencl/commands.h"

namespace kelo {

// Planes of one size; those of Lab are floats.
struct YuvCL {
  ImageCL y, u, v;
};
struct LabCL {
  ImageCL l, a, b;
};

YuvCL createYuv(CommandsCL& commands, int width, int height);
LabCL toLab(CommandsCL& commands, const YuvCL& yuv);
YuvCL toYuv(CommandsCL& commands, const LabCL& lab);

void removeFlare(CommandsCL& commands, const Flare& flare, const YuvCL& yuv);

// As far as the weights say.
void evenBlotches(CommandsCL& commands, const ImageCL& weights, const BlotchFilter& filter, const LabCL& lab);

// Colours move as far as their copies did.
void applyChange(CommandsCL& commands, const YuvCL& before, const YuvCL& after, const YuvCL& yuv);

}  // namespace kelo
