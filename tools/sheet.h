// Pictures to compare by eye.
#pragma once

#include <initializer_list>

#include "imagelib/base/owned.h"

namespace kelo {

OwnedImage copyOf(const VImage& picture);
OwnedImage sideBySide(std::initializer_list<const VImage*> pictures);
OwnedImage stacked(std::initializer_list<const VImage*> pictures);
// As large as the space allows, in its own shape.
OwnedImage fitted(const VImage& picture, int width, int height);
// How far two pictures of one size are apart, several times as strong as it is.
OwnedImage amplifiedDifference(const VImage& before, const VImage& after);

}  // namespace kelo
