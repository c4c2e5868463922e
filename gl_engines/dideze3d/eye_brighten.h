// Eyes that are a little brighter and clearer.
#pragma once

#include "gl_engines/dideze3d/canvas.h"

namespace kelo {

Status brightenEyes(MakeupCanvas& canvas, const MadeUpFace& face);

}  // namespace kelo
