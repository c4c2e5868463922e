// The picture that makeup is painted on, layer by layer. Each layer sees what lies below it.
#pragma once

#include "face_model/makeup_levels.h"
#include "gl_engines/dideze3d/dumps.h"
#include "gl_engines/dideze3d/makeup_session.h"
#include "imagelib/base/face.h"

namespace kelo {

struct MadeUpFace {
  OutlinePoints outline;           // all 103 points
  const FaceMesh* head = nullptr;  // null where nobody knows it: then only its eyes can be brightened
  MakeupLevels levels;
  int id = 0;  // for the log
};

class MakeupCanvas {
 public:
  MakeupCanvas(MakeupSession& session, bool isPhoto, int frame)
      : session_(session), isPhoto_(isPhoto), dumps_(isPhoto, frame), picture_(session.picture) {}
  ~MakeupCanvas() { paintEverywhere(); }
  MakeupCanvas(const MakeupCanvas&) = delete;
  MakeupCanvas& operator=(const MakeupCanvas&) = delete;

  // For these faces. Without a mask, and in previews, everything counts as skin.
  Status open(const TextureView& picture, TextureColors colors, std::span<const MadeUpFace> faces, const Mask& skin);
  // Shows in the picture what was painted. Until then, and where anything has failed, it stays as it was.
  Status finish();

  // Whether any of a face lies in the picture.
  bool shows(const MadeUpFace& face) const;
  // Layers go on this face until the next one is started.
  void startFace(const MadeUpFace& face);

  // The program of the next layer, in use, with all that layer.glsl declares. Null, with a log line, when it can't be
  // had.
  GLProgram* startLayer(const char* vertexShader, const char* fragmentShader);
  // The head's nose hides what lies behind it.
  GLProgram* startLayerOnHead(const char* fragmentShader, const FaceMesh& head);
  void draw(const GLProgram& layer, std::span<const VertexInput> inputs, size_t vertices,
            std::span<const MeshTriangle> triangles);
  // For layers on a head. Its vertices have places on the sheet for the whole face, and on that for the layer's part.
  void drawOnHead(const GLProgram& layer, const FaceMesh& head, std::span<const PointF> onFace,
                  std::span<const PointF> onPart, std::span<const MeshTriangle> triangles);

  TemplateTextures& textures() { return session_.templates; }
  bool isPhoto() const { return isPhoto_; }

  // Written if anybody asks for dumps: the picture before ("in_") and after a layer ("out_"), and what it is painted
  // from.
  void dump(const char* when, const char* layer);
  void dumpTemplate(const Template3D& templ);
  void dumpHead(const MadeUpFace& face) const;

 private:
  static void paintEverywhere();
  Status hideWhatLiesBehind(const FaceMesh& head);
  void bindTop() const;
  void show() const;

  MakeupSession& session_;
  const bool isPhoto_;
  const FrameDumps dumps_;
  Framebuffer& picture_;
  GLenum format_ = GL_RGBA8;  // of its pixels
  TextureColors colors_ = TextureColors::kRGB;
  std::string defines_;
  Texture skin_;
  float skinValue_ = 1;

  VRECT area_ = {};        // around all faces
  VRECT face_ = {};        // around the one that is painted, in the area's pixels
  bool hasDepth_ = false;  // that of its head
  LentFramebuffer top_, below_;
};

}  // namespace kelo
