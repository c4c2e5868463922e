/*
 * Puts light and shadow on the heads in a picture, in up to three passes. relight first completes
 * the shader definitions, then shrinkColors renders a smaller copy of the picture and drawFaces
 * renders the heads' light and shadow into a small framebuffer of its own and smooths it. The last
 * pass reads both, along with the picture and a skin mask, and draws into the target. Without
 * heads the first two passes are left out and an empty texture stands in for their results.
 * Between frames, the session keeps the texture of the template.
 */
#include "gl_engines/rezuruzazoda3r/relight.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/head_drawing.h"
#include "gl_engines/rezuruzazoda3r/light_template.h"

namespace kelo {
namespace {

constexpr char kLightVertex[] =
#include "../framework/shaders/head.glsl.inc"
#include "shaders/light.vert.inc"
    ;
constexpr char kLight[] =
#include "shaders/light.frag.inc"
    ;
constexpr char kRelight[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/relight.frag.inc"
    ;
constexpr char kShrink[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/shrink.frag.inc"
    ;

FramebufferKind smaller(int width, int height, float scale) {
  // Rounds down, but never to 0, which would be no valid size for a framebuffer.
  const auto side = [=](int size) { return std::max(static_cast<int>(static_cast<float>(size) * scale), 1); };
  return {.width = side(width), .height = side(height), .format = GL_RGBA16F};
}

// The power of two that lies nearest to a scale of at most 1, so that faces that come nearer find the framebuffers of
// earlier frames.
float inSteps(float scale) {
  // The square root of 2, as steps are compared by ratio. A scale of 0.3 gives 0.25, because 0.5
  // is more than 0.424; so does every scale from about 0.177 to 0.354.
  constexpr float kHalfStep = 1.41421356f;
  float step = 1;
  while (step > kHalfStep * scale) step /= 2;
  return step;
}

float widthOfSmallest(const LitPeople& people) {
  // There has to be at least one head, as an empty range has no minimum. The lower bound of 1
  // keeps divisions by the width finite.
  return std::max(std::ranges::min(people.heads, {}, &LitHead::faceWidth).faceWidth, 1.0f);
}

// The same texts for all passes that read the picture.
GLProgram* startOnPicture(GLContext& gl, const char* shader, const TextureView& picture, const PictureColors& colors) {
  // Leaves the program in use, so that callers can go on setting uniforms. They have to check for
  // null first.
  GLProgram* program = gl.fetchGLProgram({kQuadVertexShader, shader, colors.defines, colors.extensions});
  if (!program) return nullptr;
  program->use();
  program->set("picture", picture);
  program->set("externalSize", sizeOf(picture));
  if (colors.chroma) program->set("chroma", colors.chroma);
  return program;
}

Status shrinkColors(GLContext& gl, const TextureView& picture, const PictureColors& colors, const LitPeople& people,
                    const TextureView& target, LentFramebuffer& small) {
  constexpr float kLargeFace = 1024;
  // Face widths are in pixels of the people's frame and are converted to the target's: 300 in a
  // frame 1000 wide becomes 1200 in a target 4000 wide, which is large enough for the scale of
  // 0.3.
  const float faceWidth = widthOfSmallest(people) * static_cast<float>(target.width) / static_cast<float>(people.width);
  small = gl.fetchFramebuffer(smaller(target.width, target.height, faceWidth < kLargeFace ? 0.5f : 0.3f));
  GLProgram* shrink = startOnPicture(gl, kShrink, picture, colors);
  if (!small) return small.status();
  if (!shrink) return Cause::kFailed;
  const PointF size = sizeOf(small->texture());
  shrink->set("pixel", PointF{1 / size.x, 1 / size.y});
  small->bind();
  gl.drawQuad();
  return {};
}

Status drawHeads(RelightSession& session, GLProgram& light, const LitPeople& people) {
  // Uploaded once per session. The template holds two bytes per pixel, light then shadow, which
  // become red and green; hence a width of 400 here for rows of 800 bytes.
  if (!*session.marks) {
    Texture marks(LightTemplate::kWidth, GL_RG8, lightTemplate().rows());
    KELO_RETURN_IF_ERROR(session.gl.status("relight"));  // later frames would find it without pixels
    session.marks = std::move(marks);
  }
  light.use();
  light.set("marks", session.marks);
  // Relies on the depth buffer that drawFaces asks for and clears.
  const DepthTest hidesWhatLiesBehind;
  for (const auto& [head, faceWidth, levels] : people.heads) {
    constexpr float kMostLight = 0.5f, kMostShadow = 0.35f;
    setHead(light, *head, {.width = people.width, .height = people.height});
    // Levels above 1 are not cut: 1.26 gives 0.63.
    light.set("light", kMostLight * levels.light);
    light.set("shadow", kMostShadow * levels.shadow);
    // The normals come from the standard head, so the vertices of each head have to match it in
    // number and order.
    const VertexInput inputs[] = {{"position", &head->vertices.data()->x, 3},
                                  {"normal", &standardHead().normals.data()->x, 3},
                                  {"onFace", &head->textureCoordinates.data()->x, 2}};
    drawMesh(session.gl, light, inputs, head->vertices.size(), head->head);
  }
  return {};
}

// How much lighter and darker each place of them is to be: smooth, and so with few pixels.
Status drawFaces(RelightSession& session, const LitPeople& people, LentFramebuffer& faces) {
  GLContext& gl = session.gl;
  constexpr float kFaceWidth = 200, kMostSide = 1024;
  const float faceWidth = widthOfSmallest(people);
  // A face that reaches beyond the picture counts only as wide as the picture, or the scale would
  // become needlessly small.
  const float visibleWidth = std::min(faceWidth, static_cast<float>(people.width));
  // A face 400 wide in a frame of 1080 by 1920 gives 0.5, so 540 by 960 pixels. As inSteps may
  // round up, the shorter side can exceed 1024, up to about 1448.
  const float scale = inSteps(std::min(
      {kFaceWidth / visibleWidth, kMostSide / static_cast<float>(std::min(people.width, people.height)), 1.0f}));
  FramebufferKind kind = smaller(people.width, people.height, scale);
  kind.hasDepth = true;
  GLProgram* light = gl.fetchGLProgram({kLightVertex, kLight});
  faces = gl.fetchFramebuffer(kind);
  if (!faces) return faces.status();
  if (!light) return Cause::kFailed;
  faces->bind();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);

  KELO_RETURN_IF_ERROR(drawHeads(session, *light, people));
  // Where the nose of a turned head ends before the cheek behind it, and where heads end.
  const int reach = std::max(static_cast<int>(std::lround(0.02f * faceWidth * scale)), 1);
  // The reach is in pixels of the small framebuffer: 0.02 * 400 * 0.5 = 4 for a face 400 wide at
  // half scale.
  for (int i = 0; i < 2; ++i) KELO_RETURN_IF_ERROR(gl.smooth(reach, faces));
  return {};
}

}  // namespace

Status relight(RelightSession& session, const TextureView& picture, PictureColors colors, const LitPeople& people,
               const Framebuffer& target) {
  GLContext& gl = session.gl;
  // Has to come before the first program is fetched, since shrinking and the last pass both
  // compile with these definitions. They go into this call's own copy of the colors.
  colors.define("AS_RGB(x)", colors.readsYuv ? "rgbOf(x)" : "(x)");
  colors.define("AS_READ(x)", colors.readsYuv ? "yuvChangeOf(x)" : "(x)");
  const TextureView& result = target.texture();
  if (picture.width == result.width && picture.height == result.height) colors.define("SAME_SIZE");

  constexpr uint8_t kSkinAllOver[] = {255}, kNothing[4] = {};
  Texture none;
  LentFramebuffer small, faces;
  if (people.heads.empty()) {
    none = Texture(1, GL_RGBA8, {kNothing, 4, 1, 4});
  } else {
    KELO_RETURN_IF_ERROR(shrinkColors(gl, picture, colors, people, result, small));
    KELO_RETURN_IF_ERROR(drawFaces(session, people, faces));
  }
  // Without a mask, a single pixel equal to the subject makes everything count as skin.
  const Mask skin = people.skin ? people.skin : Mask{.samples = {kSkinAllOver, 1, 1, 1}, .subject = 255};
  const Texture mask(skin.samples.width, GL_R8, skin.samples);
  // Started only now, because the passes above put their own programs to use.
  GLProgram* relight = startOnPicture(gl, kRelight, picture, colors);
  if (!relight) return Cause::kFailed;
  relight->set("colors", small ? small->texture() : *none);
  relight->set("faces", faces ? faces->texture() : *none);
  // Where a mask says how far skin goes, shade runs out beyond the edge of the head.
  relight->set("edge", people.skin ? 0.0f : 0.5f);
  relight->set("skin", mask);
  relight->set("subject", static_cast<float>(skin.subject) / 255);
  // The passes above have bound their own framebuffers, so the target is bound just before the
  // draw.
  target.bind();
  gl.drawQuad();
  return gl.status("relight");
}

}  // namespace kelo
