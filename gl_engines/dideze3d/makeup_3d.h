// Makeup in three dimensions: brightened eyes, and on the heads of a picture gloss, shimmer, light, artwork and lashes.
#pragma once

#include <vector>

#include "gl_engines/dideze3d/canvas.h"

namespace kelo {

class Makeup3D {
 public:
  // The pool may be null.
  explicit Makeup3D(void* pool = nullptr) : pool_(pool) {}

  // A set takes the place of older templates for its parts. What it has besides that can't be used is passed over;
  // after a failure, everything is as it was.
  Status take(std::span<const MakeupTemplate> set);
  void clear() { templates_.clear(); }
  bool has(MakeupPart part) const;

  // Whether anything on the faces has a level, and a template where it needs one.
  bool hasWork(std::span<const MadeUpFace> faces) const;
  // In place. What has no level stays as it is.
  Status paint(MakeupSession& session, const TextureView& picture, TextureColors colors,
               std::span<const MadeUpFace> faces, const Mask& skin, bool isPhoto = true);

 private:
  bool wantsPaint(const MadeUpFace& face) const;
  Status paintHead(MakeupCanvas& canvas, const MadeUpFace& face) const;

  void* const pool_;
  std::vector<Template3D> templates_;  // in the order in which they are painted
  int taken_ = 0;                      // templates
  int frames_ = 0;                     // that were painted
};

}  // namespace kelo
