/*
 * Works out how far the colours of a picture have to move and draws the picture accordingly.
 * Reshaped heads and then face meshes are drawn into a small floating-point field of shifts, which
 * is smoothed and kept in shifts_. The final drawing samples that field while it renders the
 * picture, and points such as landmarks are carried along by reading the same field back.
 * Following points therefore needs a field that exists already, whereas drawing makes an empty one
 * if there is none. Sharpening depends on how much of the frame the faces take up.
 */
#include "gl_engines/tavrin/picture_warp.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "gl_engines/framework/head_drawing.h"
#include "gl_engines/tavrin/tavrin_log.h"

namespace kelo {
namespace {

// The included string literals are joined in this order, so the text of head.glsl precedes the
// shader that follows it.
constexpr char kHeadShiftVertex[] =
#include "../framework/shaders/head.glsl.inc"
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

int pointCount(const FineMesh& mesh) { return static_cast<int>(mesh.from.size()); }

// Hands out bare pointers into the mesh, so its points must outlive the draw call. The count comes
// from "from" alone; "to" needs at least as many points.
std::array<VertexInput, 2> inputsOf(const FineMesh& mesh) {
  return {{{"from", &mesh.from.data()->x, 2}, {"to", &mesh.to.data()->x, 2}}};
}

}  // namespace

// Averages the outline boxes' shares of the frame's area: a box of 100 x 200 in a frame of 1000 x
// 1000 counts as 0.02. Faces without an outline don't lower the mean, and without any outline the
// result is 0.
float meanShare(Faces faces, PointF frameSize) {
  float sum = 0;
  int count = 0;
  for (const Face& face : faces.first(std::min<size_t>(faces.size(), kMaxFaceMeshes))) {
    if (!face.hasOutline()) continue;
    const VRECT box = boxOf(face.outline());
    sum += (static_cast<float>(box.right) - static_cast<float>(box.left)) / frameSize.x *
           (static_cast<float>(box.bottom) - static_cast<float>(box.top)) / frameSize.y;
    ++count;
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

void PictureWarp::sharpenSmallFaces() {
  const float room = std::max(1 - 3 * std::sqrt(frame_.faceShare), 0.0f);  // less around larger faces
  const float level = std::min(room, 0.25f), threshold = std::min(room, 0.5f);
  tavrinLog.progress("m_fSharpLevel=%.2f,bEnableSharp=%d,m_fSharpThresh=%.2f\n", level, 1, threshold);
  // Sharpening is on or off rather than gradual: a share of 0.01 leaves a room of 0.7, hence a
  // level of 0.25 and a sharpness of 0.175. From a share of about 0.04 the room is no longer above
  // 0.4 and the sharpness is 0.
  sharpness_ = threshold > 0.4f ? 0.7f * level : 0;
}

Status PictureWarp::move(std::span<const ReshapedHead> heads, std::span<const FineMesh> faces) {
  const float shorterSide = frame_.isPhoto ? 512 : 360;  // moves are smooth and need few pixels
  // A video frame of 1920 x 1080 gets a field of 640 x 360. The clamp in side() can change the
  // proportions of very long pictures, which is why follow() scales x and y separately.
  const float scale = shorterSide / std::min(frame_.size.x, frame_.size.y);
  const auto side = [&](float size) {
    constexpr float kMost = 2048;  // which every processor has
    return static_cast<int>(std::lround(std::clamp(size * scale, 1.0f, kMost)));
  };
  shifts_ = gl_.fetchFramebuffer(
      {.width = side(frame_.size.x), .height = side(frame_.size.y), .format = GL_RGBA16F, .hasDepth = true});
  if (!shifts_) return shifts_.status();
  shifts_->bind();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  {
    // Heads go first, because drawFaces() adds to the shifts they leave and clears their depth.
    const DepthTest hidesWhatLiesBehind;
    KELO_RETURN_IF_ERROR(drawHeads(heads));
    KELO_RETURN_IF_ERROR(drawFaces(faces));
  }
  return smoothShifts();
}

// So that the picture doesn't tear between a profile and what lies behind it.
Status PictureWarp::smoothShifts() {
  const PointF field = sizeOf(shifts_->texture());
  // The side of a square as large as the mean face, in pixels of the field: a share of 0.0625 of
  // 640 x 360 gives 120.
  const float faceSide = std::sqrt(frame_.faceShare * field.x * field.y);
  const auto smooth = [&](float reach, float apart) {
    return gl_.smooth(static_cast<int>(std::lround(reach)), shifts_, apart);
  };
  if (frame_.isPhoto) {
    const float size = std::clamp(faceSide / 170, 0.5f, 2.0f);
    KELO_RETURN_IF_ERROR(smooth(3 * size, 2));
    return smooth(6 * size, 2);
  }
  // Without a face the size would fall to the lower bound, so 1 is taken instead. A faceSide of
  // 120 also gives 1, and thus reaches of 1 and 2.
  const float size = faceSide > 0 ? std::clamp(faceSide / 120, 0.5f, 1.5f) : 1;
  KELO_RETURN_IF_ERROR(smooth(1, 2 * size));
  return smooth(2 * size, 2 * size);
}

Status PictureWarp::drawHeads(std::span<const ReshapedHead> heads) {
  GLProgram* shift = gl_.fetchGLProgram({kHeadShiftVertex, kShift});
  if (!shift) return Cause::kFailed;
  shift->use();
  const TextureView picture = {.width = static_cast<int>(frame_.size.x), .height = static_cast<int>(frame_.size.y)};
  for (const auto& [head, vertices] : heads) {
    setHead(*shift, *head, picture);
    // Both inputs are read with the same index, so the head needs at least as many vertices as its
    // reshaped copy.
    const VertexInput inputs[] = {{"before", &head->vertices.data()->x, 3}, {"after", &vertices.data()->x, 3}};
    drawMesh(gl_, *shift, inputs, vertices.size(), head->head);
  }
  return {};
}

// They add to what moves already. Where triangles of one face lie over each other, the first one counts.
Status PictureWarp::drawFaces(std::span<const FineMesh> faces) {
  if (faces.empty()) return {};
  GLProgram* shift = gl_.fetchGLProgram({kFaceShiftVertex, kShift});
  if (!shift) return Cause::kFailed;
  shift->use();
  shift->set("pictureSize", frame_.size);
  glEnable(GL_BLEND);
  glBlendFunc(GL_ONE, GL_ONE);
  for (const FineMesh& face : faces) {
    // Clearing the depth for each face keeps heads and earlier faces from hiding it, so that
    // shifts of different faces add up.
    glClear(GL_DEPTH_BUFFER_BIT);
    gl_.drawTriangles(*shift, inputsOf(face), pointCount(face), face.triangles);
  }
  glDisable(GL_BLEND);
  return {};
}

// Finds where points of the unmoved picture end up. Needs the field in shifts_, and "to" must be
// at least as long as "from". If reading the field fails, "to" stays untouched.
Status PictureWarp::follow(std::span<const PointF> from, std::span<PointF> to) const {
  const auto [id, width, height, target] = shifts_->texture();
  std::vector<std::array<float, 4>> shifts(static_cast<size_t>(width) * static_cast<size_t>(height));
  shifts_->bind();
  glReadPixels(0, 0, width, height, GL_RGBA, GL_FLOAT, shifts.data());
  KELO_RETURN_IF_ERROR(gl_.status("PictureWarp::follow"));

  const PointF scale = {static_cast<float>(width) / frame_.size.x, static_cast<float>(height) / frame_.size.y};
  const auto shiftAt = [&](PointF place) {
    // The halves align pixel centres: at a scale of 1/3, place 1 lies exactly on texel 0. Clamping
    // to 0 also makes the cast below round down.
    const float x = std::clamp((place.x + 0.5f) * scale.x - 0.5f, 0.0f, static_cast<float>(width - 1));
    const float y = std::clamp((place.y + 0.5f) * scale.y - 0.5f, 0.0f, static_cast<float>(height - 1));
    const int left = static_cast<int>(x), top = static_cast<int>(y);
    const auto at = [&](int column, int row) {
      // At the last column or row the neighbour would lie outside the field, so the edge texel is
      // used twice.
      const auto& shift = shifts[static_cast<size_t>(std::min(row, height - 1)) * width + std::min(column, width - 1)];
      return PointF{shift[0], shift[1]};
    };
    const auto inRow = [&](int row) {
      return at(left, row) + (at(left + 1, row) - at(left, row)) * (x - static_cast<float>(left));
    };
    return inRow(top) + (inRow(top + 1) - inRow(top)) * (y - static_cast<float>(top));
  };
  // Each place of the result says where its colours lay, so that the way back is found step by step.
  constexpr int kSteps = 4;
  for (size_t i = 0; i < from.size(); ++i) {
    to[i] = from[i];
    for (int step = 0; step < kSteps; ++step) {
      // Solves to + shift(to) = from. With a constant shift of 5, a point at 100 goes to 95, and
      // the second step finds 95 again and stops.
      const PointF before = std::exchange(to[i], from[i] - shiftAt(to[i]));
      if (to[i].x == before.x && to[i].y == before.y) break;  // all others would end here, too
    }
  }
  return {};
}

Status PictureWarp::draw(const TextureView& picture, const Framebuffer& target, const PictureColors& colors) {
  GLProgram* warp = gl_.fetchGLProgram({kWarpVertex, kWarp, colors.defines, colors.extensions});
  if (!warp) return Cause::kFailed;
  // A single texel of zeros lets the same shader run unchanged.
  if (!shifts_) {  // nothing moves besides
    shifts_ = gl_.fetchFramebuffer({.width = 1, .height = 1, .format = GL_RGBA16F});
    if (!shifts_) return shifts_.status();
    shifts_->bind();
    glClearColor(0, 0, 0, 0);
    glClear(GL_COLOR_BUFFER_BIT);
  }

  const PointF last = {frame_.size.x - 1, frame_.size.y - 1};
  const PointF corners[] = {{0, 0}, {last.x, 0}, {0, last.y}, last};
  constexpr uint32_t kWhole[] = {0, 1, 2, 1, 3, 2};
  // Without a mesh, two triangles sharing a diagonal cover the picture from its first to its last
  // pixel.
  const FineMesh& mesh = mesh_.triangles.empty() ? FineMesh{corners, corners, kWhole} : mesh_;
  warp->use();
  warp->set("picture", picture);
  warp->set("externalSize", sizeOf(picture));
  if (colors.chroma) warp->set("chroma", colors.chroma);
  if (colors.smallBefore) warp->set("smallBefore", colors.smallBefore);
  if (colors.smallAfter) warp->set("smallAfter", colors.smallAfter);
  warp->set("shifts", shifts_->texture());
  warp->set("pictureSize", frame_.size);
  warp->set("sharpness", sharpness_);
  target.bind();
  glClearColor(0, 0, 0, 1);  // where the mesh ends before the picture does
  glClear(GL_COLOR_BUFFER_BIT);
  gl_.drawTriangles(*warp, inputsOf(mesh), pointCount(mesh), mesh.triangles);
  return gl_.status("PictureWarp::draw");
}

}  // namespace kelo
