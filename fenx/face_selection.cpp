#include "fenx/face_selection.h"

#include <algorithm>

namespace kelo {
namespace {

uint64_t overlap(const VRECT& a, const VRECT& b) {
  const int64_t width = int64_t{std::min(a.right, b.right)} - std::max(a.left, b.left);
  const int64_t height = int64_t{std::min(a.bottom, b.bottom)} - std::max(a.top, b.top);
  return width > 0 && height > 0 ? static_cast<uint64_t>(width) * static_cast<uint64_t>(height) : 0;
}

// The first of those that overlap most; -1 when none does.
int bestFace(const VRECT& wanted, const FenxFaceInfo& detected) {
  int best = -1;
  uint64_t largest = 0;
  for (int i = 0; i < detected.faceNum; ++i) {
    const uint64_t area = overlap(wanted, detected.faces[i].faceRect);
    if (area <= largest) continue;
    largest = area;
    best = i;
  }
  return best;
}

}  // namespace

FenxFaceInfo selectFaces(const KeloFenxFaces& wanted, const FenxFaceInfo& detected, int32_t rotation) {
  if (wanted.faceNum < 0 && detected.faceNum > 0) return detected;

  FenxFaceInfo selected = {};
  if (wanted.faceNum == 0 || !wanted.faceRect || detected.faceNum < 1) {
    selected.orientation = rotation;
    return selected;
  }
  selected.orientation = detected.orientation;

  std::array<bool, kMaxFaces> keep = {};
  for (int i = 0; i < std::min(wanted.faceNum, kMaxFaces); ++i) {
    const int32_t* rect = wanted.faceRect + 4 * i;
    const int face = bestFace({rect[0], rect[1], rect[2], rect[3]}, detected);
    if (face >= 0) keep[face] = true;
  }

  const bool tracked = detected.silkwormGlassNum == detected.faceNum;
  for (int i = 0; i < detected.faceNum; ++i) {
    if (!keep[i]) continue;
    const int place = selected.faceNum++;
    selected.faces[place] = detected.faces[i];
    selected.attributes[place] = detected.attributes[i];
    selected.lips[place] = detected.lips[i];
    if (!tracked) continue;
    selected.silkworm[place] = detected.silkworm[i];
    selected.glass[place] = detected.glass[i];
    selected.silkwormGlassNum = selected.faceNum;
  }
  return selected;
}

}  // namespace kelo
