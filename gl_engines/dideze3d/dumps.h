// What the engine got and what it made of it, written to files for a look from outside.
#pragma once

#include <string>

#include "face_model/face_mesh.h"
#include "gl_engines/framework/dumps.h"
#include "gl_engines/framework/picture_colors.h"

namespace kelo {

// "<path>_<width>x<height>", with all four channels as ".RGB32" or, where they hold luma and chroma, as ".NV21".
void dumpPicture(const std::string& path, const TextureView& picture, TextureColors colors);
// "<path>.obj" and "<path>_lash.obj".
void dumpHead(const std::string& path, const FaceMesh& head);

// Of one frame, each under a name of its own.
class FrameDumps {
 public:
  // Writes nothing unless somebody asks for dumps of this kind of frame.
  FrameDumps(bool isPhoto, int frame) : base_(dumpBase(isPhoto)), frame_(std::to_string(frame)) {}

  explicit operator bool() const { return !base_.empty(); }
  void write(const std::string& name, const TextureView& picture, TextureColors colors) const;
  void write(const std::string& name, const FaceMesh& head) const;

 private:
  const std::string base_, frame_;
};

}  // namespace kelo
