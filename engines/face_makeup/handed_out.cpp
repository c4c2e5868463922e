/*
 * Turns placed templates into the flat records that another renderer reads. The constructor walks
 * the dressed faces and makes an entry for each worn template, with its artwork beside it. limit()
 * may then exchange artwork for trimmed copies; entries point to the elements of artwork_, so they
 * see the exchange without being touched. limit() must get the constructor's faces in the same
 * order, because artwork is matched by position. Points, triangles and colour tables stay in the
 * faces and templates, which must outlive the records.
 */
#include "engines/face_makeup/handed_out.h"

#include <algorithm>
#include <functional>

#include "engines/face_makeup/lipstick.h"

namespace kelo {
namespace {

int32_t (*pairs(AnchorPoints& points))[2] { return reinterpret_cast<int32_t(*)[2]>(points.data()); }

// Their sides count; of others, renderers expect 0.
bool hasSide(int32_t type) {
  return type == kMakeupEyelight || type == kMakeupIris || type == kMakeupIrisClip || type == kMakeupEyelightClip;
}

MakeupDeformEntry entryOf(PlacedTemplate& placed, int lipLuma, bool isNew) {
  // Static, because the entry keeps the pointer after this function returns.
  static constexpr std::array<int32_t, MAKEUP_OPTION_LEVELS> kNoOptions = {};
  // Renderers take records that they may write to, but never do.
  auto& templ = const_cast<StoredTemplate&>(*placed.templ);
  auto& triangles = const_cast<MeshTriangles&>(*placed.triangles);
  const bool isOnLips = templ.type == kMakeupLipColor;
  MakeupDeformEntry entry = {.iEnable = placed.level > 0,
                             .uColor = templ.color,
                             .iPtNum = static_cast<int32_t>(placed.to.size()),
                             .piTriIdx = reinterpret_cast<int32_t*>(triangles.data()),
                             .iTriNum = static_cast<int32_t>(triangles.size() / 3),
                             .iLevel = placed.level,
                             .piOptLevel = const_cast<int32_t*>((isOnLips ? templ.optionLevels : kNoOptions).data()),
                             .iReserved = 0,
                             .iType = templ.type,
                             .iTemplChanged = isNew,
                             .pTemplImg = nullptr,
                             .pDstPts = pairs(placed.to),
                             .pSrcPts = pairs(placed.from),
                             .iMergeType = templ.mergeType,
                             .iSide = isOnLips              ? lipLuma
                                      : hasSide(templ.type) ? placed.part
                                                            : 0,
                             .iLutEnable = templ.colorTable != nullptr,
                             .iTemplChanged2 = isNew,
                             .pLut = templ.colorTable ? templ.colorTable->data() : nullptr,
                             .iLutDim = {}};
  if (entry.iLutEnable) std::ranges::fill(entry.iLutDim, kTableNodes);
  return entry;
}

}  // namespace

HandedOut::HandedOut(std::vector<DressedFace>& faces, bool areTemplatesNew) {
  size_t count = 0;
  for (const DressedFace& face : faces) count += face.worn.size();
  // Entries hold pointers to elements of artwork_, so it must not reallocate while they are added.
  artwork_.reserve(count);
  for (DressedFace& dressed : faces) {
    if (dressed.worn.empty()) continue;
    const Mask& lips = dressed.face.lips;
    // faces_ counts only faces that wear something, so lips_[1] belongs to the second dressed
    // face, not to the frame's second. A face without a mask leaves its record at -1.
    if (lips && faces_ < KELOFM_MAX_FACES) {
      MakeupLipSegRecord& record = lips_[faces_];
      const VBLK block = {const_cast<uint8_t*>(lips.samples.data), static_cast<int32_t>(lips.samples.pitch),
                          lips.samples.width, lips.samples.height};
      // The area ends one past the mask, the record's box on its last pixel: 10 to 20 becomes 10
      // to 19.
      record = {VBlk2Img(&block), {lips.area.left, lips.area.top, lips.area.right - 1, lips.area.bottom - 1}, 2};
    }
    ++faces_;
    const int lipLuma = lips ? dressed.fitted.lipLuma : 0;
    for (PlacedTemplate& placed : dressed.worn) {
      MakeupDeformEntry& entry = entries_.emplace_back(entryOf(placed, lipLuma, areTemplatesNew));
      entry.pTemplImg = &artwork_.emplace_back(placed.artwork);
      // Both templates of the lips have the colour of the second.
      if (placed.kind->type == kMakeupLipColor && placed.part == 1) {
        const auto [blue, green, red, alpha] = lipColor(placed.artwork, placed.from);
        // The entry before this one must be the same face's first lip template, so part 0 has to
        // come directly before part 1. Blue 30, green 20, red 200 and alpha 255 pack to
        // 0x1E14C8FF.
        entry.uColor = (&entry)[-1].uColor = uint32_t{blue} << 24 | uint32_t{green} << 16 | uint32_t{red} << 8 | alpha;
      }
    }
  }
}

Status HandedOut::limit(const Canvas& canvas, std::span<const DressedFace> faces) {
  if (!limited_.empty()) return {};
  struct Worn {
    const DressedFace* face;
    const PlacedTemplate* placed;
    VImage* artwork;
  };
  std::vector<Worn> all;
  // The size before adding is the template's position in the constructor's order; the pointer
  // keeps that match through the sorting.
  for (const DressedFace& face : faces)
    for (const PlacedTemplate& placed : face.worn) all.push_back({&face, &placed, &artwork_[all.size()]});
  // The largest first, so that nobody waits long for the last thread.
  std::ranges::stable_sort(all, std::greater(), [](const Worn& worn) {
    const VRECT box = boxOf(worn.placed->to);
    return int64_t{widthOf(box)} * heightOf(box);
  });
  std::vector<OwnedImage> limited(all.size());
  KELO_RETURN_IF_ERROR(parallelFor(canvas.threads, static_cast<int>(all.size()), [&](int i) -> Status {
    const auto& [face, placed, artwork] = all[i];
    return placed->level < 1 ? Status() : limitArtwork(canvas, *face, *placed, limited[i]);
  }));
  // Reached only after all the work succeeded, so a failure leaves the artwork as it was. What has
  // no limited copy keeps its own.
  for (size_t i = 0; i < all.size(); ++i)
    if (limited[i]->ppu8Plane[0]) *all[i].artwork = *limited[i];
  // Keeps the pixels alive that artwork_ now points to.
  limited_ = std::move(limited);
  return {};
}

}  // namespace kelo
