// What makeup keeps on the graphics processor, in one GL context of the caller.
#pragma once

#include <map>
#include <utility>

#include "gl_engines/dideze3d/template_3d.h"
#include "gl_engines/framework/gl_context.h"

namespace kelo {

inline constexpr EngineLog dideze3dLog("Dideze3D");

// The pictures of templates as textures: made once, for all faces and frames.
class TemplateTextures {
 public:
  const Texture& of(const Template3D& templ, const OwnedImage& picture) {
    return of(templ.id, picture->i32Width, GL_RGBA8, plane(*picture));
  }
  const Texture& of(const Template3D& templ, const LightMap& map) {
    return of(templ.id, map.width, GL_R11F_G11F_B10F, map.rows());
  }
  const Texture& of(const Template3D& templ, const MirrorCurve& curve) {
    const int places = static_cast<int>(curve.size());
    return of(templ.id, places, GL_RG8, {curve.data()->data(), 2 * places, 1, 2 * places});
  }
  // Of pixels that are there as long as the process.
  const Texture& ofBuiltIn(int width, GLenum format, const ConstPlane& rows) { return of(0, width, format, rows); }

  bool has(const Template3D& templ) const;
  // Lets go of the textures of all templates but these.
  void keep(std::span<const Template3D> templates);

 private:
  using Key = std::pair<int, const void*>;  // a template and its pixels
  const Texture& of(int id, int width, GLenum format, const ConstPlane& rows);

  std::map<Key, Texture> textures_;
};

struct MakeupSession {
  GLContext gl{dideze3dLog};
  TemplateTextures templates;
  Framebuffer picture;  // into which makeup goes
};

}  // namespace kelo
