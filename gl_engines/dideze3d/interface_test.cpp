// The exported functions, as their callers use them.
#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>

#include "gl_engines/dideze3d/dumps.h"
#include "gl_engines/dideze3d/testing/scene.h"
#include "gl_engines/framework/dumps.h"
#include "gl_engines/framework/testing/external_texture.h"
#include "kelo/dideze3d.h"
#include "testing/log_capture.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using testing::kSceneColor;
using testing::kSceneHeight;
using testing::kSceneWidth;
using testing::recordOf;

// Gives each test an off-screen GL context, a handle on which Init hasn't been called, an input
// filled with kSceneColor and an output filled with 7, so a 7 read back means that nothing was
// drawn. A test sets types and templates, calls Dideze3D_Init, describes a face with setFace and
// setLevels, runs process() and checks pixels through outputAt.
class Dideze3DTest : public ::testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(offscreen_.create().ok()) << offscreen_.failure();
    handle_ = Dideze3D_Create();
    ASSERT_TRUE(handle_);
    std::vector<uint8_t> pixels(size_t{4} * kSceneWidth * kSceneHeight, kSceneColor);
    // The plane points into the vector, so refilling that is enough to give the second texture
    // other bytes. Alpha gets the same value as the colours.
    const ConstPlane rows = {pixels.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth};
    input_ = Texture(kSceneWidth, GL_RGBA8, rows);
    std::ranges::fill(pixels, uint8_t{7});
    output_ = Texture(kSceneWidth, GL_RGBA8, rows);
  }
  void TearDown() override {
    // Results are ignored here: Uninit fails for a test that never called Init, and one test has
    // destroyed its handle already and leaves null.
    Dideze3D_Uninit(handle_);
    Dideze3D_Destroy(handle_);
  }

  int32_t set(uint32_t key, int32_t value) { return Dideze3D_SetParam(handle_, key, &value, 0); }

  // What the face asks for, and what it gets.
  void setLevels(const MakeupParam& wishes, const MakeupParam& allowed) {
    // Wishes go in with -1 as the last argument, levels with 0. The records end with this
    // function, while process() runs later.
    EXPECT_EQ(Dideze3D_SetParam(handle_, DIDEZE3D_PARAM_KEY_FACE_PARAM, &wishes, -1), 0);
    MakeupLevelRecord levels = {allowed, allowed};
    MakeupLevelEntry entry = {.pLevels = &levels};
    const MakeupLevelOutput output = {&entry, 1};
    EXPECT_EQ(Dideze3D_SetParam(handle_, DIDEZE3D_PARAM_KEY_LEVEL_OUTPUT, &output, 0), 0);
  }

  // Measured in a picture that may be larger.
  void setFace(const DIDEZE3D_OFRA_MESH& mesh, int scale = 1) {
    // Scales a copy, because outputAt goes on reading outline_ in output pixels. The mesh isn't
    // scaled here: a caller with another scale must first multiply its imageTransform by the same
    // factor.
    std::vector<Pixel> outline = outline_;
    for (Pixel& point : outline) point = {scale * point.x, scale * point.y};
    // The points are passed as one run of integers, x before y, but the count is in points.
    VOUTLINES outlines = {
        .pptOutlines = &outline.data()->x, .iOutlineNumOneFace = static_cast<int32_t>(outline.size()), .iFacesNum = 1};
    EXPECT_EQ(Dideze3D_SetFaceOutline(handle_, &outlines, scale * kSceneWidth, scale * kSceneHeight), 0);
    EXPECT_EQ(Dideze3D_SetFace3D(handle_, &mesh, 1, scale * kSceneWidth, scale * kSceneHeight), 0);
  }

  int32_t process() {
    return Dideze3D_Process(handle_, {0, input_->id, kSceneWidth, kSceneHeight},
                            {0, output_->id, kSceneWidth, kSceneHeight}, {});
  }

  // Needs a framebuffer because glReadPixels can't read a texture directly. The landmark is an
  // index into outline_, which must hold the real positions at that moment.
  std::array<uint8_t, 4> outputAt(int landmark) {
    std::array<uint8_t, 4> pixel = {};
    Framebuffer result;
    EXPECT_TRUE(result.attach(output_).ok());
    result.bind();
    glReadPixels(outline_[landmark].x, outline_[landmark].y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel.data());
    return pixel;
  }

  // Members are destroyed in reverse order, so the textures go while the context still exists.
  // head_ must stay above outline_, which is computed from it.
  OffscreenContext offscreen_;
  Dideze3DHandle* handle_ = nullptr;
  Texture input_, output_;
  const FaceMesh head_ = testing::sceneHead();
  std::vector<Pixel> outline_ = testing::outlineOf(head_);
};

// The codes differ by cause: 1 for an unknown log level, 2 for a value out of range, -1 for a null
// template or an early Uninit, 4 for a frame before Init.
TEST_F(Dideze3DTest, valuesWithoutAMeaningAreRefused) {
  const testing::LogCapture log;
  EXPECT_EQ(Dideze3D_SetLogLevel(5), 1);
  EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_INPUT_TYPE, 3), 2);
  EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, -1), 2);
  EXPECT_EQ(set(265, 0), 2);
  EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_INPUT_TYPE, 2), 0);
  testing::PlainTemplate templ(kMakeup3DLightLip);
  EXPECT_EQ(Dideze3D_UpdateTemplate(handle_, &templ.record, 0), 0);
  EXPECT_EQ(Dideze3D_UpdateTemplate(handle_, &templ.record, 5), 2);
  EXPECT_EQ(Dideze3D_UpdateTemplate(handle_, nullptr, 1), -1);
  EXPECT_EQ(Dideze3D_Uninit(handle_), -1) << "before Init";
  EXPECT_EQ(process(), 4) << "before Init";
  EXPECT_EQ(outputAt(0)[0], 7);
}

TEST_F(Dideze3DTest, aPictureOfItsOwnIsWrittenWithMakeupAndWithout) {
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  ASSERT_EQ(Dideze3D_Init(handle_), 0) << "again";
  // Without a face the frame still succeeds, and the input replaces the 7.
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kRightPupil)[0], kSceneColor);

  setFace(recordOf(head_));
  // Brightening needs the wish and the allowance: 100 with 0, either way round, leaves the pupil
  // as it was. The margin of 5 keeps rounding from passing as makeup.
  constexpr MakeupParam kEyes = {.iEyeBrighten = 100};
  setLevels(kEyes, {});
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kRightPupil)[0], kSceneColor) << "it doesn't suit the face";
  setLevels({}, kEyes);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kRightPupil)[0], kSceneColor) << "nobody asks for it";
  setLevels(kEyes, kEyes);
  EXPECT_EQ(process(), 0);
  EXPECT_GT(outputAt(kRightPupil)[0], kSceneColor + 5);

  // The same colours as luma and chroma.
  EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, DIDEZE3D_YVU), 0);
  EXPECT_EQ(process(), 0);
  EXPECT_GT(outputAt(kRightPupil)[0], kSceneColor + 5);
  // The scene is grey, so its luma equals that grey and both chroma channels sit at the neutral
  // 128. The fourth channel passes through unconverted.
  EXPECT_EQ(outputAt(kRightPupil)[1], 128);
  EXPECT_EQ(outputAt(kNoseTip), (std::array<uint8_t, 4>{kSceneColor, 128, 128, kSceneColor}));
}

TEST_F(Dideze3DTest, facesMayBeKnownFromALargerPicture) {
  testing::PlainTemplate templ(kMakeup3DWarp);
  ASSERT_EQ(Dideze3D_UpdateTemplate(handle_, &templ.record, 1), 0);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  constexpr MakeupParam kBoth = {.iWarp3D = 100, .iEyeBrighten = 100};
  setLevels(kBoth, kBoth);
  DIDEZE3D_OFRA_MESH mesh = recordOf(head_);
  // Takes the head into a picture three times as large, 720 by 840 for a scene of 240 by 280. The
  // makeup must still land on the landmarks of the small output.
  for (float& value : mesh.imageTransform) value *= 3;
  setFace(mesh, 3);
  // The second frame starts with what the first one left behind, and must pass the same checks.
  for (int frame = 0; frame < 2; ++frame) {
    EXPECT_EQ(process(), 0);
    EXPECT_GT(outputAt(kNoseTip)[0], 250) << frame;
    EXPECT_GT(outputAt(kRightPupil)[1], kSceneColor + 5) << frame;
  }
}

TEST_F(Dideze3DTest, artworkKeepsItsColourInLumaAndChroma) {
  testing::PlainTemplate red(kMakeup3DWarp);
  ASSERT_EQ(Dideze3D_UpdateTemplate(handle_, &red.record, 1), 0);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  setFace(recordOf(head_));
  constexpr MakeupParam kArtwork = {.iWarp3D = 100};
  setLevels(kArtwork, kArtwork);
  // v is the channel that holds V, so 3 - v is the one for U. For full red, V is 128 + 0.5 * 255,
  // cut to 255, and U is 128 - 0.169 * 255, about 85.
  for (const auto& [type, v] : {std::pair(DIDEZE3D_YVU, 1), {DIDEZE3D_YUV, 2}}) {
    EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, type), 0);
    EXPECT_EQ(process(), 0);
    EXPECT_GT(outputAt(kNoseTip)[v], 240);
    EXPECT_NEAR(outputAt(kNoseTip)[3 - v], 85, 5);
  }
}

TEST_F(Dideze3DTest, chromaOnlyChangesItsOrder) {
  // Values that wouldn't survive a detour through RGB: blue would be 200 + 1.772 * (240 - 128) =
  // 398 and be cut to 255. An exact match shows that the channels are merely swapped.
  const uint8_t strong[] = {200, 20, 240, 255};
  // One texel is enough, since sampling stretches it over the whole output.
  input_ = Texture(1, GL_RGBA8, {strong, 4, 1, 4});
  set(DIDEZE3D_PARAM_KEY_INPUT_TYPE, DIDEZE3D_YVU);
  set(DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, DIDEZE3D_YUV);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kNoseTip), (std::array<uint8_t, 4>{200, 240, 20, 255}));
}

TEST_F(Dideze3DTest, theCallersFramebufferShowsTheResult) {
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  Framebuffer callers;
  ASSERT_TRUE(callers.create({.width = kSceneWidth, .height = kSceneHeight}).ok());
  // callers has storage of its own and output_ isn't attached to it, so the grey read back must
  // have been drawn into this framebuffer.
  EXPECT_EQ(Dideze3D_Process(handle_, {0, input_->id, kSceneWidth, kSceneHeight},
                             {callers.id(), output_->id, kSceneWidth, kSceneHeight}, {}),
            0);
  uint8_t pixel[4] = {};
  callers.bind();
  glReadPixels(5, 5, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, pixel);
  EXPECT_EQ(pixel[0], kSceneColor);
}

TEST_F(Dideze3DTest, theCamerasTexturesAreMadeUpToo) {
  const testing::ExternalTexture input(input_);
  set(DIDEZE3D_PARAM_KEY_INPUT_ION, 2);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  setFace(recordOf(head_));
  constexpr MakeupParam kEyes = {.iEyeBrighten = 100};
  setLevels(kEyes, kEyes);
  EXPECT_EQ(Dideze3D_Process(handle_, {0, input.id(), kSceneWidth, kSceneHeight},
                             {0, output_->id, kSceneWidth, kSceneHeight}, {}),
            0);
  EXPECT_EQ(outputAt(kNoseTip)[0], kSceneColor);
  EXPECT_GT(outputAt(kRightPupil)[0], kSceneColor + 5);
}

TEST_F(Dideze3DTest, aSecondOutputGetsThePictureAsNv21) {
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  // Luma is 0.299 * 200 + 0.587 * 100 + 0.114 * 50 = 124, V is 128 + 0.713 * (200 - 124) = 182,
  // and U is 128 + 0.564 * (50 - 124) = 86.
  const uint8_t color[] = {200, 100, 50, 255};
  std::vector<uint8_t> pixels(size_t{4} * kSceneWidth * kSceneHeight);
  for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = color[i % 4];
  input_ = Texture(kSceneWidth, GL_RGBA8, {pixels.data(), 4 * kSceneWidth, kSceneHeight, 4 * kSceneWidth});
  Framebuffer packed;
  ASSERT_TRUE(packed.create({.width = kSceneWidth / 2, .height = kSceneHeight}).ok());
  // The type belongs to the first output; the second must hold the same bytes for all three.
  for (const int type : {DIDEZE3D_RGBA, DIDEZE3D_YVU, DIDEZE3D_YUV}) {
    set(DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, type);
    EXPECT_EQ(Dideze3D_Process(handle_, {0, input_->id, kSceneWidth, kSceneHeight},
                               {0, output_->id, kSceneWidth, kSceneHeight},
                               {packed.id(), packed.texture().id, kSceneWidth / 2, kSceneHeight}),
              0);
    packed.bind();
    uint8_t luma[4], chroma[4];
    glReadPixels(3, 5, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, luma);
    // A texel carries four bytes, so 240 bytes of luma fill 60 texels, and the chroma stands to
    // their right from texel 60 on, V before U.
    glReadPixels(kSceneWidth / 4 + 3, 5, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, chroma);
    EXPECT_NEAR(luma[0], 124, 1) << type;
    EXPECT_NEAR(chroma[0], 182, 1) << "V, with type " << type;
    EXPECT_NEAR(chroma[1], 86, 1) << "U, with type " << type;
  }
  // This machine can't write shared buffers, and nobody can write external textures.
  const testing::LogCapture log;
  set(DIDEZE3D_PARAM_KEY_OUTPUT_ION, 1);
  EXPECT_EQ(process(), 4);
  set(DIDEZE3D_PARAM_KEY_OUTPUT_ION, 2);
  EXPECT_EQ(process(), 2);
}

TEST_F(Dideze3DTest, onlyHeadsOfTheKnownShapeAreMadeUp) {
  testing::PlainTemplate templ(kMakeup3DWarp);
  ASSERT_EQ(Dideze3D_UpdateTemplate(handle_, &templ.record, 1), 0);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  constexpr MakeupParam kArtwork = {.iWarp3D = 100};
  setLevels(kArtwork, kArtwork);
  int32_t wantsWholeFace = 0;
  EXPECT_EQ(Dideze3D_IsEnableFaceWhole3D(handle_, 1, &wantsWholeFace), 0);
  EXPECT_EQ(wantsWholeFace, 1);

  const testing::LogCapture log;
  std::vector<MeshTriangle> wild = head_.face;
  wild[7] = {0, 1, 2};
  std::vector<PointF> nowhere(head_.lashTextureCoordinates.size(), {0, NAN});
  // Each entry breaks one thing in a fresh record. wild and nowhere are declared outside the
  // lambdas because the record keeps pointers to them until the face is set.
  const std::function<void(DIDEZE3D_OFRA_MESH&)> damages[] = {
      [&](auto& mesh) { mesh.pTriangles = wild.data()->data(); },
      [&](auto& mesh) { mesh.pLashTextureCoordinates = &nowhere.data()->x; },
      [](auto& mesh) { mesh.projection[3] = 1e30f; },
      [](auto& mesh) { mesh.translation[2] = INFINITY; },
  };
  for (const auto& damage : damages) {
    DIDEZE3D_OFRA_MESH damaged = recordOf(head_);
    damage(damaged);
    setFace(damaged);
    // Setting a damaged mesh succeeds and so does the frame; the face just stays without makeup.
    EXPECT_EQ(process(), 0);
    EXPECT_EQ(outputAt(kNoseTip)[0], kSceneColor);
    // The pointer difference is the index of the damage, so the total must grow by one message
    // each time: 1, 2, 3, 4.
    EXPECT_EQ(log.count("can't be a head"), &damage - damages + 1);
  }
  setFace(recordOf(head_));
  EXPECT_EQ(process(), 0);
  EXPECT_GT(outputAt(kNoseTip)[0], 250);

  // setFace reads outline_, so zeros stand in for it during that call. The real points must be
  // back before outputAt looks up the nose.
  const std::vector<Pixel> zeros(outline_.size()), found = std::exchange(outline_, zeros);
  setFace(recordOf(head_));
  outline_ = found;
  EXPECT_EQ(process(), 0);
  EXPECT_GT(outputAt(kNoseTip)[0], 250) << "a head without an outline";
  // Returns -1 for no faces and still forgets the earlier head, as the next frame shows.
  EXPECT_EQ(Dideze3D_SetFace3D(handle_, nullptr, 0, kSceneWidth, kSceneHeight), -1);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kNoseTip)[0], kSceneColor) << "nobody is there any more";
  setFace(recordOf(head_));

  setLevels({}, kArtwork);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kNoseTip)[0], kSceneColor) << "nobody asks for it";
  setLevels(kArtwork, kArtwork);

  // White where there is no skin.
  const std::vector<uint8_t> mask(16, 255);
  // The levels are back at 100 by now, so the mask alone can explain a bare nose.
  EXPECT_EQ(set(DIDEZE3D_PARAM_KEY_MASK_TYPE, 1), 0);
  EXPECT_EQ(Dideze3D_SetExternalData(handle_, mask.data(), 4, 4, 4, DIDEZE3D_DATA_SKIN_MASK), 0);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(outputAt(kNoseTip)[0], kSceneColor);
  EXPECT_EQ(Dideze3D_SetExternalData(handle_, mask.data(), 4, 4, 4, 2), 2);
}

TEST_F(Dideze3DTest, everyCallLeavesItsNameInTheLogAlsoBeforeInit) {
  const testing::LogCapture log;
  // The log level takes no handle, so it isn't bound to this test and is set back to 1 below.
  Dideze3D_SetLogLevel(3);
  setFace(recordOf(head_));
  const uint8_t byte = 0;
  EXPECT_EQ(Dideze3D_SetExternalData(handle_, &byte, 1, 1, 1, DIDEZE3D_DATA_LUMA), 0);
  EXPECT_EQ(Dideze3D_SetExternalTexture(handle_, 1, 1, 1, DIDEZE3D_DATA_LUMA), 0);
  // Leaves null in handle_, so that TearDown doesn't destroy the same handle twice.
  EXPECT_EQ(Dideze3D_Destroy(std::exchange(handle_, nullptr)), 0);
  Dideze3D_SetLogLevel(1);
  for (const char* name : {"SetFaceOutline", "SetFace3D", "SetExternalData", "SetExternalTexture", "Destroy"})
    for (const char* when : {" Start", " End"})
      EXPECT_EQ(log.count(std::string("Dideze3D_") + name + when), 1) << name << when;
}

TEST_F(Dideze3DTest, theLogSaysWhatIsPaintedOnWhom) {
  testing::PlainTemplate templ(kMakeup3DWarp);
  ASSERT_EQ(Dideze3D_UpdateTemplate(handle_, &templ.record, 1), 0);
  ASSERT_EQ(Dideze3D_Init(handle_), 0);
  setFace(recordOf(head_));
  const testing::LogCapture log;
  Dideze3D_SetLogLevel(3);
  EXPECT_EQ(process(), 0);
  EXPECT_EQ(log.count("run:FrameType = 0, all level = 0"), 1);
  // Wish and allowance are both 70 and the log must show 70, so they aren't multiplied as
  // percentages, which would give 49.
  constexpr MakeupParam kBoth = {.iWarp3D = 70, .iEyeBrighten = 30};
  setLevels(kBoth, kBoth);
  for (int frame = 0; frame < 2; ++frame) EXPECT_EQ(process(), 0);
  Dideze3D_SetLogLevel(1);
  EXPECT_EQ(log.count("run:FrameType = 0, 3D level > 0"), 2);
  EXPECT_EQ(log.count("EyeBrightenFilter: faceID = 0, iEyeBrightenLevel: left=30, right=30"), 2);
  EXPECT_EQ(log.count("Dideze3DWarpFilter: faceID = 0, nativeFace3D.nFlag = 0, lFaceWhole3DLevel = 70"), 2);
  EXPECT_EQ(log.count("uploadTemplateTex"), 1) << "its textures are made once";
}

TEST_F(Dideze3DTest, dumpsHoldPicturesAndMeshes) {
  EXPECT_EQ(dumpBase(false), "") << "nobody asks for them";
  const testing::TempFolder folder;
  const std::string base = folder.path() + "/cap_";
  dumpPicture(base + "in", input_, TextureColors::kRGB);
  dumpPicture(base + "in", input_, TextureColors::kYVU);
  dumpHead(base + "mesh[1]", head_);
  EXPECT_EQ(std::filesystem::file_size(base + "in_240x280.RGB32"), size_t{4} * kSceneWidth * kSceneHeight);
  // One byte of luma per pixel and half a byte of chroma: 240 * 280 * 3 / 2 = 100800.
  EXPECT_EQ(std::filesystem::file_size(base + "in_240x280.NV21"), size_t{kSceneWidth} * kSceneHeight * 3 / 2);
  std::ifstream mesh(base + "mesh[1].obj");
  std::map<std::string, int> lines;
  // Counts lines by their first word. Comparing whole maps also rules out lines of another kind,
  // even empty ones.
  for (std::string line; std::getline(mesh, line);) ++lines[line.substr(0, line.find(' '))];
  EXPECT_EQ(lines, (std::map<std::string, int>{{"v", 3144}, {"vn", 3144}, {"vt", 3144}, {"f", 1479}}));
  EXPECT_TRUE(std::filesystem::exists(base + "mesh[1]_lash.obj"));
}

}  // namespace
}  // namespace kelo
