#include "gl_engines/dideze3d/dumps.h"

#include <fstream>
#include <span>

#include "gl_engines/framework/framebuffer.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"

namespace kelo {
namespace {

void writeMesh(const std::string& path, std::span<const Point3> vertices, std::span<const Point3> normals,
               std::span<const PointF> textureCoordinates, std::span<const MeshTriangle> triangles) {
  std::ofstream file(path);
  for (const auto& [x, y, z] : vertices) file << "v " << x << ' ' << y << ' ' << z << '\n';
  for (const auto& [x, y, z] : normals) file << "vn " << x << ' ' << y << ' ' << z << '\n';
  for (const auto& [u, v] : textureCoordinates) file << "vt " << u << ' ' << v << '\n';
  for (const MeshTriangle& triangle : triangles) {
    file << 'f';
    for (const uint32_t corner : triangle) file << ' ' << corner << "//" << corner;
    file << '\n';
  }
}

}  // namespace

std::string dumpBase(bool isPreview) {
  if (intProperty("camera.ozk.fb.in.dumpDideze3D", 0) != (isPreview ? 1 : 2)) return {};
  return std::string("/data/misc/camera/ozk_fb_dideze3D/") + (isPreview ? "pre_" : "cap_");
}

void dumpPicture(const std::string& base, const char* name, const TextureView& picture) {
  Framebuffer framebuffer;
  if (!framebuffer.attach(picture).ok()) return;
  std::vector<uint8_t> pixels(size_t{4} * picture.width * picture.height);
  framebuffer.bind();
  glReadPixels(0, 0, picture.width, picture.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  DumpFile file(base + name + "_" + std::to_string(picture.width) + "x" + std::to_string(picture.height) + ".RGB32");
  file.write(pixels.data(), std::ssize(pixels));
}

void dumpHead(const std::string& base, int index, const FaceMesh& head) {
  const std::string path = base + "mesh[" + std::to_string(index) + "]";
  writeMesh(path + ".obj", head.vertices, head.normals, head.textureCoordinates, head.face);
  writeMesh(path + "_lash.obj", head.lashes, {}, head.lashTextureCoordinates, head.lashTriangles);
}

}  // namespace kelo
