#pragma once

#include <cstdint>

namespace kelo {

// Copies a schema file into the buffer; results are those of keloFenxAGToolGetJsonSchema.
int32_t readJsonSchema(const char* path, char* buffer, int32_t size);

}  // namespace kelo
