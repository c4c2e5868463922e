// Gloss, shimmer and light on a head's skin, as a template's material throws them back.
#pragma once

#include "gl_engines/dideze3d/canvas.h"
#include "gl_engines/dideze3d/template_3d.h"

namespace kelo {

// On a face with a head.
Status paintLight(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ);

}  // namespace kelo
