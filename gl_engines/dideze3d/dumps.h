// What the engine got and what it made of it, written to files for a look from outside.
#pragma once

#include <string>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/texture.h"

namespace kelo {

// How the paths of a frame's dumps begin; empty unless the property camera.ozk.fb.in.dumpDideze3D asks for its kind.
// The folder must exist.
std::string dumpBase(bool isPreview);

// "<base><name>_<width>x<height>.RGB32": all four channels, whatever they hold.
void dumpPicture(const std::string& base, const char* name, const TextureView& picture);
// "<base>mesh[0].obj" and "<base>mesh[0]_lash.obj" for the first one.
void dumpHead(const std::string& base, int index, const FaceMesh& head);

}  // namespace kelo
