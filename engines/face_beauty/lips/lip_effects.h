// What can be done to the lips of one face. `picture` is the mouth's rectangle of the frame, changed in place; levels
// go from 1 to 100, strengths from 0 to 1.
#pragma once

#include "engines/face_beauty/lips/lip_tables.h"
#include "engines/face_beauty/lips/mouth.h"

namespace kelo {

// Whether both lips and both halves of the mouth are about as red, as they are where an outline fits.
Status checkRedness(void* pool, OutlinePoints outline, const Mouth& mouth, const VImage& picture, bool& isValid);

Status colorLips(void* pool, const Mouth& mouth, const LipColor& color, float strength, const VImage& picture);
// Lightens fine dark lines. A lip that is full of them changes less.
Status smoothWrinkles(void* pool, const Mouth& mouth, float strength, const VImage& picture);
// Evens out the lips' texture. It looks at what lies around the mouth, so it takes the whole frame.
Status moistenLips(void* pool, const Mouth& mouth, int level, const VImage& frame);
// Brings back and strengthens the shine that the effects before it have dimmed a little; `before` is the picture
// without them.
Status addGloss(void* pool, const Mouth& mouth, const VImage& before, float strength, const VImage& picture);

}  // namespace kelo
