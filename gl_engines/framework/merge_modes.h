// For fragment shaders that lay makeup over a picture.
#pragma once

namespace kelo {

// To stand in front of their text: merged(mode, below, over), with colours from 0 to 1 and a mode of MakeupMergeType.
extern const char kMergeModes[];

}  // namespace kelo
