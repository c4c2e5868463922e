// Lips on which makeup leaves no hard edges. Only tests call this today.
#pragma once

#include "gl_engines/dideze3d/canvas.h"

namespace kelo {

// On a face with a head: as far as lips are painted, they get what lies on them a little blurred.
Status blendLips(MakeupCanvas& canvas, const MadeUpFace& face);

}  // namespace kelo
