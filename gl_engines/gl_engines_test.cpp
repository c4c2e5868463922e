// All engines that draw: what long previews and their caller's OpenGL do to them.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cmath>
#include <map>

#include "gl_engines/dideze3d/testing/scene.h"
#include "gl_engines/framework/saved_state.h"
#include "kelo/rezuruzazoda3r.h"
#include "kelo/tavrin.h"
#include "testing/log_capture.h"

// Keyed by the texture's number and counted in pixels, whatever their format. Storage made in
// other ways than glTexStorage2D isn't counted.
static std::map<GLuint, int64_t> livingTextures;  // and their pixels

// Takes the place of GL's function for this program and passes the call on through RTLD_NEXT. The
// storage goes to the texture bound in the active unit, so asking for that binding tells whose it
// is.
void GL_APIENTRY glTexStorage2D(GLenum target, GLsizei levels, GLenum format, GLsizei width, GLsizei height) {
  GLint texture = 0;
  glGetIntegerv(GL_TEXTURE_BINDING_2D, &texture);
  livingTextures[static_cast<GLuint>(texture)] = int64_t{width} * height;
  reinterpret_cast<decltype(&glTexStorage2D)>(dlsym(RTLD_NEXT, "glTexStorage2D"))(target, levels, format, width,
                                                                                  height);
}

void GL_APIENTRY glDeleteTextures(GLsizei count, const GLuint* textures) {
  // Numbers that aren't in the map, such as 0, are passed over. Erasing matters because GL may
  // hand out the same number again.
  for (GLsizei i = 0; i < count; ++i) livingTextures.erase(textures[i]);
  reinterpret_cast<decltype(&glDeleteTextures)>(dlsym(RTLD_NEXT, "glDeleteTextures"))(count, textures);
}

namespace kelo {
namespace {

constexpr int kWidth = 320, kHeight = 420;

// Where the scene's head lies, and how large.
struct Place {
  float scale = 1.3f, x = 0, y = 0;
};

// Runs the three engines on one input, each into an output of its own. A test calls start(), then
// process() once per frame, then results() to compare what came out. offscreen_ is declared before
// the textures, so it is destroyed after them and they still find their context.
class GLEngines : public ::testing::Test {
 protected:
  void SetUp() override {
    ASSERT_TRUE(offscreen_.create().ok()) << offscreen_.failure();
    std::vector<uint8_t> pixels(size_t{4} * kWidth * kHeight);
    // A ramp from left to right, the same in each row, with channels one step apart. Byte 645 is
    // the second channel of column 161: 100 + 161 / 8 + 1 = 121. The values run from 100 to 142,
    // so nothing overflows.
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = static_cast<uint8_t>(100 + i / 4 % kWidth / 8 + i % 4);
    input_ = Texture(kWidth, GL_RGBA8, {pixels.data(), 4 * kWidth, kHeight, 4 * kWidth});
    picture_ = input_->id;
    for (Texture& output : outputs_) output = Texture(kWidth, kHeight, GL_RGBA8);

    const testing::PlainTemplate gloss(kMakeup3DLightFaceWhole);
    ASSERT_EQ(Dideze3D_UpdateTemplate(makeup_, &gloss.record, 1), 0);
    const MakeupParam wishes = {.iLightFaceWhole3D = 100, .iEyeBrighten = 100};
    Dideze3D_SetParam(makeup_, DIDEZE3D_PARAM_KEY_FACE_PARAM, &wishes, -1);
    const MakeupParam allowed = {.iLightFaceWhole3D = 100, .iEyeBrighten = 100};
    MakeupLevelRecord levels = {allowed, allowed};
    MakeupLevelEntry entry = {.pLevels = &levels};
    const MakeupLevelOutput output = {&entry, 1};
    Dideze3D_SetParam(makeup_, DIDEZE3D_PARAM_KEY_LEVEL_OUTPUT, &output, 0);
    const REZURUZAZODA3R_FACE_LEVEL light = {100, 100};
    Rezuruzazoda3R_SetParam(light_, REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL, &light, -1);
    int32_t rgba = TAVRIN_IMAGE_RGBA, allLevels[] = {100, 100, 100};
    for (const int key : {TAVRIN_PARAM_KEY_INPUT_TYPE, TAVRIN_PARAM_KEY_OUTPUT_TYPE})
      keloTavrinFilterSetParam(warp_, key, &rgba);
    keloTavrinFilterSetParam(warp_, TAVRIN_PARAM_KEY_FACE3D_LEVELS, allLevels);
  }
  // Runs before the members are destroyed, so the engines end while their context is still there.
  ~GLEngines() override {
    stop();
    Dideze3D_Destroy(makeup_);
    Rezuruzazoda3R_Destroy(light_);
    keloTavrinFilterDestroy(warp_);
  }

  // Also called for engines that are running already: a test that compares two runs starts them
  // again before the second.
  void start(bool isPhoto) {
    // The first two engines take 0 for a photo and 1 for a preview, the warp takes the reverse.
    // With isPhoto true they get 0 and the warp 1.
    int32_t frameType = !isPhoto, warpsPhoto = isPhoto;
    Dideze3D_SetParam(makeup_, DIDEZE3D_PARAM_KEY_FRAME_TYPE, &frameType, 0);
    Rezuruzazoda3R_SetParam(light_, REZURUZAZODA3R_PARAM_KEY_FRAME_TYPE, &frameType, 0);
    keloTavrinFilterSetParam(warp_, TAVRIN_PARAM_KEY_FRAME_TYPE, &warpsPhoto);
    ASSERT_EQ(Dideze3D_Init(makeup_), 0);
    ASSERT_EQ(Rezuruzazoda3R_Init(light_), 0);
    ASSERT_EQ(keloTavrinFilterInit(warp_, TAVRIN_FILTER_SIDE_FACE_DEFORM), 0);
  }
  void stop() {
    Dideze3D_Uninit(makeup_);
    Rezuruzazoda3R_Uninit(light_);
    keloTavrinFilterUninit(warp_);
  }

  // One frame with a face, or with none.
  void process(const Place& place, int faces = 1) {
    const auto& [scale, right, down] = place;
    FaceMesh head = head_;
    // The same scale and shift go into the outline below, so mesh and outline agree on where the
    // face is.
    head.imageTransform = {scale, 0, right, 0, scale, down};
    std::vector<Pixel> outline = testing::outlineOf(head_);
    // The cast cuts off fractions: at the default scale of 1.3, a coordinate of 15 becomes 19.
    for (Pixel& point : outline)
      point = {static_cast<int32_t>(scale * static_cast<float>(point.x) + right),
               static_cast<int32_t>(scale * static_cast<float>(point.y) + down)};
    std::vector<float> confidences(10, 1);
    // The outline is handed over as bare numbers, x and y in turn, starting at the first point's
    // x. With no faces the pointers stay and only the count is 0.
    VOUTLINES outlines = {.pptOutlines = &outline.data()->x,
                          .iOutlineNumOneFace = kFacePoints,
                          .iFacesNum = faces,
                          .pOutConfidence = confidences.data(),
                          .iConfidNum = 10};
    const GLTextureArg input = {0, picture_, kWidth, kHeight};
    // All three share the caller's framebuffer, if there is one, but each paints into its own
    // texture. So no engine sees another's work, and a difference can be traced to one of them.
    const auto output = [&](int i) {
      return GLFramebufferArg{framebuffer_, outputs_[i]->id, outputs_[i]->width, outputs_[i]->height};
    };

    const DIDEZE3D_OFRA_MESH madeUp = testing::recordOf(head);
    Dideze3D_SetFaceOutline(makeup_, &outlines, kWidth, kHeight);
    Dideze3D_SetFace3D(makeup_, &madeUp, faces, kWidth, kHeight);
    Dideze3D_SetExternalData(makeup_, skin_.data(), 9, 7, 9, DIDEZE3D_DATA_SKIN_MASK);
    EXPECT_EQ(Dideze3D_Process(makeup_, input, output(0), {}), 0);

    REZURUZAZODA3R_FACE_MESH lit = {.pVertices = madeUp.pVertices,
                                    .pNormals = madeUp.pNormals,
                                    .pTextureCoordinates = madeUp.pTextureCoordinates,
                                    .iVertexNum = HeadMesh::kVertices,
                                    .pTriangles = standardHead().head[0].data(),
                                    .iTriangleNum = HeadMesh::kTriangles,
                                    .fRotation = {head.rotation.x, head.rotation.y, head.rotation.z}};
    // The record holds these numbers itself, unlike the vertices above, for which it has pointers
    // into the mesh.
    std::ranges::copy(head.projection, lit.fProjection);
    std::ranges::copy(head.imageTransform, lit.fImageTransform);
    Rezuruzazoda3R_SetFaceOutline(light_, &outlines, kWidth, kHeight);
    Rezuruzazoda3R_SetFace3D(light_, &lit, faces, kWidth, kHeight);
    Rezuruzazoda3R_SetExternalData(light_, skin_.data(), 9, 7, 9, REZURUZAZODA3R_DATA_SKIN);
    EXPECT_EQ(Rezuruzazoda3R_Process(light_, input, output(1), {}), 0);

    TAVRIN_OFRA_MESH bent = {.pVertices = madeUp.pVertices,
                             .pTriangles = lit.pTriangles,
                             .iModelVerticesNum = HeadMesh::kVertices,
                             .iModelTriangleNum = HeadMesh::kTriangles};
    std::ranges::copy(head.projection, bent.fProjection);
    std::ranges::copy(head.imageTransform, bent.fExtraMatrix);
    const TAVRIN_OUTLINE_OUTPUT same = {outlines};
    keloTavrinFilterSetFaceOutline(warp_, &same, faces, kWidth, kHeight);
    keloTavrinFilterSetFace3D(warp_, &bent, faces, kWidth, kHeight);
    // A triangle of the face that moves to the side.
    const std::vector<int32_t> from = {outline[0].x,  outline[0].y,  outline[16].x,
                                       outline[16].y, outline[32].x, outline[32].y};
    std::vector<int32_t> to = from;
    // Even places hold x, so the three corners move 9 pixels to the right and keep their height.
    for (size_t i = 0; i < to.size(); i += 2) to[i] += 9;
    constexpr uint32_t kTriangle[] = {0, 1, 2};
    const TAVRIN_DEFORM_PNT moved = {.pSourcePoints = from.data(),
                                     .pTargetPoints = to.data(),
                                     .iPtNumOneFace = 3,
                                     .pTriangles = kTriangle,
                                     .iTriNums = {1},
                                     .iFaceNum = faces};
    keloTavrinFilterSetDeformPnt(warp_, &moved);
    companion_.resize(kWidth * 64);
    // Each row is 4 brighter than the one before, up to 63 * 4 = 252 in the last, which still fits
    // a byte. It is filled anew for each frame, because the call at the end writes the engine's
    // version over it.
    for (size_t i = 0; i < companion_.size(); ++i) companion_[i] = static_cast<uint8_t>(i / kWidth * 4);
    keloTavrinFilterSetExternalData(warp_, companion_.data(), kWidth, 64, kWidth, TAVRIN_DATA_COMPANION);
    EXPECT_EQ(keloTavrinFilterProcess(warp_, input, output(2)), 0);
    keloTavrinFilterGetInternalData(warp_, companion_.data(), kWidth, 64, kWidth, TAVRIN_DATA_COMPANION);
  }

  // What the engines have painted.
  std::vector<uint8_t> results() const {
    std::vector<uint8_t> bytes = companion_;
    for (const Texture& output : outputs_) {
      Framebuffer read;
      EXPECT_TRUE(read.attach(output).ok());
      read.bind();
      const size_t end = bytes.size();
      bytes.resize(end + size_t{4} * kWidth * kHeight);
      glReadPixels(0, 0, kWidth, kHeight, GL_RGBA, GL_UNSIGNED_BYTE, &bytes[end]);
    }
    return bytes;
  }

  OffscreenContext offscreen_;
  Dideze3DHandle* const makeup_ = Dideze3D_Create();
  Rezuruzazoda3RHandle* const light_ = Rezuruzazoda3R_Create();
  TavrinFilter* const warp_ = keloTavrinFilterCreate();
  Texture input_;
  GLuint picture_ = 0;  // that the engines get
  std::array<Texture, 3> outputs_;
  GLuint framebuffer_ = 0;  // the caller's, if he has one
  const FaceMesh head_ = testing::sceneHead(0.4f);
  const std::vector<uint8_t> skin_ = std::vector<uint8_t>(9 * 7, 255);
  std::vector<uint8_t> companion_;
};

TEST_F(GLEngines, longPreviewsNeedNoMoreMemoryHoweverTheirFacesMove) {
  const testing::LogCapture log;
  start(false);
  int64_t most = 0;
  for (int frame = 0; frame < 200; ++frame) {
    const float way = static_cast<float>(frame) * 0.07f, scale = 0.9f + 0.8f * std::sin(way);
    // Keeps the head's point (120, 140) at (160 + 130 sin, 210 + 66 cos), whatever the scale. It
    // thus swings around the middle of the picture, between 30 and 290 across and 144 and 276
    // down, while the scale goes from about 0.1 to 1.7.
    const Place place = {scale, 160 - 120 * scale + 130 * std::sin(way * 1.3f), 210 - 140 * scale + 66 * std::cos(way)};
    // The last 5 of every 50 frames have no face, so the engines also have to cope with its
    // leaving and coming back.
    process(place, frame % 50 < 45 ? 1 : 0);
    int64_t pixels = 0;
    for (const auto& [texture, size] : livingTextures) pixels += size;
    // Taken after each frame, so a texture that is made and deleted within one frame doesn't show.
    most = std::max(most, pixels);
  }
  // The fixture's input and three outputs are among them, which leaves 13 for the three engines
  // together. The limit is 17 * 320 * 420 = 2284800 pixels.
  constexpr int64_t kPictures = 17;
  EXPECT_LE(most, kPictures * kWidth * kHeight);
  EXPECT_EQ(log.count(""), 0);
}

TEST_F(GLEngines, texturesAreReadAsOpenGLMakesThem) {
  // So large that their first pixels lie beyond the middles of the picture's, where opposite edges could mix.
  for (Texture& output : outputs_) output = Texture(2 * kWidth, 2 * kHeight, GL_RGBA8);
  constexpr Place kSmallFace = {0.3f};  // which gets sharpened
  start(true);
  process(kSmallFace);
  const std::vector<uint8_t> expected = results();
  Framebuffer input;
  ASSERT_TRUE(input.attach(input_).ok());
  input.bind();
  glGenTextures(1, &picture_);
  glBindTexture(GL_TEXTURE_2D, picture_);
  // Copies the input into a texture with level 0 only and with GL's own defaults, among them
  // wrapping that repeats.
  glCopyTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, 0, 0, kWidth, kHeight, 0);
  // The first filter asks for smaller levels that don't exist, so plain sampling would find the
  // texture incomplete. With the second it is complete, but repeats at its edges. Both runs must
  // give what the input gave with its clamped edges.
  for (const GLint filter : {GL_NEAREST_MIPMAP_LINEAR, GL_LINEAR}) {
    glBindTexture(GL_TEXTURE_2D, picture_);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, filter);
    start(true);
    process(kSmallFace);
    // Compared as a whole, since EXPECT_EQ would print the vectors when they differ.
    EXPECT_TRUE(results() == expected) << filter;
  }
  glDeleteTextures(1, &picture_);
}

TEST_F(GLEngines, aCallersFramebufferStillDrawsIntoAllOfItsTextures) {
  Framebuffer callers;
  ASSERT_TRUE(callers.create({.width = kWidth, .height = kHeight, .textures = 2}).ok());
  framebuffer_ = callers.id();
  start(true);
  process({});
  // Draw buffers belong to a framebuffer, and the query answers for the bound one.
  callers.bind();
  // Differs from what is expected, so a query that fails can't pass for success.
  GLint second = GL_NONE;
  glGetIntegerv(GL_DRAW_BUFFER1, &second);
  EXPECT_EQ(second, GL_COLOR_ATTACHMENT1);
}

// Serves twice: HostileState turns all of these on, and currentState() compares them. A switch
// that SavedState handles is tested only if it stands here too.
constexpr std::array kSwitches = {GL_BLEND,
                                  GL_CULL_FACE,
                                  GL_DEPTH_TEST,
                                  GL_DITHER,
                                  GL_POLYGON_OFFSET_FILL,
                                  GL_PRIMITIVE_RESTART_FIXED_INDEX,
                                  GL_RASTERIZER_DISCARD,
                                  GL_SAMPLE_ALPHA_TO_COVERAGE,
                                  GL_SAMPLE_COVERAGE,
                                  GL_SAMPLE_MASK,
                                  GL_SCISSOR_TEST,
                                  GL_STENCIL_TEST};
constexpr std::array kPixelStorage = {GL_PACK_ALIGNMENT,   GL_PACK_ROW_LENGTH,   GL_PACK_SKIP_ROWS,
                                      GL_PACK_SKIP_PIXELS, GL_UNPACK_ALIGNMENT,  GL_UNPACK_ROW_LENGTH,
                                      GL_UNPACK_SKIP_ROWS, GL_UNPACK_SKIP_PIXELS};

// All that decides what is drawn, cleared, uploaded and read.
std::map<GLenum, std::array<GLfloat, 4>> currentState() {
  // A new entry starts as four zeros. Values with fewer numbers leave the rest at 0, so two states
  // can be compared in full. Texture and sampler bindings are those of the active unit alone.
  std::map<GLenum, std::array<GLfloat, 4>> state;
  for (const GLenum name : {GL_ACTIVE_TEXTURE,
                            GL_ARRAY_BUFFER_BINDING,
                            GL_BLEND_COLOR,
                            GL_BLEND_DST_ALPHA,
                            GL_BLEND_DST_RGB,
                            GL_BLEND_EQUATION_ALPHA,
                            GL_BLEND_EQUATION_RGB,
                            GL_BLEND_SRC_ALPHA,
                            GL_BLEND_SRC_RGB,
                            GL_COLOR_CLEAR_VALUE,
                            GL_COLOR_WRITEMASK,
                            GL_CURRENT_PROGRAM,
                            GL_DEPTH_CLEAR_VALUE,
                            GL_DEPTH_FUNC,
                            GL_DEPTH_RANGE,
                            GL_DEPTH_WRITEMASK,
                            GL_DRAW_FRAMEBUFFER_BINDING,
                            GL_FRAGMENT_SHADER_DERIVATIVE_HINT,
                            GL_PIXEL_PACK_BUFFER_BINDING,
                            GL_PIXEL_UNPACK_BUFFER_BINDING,
                            GL_READ_FRAMEBUFFER_BINDING,
                            GL_RENDERBUFFER_BINDING,
                            GL_SAMPLER_BINDING,
                            GL_SCISSOR_BOX,
                            GL_TEXTURE_BINDING_2D,
                            GL_TEXTURE_BINDING_EXTERNAL_OES,
                            GL_TRANSFORM_FEEDBACK_ACTIVE,
                            GL_TRANSFORM_FEEDBACK_PAUSED,
                            GL_VERTEX_ARRAY_BINDING,
                            GL_VIEWPORT})
    glGetFloatv(name, state[name].data());
  for (const GLenum name : kPixelStorage) glGetFloatv(name, state[name].data());
  for (const GLenum name : kSwitches) state[name][0] = glIsEnabled(name);
  return state;
}

// Everything is set so that whoever draws, clears, uploads or reads with it goes wrong.
class HostileState {
 public:
  HostileState() {
    // What records vertices lets no other program draw.
    const char* const vertex = "#version 310 es\nvoid main() { gl_Position = vec4(0.0); }";
    const char* const fragment = "#version 310 es\nvoid main() {}";
    for (const auto& [kind, text] : {std::pair(GL_VERTEX_SHADER, &vertex), {GL_FRAGMENT_SHADER, &fragment}}) {
      const GLuint shader = glCreateShader(kind);
      glShaderSource(shader, 1, text, nullptr);
      glCompileShader(shader);
      glAttachShader(program_, shader);
      // GL only marks it; the attached shader lives as long as the program needs it.
      glDeleteShader(shader);
    }
    constexpr const char* kRecorded[] = {"gl_Position"};
    // What is recorded is fixed at linking, so it has to be named before.
    glTransformFeedbackVaryings(program_, 1, kRecorded, GL_INTERLEAVED_ATTRIBS);
    glLinkProgram(program_);
    glUseProgram(program_);
    glGenBuffers(1, &buffer_);
    glGenVertexArrays(1, &vertices_);
    // The inputs are enabled in vertex array 0, so whoever draws with that one instead of an array
    // of his own reads from null.
    glBindVertexArray(0);
    for (GLuint input = 0; input < kInputs; ++input) {  // from nowhere
      glVertexAttribPointer(input, 4, GL_FLOAT, GL_FALSE, 0, nullptr);
      glEnableVertexAttribArray(input);
    }
    glBindVertexArray(vertices_);
    glGenSamplers(1, &sampler_);
    // With the pixel buffers bound, GL takes addresses given to uploads and reads as offsets into
    // this buffer.
    for (const GLenum target :
         {GL_TRANSFORM_FEEDBACK_BUFFER, GL_ARRAY_BUFFER, GL_PIXEL_PACK_BUFFER, GL_PIXEL_UNPACK_BUFFER})
      glBindBuffer(target, buffer_);
    glBufferData(GL_ARRAY_BUFFER, 64, nullptr, GL_STREAM_COPY);
    glBindBufferBase(GL_TRANSFORM_FEEDBACK_BUFFER, 0, buffer_);
    // Needs the program in use and the buffer at index 0. From here on GL refuses another program
    // until the feedback is paused.
    glBeginTransformFeedback(GL_POINTS);

    for (const GLenum name : kSwitches) glEnable(name);
    GLint value = 8;
    // Alignments may only be 1, 2, 4 or 8, so both get 8. The others count on: 9, 10 and 11 for
    // packing, 12, 13 and 14 for unpacking.
    for (const GLenum name : kPixelStorage) glPixelStorei(name, name == GL_UNPACK_ALIGNMENT ? 8 : value++);
    // With the equation below, colours become target * 1 - source * 0, so nothing that is drawn
    // would show.
    glBlendFuncSeparate(GL_ZERO, GL_ONE, GL_DST_COLOR, GL_ZERO);
    glBlendEquationSeparate(GL_FUNC_REVERSE_SUBTRACT, GL_MIN);
    glClearColor(0.5f, 0.25f, 0.75f, 1);
    glClearDepthf(0);
    glColorMask(GL_FALSE, GL_TRUE, GL_FALSE, GL_FALSE);
    glDepthFunc(GL_NEVER);
    glDepthMask(GL_FALSE);
    glDepthRangef(1, 0);
    glHint(GL_FRAGMENT_SHADER_DERIVATIVE_HINT, GL_FASTEST);
    glPolygonOffset(9, 9);
    // No sample is covered, and the mask below lets none through either.
    glSampleCoverage(0, GL_FALSE);
    glSampleMaski(0, 0);
    glScissor(1, 2, 3, 4);
    glStencilFunc(GL_NEVER, 1, 1);
    glViewport(5, 6, 7, 8);
    // Fresh samplers expect smaller levels, so one that stays bound makes textures with a single
    // level incomplete.
    for (int unit = 0; unit < 16; ++unit) glBindSampler(unit, sampler_);
    glGenTextures(2, textures_.data());
    // Unit 1 stays active, which catches code that binds textures without choosing a unit.
    glActiveTexture(GL_TEXTURE1);
    glBindTexture(GL_TEXTURE_2D, textures_[0]);
    glBindTexture(GL_TEXTURE_EXTERNAL_OES, textures_[1]);
  }
  ~HostileState() {
    // The feedback has to end first, as GL allows no other program while it runs.
    glEndTransformFeedback();
    glDeleteProgram(program_);
    glDeleteBuffers(1, &buffer_);
    glDeleteVertexArrays(1, &vertices_);
    glDeleteSamplers(1, &sampler_);
    glDeleteTextures(2, textures_.data());
    // The enabled inputs belong to vertex array 0, which has to be bound to turn them off.
    glBindVertexArray(0);
    for (GLuint input = 0; input < kInputs; ++input) glDisableVertexAttribArray(input);
  }
  HostileState(const HostileState&) = delete;
  HostileState& operator=(const HostileState&) = delete;

 private:
  const GLuint program_ = glCreateProgram();
  static constexpr GLuint kInputs = 4;
  GLuint buffer_ = 0, vertices_ = 0, sampler_ = 0;
  std::array<GLuint, 2> textures_ = {};
};

// Paints once in a plain context and once in a hostile one, for photos and previews. The pictures
// must be equal, and the state after the second run must be what it was before.
TEST_F(GLEngines, theCallersOpenGLChangesNoResultAndStaysAsItIs) {
  for (const bool isPhoto : {true, false}) {
    SCOPED_TRACE(isPhoto);
    start(isPhoto);
    process({});
    const std::vector<uint8_t> expected = results();
    start(isPhoto);
    // Declared before `hostile`, so its destructor runs later and finds the feedback ended and the
    // hostile objects deleted.
    const SavedState plain;  // which comes back afterwards
    const HostileState hostile;
    ASSERT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    const auto before = currentState();
    const testing::LogCapture log;
    // Leaves GL_INVALID_ENUM, which is 1280, pending when the first engine starts. It is to be
    // logged once and cleared, so that the other engines don't report it again.
    glEnable(GL_TEXTURE_2D);  // which this kind of GL doesn't have
    process({});
    EXPECT_EQ(log.count("GL error: 1280"), 1);
    EXPECT_EQ(currentState(), before);
    EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    // Comes after the state was compared, since it changes it. Without it, results() would read
    // through the hostile pack buffer and skips. It is destroyed before `hostile` and resumes the
    // feedback, which that one then ends.
    const SavedState neutral;
    EXPECT_TRUE(results() == expected);
  }
}

}  // namespace
}  // namespace kelo
