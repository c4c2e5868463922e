// What is painted on which face, and with what, for the log.
#pragma once

#include "gl_engines/dideze3d/canvas.h"

namespace kelo {

// When its textures are made. `count` is the number of all templates.
void logTemplate(const Template3D& templ, int count, TemplateTextures& textures);
void logLayer(const Template3D& templ, const MadeUpFace& face, bool isPhoto);
void logEyes(const MadeUpFace& face);

}  // namespace kelo
