// What the steps of the vision stage share to fill and read the vision library's records.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

#include "fenx/vision/vision_stage.h"
#include "phone/zapt.h"

namespace kelo {

inline ZAPTFrame libraryFrame(const KeloFenxProcParam& frame) {
  return {visionImage(frame), frame.uiZoom, frame.devRotation};
}

// A list of the library, as much of it as there is room for.
template <class T>
std::span<const T> libraryList(const T* items, int32_t count, int32_t limit) {
  return {items, items ? static_cast<size_t>(std::clamp(count, 0, limit)) : 0};
}

}  // namespace kelo
