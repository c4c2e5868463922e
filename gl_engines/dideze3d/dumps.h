// What the engine got and what it made of it, written to files for a look from outside.
#pragma once

#include <string>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/picture_colors.h"

namespace kelo {

// "<path>_<width>x<height>", with all four channels as ".RGB32" or, where they hold luma and chroma, as ".NV21".
void dumpPicture(const std::string& path, const TextureView& picture, TextureColors colors);
// "<path>.obj" and "<path>_lash.obj".
void dumpHead(const std::string& path, const FaceMesh& head);

}  // namespace kelo
