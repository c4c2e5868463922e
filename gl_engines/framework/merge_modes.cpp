/*
 * Builds the GLSL text into the program, ready to precede other shaders.
 */
#include "gl_engines/framework/merge_modes.h"

namespace kelo {

const char kMergeModes[] =
#include "shaders/merge_modes.glsl.inc"
    ;

}  // namespace kelo
