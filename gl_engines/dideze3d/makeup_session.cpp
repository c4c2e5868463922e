/*
 * Makes a texture when its pixels are first asked for, and finds it again by template id and pixel
 * address. So an address must keep its pixels until keep() has dropped the template.
 */
#include "gl_engines/dideze3d/makeup_session.h"

#include <algorithm>

namespace kelo {

const Texture& TemplateTextures::of(int id, int width, GLenum format, const ConstPlane& rows) {
  const auto [entry, isNew] = textures_.try_emplace({id, rows.data});
  if (isNew) entry->second = Texture(width, format, rows);
  return entry->second;
}

bool TemplateTextures::has(const Template3D& templ) const {
  return std::ranges::any_of(textures_, [&](const auto& entry) { return entry.first.first == templ.id; });
}

void TemplateTextures::keep(std::span<const Template3D> templates) {
  std::erase_if(textures_, [&](const auto& entry) {
    const int id = entry.first.first;
    // Id 0 marks built-in pixels, which belong to no template and therefore stay.
    return id != 0 && std::ranges::find(templates, id, &Template3D::id) == templates.end();
  });
}

}  // namespace kelo
