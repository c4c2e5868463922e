/*
 * Lays makeup templates over a picture, each stretched by a mesh of triangles from its own points
 * to those on the face. For each entry paint builds a Mesh, start copies the part of the picture
 * below it and readies the shader, and draw puts the triangles into target_. Later templates thus
 * merge with what earlier ones left. target_ has to be attached to the picture before any of this,
 * and the colour mask guards alpha from the constructor on.
 */
#include "standins/kelo_makeup/renderer.h"

#include <algorithm>
#include <string>

#include "gl_engines/framework/merge_modes.h"
#include "imagelib/base/face.h"
#include "imagelib/filters/color_table.h"

namespace kelo::standins {
namespace {

constexpr EngineLog kLog("KELO_MAKEUP");

// The included files hold string literals. An include needs a line to itself, hence the lone
// semicolons.
constexpr char kEntryVertex[] =
#include "kelo_makeup/shaders/entry.vert.inc"
    ;
constexpr char kEntry[] =
#include "kelo_makeup/shaders/entry.frag.inc"
    ;
constexpr char kCalmEye[] =
#include "kelo_makeup/shaders/calm_eye.frag.inc"
    ;

// By the picture's alpha, light that is laid over the lips later sees where they are painted. Nothing else changes it.
void keepAlpha() { glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_FALSE); }

// Pixel 0 reaches from 0 to 1, so its middle is at 0.5.
PointF middleOf(Pixel pixel) { return {static_cast<float>(pixel.x) + 0.5f, static_cast<float>(pixel.y) + 0.5f}; }

// Irises come first. What cuts them to their eyes has been taken into account by the makeup engine.
constexpr int kTurns = 2;
// The loop in paint ends before kTurns, so entries with that turn are never drawn.
int turnOf(const MakeupDeformEntry& entry) {
  switch (entry.iType) {
    case kMakeupIris:
      return 0;
    case kMakeupIrisClip:
    case kMakeupEyelightClip:
      return kTurns;
    default:
      return 1;
  }
}

// Lays the cube of colours out as a strip, one square of nodes below the other, and widens three
// bytes to four with full alpha.
Texture textureOf(const ColorTable& table) {
  std::vector<uint8_t> pixels;
  for (size_t i = 0; i < table.size(); i += 3) pixels.insert(pixels.end(), {table[i], table[i + 1], table[i + 2], 255});
  return {kTableNodes, GL_RGBA8,
          ConstPlane{pixels.data(), 4 * kTableNodes, kTableNodes * kTableNodes, 4 * kTableNodes}};
}

}  // namespace

// Where a template lies, without triangles that are folded over.
struct Renderer::Mesh {
  Mesh(const MakeupDeformEntry& entry, const TextureView& picture);

  // The template's points as shares of its size, and where they go in pixels of the picture. Both
  // have the same order, so one index serves for both.
  std::vector<PointF> from, to;
  std::vector<uint32_t> triangles;
  VRECT box = {};  // in the picture
};

Renderer::Mesh::Mesh(const MakeupDeformEntry& entry, const TextureView& picture) {
  const OutlinePoints anchors = pointsOf(*entry.pSrcPts, entry.iPtNum), places = pointsOf(*entry.pDstPts, entry.iPtNum);
  const PointF size = {static_cast<float>(entry.pTemplImg->i32Width), static_cast<float>(entry.pTemplImg->i32Height)};
  for (const Pixel anchor : anchors) {
    // In a template 10 pixels wide, pixel 4 comes to 4.5 / 10 = 0.45.
    const PointF place = middleOf(anchor);
    from.push_back({place.x / size.x, place.y / size.y});
  }
  for (const Pixel place : places) to.push_back(middleOf(place));
  const std::span corners(entry.piTriIdx, size_t{3} * entry.iTriNum);
  for (size_t i = 0; i < corners.size(); i += 3) {
    const auto triangle = corners.subspan(i, 3);
    // OpenGL would read beyond the points with such an index. Only this triangle is left out, the
    // others are still drawn.
    if (std::ranges::any_of(triangle, [&](int32_t corner) { return corner < 0 || corner >= entry.iPtNum; })) continue;
    const auto area = [&](const std::vector<PointF>& points) {
      return doubleArea(points[triangle[0]], points[triangle[1]], points[triangle[2]]);
    };
    // The areas carry signs: one of each sign means that the triangle is turned over on the face,
    // and zero that it is flat. Neither is drawn.
    if (area(from) * area(to) > 0) triangles.insert(triangles.end(), triangle.begin(), triangle.end());
  }
  // A template wholly beyond an edge ends up with no width or height: from -30 to -5, both sides
  // are clamped to 0. paint then skips it.
  const VRECT reach = boxOf(places);
  box = {std::clamp(reach.left, 0, picture.width), std::clamp(reach.top, 0, picture.height),
         std::clamp(reach.right + 1, 0, picture.width), std::clamp(reach.bottom + 1, 0, picture.height)};
}

Renderer::Renderer() : gl_(kLog) { keepAlpha(); }

// Goes through the entries once per turn and keeps their order within it. The first error ends the
// work, with the entries before it already in the picture.
Status Renderer::paint(std::span<const MakeupDeformEntry> entries, const TextureView& picture, GLenum format) {
  KELO_RETURN_IF_ERROR(target_.attach(picture));
  for (int turn = 0; turn < kTurns; ++turn)
    for (const MakeupDeformEntry& entry : entries)
      if (entry.iEnable && entry.iLevel > 0 && turnOf(entry) == turn) KELO_RETURN_IF_ERROR(paint(entry, format));
  return gl_.status("paint");
}

Status Renderer::paint(const MakeupDeformEntry& entry, GLenum format) {
  if (entry.iPtNum < 3 || entry.iTriNum < 1 || !entry.pTemplImg || !entry.pTemplImg->ppu8Plane[0])
    return Cause::kInvalid;
  const Mesh mesh(entry, target_.texture());
  // Nothing to see is no error, so the entries after this one are still painted.
  if (mesh.triangles.empty() || widthOf(mesh.box) < 1 || heightOf(mesh.box) < 1) return {};
  // Has to come before start, which copies the picture: the catch light then merges with the
  // calmed eye.
  if (entry.iType == kMakeupEyelight) KELO_RETURN_IF_ERROR(calmEye(entry, mesh, format));

  Framebuffer below;
  GLProgram* program = start((kMergeModes + std::string(kEntry)).c_str(), entry, mesh, format, below);
  if (!program) return Cause::kFailed;
  const Texture artwork(entry.pTemplImg->i32Width, GL_RGBA8, plane(*entry.pTemplImg));
  // A table of other dimensions is passed over, as its values wouldn't fit into colors.
  const bool hasTable = entry.iLutEnable && entry.pLut &&
                        std::ranges::all_of(entry.iLutDim, [](int32_t nodes) { return nodes == kTableNodes; });
  ColorTable colors = {};
  if (hasTable) std::copy_n(entry.pLut, colors.size(), colors.begin());
  // Made even without a table, from zeros, so that the shader's sampler has a texture; hasTable
  // tells the two apart.
  const Texture table = textureOf(colors);
  program->set("artwork", artwork);
  program->set("mode", entry.iMergeType);
  program->set("hasTable", hasTable);
  program->set("table", table);
  const bool isOnLips = entry.iType == kMakeupLipColor;
  // Opened for this one draw. Without the call to keepAlpha after it, later templates would write
  // alpha as well.
  if (isOnLips) glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  draw(mesh);
  if (isOnLips) keepAlpha();
  return {};
}

// A catch light's points go once around the iris, then along the lids.
Status Renderer::calmEye(const MakeupDeformEntry& entry, const Mesh& mesh, GLenum format) {
  constexpr size_t kLeft = 0, kPupil = 1, kRight = 2, kFirstOfLids = 9, kLids = 12;
  // The lids are points 9 to 20, so fewer than 21 points leave the eye as it is, without an error.
  if (mesh.to.size() < kFirstOfLids + kLids) return {};
  Framebuffer below;
  GLProgram* program = start(kCalmEye, entry, mesh, format, below);
  if (!program) return Cause::kFailed;
  for (size_t i = 0; i < kLids; ++i)
    program->set(("lids[" + std::to_string(i) + "]").c_str(), mesh.to[kFirstOfLids + i]);
  program->set("pupil", mesh.to[kPupil]);
  // Half the distance across the iris: from 100.5 to 124.5 it is 12.
  program->set("radius", length(mesh.to[kRight] - mesh.to[kLeft]) / 2);
  draw(mesh);
  return {};
}

// In use, with a copy of what lies below the template. Null, with a log line, when it doesn't compile.
GLProgram* Renderer::start(const char* fragmentShader, const MakeupDeformEntry& entry, const Mesh& mesh, GLenum format,
                           Framebuffer& below) {
  GLProgram* program = gl_.fetchGLProgram({kEntryVertex, fragmentShader});
  const VRECT& box = mesh.box;
  if (!program || !below.create({.width = widthOf(box), .height = heightOf(box), .format = format}).ok())
    return nullptr;
  // A shader can't dependably read the texture that it draws into, so it gets this copy. The
  // caller owns it, because it has to last until draw is done.
  copy(target_, box, below, below.whole());
  program->use();
  program->set("below", below.texture());
  program->set("corner", PointF{static_cast<float>(box.left), static_cast<float>(box.top)});
  // Levels above 100 count as 100: 40 gives 0.4, and 250 gives 1.
  program->set("level", static_cast<float>(std::min(entry.iLevel, 100)) / 100);
  program->set("pictureSize", sizeOf(target_.texture()));
  return program;
}

// From memory of its own, which no vertex array but OpenGL's first one takes.
void Renderer::draw(const Mesh& mesh) {
  // Bound anew, since making the copy may have left another framebuffer in use.
  target_.bind();
  // These are addresses in the mesh's vectors, so no buffer may be bound, or OpenGL would take
  // them for offsets into it. The mesh has to live until glDrawElements returns.
  glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, mesh.from.data());
  glVertexAttribPointer(1, 2, GL_FLOAT, GL_FALSE, 0, mesh.to.data());
  for (const GLuint input : {0, 1}) glEnableVertexAttribArray(input);
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(mesh.triangles.size()), GL_UNSIGNED_INT, mesh.triangles.data());
}

}  // namespace kelo::standins
