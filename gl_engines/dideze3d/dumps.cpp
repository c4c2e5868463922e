#include "gl_engines/dideze3d/dumps.h"

#include <fstream>
#include <span>

#include "gl_engines/framework/pixel_dump.h"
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

void dumpPicture(const std::string& path, const TextureView& picture, TextureColors colors) {
  Framebuffer framebuffer;
  if (!framebuffer.attach(picture).ok()) return;
  std::vector<uint8_t> pixels(size_t{4} * picture.width * picture.height);
  framebuffer.bind();
  glReadPixels(0, 0, picture.width, picture.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
  const std::string sized = path + "_" + std::to_string(picture.width) + "x" + std::to_string(picture.height);
  if (colors == TextureColors::kRGB)
    DumpFile(sized + ".RGB32").write(pixels.data(), std::ssize(pixels));
  else
    dumpNv21(sized + ".NV21", pixels.data(), picture.width, picture.height);
}

void dumpHead(const std::string& path, const FaceMesh& head) {
  writeMesh(path + ".obj", head.vertices, head.normals, head.textureCoordinates, head.face);
  writeMesh(path + "_lash.obj", head.lashes, {}, head.lashTextureCoordinates, head.lashTriangles);
}

}  // namespace kelo
