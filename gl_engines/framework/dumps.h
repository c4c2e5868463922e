// What engines that draw write to files, for a look from outside. It may show people, so only its owner can read it.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "face_model/face_mesh.h"

namespace kelo {

// How the paths of a frame's dumps begin; empty unless the property camera.ozk.fb.in.dumpDideze3D asks for its kind.
// The folder must exist.
std::string dumpBase(bool isPhoto);

// The others return false when not all has reached the file.
//
// Pixels of four bytes, as they are read from a framebuffer: as luma what is red in them, as pairs of chroma what is
// green and blue in every second column of every second row.
bool dumpNv21(const std::string& path, const uint8_t* pixels, int width, int height);
// As an OBJ text, which lacks the lists that are empty.
bool dumpMesh(const std::string& path, std::span<const Point3> vertices, std::span<const Point3> normals,
              std::span<const PointF> textureCoordinates, std::span<const MeshTriangle> triangles);

}  // namespace kelo
