#include "fenx/face_selection.h"

#include <algorithm>
#include <array>

#include "fenx/base/log.h"

namespace kelo {
namespace {

uint64_t overlap(const VRECT& a, const VRECT& b) {
  const int64_t width = int64_t{std::min(a.right, b.right)} - std::max(a.left, b.left);
  const int64_t height = int64_t{std::min(a.bottom, b.bottom)} - std::max(a.top, b.top);
  return width > 0 && height > 0 ? static_cast<uint64_t>(width) * static_cast<uint64_t>(height) : 0;
}

// The rectangle that overlaps a face most, of those that overlap no other face more.
struct Match {
  int32_t rectangle = -1;
  uint64_t area = 0;
};

using Matches = std::array<Match, kMaxFaces>;

Matches match(const KeloFenxFaces& wanted, Faces detected) {
  Matches matches;
  if (!wanted.faceRect) return matches;
  for (int i = 0; i < std::min(wanted.faceNum, kMaxFaces); ++i) {
    const int32_t* rect = wanted.faceRect + 4 * i;
    const auto area = [&](const Face& face) { return overlap({rect[0], rect[1], rect[2], rect[3]}, face.box); };
    const auto best = std::ranges::max_element(detected, {}, area);
    if (best == detected.end()) continue;
    Match& known = matches[best - detected.begin()];
    if (area(*best) > known.area) known = {i, area(*best)};
  }
  return matches;
}

// An entry that leaves its face as it is.
template <class Entry>
constexpr Entry kNothing = {};
template <>
constexpr KeloFenxGtrParam kNothing<KeloFenxGtrParam> = {.bodyNetParam = {.bodyNetType = -1},
                                                         .hdNetParam = {.hdNetType = -1},
                                                         .faceNetParam = {.faceNetType = -1},
                                                         .moleNetParam = {.moleNetType = -1}};

// No entries stay none. Of others, at least one remains even without a face, since settings of the whole frame need one.
template <class Entry, int kMost>
void arrange(Entry (&entries)[kMost], int32_t& count, const FaceRectangles& rectangles) {
  if (count < 1) return;
  std::array<Entry, kMost> given;
  std::ranges::copy(entries, given.begin());
  std::ranges::fill(entries, kNothing<Entry>);
  const int known = std::min(count, kMost), faces = std::min(rectangles.count, kMost);
  for (int i = 0; i < faces; ++i)
    if (rectangles[i] < known) entries[i] = given[rectangles[i]];
  count = std::max(faces, 1);
}

// Colours in Lab may differ by person. Behind those of the wanted faces comes one for all other skin, which the caller
// gives behind the last rectangle; where either is missing, that skin keeps its colour. All else of the entries stays.
void arrangeSkinColors(KeloFenxBeautyParams& params, int32_t given, const FaceRectangles& rectangles) {
  constexpr int32_t kInLab = 1;
  const int known = std::min<int>(params.skinColorNum, kFenxBeautyFaces);
  if (known < 2 || params.labSkinColor[0].skinColorMode != kInLab) return;
  const auto colors = std::to_array(params.labSkinColor);
  const auto take = [&](KeloFenxSkinColor& entry, int from) {
    const KeloFenxSkinColor color = from < known ? colors[from] : KeloFenxSkinColor{};
    entry.targetH = color.targetH, entry.targetS = color.targetS, entry.targetV = color.targetV;
    entry.levelH = color.levelH, entry.levelS = color.levelS, entry.levelV = color.levelV;
  };
  const int faces = std::min<int>(rectangles.count, kFenxBeautyFaces);
  for (int i = 0; i < faces; ++i) take(params.labSkinColor[i], rectangles[i]);
  if (faces < kFenxBeautyFaces) take(params.labSkinColor[faces], given);
  params.skinColorNum = std::max(known, std::min<int>(faces + 1, kFenxBeautyFaces));
}

}  // namespace

FaceRectangles selectFaces(const KeloFenxFaces& wanted, int32_t rotation, Vision& vision) {
  FENX_LOG(Debug, "param.faces.faceNum=%d", wanted.faceNum);
  const Faces detected(vision.faces.begin(), vision.faces.end());
  const Matches matches = match(wanted, detected);
  FaceRectangles rectangles;
  Face* const faces = vision.faces.begin();
  for (int i = 0; i < vision.faces.count; ++i) {
    const int rectangle = wanted.faceNum < 0 ? i : matches[i].rectangle;
    if (rectangle < 0) continue;
    if (i != rectangles.count) std::rotate(faces + rectangles.count, faces + i, faces + i + 1);
    rectangles.add(rectangle);
  }
  vision.wanted = rectangles.count;
  if (vision.wanted == 0) vision.orientation = rotation;
  return rectangles;
}

void FaceSettings::takeOver(KeloFenxProcParam& frame, const FaceRectangles& rectangles) {
  if (frame.beautyParams) {
    beauty_ = *frame.beautyParams;
    arrange(beauty_.basicBeauty, beauty_.basicBeautyNum, rectangles);
    arrange(beauty_.shape, beauty_.shapeNum, rectangles);
    arrange(beauty_.makeup, beauty_.makeupNum, rectangles);
    arrangeSkinColors(beauty_, frame.faces.faceNum, rectangles);
    frame.beautyParams = &beauty_;
  }
  if (frame.gtrParams) {
    retouch_ = *frame.gtrParams;
    arrange(retouch_.gtrParam, retouch_.gtrParamNum, rectangles);
    frame.gtrParams = &retouch_;
  }
}

}  // namespace kelo
