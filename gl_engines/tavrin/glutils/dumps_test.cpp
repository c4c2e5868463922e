/*
 * Dumps small pictures and the standard head into a temporary folder, then checks the sizes, line
 * counts and results that come of it.
 */
#include <GLES3/gl31.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/offscreen_context.h"
#include "kelo/tavrin_glutils.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/temp_folder.h"

namespace tavrin {
namespace {

using kelo::testing::GuardedImage;

TEST(GlutilsDumps, dumpsHoldAllPixels) {
  // Textures can't be made before there is a current context.
  kelo::OffscreenContext context;
  ASSERT_TRUE(context.create().ok());
  const kelo::testing::TempFolder folder;
  const std::string name = folder.path() + "/dump";
  // An odd size, so that the rounding of the chroma shows.
  const uint8_t pixels[4 * 15] = {9, 8, 7, 255};
  SampleTexture texture = {5, 3, TavrinGlutils::createTexture2D(pixels, 5, 3, GL_RGBA, 0)};
  // Its fbo is 0, as the dump goes through the texture.
  SampleFramebuffer framebuffer = {0, 5, 3, texture.textureID};
  TavrinGlutils::DumpSampleTex(&texture, name.c_str());
  TavrinGlutils::DumpSampleFbo(&framebuffer, name.c_str());
  // 5 * 3 pixels of 4 bytes.
  EXPECT_EQ(std::filesystem::file_size(name + "_5x3.RGB32"), 60u);
  // Luma has 15 bytes. Chroma is rounded up to 3x2 pairs of 2 bytes, so 27 in all.
  EXPECT_EQ(std::filesystem::file_size(name + "_5x3.NV21"), 15u + 2 * 6);

  const kelo::HeadMesh& head = kelo::standardHead();
  TAVRIN_OFRA_MESH mesh = {.pVertices = &head.vertices[0].x,
                           .pTriangles = head.head[0].data(),
                           .iModelVerticesNum = kelo::HeadMesh::kVertices,
                           .iModelTriangleNum = kelo::HeadMesh::kTriangles};
  TavrinGlutils::DumpFace3D(&mesh, name.c_str());
  std::ifstream text(name + ".obj");
  const std::string lines(std::istreambuf_iterator<char>(text), {});
  // One line for each vertex and each triangle; no normals were given, so they add no lines.
  EXPECT_EQ(std::ranges::count(lines, '\n'), kelo::HeadMesh::kVertices + kelo::HeadMesh::kTriangles);
  // The corner is expected just as the triangle holds it, so indices must reach the file
  // unchanged.
  const std::string corner = std::to_string(head.head.back()[2]);
  EXPECT_TRUE(lines.ends_with(" " + corner + "//" + corner + "\n"));

  // With the border around it.
  std::vector<kelo::Point3> vertices = head.vertices;
  std::vector<kelo::MeshTriangle> triangles = head.head;
  // The added vertices need no real places, since just the lines are counted.
  vertices.resize(vertices.size() + kelo::HeadMesh::kBorderVertices);
  triangles.insert(triangles.end(), head.border.begin(), head.border.end());
  mesh.pVertices = &vertices[0].x;
  mesh.pTriangles = triangles[0].data();
  // Must equal kVertices + kBorderVertices, or DumpFace3D writes nothing and the old file is
  // counted below.
  mesh.iModelVerticesNum = 3152;
  mesh.iModelTriangleNum = 6214;
  TavrinGlutils::DumpFace3D(&mesh, name.c_str());
  // The same path as before: had the mesh been appended, there would be more lines.
  std::ifstream expanded(name + ".obj");
  EXPECT_EQ(std::count(std::istreambuf_iterator<char>(expanded), {}, '\n'), 3152 + 6214);

  // The 2 widens each row from 10 to 12 bytes.
  GuardedImage image(kPixelNV21, 10, 6, 2);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), name.c_str()), 0);
  // Two calls append two frames of 12 * 6 luma and 12 * 3 chroma bytes, 216 together.
  EXPECT_EQ(std::filesystem::file_size(name), 2u * 12 * (6 + 3));
  GuardedImage luma(kPixelYUV444, 10, 6, 2);
  EXPECT_EQ(TavrinGlutils::DumpFile(luma.get(), (name + "_luma").c_str()), 0);
  // The luma plane alone, 72 bytes with padding.
  EXPECT_EQ(std::filesystem::file_size(name + "_luma"), 12u * 6);
  const kelo::testing::LogCapture log;
  image->u32PixelArrayFormat = 3;
  EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), name.c_str()), 4);
  // The format is still strange here, but the file is opened first and so decides the result.
  EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), "/no/such/folder"), 18);
}

}  // namespace
}  // namespace tavrin
