// Flat makeup as a document describes it: lists with an item for each template, whose artwork lies in PNG files.
#pragma once

#include "engines/face_makeup/templates/template_set.h"
#include "imagelib/base/json_document.h"

namespace kelo {

// Adds all templates of one kind. The first one that is damaged is left unfinished, and nothing follows it.
Status readFlatKind(JsonValue kind, MakeupTemplateType type, TemplateSet& set);

// Blue, green, red and perhaps alpha as templates hold them; false for any other list.
bool readBgr(JsonValue list, uint32_t& color);

}  // namespace kelo
