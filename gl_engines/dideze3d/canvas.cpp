/*
 * Gathers layers of makeup in an offscreen framebuffer and copies them into the picture at the
 * end. open() fetches top_ and below_ for the area around the shown faces and fills top_ from the
 * picture. startFace() picks the rectangle of one face; each startLayer() then copies that
 * rectangle from top_ to below_, so that a shader can read what lies below while it writes to
 * top_. finish() copies top_ back if GL reports no error. The methods share GL's scissor, depth
 * and color mask state, which paintEverywhere() resets between faces and at the end.
 */
#include "gl_engines/dideze3d/canvas.h"

#include <algorithm>

#include "face_model/head_mesh.h"
#include "gl_engines/framework/head_drawing.h"
#include "gl_engines/framework/merge_modes.h"

namespace kelo {
namespace {

constexpr char kOnHeadVertex[] =
#include "../framework/shaders/head.glsl.inc"
#include "shaders/on_head.vert.inc"
    ;
constexpr char kLayer[] =
#include "shaders/layer.glsl.inc"
    ;
// For the depth pass in hideWhatLiesBehind(), which needs positions but no colors.
constexpr char kNothing[] = "void main() {}";

// Float pixels get a float format, so that layers don't round them to 8 bits. The framebuffer
// stays bound afterwards.
GLenum formatOf(const Framebuffer& framebuffer) {
  framebuffer.bind();
  GLint type = GL_NONE;
  glGetFramebufferAttachmentParameteriv(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_FRAMEBUFFER_ATTACHMENT_COMPONENT_TYPE,
                                        &type);
  return type == GL_FLOAT ? GL_RGBA16F : GL_RGBA8;
}

// The box grows on each side by half of its longer side and is then cut to the picture. From (100,
// 200) to (300, 500) the margin is 150, which in a picture of 1000 x 1000 gives (0, 50) to (450,
// 650). Without an outline it is the whole picture. A face outside the picture yields a width or
// height below 1, which isEmpty() detects.
VRECT areaAround(OutlinePoints outline, const TextureView& picture) {
  if (outline.empty()) return {0, 0, picture.width, picture.height};
  const VRECT box = boxOf(outline);
  const int margin = largerSide(box) / 2;
  return {std::max(box.left - margin, 0), std::max(box.top - margin, 0), std::min(box.right + margin, picture.width),
          std::min(box.bottom + margin, picture.height)};
}

bool isEmpty(const VRECT& area) { return widthOf(area) < 1 || heightOf(area) < 1; }

VRECT moved(const VRECT& area, int right, int down) {
  return {area.left + right, area.top + down, area.right + right, area.bottom + down};
}

// Large enough for an area of the picture, in quarters of its sides: faces that move and grow find the framebuffers of
// earlier frames.
FramebufferKind kindFor(const VRECT& area, const TextureView& picture, GLenum format) {
  // Both sides take the larger number of quarters, rounded up. An area of 300 x 500 in a picture
  // of 1000 x 800 needs 2 quarters of the width and 3 of the height, so that the framebuffer
  // becomes 750 x 600.
  constexpr int kSteps = 4;
  const auto stepsFor = [](int size, int whole) { return (kSteps * int64_t{size} + whole - 1) / whole; };
  const int64_t steps = std::max(stepsFor(widthOf(area), picture.width), stepsFor(heightOf(area), picture.height));
  const auto side = [=](int whole) { return static_cast<int>((steps * whole + kSteps - 1) / kSteps); };
  return {.width = side(picture.width), .height = side(picture.height), .format = format};
}

}  // namespace

Status MakeupCanvas::open(const TextureView& picture, TextureColors colors, std::span<const MadeUpFace> faces,
                          const Mask& given) {
  const Mask skin = isPhoto_ ? given : Mask();
  KELO_RETURN_IF_ERROR(picture_.attach(picture));
  format_ = formatOf(picture_);
  colors_ = colors;
  if (colors == TextureColors::kYVU) defines_ = "#define YVU\n";
  if (colors == TextureColors::kYUV) defines_ = "#define YUV\n";
  constexpr uint8_t kSkinAllOver[] = {255};
  // Without a mask, a single pixel of 255 together with a skinValue_ of 1 stands for skin
  // everywhere. A mask whose subject is 0 has its skin in the dark samples, hence the 0.
  skin_ = Texture(skin ? skin.samples.width : 1, GL_R8, skin ? skin.samples : ConstPlane{kSkinAllOver, 1, 1, 1});
  skinValue_ = skin && skin.subject == 0 ? 0 : 1;

  // Starts inside out, with its left at the picture's right edge, so that the first box joined to
  // it replaces it. If no face is shown it stays that way and counts as empty.
  area_ = {picture.width, picture.height, 0, 0};
  for (const MadeUpFace& face : faces) {
    if (!shows(face)) continue;
    const VRECT area = areaAround(face.outline, picture);
    area_ = boxAround(area_, area);
  }
  // No framebuffers are fetched then, and finish() leaves the picture alone because top_ is empty.
  if (isEmpty(area_)) return session_.gl.status("open");
  FramebufferKind kind = kindFor(area_, picture, format_);
  below_ = session_.gl.fetchFramebuffer(kind);
  if (!below_) return below_.status();
  // Heads are drawn into top_ only, so below_ does without depth.
  kind.hasDepth = true;
  top_ = session_.gl.fetchFramebuffer(kind);
  if (!top_) return top_.status();
  // The corner of the area becomes pixel (0, 0) of top_; from here on, painting happens in the
  // area's pixels.
  copy(picture_, area_, *top_, moved(area_, -area_.left, -area_.top));
  return session_.gl.status("open");
}

Status MakeupCanvas::finish() {
  paintEverywhere();
  // Asked before show(), so that an error during painting keeps the unfinished layers out of the
  // picture.
  if (const Status status = session_.gl.status("paint"); !status.ok()) {
    session_.templates = {};  // some of them may have remained without pixels
    return status;
  }
  if (top_) show();
  return session_.gl.status("finish");
}

void MakeupCanvas::show() const { copy(*top_, moved(area_, -area_.left, -area_.top), picture_, area_); }

bool MakeupCanvas::shows(const MadeUpFace& face) const {
  return !isEmpty(areaAround(face.outline, picture_.texture()));
}

void MakeupCanvas::startFace(const MadeUpFace& face) {
  paintEverywhere();
  // Relative to the area: a face that begins at 250 in the picture, in an area that begins at 200,
  // begins at 50 here.
  face_ = moved(areaAround(face.outline, picture_.texture()), -area_.left, -area_.top);
  // The depth buffer still holds the previous head, so the next layer on a head must draw its own
  // first.
  hasDepth_ = false;
}

void MakeupCanvas::dump(const char* when, const char* layer) {
  if (!dumps_) return;
  std::string name = when;
  name += layer;
  // The last layer left the scissor around one face, while show() copies the whole area. The dump
  // reads the picture itself, so what has been painted so far must be copied there first.
  glDisable(GL_SCISSOR_TEST);
  show();
  dumps_.write(name, picture_.texture(), colors_);
}

void MakeupCanvas::dumpTemplate(const Template3D& templ) {
  if (!dumps_) return;
  const auto write = [&](const char* name, const OwnedImage& picture) {
    dumps_.write(name, textures().of(templ, picture), TextureColors::kRGB);
  };
  if (templ.family == kMakeupNoLight) return write("mtl[0]", templ.artwork);
  write("mtl", templ.material);
  write("normal", templ.normals);
}

void MakeupCanvas::dumpHead(const MadeUpFace& face) const {
  dumps_.write("mesh[" + std::to_string(face.id) + "]", *face.head);
}

// Also after a failure in between.
void MakeupCanvas::paintEverywhere() {
  // The depth mask matters even with the depth test off: glClear() leaves the depth buffer as it
  // is while the mask is false.
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glDisable(GL_DEPTH_TEST);
  glDepthMask(GL_TRUE);
  glDisable(GL_SCISSOR_TEST);
}

// The viewport has the size of the whole picture but is shifted by the area's corner, so shaders
// can place vertices as if they drew on the picture. With an area at (200, 100), the picture's
// pixel (250, 180) lands on (50, 80) of top_. The scissor keeps a layer inside the face's
// rectangle, the part that below_ was refreshed for.
void MakeupCanvas::bindTop() const {
  top_->bind();
  const TextureView& picture = picture_.texture();
  glViewport(-area_.left, -area_.top, picture.width, picture.height);
  glEnable(GL_SCISSOR_TEST);
  glScissor(face_.left, face_.top, widthOf(face_), heightOf(face_));
}

// Draws the head into the depth buffer alone, with color writes off. The depth test stays on
// afterwards and depth writes go off, so that later layers are tested against the head but not
// against each other. hasDepth_ lets the other layers of this face reuse the result.
Status MakeupCanvas::hideWhatLiesBehind(const FaceMesh& head) {
  GLProgram* program = session_.gl.fetchGLProgram({kOnHeadVertex, kNothing});
  if (!program) return Cause::kFailed;
  top_->bind();
  glDisable(GL_SCISSOR_TEST);
  // Needs the depth mask that startFace() has turned back on, and no scissor, so that nothing of
  // an earlier head remains.
  glClear(GL_DEPTH_BUFFER_BIT);
  bindTop();
  program->use();
  setHead(*program, head, picture_.texture());
  program->set("behind", 1.0f);
  glEnable(GL_DEPTH_TEST);
  glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
  drawOnHead(*program, head, {}, {}, head.face);
  glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
  glDepthMask(GL_FALSE);  // layers don't hide each other
  hasDepth_ = true;
  return {};
}

// Joins the common declarations, the merge modes and the layer's own shader into one program, with
// defines_ for the order of the color channels. Needs open() and startFace() before it, since it
// works with their rectangles and framebuffers.
GLProgram* MakeupCanvas::startLayer(const char* vertexShader, const char* fragmentShader) {
  const std::string text = std::string(kLayer) + kMergeModes + fragmentShader;
  GLProgram* program = session_.gl.fetchGLProgram({vertexShader, text.c_str(), defines_});
  if (!program) return nullptr;
  glDisable(GL_SCISSOR_TEST);  // with it, copies and clears are far slower
  // GL doesn't define what a shader gets when it reads the texture it draws to, so the layer reads
  // this copy.
  copy(*top_, face_, *below_, face_);
  bindTop();
  program->use();
  program->set("below", below_->texture());
  program->set("corner", PointF{static_cast<float>(area_.left), static_cast<float>(area_.top)});
  // Centres of the outermost pixels that were just copied: a face from 50 to 450 gives 50.5 and
  // 449.5. Beyond them below_ was not refreshed for this layer.
  program->set("firstPixel", PointF{static_cast<float>(face_.left) + 0.5f, static_cast<float>(face_.top) + 0.5f});
  program->set("lastPixel", PointF{static_cast<float>(face_.right) - 0.5f, static_cast<float>(face_.bottom) - 0.5f});
  program->set("pictureSize", sizeOf(picture_.texture()));
  program->set("skin", skin_);
  program->set("skinValue", skinValue_);
  return program;
}

void MakeupCanvas::draw(const GLProgram& layer, std::span<const VertexInput> inputs, size_t vertices,
                        std::span<const MeshTriangle> triangles) {
  drawMesh(session_.gl, layer, inputs, vertices, triangles);
}

GLProgram* MakeupCanvas::startLayerOnHead(const char* fragmentShader, const FaceMesh& head) {
  // The depth pass must come before startLayer(), because it puts a program of its own in use.
  if (!hasDepth_ && !hideWhatLiesBehind(head).ok()) return nullptr;
  GLProgram* program = startLayer(kOnHeadVertex, fragmentShader);
  if (!program) return nullptr;
  setHead(*program, head, picture_.texture());
  return program;
}

void MakeupCanvas::drawOnHead(const GLProgram& layer, const FaceMesh& head, std::span<const PointF> onFace,
                              std::span<const PointF> onPart, std::span<const MeshTriangle> triangles) {
  // The normals are the standard head's, matched to the fitted vertices by index. That works only
  // while both have the same vertices in the same order. Places on the sheets, where given,
  // likewise need one entry for each vertex.
  std::vector<VertexInput> inputs = {{"position", &head.vertices.data()->x, 3},
                                     {"normal", &standardHead().normals.data()->x, 3}};
  if (!onFace.empty()) inputs.push_back({"onFace", &onFace.data()->x, 2});
  if (!onPart.empty()) inputs.push_back({"onPart", &onPart.data()->x, 2});
  draw(layer, inputs, head.vertices.size(), triangles);
}

}  // namespace kelo
