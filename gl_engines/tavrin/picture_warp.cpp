#include "gl_engines/tavrin/picture_warp.h"

#include <algorithm>
#include <cmath>

namespace kelo {
namespace {

constexpr char kHeadShiftVertex[] =
#include "shaders/head_shift.vert.inc"
    ;
constexpr char kFaceShiftVertex[] =
#include "shaders/face_shift.vert.inc"
    ;
constexpr char kShift[] =
#include "shaders/shift.frag.inc"
    ;
constexpr char kWarpVertex[] =
#include "shaders/warp.vert.inc"
    ;
constexpr char kWarp[] =
#include "../framework/shaders/picture.glsl.inc"
#include "shaders/warp.frag.inc"
    ;

constexpr float kFieldSide = 512;  // the shorter one, at most

float widthOf(std::span<const PointF> points) {
  const auto [left, right] = std::ranges::minmax(points, {}, &PointF::x);
  return right.x - left.x;
}

int pointCount(const FineMesh& mesh) { return static_cast<int>(mesh.from.size()); }

std::array<VertexInput, 2> inputsOf(const FineMesh& mesh) {
  return {{{"from", &mesh.from.data()->x, 2}, {"to", &mesh.to.data()->x, 2}}};
}

}  // namespace

float PictureWarp::fieldPixels(float pixels) const {
  return pixels * std::min(kFieldSide / std::min(size_.x, size_.y), 1.0f);
}

void PictureWarp::sharpen(float faceWidth) {
  const float share = faceWidth / std::sqrt(size_.x * size_.y);
  sharpness_ = 0.7f * std::clamp(1 - 3 * share, 0.0f, 0.25f);
}

Status PictureWarp::move(std::span<const ReshapedHead> heads, std::span<const FineMesh> faces) {
  const auto side = [&](float size) { return std::max(static_cast<int>(fieldPixels(size)), 1); };
  shifts_ =
      gl_.fetchFramebuffer({.width = side(size_.x), .height = side(size_.y), .format = GL_RGBA16F, .hasDepth = true});
  if (!shifts_) return Cause::kFailed;
  shifts_->bind();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glEnable(GL_DEPTH_TEST);
  Status status = drawHeads(heads);
  if (status.ok()) status = drawFaces(faces);
  glDisable(GL_DEPTH_TEST);
  KELO_RETURN_IF_ERROR(status);

  float widest = 0;
  for (const ReshapedHead& head : heads) widest = std::max(widest, head.faceWidth);
  for (const FineMesh& face : faces) widest = std::max(widest, widthOf(face.to));
  // So that the picture doesn't tear between a profile and what lies behind it.
  constexpr float kSoftEdge = 0.04f;
  return gl_.smooth(std::max(static_cast<int>(std::lround(kSoftEdge * fieldPixels(widest))), 1), shifts_);
}

Status PictureWarp::drawHeads(std::span<const ReshapedHead> heads) {
  GLProgram* shift = gl_.fetchGLProgram({kHeadShiftVertex, kShift});
  if (!shift) return Cause::kFailed;
  shift->use();
  const TextureView picture = {.width = static_cast<int>(size_.x), .height = static_cast<int>(size_.y)};
  for (const auto& [head, vertices, faceWidth] : heads) {
    shift->setHead(*head, picture);
    const VertexInput inputs[] = {{"before", &head->vertices.data()->x, 3}, {"after", &vertices.data()->x, 3}};
    gl_.drawTriangles(*shift, inputs, static_cast<int>(vertices.size()), head->head);
  }
  return {};
}

// They add to what moves already. Where triangles of one face lie over each other, the first one counts.
Status PictureWarp::drawFaces(std::span<const FineMesh> faces) {
  if (faces.empty()) return {};
  GLProgram* shift = gl_.fetchGLProgram({kFaceShiftVertex, kShift});
  if (!shift) return Cause::kFailed;
  shift->use();
  shift->set("pictureSize", size_);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE);
  for (const FineMesh& face : faces) {
    glClear(GL_DEPTH_BUFFER_BIT);
    gl_.drawTriangles(*shift, inputsOf(face), pointCount(face), face.triangles);
  }
  glDisable(GL_BLEND);
  return {};
}

Status PictureWarp::draw(const TextureView& picture, const Framebuffer& target, const PictureColors& colors) {
  GLProgram* warp = gl_.fetchGLProgram({kWarpVertex, kWarp, colors.defines, colors.extensions});
  if (!shifts_) {  // nothing moves besides
    shifts_ = gl_.fetchFramebuffer({.width = 1, .height = 1, .format = GL_RGBA16F});
    if (!shifts_) return Cause::kFailed;
    shifts_->bind();
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
  }
  if (!warp) return Cause::kFailed;

  const PointF last = {size_.x - 1, size_.y - 1};
  const PointF corners[] = {{0, 0}, {last.x, 0}, {0, last.y}, last};
  constexpr uint32_t kWhole[] = {0, 1, 2, 1, 3, 2};
  const FineMesh& mesh = mesh_.triangles.empty() ? FineMesh{corners, corners, kWhole} : mesh_;
  warp->use();
  warp->set("picture", picture);
  warp->set("externalSize", sizeOf(picture));
  if (colors.chroma) warp->set("chroma", colors.chroma);
  if (colors.smallBefore) warp->set("smallBefore", colors.smallBefore);
  if (colors.smallAfter) warp->set("smallAfter", colors.smallAfter);
  warp->set("shifts", shifts_->texture());
  warp->set("pictureSize", size_);
  warp->set("sharpness", sharpness_);
  target.bind();
  gl_.drawTriangles(*warp, inputsOf(mesh), pointCount(mesh), mesh.triangles);
  return gl_.status("PictureWarp::draw");
}

}  // namespace kelo
