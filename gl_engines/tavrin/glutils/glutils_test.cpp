/*
 * Tests the helpers from end to end: pixels through textures, refused framebuffers, a drawn quad,
 * dumps to files, and image arithmetic in memory. Tests on the fixture get a GL context of their
 * own, as they make textures and read them back; the image tests at the end need none. Expected
 * values are worked out from small sizes, often odd ones, where rounding and padding show.
 */
#include "kelo/tavrin_glutils.h"

#include <GLES3/gl31.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/offscreen_context.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/temp_folder.h"

namespace tavrin {
namespace {

using kelo::plane;
using kelo::testing::GuardedImage;

// Makes a context current before each test. If that fails, the assertion in SetUp keeps the test's
// body from running.
class GlutilsTest : public ::testing::Test {
 protected:
  void SetUp() override { ASSERT_TRUE(context_.create().ok()); }
  // A member, so that it outlives all that the body makes.
  kelo::OffscreenContext context_;
};

TEST_F(GlutilsTest, pixelsComeBackFromTheirTexture) {
  constexpr int kWidth = 5, kHeight = 3;
  // Room for the widest stride tried, 18 bytes in each of 3 rows.
  uint8_t pixels[(3 * kWidth + 3) * kHeight];
  // Steps of 7 don't repeat within 256 bytes, so each of the 54 bytes is different and a shifted
  // one is noticed.
  for (size_t i = 0; i < sizeof pixels; ++i) pixels[i] = static_cast<uint8_t>(7 * i);
  SampleTexture texture = {kWidth, kHeight, TavrinGlutils::createTexture2D(kWidth, kHeight, GL_RGB)};
  const auto expectPixels = [&](int stride) {
    // Comes back as RGBA although GL_RGB is asked for, hence the 4 in the index below.
    const std::unique_ptr<uint8_t[]> read(TavrinGlutils::readTexture(texture, GL_RGB, GL_UNSIGNED_BYTE));
    ASSERT_TRUE(read);
    // `x` counts bytes of RGB: 7 is channel 1 of pixel 2, found at 4 * 2 + 1 = 9 in the first row
    // read.
    for (int y = 0; y < kHeight; ++y)
      for (int x = 0; x < 3 * kWidth; ++x)
        ASSERT_EQ(read[4 * (y * kWidth + x / 3) + x % 3], pixels[y * stride + x]) << stride << ": " << x << ", " << y;
  };
  // Strides of 15 and 18 are 5 and 6 whole pixels, 16 and 17 are not, while GL's own row length
  // counts whole pixels.
  for (const int stride : {3 * kWidth, 3 * kWidth + 1, 3 * kWidth + 2, 3 * kWidth + 3}) {  // most end within a pixel
    // Once into the texture that exists, then into a new one, as both take a stride.
    TavrinGlutils::updateTexture2D(texture.textureID, pixels, kWidth, kHeight, GL_RGB, stride);
    expectPixels(stride);
    texture.textureID = TavrinGlutils::createTexture2D(pixels, kWidth, kHeight, GL_RGB, stride);
    expectPixels(stride);
  }
}

TEST_F(GlutilsTest, whatCannotBeDrawnIntoIsRefusedAndNothingStaysBound) {
  const kelo::testing::LogCapture log;
  const uint32_t good = TavrinGlutils::createTexture2D(8, 8, GL_RGBA);
  // Luminance can't be drawn into, which makes every framebuffer around it incomplete.
  const uint32_t grey = TavrinGlutils::createTexture2D(nullptr, 8, 8, GL_LUMINANCE, 0);
  uint32_t more[5] = {good, good, good, good, good};
  const uint32_t first = TavrinGlutils::createFramebuffer(good, 8, 8, nullptr, 0);
  ASSERT_NE(first, 0u);
  // Something other than 0 has to be bound, or a lost binding would look like a kept one.
  glBindFramebuffer(GL_FRAMEBUFFER, first);
  // Five places, so that the call with 5 colors is refused for its count.
  uint32_t depth = 0, colors[5] = {};
  EXPECT_EQ(TavrinGlutils::createFramebuffer(grey, 8, 8, nullptr, 0), 0u);
  EXPECT_EQ(TavrinGlutils::createFramebuffer(good, 8, 8, more, 5), 0u);
  EXPECT_EQ(TavrinGlutils::createFramebufferWithRenderbuffer(grey, 8, 8, depth, nullptr, 0), 0u);
  // The renderbuffer made on the way must be gone, and its name reset.
  EXPECT_EQ(depth, 0u);
  EXPECT_EQ(TavrinGlutils::createFramebufferMultiSample(8, 8, 4, colors, 5, nullptr), 0u);
  EXPECT_FALSE(TavrinGlutils::bindFramebuffer(first, 0, nullptr, 0));
  GLint bound = 0;
  glGetIntegerv(GL_FRAMEBUFFER_BINDING, &bound);
  EXPECT_EQ(static_cast<uint32_t>(bound), first);
  // One color and depth, both with 4 samples, are complete.
  EXPECT_NE(TavrinGlutils::createFramebufferMultiSample(8, 8, 4, colors, 1, &depth), 0u);
}

// The shader paints texture coordinates as colors, so the pixels tell where on the quad they lie.
TEST_F(GlutilsTest, quadsCoverTheirTarget) {
  const uint32_t program = TavrinGlutils::createShaderProgram(
      "#version 310 es\nin vec3 position; in vec2 inputTextureCoordinate; out vec2 at;"
      "void main() { at = inputTextureCoordinate; gl_Position = vec4(position, 1.0); }",
      "#version 310 es\nprecision highp float; in vec2 at; out vec4 color; void main() { color = vec4(at, 0.0, 1.0); "
      "}");
  uint32_t vertexArray, buffers[2], indices;
  ASSERT_TRUE(TavrinGlutils::createImageVAO(program, vertexArray, buffers, indices));
  const uint32_t fbo =
      TavrinGlutils::createFramebuffer(TavrinGlutils::createTexture2D(2, 2, GL_RGBA), 2, 2, nullptr, 0);
  glBindFramebuffer(GL_FRAMEBUFFER, fbo);
  // The viewport has to match the 2x2 texture for the pixel centers to lie at 0.25 and 0.75.
  glViewport(0, 0, 2, 2);
  glUseProgram(program);
  glBindVertexArray(vertexArray);
  // Two triangles. The null is an offset into the index buffer that the vertex array remembers.
  glDrawElements(GL_TRIANGLES, 6, GL_UNSIGNED_INT, nullptr);
  Framebuffer drawn = {.fbo = fbo, .width = 2, .height = 2};
  const std::unique_ptr<uint8_t[]> pixels(TavrinGlutils::readFramebuffer(drawn));
  // The first pixel's center is at 0.25, and 0.25 * 255 is about 64.
  EXPECT_NEAR(pixels[0], 64, 1);
  // The fourth pixel is at 0.75 both ways, about 191 in red and in green.
  EXPECT_NEAR(pixels[4 * 3], 191, 1);
  EXPECT_NEAR(pixels[4 * 3 + 1], 191, 1);
}

TEST_F(GlutilsTest, dumpsHoldAllPixels) {
  const kelo::testing::TempFolder folder;
  const std::string name = folder.path() + "/dump";
  const uint8_t pixels[4 * 15] = {9, 8, 7, 255};
  SampleTexture texture = {5, 3, TavrinGlutils::createTexture2D(pixels, 5, 3, GL_RGBA, 0)};
  // No framebuffer of its own is needed, just the texture's name.
  SampleFramebuffer framebuffer = {0, 5, 3, texture.textureID};
  TavrinGlutils::DumpSampleTex(&texture, name.c_str());
  TavrinGlutils::DumpSampleFbo(&framebuffer, name.c_str());
  EXPECT_EQ(std::filesystem::file_size(name + "_5x3.RGB32"), 60u);
  // 15 bytes of luma, then 6 pairs for the chroma of 3x2.
  EXPECT_EQ(std::filesystem::file_size(name + "_5x3.NV21"), 15u + 2 * 6);

  const kelo::HeadMesh& head = kelo::standardHead();
  TAVRIN_OFRA_MESH mesh = {.pVertices = &head.vertices[0].x,
                           .pTriangles = head.head[0].data(),
                           .iModelVerticesNum = kelo::HeadMesh::kVertices,
                           .iModelTriangleNum = kelo::HeadMesh::kTriangles};
  TavrinGlutils::DumpFace3D(&mesh, name.c_str());
  std::ifstream text(name + ".obj");
  const std::string lines(std::istreambuf_iterator<char>(text), {});
  // Normals are absent, so vertices and triangles account for all lines.
  EXPECT_EQ(std::ranges::count(lines, '\n'), kelo::HeadMesh::kVertices + kelo::HeadMesh::kTriangles);
  const std::string corner = std::to_string(head.head.back()[2]);
  EXPECT_TRUE(lines.ends_with(" " + corner + "//" + corner + "\n"));

  // With the border around it.
  std::vector<kelo::Point3> vertices = head.vertices;
  std::vector<kelo::MeshTriangle> triangles = head.head;
  // The border's vertices go behind the head's, where its triangles look for them.
  vertices.resize(vertices.size() + kelo::HeadMesh::kBorderVertices);
  triangles.insert(triangles.end(), head.border.begin(), head.border.end());
  mesh.pVertices = &vertices[0].x;
  mesh.pTriangles = triangles[0].data();
  // Written as numbers, so that a change in the head's constants is noticed here.
  mesh.iModelVerticesNum = 3152;
  mesh.iModelTriangleNum = 6214;
  TavrinGlutils::DumpFace3D(&mesh, name.c_str());
  std::ifstream expanded(name + ".obj");
  EXPECT_EQ(std::count(std::istreambuf_iterator<char>(expanded), {}, '\n'), 3152 + 6214);

  GuardedImage image(kPixelNV21, 10, 6, 2);
  for (int i = 0; i < 2; ++i) EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), name.c_str()), 0);
  // Each frame has 9 rows of 12 bytes, and the second call appends.
  EXPECT_EQ(std::filesystem::file_size(name), 2u * 12 * (6 + 3));
  const kelo::testing::LogCapture log;
  image->u32PixelArrayFormat = 3;
  EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), name.c_str()), 4);
  // The path is tried before the format, so this isn't 4.
  EXPECT_EQ(TavrinGlutils::DumpFile(image.get(), "/no/such/folder"), 18);
}

TEST(GlutilsImages, detailIsAddedInPairs) {
  GuardedImage more(kPixelNV21, 18, 4), less(kPixelNV21, 18, 4), image(kPixelNV21, 18, 4);
  // 250 + 30 - 20 is 260, which has to stop at 255 and not wrap around to 4.
  for (const int i : {0, 1}) more.fill(i, 30), less.fill(i, 20), image.fill(i, 250);
  // An odd width: 16 columns are worked on and the last is left.
  more->i32Width = 17;
  EXPECT_EQ(TavrinGlutils::AddDetail(*more, *less, *image), 0);
  EXPECT_EQ(plane(*image).row(1)[15], 255);
  // Column 16 keeps its value.
  EXPECT_EQ(plane(*image).row(1)[16], 250);
  EXPECT_TRUE(image.intact());
  // Copies the record but not the pixels, so the planes can be spoiled without harm to `image`.
  VImage broken = *image;
  broken.ppu8Plane[1] = nullptr;
  broken.pi32Pitch[0] = 4;
  // Plane 0 is too narrow and gives 4, plane 1 is null and gives 3; both show in the result.
  EXPECT_EQ(TavrinGlutils::AddDetail(*more, *less, broken), 3 | 4);
}

TEST(GlutilsImages, imagesAreMadeAndConverted) {
  std::mt19937 random(1);
  GuardedImage nv21(kPixelNV21, 10, 6);
  nv21.fillRandom(random);
  // Rounded down to 10x6, the size of the other image, as the conversion refuses unequal sizes.
  const VImage yv12 = TavrinGlutils::CreateYV12(11, 7);
  ASSERT_EQ(yv12.i32Width, 10);
  // Rows of 10 bytes are padded to a multiple of 4.
  EXPECT_EQ(yv12.pi32Pitch[0], 12);
  TavrinGlutils::NV212YV12(*nv21, yv12);
  EXPECT_TRUE(kelo::testing::samePixels(plane(*nv21), plane(yv12)));
  // The last chroma sample: NV21 has V at byte 8 and U at byte 9, and YV12 keeps V in plane 1.
  EXPECT_EQ(plane(yv12, 1).row(2)[4], plane(*nv21, 1).row(2)[8]);
  EXPECT_EQ(plane(yv12, 2).row(2)[4], plane(*nv21, 1).row(2)[9]);
  // The planes share one block, which starts at plane 0.
  free(yv12.ppu8Plane[0]);
}

}  // namespace
}  // namespace tavrin
