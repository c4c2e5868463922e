#pragma once

#include <string>

#include "engines/face_beauty/soften/common/soften_param.h"

namespace kelo {

// Fills the record from a "skinSoften" document. A text without that section changes nothing; after an invalid value
// the record is as it was.
Status readSoftenDocument(const char* text, SkinSoftenParam& param);
// Only tests call this today. Empty when memory runs out.
std::string writeSoftenDocument(const SkinSoftenParam& param);

}  // namespace kelo
