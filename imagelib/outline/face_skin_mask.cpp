/*
 * Corrects a skin mask by the outlines of faces, in two ways. VUpdateSkinSegMskByOutline passes
 * through update to addSkinAroundFaces, which fills gaps around poorly covered faces;
 * VCombineSkinMsk passes through combine, which copies the mask to the output, to fadeFromFaces,
 * which weights that copy by cones around the faces. Both bring face points into the mask's own
 * samples with ToMask before measuring or drawing. Both fall back on findSkinByColor, at most once
 * a call. Failures travel up as a Status, which the exported functions turn into a logged result
 * code.
 */
#include "imagelib/outline/face_skin_mask.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "imagelib/base/exception_guard.h"
#include "imagelib/base/log.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/saturate.h"
#include "imagelib/masks/bayes_skin.h"
#include "imagelib/masks/mask_drawing.h"
#include "imagelib/outline/face_points.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/warp/curve.h"
#include "kelo/masks.h"
#include "kelo/outline.h"

namespace kelo {
namespace {

// From temple to temple around the chin.
using Contour = std::array<Pixel, 19>;

// Leads from places in the outlines' picture to samples of a mask.
struct ToMask {
  // Must stay declared before the scales, whose initializers read them.
  int width, height;
  float scaleX, scaleY;

  ToMask(const VBLK& mask, int pictureWidth, int pictureHeight)
      : width(mask.i32Width),
        height(mask.i32Height),
        scaleX(static_cast<float>(width) / static_cast<float>(pictureWidth)),
        scaleY(static_cast<float>(height) / static_cast<float>(pictureHeight)) {}
  // Clamping keeps points on the far edge usable as indices: with a mask of 100 for a picture of
  // 200, x = 200 leads to 100 and is brought back to 99. Faces outside the picture end on the
  // mask's border.
  Pixel operator()(Pixel point) const {
    return {std::clamp(saturate<int>(scaleX * static_cast<float>(point.x)), 0, width - 1),
            std::clamp(saturate<int>(scaleY * static_cast<float>(point.y)), 0, height - 1)};
  }
};

bool isEmpty(const VRECT& box) { return box.right <= box.left || box.bottom <= box.top; }

// Widens a box in a mask by a share of its size on every side. Left and top stay even, and a side that was widened by
// its double is a multiple of 4.
VRECT widened(const VRECT& box, float share, const VBLK& mask) {
  // With a share of 2, a box from 40 to 50 in a mask of 100 has a margin of 20. It starts at 20
  // and ends at 50 + 20 - 10 % 4 = 68, which makes it 48 wide.
  const int width = widthOf(box), height = heightOf(box);
  const float aside = static_cast<float>(width) * share, above = static_cast<float>(height) * share;
  // Clearing the lowest bit rounds down to an even number, also below zero, before the edge is
  // held at 0.
  const auto before = [](int edge, float margin) { return std::max(saturate<int>(edge - margin) & ~1, 0); };
  const auto behind = [](int edge, float margin, int size, int end) {
    return std::min(saturate<int>(edge + margin) - size % 4, end);
  };
  return {before(box.left, aside), before(box.top, above), behind(box.right, aside, width, mask.i32Width),
          behind(box.bottom, above, height, mask.i32Height)};
}

// Whether a mask found the face itself: small ones it misses even where it found something.
bool findsFace(const VBLK& mask, const VRECT& box) {
  const int64_t area = (int64_t{box.right} - box.left) * (box.bottom - box.top);
  // In a mask of 100 by 100 the limit is 333 samples: a box of 20 by 20 is judged by its content,
  // one of 10 by 10 counts as missed whatever it holds.
  if (area <= int64_t{mask.i32Width} * mask.i32Height / 30) return false;
  int64_t found = 0;
  for (int y = box.top; y < box.bottom; ++y) {
    const uint8_t* row = plane(mask).row(y);
    found += std::count_if(row + box.left, row + box.right, [](uint8_t sample) { return sample != 0; });
  }
  // More than a quarter has to be found: of 400 samples, 100 aren't enough and 101 are.
  return 4 * found > area;
}

void fillEmptySamples(const VBLK& mask, const VBLK& filling, const VRECT& part) {
  for (int y = part.top; y < part.bottom; ++y) {
    const uint8_t* in = plane(filling).row(y);
    uint8_t* out = plane(mask).row(y);
    // Any value but 0 stays, however low, so filling adds skin and takes none away.
    for (int x = part.left; x < part.right; ++x) out[x] = out[x] ? out[x] : in[x];
  }
}

bool isClear(const Face& face) {
  constexpr float kClearFace = 0.3f;
  // Sums of 0 are taken for a record that was cleared and not filled. The size is checked as well,
  // because fadeFromFaces copies 19 points from each face that passes.
  int64_t x = 0, y = 0;
  for (const Pixel& point : face.outline()) {
    x += point.x;
    y += point.y;
  }
  return face.outline().size() >= Contour().size() && x != 0 && y != 0 && face.confidence() > kClearFace;
}

// A place inside the contour: half-way between two of its points that lie across from each other.
std::optional<Pixel> placeInside(const Contour& contour) {
  constexpr size_t kAcross = 10;
  for (size_t i = 0; i + kAcross < contour.size(); ++i) {
    const Pixel a = contour[i], b = contour[i + kAcross];
    // Pairs run from points 0 and 10 to points 8 and 18. Two points at most 2 samples apart on
    // both axes are passed over, as the place between them could lie on the drawn line itself.
    if (std::abs(a.x - b.x) > 2 || std::abs(a.y - b.y) > 2) return Pixel{(a.x + b.x) / 2, (a.y + b.y) / 2};
  }
  return {};
}

// Fills the contour, joined at the temples, in an otherwise empty mask. Cause::kInvalid for a face too small to have an
// inside.
Status drawFace(void* pool, const Contour& contour, const VRECT& box, VBLK* mask) {
  constexpr uint8_t kInside = 255;
  const std::optional<Pixel> inside = placeInside(contour);
  if (!inside) return Cause::kInvalid;
  // Eight curve points for each sample of the larger side: a box of 20 by 30 takes 240. The caller
  // has ruled out empty boxes, so the count is above 0, which the modulo below relies on.
  const int count = 8 * largerSide(box);
  const OwnedBuffer<Pixel> curve(pool, count, "VCombineSkinMsk");
  if (!curve) return imageLog.allocationFailure(count);
  const Status status = sampleCurve(pool, contour, std::span(curve.get(), static_cast<size_t>(count)));
  KELO_RETURN_IF_ERROR(status);

  // The block is shared by all faces of a call, and the previous drawing would otherwise remain in
  // it.
  fillPlane(plane(*mask), 0);
  // The contour's points lie in the mask, but the curve between them may swing past its edge.
  for (int i = 0; i < count; ++i)
    curve[i] = {std::clamp(curve[i].x, 0, mask->i32Width - 1), std::clamp(curve[i].y, 0, mask->i32Height - 1)};
  // The modulo joins the last point to the first, which closes the line; a gap would let the
  // filling run out over the mask. A point is passed by the address of its x, so y must follow it
  // in Pixel.
  for (int i = 0; i < count; ++i) VMskDrawLine(mask, &curve[i].x, &curve[(i + 1) % count].x, kInside, 0);
  const Plane samples = plane(*mask);
  // Spreads from the inside place over samples that are still 0, up to the line. Running out of
  // memory ends the whole call, whereas kInvalid above makes the caller skip this face.
  return fillRegion(pool, samples, samples, inside->x, inside->y, 0, kInside) ? Cause::kNone : Cause::kNoMemory;
}

// The share of a drawn face that the segmentation found.
float shareFound(const VBLK& face, const VBLK& segmentation, const VRECT& box) {
  // Starts at 1 so that a face without samples in the box gives 0 and not a division by zero. The
  // share is slightly low for it: 99 samples, all found, give 0.99.
  int inside = 1, found = 0;
  for (int y = box.top; y < box.bottom; ++y)
    for (int x = box.left; x < box.right; ++x) {
      const bool isFace = plane(face).row(y)[x] != 0;
      inside += isFace;
      found += isFace && plane(segmentation).row(y)[x] != 0;
    }
  return static_cast<float>(found) / static_cast<float>(inside);
}

// 255 at the box's centre, falling to 0 at a distance of `reach` and a half of its shorter side.
void drawCone(const VBLK& cones, const VRECT& box, float reach) {
  const VRECT part = widened(box, reach, cones);
  const int centreX = (box.left + box.right) / 2, centreY = (box.top + box.bottom) / 2;
  const int shorter = std::min(widthOf(box), heightOf(box));
  // A shorter side of 8 and a reach of 2 give a radius of 20. It can't become 0, as the box isn't
  // empty and the reach is at least 2.
  const auto radius = static_cast<float>(static_cast<int>((reach + 0.5f) * static_cast<float>(shorter)));
  for (int y = part.top; y < part.bottom; ++y) {
    uint8_t* out = plane(cones).row(y);
    for (int x = part.left; x < part.right; ++x) {
      const double dx = x - centreX, dy = y - centreY;
      const auto distance = static_cast<float>(static_cast<int>(std::sqrt(dx * dx + dy * dy)));
      // At half the radius, 10 of 20, this is 127. The corners of the part lie beyond the radius,
      // where the limit of 0 prevents a negative height.
      const int height = static_cast<int>(std::max(1 - distance / radius, 0.0f) * 255);
      // Where cones overlap the higher one counts, so the order of the faces doesn't matter. The
      // plane has to be cleared before the first cone.
      out[x] = static_cast<uint8_t>(std::max<int>(out[x], height));
    }
  }
}

void multiply(ConstPlane weights, ConstPlane mask, Plane out) {
  // The mask may also be the output, since each sample is read before it's written. A weight of
  // 127 turns 200 into 99, and 255 leaves it as it is.
  for (int y = 0; y < out.height; ++y)
    for (int x = 0; x < out.width; ++x)
      out.row(y)[x] = static_cast<uint8_t>(static_cast<float>(weights.row(y)[x]) / 255 * mask.row(y)[x]);
}

}  // namespace

Status addSkinAroundFaces(void* pool, const VImage& image, Faces faces, int width, int height, VBLK& mask) {
  constexpr float kAround = 2;
  KELO_RETURN_IF_ERROR(checkLandmarks(faces, width, height));
  const ToMask toMask(mask, width, height);
  OwnedBlock skin;
  for (const Face& face : faces) {
    const VRECT outer = boxOf(face.outline());
    const Pixel topLeft = toMask({outer.left, outer.top}), bottomRight = toMask({outer.right, outer.bottom});
    const VRECT box = {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
    // Samples filled for an earlier face count as found here, so a close neighbour may need no
    // filling of its own.
    if (isEmpty(box) || findsFace(mask, box)) continue;
    // The likelihood covers the whole mask, so it's made for the first face that needs it and kept
    // for the others. When all faces are covered, no memory is taken.
    if (!skin->pu8Data) {
      Status status = skin.create(pool, mask.i32Width, mask.i32Height);
      if (status.ok()) status = findSkinByColor(pool, image, plane(*skin));
      KELO_RETURN_IF_ERROR(status);
    }
    fillEmptySamples(mask, *skin, widened(box, kAround, mask));
  }
  return {};
}

Status fadeFromFaces(void* pool, const VImage& image, Faces faces, VBLK& mask) {
  constexpr size_t kMostFaces = 20;
  constexpr float kWellFound = 0.8f;
  faces = faces.first(std::min(faces.size(), kMostFaces));
  const ToMask toMask(mask, image.i32Width, image.i32Height);
  OwnedBlock work, cones;
  for (OwnedBlock* block : {&work, &cones}) KELO_RETURN_IF_ERROR(block->create(pool, mask.i32Width, mask.i32Height));
  fillPlane(plane(*cones), 0);

  // wellFound can become true for a lone face only, so the loop needs to remember just one answer.
  bool faded = false, wellFound = false;
  Status tooSmall;
  for (const Face& face : faces) {
    if (!isClear(face)) continue;
    Contour contour;
    std::transform(face.points.begin(), face.points.begin() + contour.size(), contour.begin(), toMask);
    const VRECT box = boxOf(contour);
    if (isEmpty(box)) continue;
    const Status status = drawFace(pool, contour, box, work.get());
    if (status == Cause::kInvalid) {
      tooSmall = status;
      continue;
    }
    KELO_RETURN_IF_ERROR(status);
    // The count includes faces that were skipped as unclear: one clear face out of two is still
    // weighted by colour. This has to come before work is reused for the likelihood.
    wellFound = faces.size() == 1 && shareFound(*work, mask, box) > kWellFound;
    drawCone(*cones, box, faces.size() > 1 || wellFound ? 3 : 2);
    faded = true;
  }
  // The mask is still untouched here. The status is fine unless a clear face was too small to have
  // an inside.
  if (!faded) return tooSmall;
  // The drawn face has served its purpose, so its block takes the likelihood by colour, which then
  // replaces the segmentation entirely.
  if (!wellFound) KELO_RETURN_IF_ERROR(findSkinByColor(pool, image, plane(*work)));
  multiply(plane(*cones), plane(wellFound ? mask : *work), plane(mask));
  return {};
}

}  // namespace kelo

using namespace kelo;

namespace {

Status update(void* pool, VBLK* mask, const VOUTLINES* outlines, const VImage* image, int width, int height) {
  if (!mask || !image || !mask->pu8Data || !image->ppu8Plane[0]) return Cause::kMissing;
  if (width < 1 || height < 1 || mask->i32Width < 1 || mask->i32Height < 1) return Cause::kInvalid;
  KELO_RETURN_IF_ERROR(checkOutlines(outlines));
  return addSkinAroundFaces(pool, *image, facesOf(outlines), width, height, *mask);
}

Status combine(void* pool, const VBLK* segMask, const VImage* image, const VOUTLINES* outlines, VBLK* outMask) {
  if (!segMask || !image || !outlines || !outMask || !segMask->pu8Data || !image->ppu8Plane[0] || !outMask->pu8Data)
    return Cause::kMissing;
  if (outlines->iFacesNum < 1 || outlines->iOutlineNumOneFace < static_cast<int>(Contour().size()) ||
      image->i32Width < 1 || image->i32Height < 1 || segMask->i32Width < 1 || segMask->i32Height < 1)
    return Cause::kInvalid;
  if (segMask->i32Width != outMask->i32Width || segMask->i32Height != outMask->i32Height) return Cause::kInvalid;
  // The copy comes before the last check, so the output holds the unfaded segmentation even when
  // points or confidences are missing. Fading then works on the output alone.
  copyPlane<uint8_t>(plane(*segMask), plane(*outMask));
  if (!outlines->pptOutlines || !outlines->pOutConfidence) return Cause::kMissing;
  return fadeFromFaces(pool, *image, facesOf(outlines), *outMask);
}

}  // namespace

int64_t VUpdateSkinSegMskByOutline(void* pool, VBLK* mask, const VOUTLINES* outlines, const VImage* image,
                                   int32_t width, int32_t height) {
  return imageLog.answer("VUpdateSkinSegMskByOutline",
                         guarded([&] { return update(pool, mask, outlines, image, width, height); }));
}

int64_t VCombineSkinMsk(void* pool, const VBLK* segMask, const VImage* image, const VOUTLINES* outlines,
                        VBLK* outMask) {
  return imageLog.answer("VCombineSkinMsk", guarded([&] { return combine(pool, segMask, image, outlines, outMask); }));
}
