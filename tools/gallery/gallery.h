// The gallery shows every finished ability on a portrait. A room adds its rows in a file of its own:
//
//   const GalleryRow kShine("eye_shine", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) { ... });
#pragma once

#include "testing/portrait.h"

namespace kelo {

enum GalleryView { kResult, kBeforeAndAfter };

class GalleryRow {
 public:
  // Changes the picture, which starts as a copy of the portrait's RGB image. Of a photo the portrait has no masks.
  using Ability = void(testing::Portrait& portrait, VImage& picture);

  // The name is that of the row's file, too.
  GalleryRow(const char* name, GalleryView view, Ability* ability);

  const char* name;
  GalleryView view;
  Ability* ability;
};

}  // namespace kelo
