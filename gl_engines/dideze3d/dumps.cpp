/*
 * Turns textures and heads into dump files. The FrameDumps methods build a path from base, name
 * and frame number and pass it to the free functions, which read the data and write it; with an
 * empty base they do nothing.
 */
#include "gl_engines/dideze3d/dumps.h"

#include "imagelib/base/raw_dump.h"

namespace kelo {

void dumpPicture(const std::string& path, const TextureView& picture, TextureColors colors) {
  // GL reads pixels back from framebuffers, not from plain textures, so the picture is attached to
  // one for the moment. If that fails, no file is written.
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
  dumpMesh(path + ".obj", head.vertices, head.normals, head.textureCoordinates, head.face);
  dumpMesh(path + "_lash.obj", head.lashes, {}, head.lashTextureCoordinates, head.lashTriangles);
}

void FrameDumps::write(const std::string& name, const TextureView& picture, TextureColors colors) const {
  if (*this) dumpPicture(base_ + name + "_" + frame_, picture, colors);
}

void FrameDumps::write(const std::string& name, const FaceMesh& head) const {
  if (*this) dumpHead(base_ + name + "_" + frame_, head);
}

}  // namespace kelo
