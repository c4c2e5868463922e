/*
 * Writes frames and meshes to files when a system property asks for it. Callers get the start of a
 * path from dumpBase(), where an empty one means no dump, and add a name for the other functions.
 * These build the whole content in memory before they open the file.
 */
#include "gl_engines/framework/dumps.h"

#include <sstream>
#include <vector>

#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"

namespace kelo {

std::string dumpBase(bool isPhoto) {
  // The property is 1 for preview frames and 2 for photos; one setting never dumps both.
  if (intProperty("camera.ozk.fb.in.dumpDideze3D", 0) != (isPhoto ? 2 : 1)) return {};
  return std::string("/data/misc/camera/ozk_fb_dideze3D/") + (isPhoto ? "cap_" : "pre_");
}

bool dumpNv21(const std::string& path, const uint8_t* pixels, int width, int height) {
  std::vector<uint8_t> luma, chroma;
  // The pixels have no gaps between rows. 4 x 2 of them give 8 bytes of luma and two pairs of
  // chroma, 12 bytes in all; odd sizes round the pairs up.
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x, pixels += 4) {
      luma.push_back(pixels[0]);
      if (y % 2 == 0 && x % 2 == 0) chroma.insert(chroma.end(), {pixels[1], pixels[2]});
    }
  DumpFile file(path);
  file.write(luma.data(), std::ssize(luma));
  file.write(chroma.data(), std::ssize(chroma));
  return static_cast<bool>(file);
}

bool dumpMesh(const std::string& path, std::span<const Point3> vertices, std::span<const Point3> normals,
              std::span<const PointF> textureCoordinates, std::span<const MeshTriangle> triangles) {
  std::ostringstream text;
  for (const auto& [x, y, z] : vertices) text << "v " << x << ' ' << y << ' ' << z << '\n';
  for (const auto& [x, y, z] : normals) text << "vn " << x << ' ' << y << ' ' << z << '\n';
  for (const auto& [u, v] : textureCoordinates) text << "vt " << u << ' ' << v << '\n';
  for (const MeshTriangle& triangle : triangles) {
    text << 'f';
    // OBJ counts corners from 1, as meshes here do, so they are written unchanged. The empty place
    // between the slashes is the texture coordinate's.
    for (const uint32_t corner : triangle) text << ' ' << corner << "//" << corner;
    text << '\n';
  }
  DumpFile file(path);
  const std::string written = text.str();
  file.write(written.data(), std::ssize(written));
  return static_cast<bool>(file);
}

}  // namespace kelo
