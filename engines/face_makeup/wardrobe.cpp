/*
 * Checks a caller's templates, copies them and puts the copies in the place of stored ones of the
 * same types. The order matters: a damaged set is refused first, then types with too large artwork
 * are dropped, a missing eyelight clip is added and the room is counted. All this fills a separate
 * list. Except for an empty set, which clears everything at once, templates_ changes only in the
 * last steps, so an error on the way leaves the old makeup.
 */
#include "engines/face_makeup/wardrobe.h"

#include <algorithm>

#include "engines/face_makeup/kinds.h"
#include "engines/face_makeup/makeup_log.h"
#include "face_model/painter.h"

namespace kelo {
namespace {

constexpr int64_t kMostPixels = 400 * 560;

// Later steps rely on this: they read pTemplImg, and copyOf reads pLut, without asking for null
// again.
bool isWhole(const MakeupTemplate& templ) {
  const VImage* artwork = templ.pTemplImg;
  if (!artwork || artwork->u32PixelArrayFormat != kPixelBGRA || !hasPixels(*artwork)) return false;
  if (templ.iLutEnable != 1) return true;
  return templ.pLut && std::ranges::all_of(templ.iLutDim, [](int32_t steps) { return steps == kTableNodes; });
}

bool isTooLarge(const MakeupTemplate& templ) {
  return int64_t{templ.pTemplImg->i32Width} * templ.pTemplImg->i32Height > kMostPixels;
}

Status copyOf(const MakeupTemplate& templ, StoredTemplate& copy) {
  copy.type = templ.iType;
  copy.mergeType = templ.iMergeType;
  copy.enabled = templ.iEnable != 0;
  copy.color = templ.uColor;
  copy.isHeavy = templ.iIsHeavyMakeUp == 1;
  copy.isLarge = templ.iIsBigSizeTemplate == 1;
  // Counts below 1 become 1, here and in the next line, so a template that leaves them 0 has a
  // single picture.
  copy.images = std::clamp<int32_t>(templ.iImgNum, 1, MAKEUP_MAX_TEMPLATES);
  copy.loopFrames = std::max(templ.iTempLoopNum, 1);
  if (templ.piOptLevel) std::copy_n(templ.piOptLevel, MAKEUP_OPTION_LEVELS, copy.optionLevels.begin());
  // A table of another type has to be whole too, but isn't kept.
  if (templ.iLutEnable == 1 && templ.iType == kMakeupLipColor) {
    copy.colorTable = std::make_unique<ColorTable>();
    std::copy_n(templ.pLut, copy.colorTable->size(), copy.colorTable->begin());
  }
  const VImage& artwork = *templ.pTemplImg;
  KELO_RETURN_IF_ERROR(copy.artwork.create(nullptr, artwork.i32Width, artwork.i32Height, kPixelBGRA));
  copyPlanes(artwork, *copy.artwork);
  return {};
}

bool has(std::span<const StoredTemplate> templates, int32_t type) {
  return std::ranges::any_of(templates, [=](const StoredTemplate& templ) { return templ.type == type; });
}

// An open eye between its lids: light inside, black beyond its soft edge.
Status makeEyelightClip(int side, StoredTemplate& clip) {
  constexpr int kWidth = 170, kHeight = 88, kEyeEdge = 13, kEyePoints = 12, kLight = 238;
  clip.type = kMakeupEyelightClip;
  clip.enabled = true;
  clip.isLarge = true;
  KELO_RETURN_IF_ERROR(clip.artwork.create(nullptr, kWidth, kHeight, kPixelBGRA));
  const AnchorPoints& anchors = artworkSpace(*kindOf(clip.type), side).anchors;
  Path edge;
  for (int i = kEyeEdge; i < kEyeEdge + kEyePoints; ++i) edge.push_back(placeOf(anchors[i]));
  std::vector<uint8_t> samples(kWidth * kHeight);
  const Plane opening = {samples.data(), kWidth, kHeight, kWidth};
  fill(opening, smoothCurve(edge), kLight);
  feather(opening, 3);
  for (int y = 0; y < kHeight; ++y)
    for (int x = 0; x < kWidth; ++x) {
      // Blue, green and red get the same value and alpha is full everywhere, so the shape lies in
      // the brightness alone.
      uint8_t* pixel = plane(*clip.artwork).row(y) + 4 * x;
      std::fill_n(pixel, 3, opening.row(y)[x]);
      pixel[3] = 255;
    }
  return {};
}

}  // namespace

Status Wardrobe::take(std::span<const MakeupTemplate> set) {
  if (!std::ranges::all_of(set, isWhole)) return Cause::kInvalid;
  if (set.empty()) {
    templates_.clear();
    return {};
  }
  // What belongs to a template that is too large goes with it: alone, it would lie on the wrong side of the face.
  const auto isLeftOut = [&](const MakeupTemplate& templ) {
    // A single artwork of 401 x 560 has 224560 pixels, more than the 224000 allowed, and takes all
    // templates of its type out.
    return std::ranges::any_of(
        set, [&](const MakeupTemplate& other) { return other.iType == templ.iType && isTooLarge(other); });
  };
  // Heads in three dimensions have larger artwork, and an engine of their own.
  const auto isFlat = [](const MakeupTemplate& templ) { return kindOf(templ.iType) != nullptr; };
  std::vector<StoredTemplate> added;
  for (const MakeupTemplate& templ : set) {
    const VImage& artwork = *templ.pTemplImg;
    if (isTooLarge(templ) && isFlat(templ))
      makeupLog.error("%s, template %#x is too large: %d x %d !!!\n", "KELOFM_UpdateMakeupTemplate", templ.iType,
                      artwork.i32Width, artwork.i32Height);
    if (!isLeftOut(templ)) KELO_RETURN_IF_ERROR(copyOf(templ, added.emplace_back()));
  }
  // Nothing is left to store. This is an error only if a flat type was among them.
  if (added.empty()) return std::ranges::any_of(set, isFlat) ? Status(Cause::kInvalid) : Status();
  // An eyelight without a clip has the built-in one.
  const auto isKnown = [&](int32_t type) { return has(added, type) || has(templates_, type); };
  // Clips from earlier calls count too. A built-in one is stored like any other, so it isn't made
  // again and gives way to a caller's later clip.
  if (isKnown(kMakeupEyelight) && !isKnown(kMakeupEyelightClip)) {
    makeupLog.progress("_GetTemplateBak lEyelightFlag = 1, lEyelightClipFlag = 0 !!!\n");
    for (int side = 0; side < 2; ++side) KELO_RETURN_IF_ERROR(makeEyelightClip(side, added.emplace_back()));
  }

  constexpr size_t kBuiltIn = 2;
  const auto isReplaced = [&](const StoredTemplate& old) { return has(added, old.type); };
  const auto kept = templates_.size() - static_cast<size_t>(std::ranges::count_if(templates_, isReplaced));
  // The two extra places let a full set from the caller still get its built-in clips.
  if (kept + added.size() > MAKEUP_MAX_TEMPLATES + kBuiltIn) return Cause::kInvalid;
  templates_.reserve(templates_.size() + added.size());
  // What is new lies where the old one did, over and below the same makeup.
  const auto place = std::ranges::find_if(templates_, isReplaced) - templates_.begin();
  std::erase_if(templates_, isReplaced);
  templates_.insert(templates_.begin() + place, std::move_iterator(added.begin()), std::move_iterator(added.end()));
  return {};
}

}  // namespace kelo
