/*
 * Writes textures, framebuffers, head meshes and images in memory to files. Textures and
 * framebuffers go the same way: a temporary framebuffer is put around the texture, its pixels are
 * read back as RGBA, and the bytes are written raw or turned into NV21. That way needs a current
 * GL context, while meshes and images are written straight from memory. DumpDatas picks among
 * these by a number and builds the path itself; the others take the path, or its beginning, from
 * the caller.
 */
#include <GLES3/gl31.h>

#include <cstdio>
#include <memory>
#include <string>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "gl_engines/framework/dumps.h"
#include "gl_engines/tavrin/tavrin_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/raw_dump.h"
#include "kelo/tavrin_glutils.h"

using namespace kelo;

namespace {

// The first two choose what saveTextureToImage writes, the last two are results of DumpFile. That
// 18 and 4 occur in both pairs means nothing.
enum { kRgba = 4, kNv21 = 18, kFileFailed = 18, kStrangeFormat = 4 };

// The raw files have no header, so the size has to stand in the name: "dump" with 5 and 3 becomes
// dump_5x3.RGB32.
std::string sized(const char* name, int width, int height, const char* extension) {
  return std::string(name) + "_" + std::to_string(width) + "x" + std::to_string(height) + extension;
}

// OpenGL ES can't read a texture back directly, so it is attached to a framebuffer that lives just
// for this call. The texture stays the caller's.
void dumpTexture(const tavrin::SampleTexture& texture, int type, const char* name) {
  using tavrin::TavrinGlutils;
  const GLuint fbo = TavrinGlutils::createFramebuffer(texture.textureID, texture.nWidth, texture.nHeight, nullptr, 0);
  if (!fbo) return;
  TavrinGlutils::saveTextureToImage(fbo, texture.nWidth, texture.nHeight, type, name);
  glDeleteFramebuffers(1, &fbo);
}

}  // namespace

namespace tavrin {

// The result is 0 whether or not a file was written. A type other than kRgba and kNv21 writes
// nothing.
int TavrinGlutils::saveTextureToImage(uint32_t fbo, int width, int height, int type, const char* name) {
  const std::unique_ptr<uint8_t[]> pixels(readFramebuffer(fbo, width, height, GL_RGBA, GL_UNSIGNED_BYTE));
  if (!pixels) return 0;
  (void)guarded([&]() -> Status {
    if (type == kRgba) SaveBuffer2ImgFile(sized(name, width, height, ".RGB32").c_str(), pixels.get(), width, height, 4);
    if (type == kNv21) saveMem2NV21ImgFile(sized(name, width, height, ".NV21").c_str(), pixels.get(), width, height);
    return {};
  });
  return 0;
}

void TavrinGlutils::saveMem2NV21ImgFile(const char* path, const uint8_t* pixels, int width, int height) {
  (void)guarded([&]() -> Status {
    if (!dumpNv21(path, pixels, width, height)) tavrinLog.error("cannot write file %s", path);
    return {};
  });
}

void TavrinGlutils::SaveBuffer2ImgFile(const char* path, const uint8_t* buffer, int width, int height, int channels) {
  kelo::DumpFile file(path);
  // Widened before multiplying, so that a large picture doesn't overflow an int.
  file.write(buffer, int64_t{width} * height * channels);
  if (!file) tavrinLog.error("cannot write file %s", path);
}

// Reads through the texture and not through the framebuffer's own fbo, which may therefore be 0.
void TavrinGlutils::DumpSampleFbo(SampleFramebuffer* framebuffer, const char* name) {
  dumpTexture({framebuffer->nWidth, framebuffer->nHeight, framebuffer->textureID}, kNv21, name);
}

void TavrinGlutils::DumpSampleTex(SampleTexture* texture, const char* name) { dumpTexture(*texture, kRgba, name); }

void TavrinGlutils::DumpFace3D(TAVRIN_OFRA_MESH* head, const char* name) {
  constexpr int kExpandedVertices = HeadMesh::kVertices + HeadMesh::kBorderVertices;  // up to the picture's border
  const int count = head->iModelVerticesNum;
  // The head is known bare or with its border; with another count nothing is written.
  if (count != HeadMesh::kVertices && count != kExpandedVertices) return;
  (void)guarded([&]() -> Status {
    std::vector<Point3> vertices, normals;
    std::vector<MeshTriangle> triangles;
    copyItems(head->pVertices, count, count, vertices);
    // Normals are taken for the head's own vertices alone, then the list is stretched so that the
    // border's vertices have an entry too.
    if (copyItems(head->pNormals, HeadMesh::kVertices, HeadMesh::kVertices, normals)) normals.resize(vertices.size());
    // A band of triangles between two closed loops has one triangle on each edge of either loop,
    // hence the sum.
    constexpr int kBorderTriangles = HeadMesh::kRim + HeadMesh::kBorderVertices;
    copyItems(head->pTriangles, head->iModelTriangleNum, HeadMesh::kTriangles + kBorderTriangles, triangles);
    dumpMesh(std::string(name) + ".obj", vertices, normals, {}, triangles);
    return {};
  });
}

// `data` is cast without a check, so it must point to what `kind` says: 0 for a SampleTexture, 1
// for a SampleFramebuffer, 2 for a TAVRIN_OFRA_MESH. Other kinds write nothing.
void TavrinGlutils::DumpDatas(int kind, const void* data, int index, int frameKind, const char* name) {
  if (frameKind < 0 || frameKind > 1) return;
  (void)guarded([&]() -> Status {
    std::string base = dumpBase(frameKind != 0);
    if (base.empty()) return {};
    // Name "skin" and index 3 continue the base with skin_3, to which a texture adds its size:
    // skin_3_5x3.RGB32.
    base.append(name).append("_").append(std::to_string(index));
    if (kind == 0) dumpTexture(*static_cast<const SampleTexture*>(data), kRgba, base.c_str());
    if (kind == 1) {
      // Copied because DumpSampleFbo wants a pointer that isn't const. The texture behind it is
      // the same.
      SampleFramebuffer framebuffer = *static_cast<const SampleFramebuffer*>(data);
      DumpSampleFbo(&framebuffer, base.c_str());
    }
    if (kind == 2) {
      TAVRIN_OFRA_MESH head = *static_cast<const TAVRIN_OFRA_MESH*>(data);
      DumpFace3D(&head, base.c_str());
    }
    return {};
  });
}

int TavrinGlutils::DumpFile(VImage* image, const char* path) {
  // Opened for appending, so repeated calls line up frames in one file. It comes before the look
  // at the format: a path that can't be opened gives 18 even if the format is strange too.
  const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path, "ab"), fclose);
  if (!file) {
    tavrinLog.error("_DumpFile failed, open fail");
    return kFileFailed;
  }
  const PixelFormat& format = pixelFormat(image->u32PixelArrayFormat);
  if (format.planes < 1) {
    tavrinLog.error("_DumpFile failed, format unsupport!");
    return kStrangeFormat;
  }
  const int planes = image->u32PixelArrayFormat == kPixelYUV444 ? 1 : format.planes;  // of these, only the luma
  for (int i = 0; i < planes; ++i) {
    const Plane rows = plane(*image, i);
    // Whole rows with their padding: NV21 of 10x6 with a pitch of 12 gives 12 * 6 + 12 * 3 = 108
    // bytes.
    const size_t bytes = static_cast<size_t>(rows.pitch) * static_cast<size_t>(rows.height);
    if (!rows.data || fwrite(rows.data, 1, bytes, file.get()) < bytes) {
      tavrinLog.error("_DumpFile failed, length fail");
      return kFileFailed;
    }
  }
  tavrinLog.progress("_DumpFile end, saveFilename:%s, pData:%p, width:%d, height:%d", path,
                     static_cast<void*>(image->ppu8Plane[0]), image->i32Width, image->i32Height);
  return 0;
}

int TavrinGlutils::DumpFile(const uint8_t*, int, int, int, const char*) {
  tavrinLog.error("TavrinGlutils::DumpFile not support Android Platform!");
  return 0;
}

}  // namespace tavrin
