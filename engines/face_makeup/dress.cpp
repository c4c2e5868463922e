#include "engines/face_makeup/dress.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <new>

#include "engines/face_makeup/levels/face_view.h"

namespace kelo {
namespace {

// Whether the inner edge of an upper lip lies above its outer one, as it may when a preview's landmarks are unsteady.
bool foldsUpperLip(const AnchorPoints& lips) {
  const auto liesBetween = [&](int left, int right, int above, int below) {
    const auto side = [&](int point) {
      return doubleArea(placeOf(lips[left]), placeOf(lips[right]), placeOf(lips[point]));
    };
    return side(above) * side(below) < 0;
  };
  using A = LipAnchor;
  return !liesBetween(A::kGapTopLeft, A::kGapTop, A::kTop - 1, A::kBottom + 1) &&
         !liesBetween(A::kGapTop, A::kGapTopRight, A::kTop + 1, A::kBottom - 1);
}

FaceAnchors anchorsOf(const MakeupFrame& frame, const MakeupSubject& subject, const FittedMakeup& fitted) {
  const OutlinePoints landmarks = subject.face.outline();
  const FaceView view(landmarks, frame.image.i32Width, frame.image.i32Height);
  return {landmarks,
          {.hairline = fitted.hairline,
           .isVideo = frame.isVideo,
           .isMouthAtBorder = view.distanceToBorder({kOuterLip.first, kInnerLip.end}) < 1}};
}

class Dresser {
 public:
  Dresser(const MakeupFrame& frame, const MakeupSubject& subject, const FittedMakeup& fitted)
      : isVideo_(frame.isVideo), subject_(subject), fitted_(fitted), anchors_(anchorsOf(frame, subject, fitted)) {}

  PlacedTemplate place(const StoredTemplate& templ, const MakeupKind& kind, int part) const {
    return place(templ, kind, part, isVideo_ ? ArtworkUse::kVideos : ArtworkUse::kPhotos);
  }

  // Of a pair, one shows closed lips and one an open mouth, which a mask of the lips makes up for.
  void addLips(std::span<const StoredTemplate> pair, const MakeupKind& kind, std::vector<PlacedTemplate>& worn) const {
    const bool showsFirst = fitted_.hasOpenMouth && !subject_.face.lips;
    const bool isTinted = pair[0].mergeType == kMakeupMultiply || pair[0].mergeType == kMakeupDarken;
    const int level = isTinted ? fitted_.levels.tintedLips : fitted_.levels.coveredLips;
    for (int i = 0; i < 2; ++i) {
      worn.push_back(place(pair[i], kind, i, pair[1].isLarge ? ArtworkUse::kLargeLips : ArtworkUse::kPhotos));
      worn.back().level = (i == 0) == showsFirst && pair[i].enabled ? level : 0;
      if (isVideo_ && foldsUpperLip(worn.back().to)) worn.back().triangles = &worn.back().space->lowerLip;
    }
  }

 private:
  PlacedTemplate place(const StoredTemplate& templ, const MakeupKind& kind, int part, ArtworkUse use) const {
    const ArtworkSpace& space = artworkSpace(kind, part, use);
    const bool isCovered = kind.type == kMakeupFaceshadow && fitted_.isMouthHidden;
    return {.templ = &templ,
            .kind = &kind,
            .space = &space,
            .triangles = isCovered ? &space.outsideMouth : &space.triangles,
            .part = part,
            .level = templ.enabled ? kind.level(fitted_.levels, part) : 0,
            .from = space.anchors,
            .to = (anchors_.*kind.anchors)(part),
            .artwork = *templ.artwork,
            .redrawn = {}};
  }

  const bool isVideo_;
  const MakeupSubject& subject_;
  const FittedMakeup& fitted_;
  const FaceAnchors anchors_;
};

// How far a point lies from the line through two others.
float distanceTo(PointF a, PointF b, PointF point) {
  const PointF way = b - a, off = point - a;
  return std::abs(way.x * off.y - way.y * off.x) / std::max(length(way), 1e-3f);
}

// The mean row of the brightest part of a catch light; 0 where a good part of it is as bright as any.
int highlightRow(const VImage& artwork) {
  constexpr int kFaintest = 9;
  const Plane pixels = plane(artwork);
  std::array<int64_t, 256> histogram = {};
  int64_t visible = 0;
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 3; x < pixels.width; x += 4) {
      const uint8_t alpha = pixels.row(y)[x];
      if (alpha >= kFaintest) ++histogram[alpha], ++visible;
    }
  int limit = 255;
  for (int64_t brighter = histogram[limit]; brighter < 3 * visible / 10; brighter += histogram[limit]) --limit;
  int64_t rows = 0, count = 1;
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 3; x < pixels.width; x += 4)
      if (pixels.row(y)[x] > limit) rows += y, ++count;
  return static_cast<int>(rows / count);
}

// Draws the artwork so many rows lower, and on the other side.
void redraw(PlacedTemplate& placed, int down, bool isMirrored) {
  const VImage& artwork = placed.artwork;
  if (!placed.redrawn.create(nullptr, artwork.i32Width, artwork.i32Height, kPixelBGRA).ok()) throw std::bad_alloc();
  constexpr int kPixel = 4;
  const Plane from = plane(artwork), to = plane(*placed.redrawn);
  down = std::min(down, to.height);
  fillPlane(to.rows(0, down), 0);
  for (int y = down; y < to.height; ++y)
    for (int x = 0; x < to.width; x += kPixel)
      std::memcpy(to.row(y) + (isMirrored ? to.width - kPixel - x : x), from.row(y - down) + x, kPixel);
  placed.artwork = *placed.redrawn;
}

// Moves a pair of catch lights down where an upper lid comes close to the pupil, and to the other side of the pupils
// when the face is turned far away. Closed eyes don't count; a closed left one leaves the other's height as it is. The
// artwork stays as it is for the next face.
void fitEyelights(std::span<PlacedTemplate> pair, const std::array<bool, 2>& closedEyes) {
  using A = EyelightAnchor;
  constexpr float kTurned = 2.8f;
  float lowestLid = INFINITY, highestLid = 0;
  for (const PlacedTemplate& eye : pair) {
    if (closedEyes[eye.part]) continue;
    const auto at = [&](int i) { return placeOf(eye.to[i]); };
    const float iris = 2 * length(at(A::kLeft) - at(A::kCentre));
    if (iris < 1) return;
    float lid = INFINITY;
    for (int i = A::kEyeEdge; i < A::kEyeEdge + 6; i += 2)
      lid = std::min(lid, distanceTo(at(i), at(i + 2), at(A::kPupil)) / iris);
    lowestLid = std::min(lowestLid, lid);
    highestLid = std::max(highestLid, lid);
  }
  const auto fromInnerCorner = [&right = pair[1].to](int anchor) {
    return length(placeOf(right[anchor]) - placeOf(right[A::kEyeEdge]));
  };
  const bool isTurned = fromInnerCorner(A::kCentre) > kTurned * std::max(fromInnerCorner(A::kLeft), 1.0f);

  int shift = 0;
  if (!closedEyes[0] && lowestLid < 0.25f) {
    const AnchorPoints& iris = pair[0].from;
    const int above = iris[A::kCentre].y - highlightRow(pair[0].artwork);
    const int radius = std::abs(iris[A::kBottom].y - iris[A::kCentre].y);
    if (above >= 0) {
      shift = std::min(above, radius / 2);
      if (lowestLid > 0.23f) shift /= 2;
      if (highestLid < 0.12f) shift += radius / 4;
    }
  }
  for (PlacedTemplate& eye : pair) {
    const bool isMirrored = isTurned && !closedEyes[eye.part];
    if (shift > 0 || isMirrored) redraw(eye, shift, isMirrored);
  }
}

// Glitter comes in versions that take turns: in groups of templates, or below each other in the artwork of one group.
void chooseGlitter(std::span<PlacedTemplate> worn, uint64_t frameNumber) {
  const auto parts = static_cast<size_t>(worn[0].kind->parts);
  const int versions = worn[0].templ->images;
  const auto shown = static_cast<int>(frameNumber / worn[0].templ->loopFrames % versions);
  for (size_t i = 0; i < worn.size(); ++i) {
    PlacedTemplate& placed = worn[i];
    if (worn.size() > parts) {
      if (i / parts != static_cast<size_t>(shown)) placed.level = 0;
      continue;
    }
    const int height = placed.artwork.i32Height / versions;
    if (height < 1)
      placed.level = 0;
    else
      placed.artwork = imagePart(placed.artwork, 0, shown * height, placed.artwork.i32Width, height);
  }
}

// The templates that belong together, from the first on; none when some are missing.
std::span<const StoredTemplate> groupAt(std::span<const StoredTemplate> templates, const MakeupKind& kind) {
  const auto isOther = [&](const StoredTemplate& templ) { return templ.type != kind.type; };
  const auto alike = static_cast<size_t>(std::ranges::find_if(templates, isOther) - templates.begin());
  const auto parts = static_cast<size_t>(kind.parts);
  if (alike < parts) return {};
  const size_t withVersions = kind.type == kMakeupBling ? parts * templates[0].images : parts;
  return templates.first(alike < withVersions ? parts : withVersions);
}

}  // namespace

std::vector<PlacedTemplate> dress(std::span<const StoredTemplate> templates, const MakeupFrame& frame,
                                  const MakeupSubject& subject, const FittedMakeup& fitted, uint64_t frameNumber) {
  const Dresser dresser(frame, subject, fitted);
  std::vector<PlacedTemplate> worn;
  std::span<const StoredTemplate> lips;
  for (size_t i = 0; i < templates.size();) {
    const MakeupKind* kind = kindOf(templates[i].type);
    const auto group = kind ? groupAt(templates.subspan(i), *kind) : templates.first(0);
    i += std::max<size_t>(group.size(), 1);
    if (std::ranges::none_of(group, &StoredTemplate::enabled)) continue;
    if (kind->type == kMakeupLipColor) {
      if (lips.empty()) lips = group;
      continue;
    }
    const size_t first = worn.size();
    for (size_t k = 0; k < group.size(); ++k)
      worn.push_back(dresser.place(group[k], *kind, static_cast<int>(k) % kind->parts));
    const auto added = std::span(worn).subspan(first);
    if (kind->type == kMakeupEyelight && !frame.isVideo) fitEyelights(added, fitted.closedEyes);
    if (kind->type == kMakeupBling) chooseGlitter(added, frameNumber);
  }
  if (!lips.empty()) dresser.addLips(lips, *kindOf(kMakeupLipColor), worn);
  return worn;
}

}  // namespace kelo
