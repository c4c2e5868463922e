// A photo as a large lens would have taken it.
#pragma once

#include "kelo/image.h"

namespace kelo {

enum BlurFocus { kOnPerson, kOnBackground };  // the latter is what the photo's upper left corner shows

// Levels run from 0 to 100.
void blurPhoto(VImage& picture, int level, BlurFocus focus);
// Takes it with the person in focus, and focuses it anew by its depth packet.
void refocusPhoto(VImage& picture, int level, BlurFocus focus);

}  // namespace kelo
