// Reads makeup templates from .fmd files. Such a file usually holds all templates of one kind of makeup:
//
//   TemplateSet lipstick;
//   KELO_RETURN_IF_ERROR(readTemplateFile("kelo_fmTemplate_lipcolor_qise.fmd", lipstick));
//   KELOFM_UpdateMakeupTemplate(engine, lipstick.templates().data(), lipstick.templates().size());
#pragma once

#include <cstdint>
#include <span>

#include "engines/face_makeup/templates/template_set.h"

namespace kelo {

// kFailed for a file that can't be read or is damaged. After a failure the set is as it was.
Status readTemplateFile(const char* path, TemplateSet& templates);
Status readTemplates(std::span<const uint8_t> file, TemplateSet& templates);

}  // namespace kelo
