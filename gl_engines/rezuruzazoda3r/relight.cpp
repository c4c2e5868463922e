#include "gl_engines/rezuruzazoda3r/relight.h"

#include <algorithm>

#include "gl_engines/rezuruzazoda3r/light_template.h"

namespace kelo {
namespace {

constexpr char kLightVertex[] =
#include "shaders/light.vert.inc"
    ;
constexpr char kLight[] =
#include "shaders/light.frag.inc"
    ;
constexpr char kRelight[] =
#include "shaders/relight.frag.inc"
    ;
constexpr char kShrink[] =
#include "shaders/shrink.frag.inc"
    ;

// At full strength. Skin of a middle luma gets about 30 levels lighter where it stands out, and 20 darker along the
// jaw.
constexpr float kMostLight = 1.1f, kMostShadow = 0.2f;

// Light is smooth, and so needs few pixels.
class Field {
 public:
  explicit Field(const LitPeople& people) : people_(people) {
    constexpr float kFaceWidth = 200, kMostSide = 1024;
    if (people.heads.empty()) return;
    faceWidth_ = std::max(std::ranges::min(people.heads, {}, &LitHead::faceWidth).faceWidth, 1.0f);
    scale_ = std::min(
        {kFaceWidth / faceWidth_, kMostSide / static_cast<float>(std::min(people.width, people.height)), 1.0f});
  }

  FramebufferKind kind(bool hasDepth) const {
    return {.width = side(people_.width), .height = side(people_.height), .format = GL_RGBA16F, .hasDepth = hasDepth};
  }
  // In its own pixels.
  int ofFace(float share) const { return std::max(static_cast<int>(share * faceWidth_ * scale_), 1); }

 private:
  int side(int size) const { return std::max(static_cast<int>(static_cast<float>(size) * scale_), 1); }

  const LitPeople& people_;
  float faceWidth_ = 0, scale_ = 0;  // of the smallest face
};

Status smoothColors(GLContext& gl, const TextureView& picture, const Field& field, LentFramebuffer& colors) {
  GLProgram* shrink = gl.fetchGLProgram({kQuadVertexShader, kShrink});
  colors = gl.fetchFramebuffer(field.kind(false));
  if (!shrink || !colors) return Cause::kFailed;
  colors->bind();
  shrink->use();
  shrink->set("picture", picture);
  const PointF size = sizeOf(colors->texture());
  shrink->set("pixel", PointF{1 / size.x, 1 / size.y});
  gl.drawQuad();
  return gl.smooth(field.ofFace(0.015f), colors);
}

// How much lighter or darker each place of them is to be.
Status drawFaces(GLContext& gl, const LitPeople& people, const Field& field, LentFramebuffer& faces) {
  GLProgram* light = gl.fetchGLProgram({kLightVertex, kLight});
  faces = gl.fetchFramebuffer(field.kind(true));
  if (!light || !faces) return Cause::kFailed;
  faces->bind();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  if (people.heads.empty()) return {};

  const Texture marks(LightTemplate::kWidth, GL_RG8, lightTemplate().rows());
  glEnable(GL_DEPTH_TEST);
  light->use();
  light->set("marks", marks);
  for (const auto& [head, faceWidth, levels] : people.heads) {
    light->setHead(*head, {.width = people.width, .height = people.height});
    light->set("light", kMostLight * levels.light);
    light->set("shadow", kMostShadow * levels.shadow);
    light->set("skin", levels.skin);
    const VertexInput inputs[] = {{"position", &head->vertices.data()->x, 3},
                                  {"normal", &head->normals.data()->x, 3},
                                  {"onFace", &head->textureCoordinates.data()->x, 2}};
    gl.drawTriangles(*light, inputs, static_cast<int>(head->vertices.size()), head->head);
  }
  glDisable(GL_DEPTH_TEST);
  // Where the nose of a turned head ends before the cheek behind it, and where heads end.
  for (int i = 0; i < 2; ++i) KELO_RETURN_IF_ERROR(gl.smooth(field.ofFace(0.03f), faces));
  return {};
}

}  // namespace

Status relight(GLContext& gl, const TextureView& picture, const LitPeople& people, const Framebuffer& target) {
  const Field field(people);
  LentFramebuffer colors, faces;
  KELO_RETURN_IF_ERROR(smoothColors(gl, picture, field, colors));
  KELO_RETURN_IF_ERROR(drawFaces(gl, people, field, faces));
  GLProgram* relight = gl.fetchGLProgram({kQuadVertexShader, kRelight});
  if (!relight) return Cause::kFailed;
  constexpr uint8_t kSkinAllOver[] = {255};
  const Mask skin = people.skin ? people.skin : Mask{.samples = {kSkinAllOver, 1, 1, 1}, .subject = 255};
  const Texture mask(skin.samples.width, GL_R8, skin.samples);
  relight->use();
  relight->set("picture", picture);
  relight->set("colors", colors->texture());
  relight->set("faces", faces->texture());
  // Where a mask says how far skin goes, shade runs out beyond the edge of the head.
  relight->set("edge", people.skin ? 0.0f : 0.5f);
  relight->set("skin", mask);
  relight->set("subject", static_cast<float>(skin.subject) / 255);
  target.bind();
  gl.drawQuad();
  return gl.status("relight");
}

}  // namespace kelo
