#include "gl_engines/tavrin/picture_warp.h"

#include <algorithm>
#include <cmath>

namespace kelo {
namespace {

constexpr char kHeadShiftVertex[] =
#include "shaders/head_shift.vert.inc"
    ;
constexpr char kHeadShift[] =
#include "shaders/head_shift.frag.inc"
    ;
constexpr char kWarpVertex[] =
#include "shaders/warp.vert.inc"
    ;
constexpr char kWarp[] =
#include "shaders/warp.frag.inc"
    ;

constexpr int kFieldSide = 512;  // the shorter one

FramebufferKind fieldFor(const TextureView& picture) {
  const int shorter = std::min(picture.width, picture.height);
  const auto side = [&](int size) { return std::max(static_cast<int>(int64_t{size} * kFieldSide / shorter), 1); };
  return {.width = side(picture.width), .height = side(picture.height), .format = GL_RGBA16F, .hasDepth = true};
}

// How far each place of the picture moves with its head.
Status drawShifts(GLContext& gl, const TextureView& picture, std::span<const ReshapedHead> heads,
                  LentFramebuffer& field) {
  GLProgram* shift = gl.fetchGLProgram({kHeadShiftVertex, kHeadShift});
  field = gl.fetchFramebuffer(fieldFor(picture));
  if (!shift || !field) return Cause::kFailed;
  field->bind();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  if (heads.empty()) return {};

  glEnable(GL_DEPTH_TEST);
  shift->use();
  float widest = 0;
  for (const auto& [head, vertices, faceWidth] : heads) {
    shift->setHead(*head, picture);
    const VertexInput inputs[] = {{"before", &head->vertices.data()->x, 3}, {"after", &vertices.data()->x, 3}};
    gl.drawTriangles(*shift, inputs, static_cast<int>(vertices.size()), head->head);
    widest = std::max(widest, faceWidth);
  }
  glDisable(GL_DEPTH_TEST);
  // So that the picture doesn't tear between a profile and what lies behind it.
  constexpr float kSoftEdge = 0.04f;
  const float fieldWidth = widest * static_cast<float>(field->texture().width) / static_cast<float>(picture.width);
  return gl.smooth(std::max(static_cast<int>(std::lround(kSoftEdge * fieldWidth)), 1), field);
}

// Small faces lose more of their detail when they move.
float sharpnessFor(const TextureView& picture, std::span<const ReshapedHead> heads) {
  if (heads.empty()) return 0;
  float widths = 0;
  for (const ReshapedHead& head : heads) widths += head.faceWidth / static_cast<float>(heads.size());
  const float share = widths / std::sqrt(static_cast<float>(picture.width) * static_cast<float>(picture.height));
  return 0.7f * std::clamp(1 - 3 * share, 0.0f, 0.25f);
}

}  // namespace

Status warpPicture(GLContext& gl, const TextureView& picture, const PictureMesh& mesh,
                   std::span<const ReshapedHead> heads, const Framebuffer& target) {
  GLProgram* warp = gl.fetchGLProgram({kWarpVertex, kWarp});
  LentFramebuffer shifts;
  KELO_RETURN_IF_ERROR(drawShifts(gl, picture, heads, shifts));
  if (!warp) return Cause::kFailed;

  const PointF last = {static_cast<float>(picture.width) - 1, static_cast<float>(picture.height) - 1};
  const PointF corners[] = {{0, 0}, {last.x, 0}, {0, last.y}, last};
  constexpr uint32_t kWhole[] = {0, 1, 2, 1, 3, 2};
  const PictureMesh whole = {corners, corners, kWhole};
  const auto& [from, to, triangles] = mesh.triangles.empty() ? whole : mesh;
  warp->use();
  warp->set("picture", picture);
  warp->set("shifts", shifts->texture());
  warp->set("pictureSize", sizeOf(picture));
  warp->set("sharpness", sharpnessFor(picture, heads));
  target.bind();
  const VertexInput inputs[] = {{"from", &from.data()->x, 2}, {"to", &to.data()->x, 2}};
  gl.drawTriangles(*warp, inputs, static_cast<int>(from.size()), triangles);
  return gl.status("warpPicture");
}

}  // namespace kelo
