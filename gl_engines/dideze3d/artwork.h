// Pictures bent onto a head, and lashes that stand out from its lids.
#pragma once

#include "gl_engines/dideze3d/canvas.h"
#include "gl_engines/dideze3d/template_3d.h"

namespace kelo {

// On a face with a head. Eyes and the inside of the mouth stay free.
Status paintArtwork(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ);
// The left half of the artwork is the left eye's.
Status paintLashes(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ);

}  // namespace kelo
