#include "engines/face_makeup/dress.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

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
  return !liesBetween(12, 13, 2, 10) && !liesBetween(13, 14, 4, 8);
}

class Dresser {
 public:
  Dresser(const MakeupSubject& subject, const FittedMakeup& fitted)
      : subject_(subject), fitted_(fitted), anchors_(subject.face.outline(), fitted.hairline) {}

  PlacedTemplate place(const StoredTemplate& templ, const MakeupKind& kind, int part, bool isLarge = false) const {
    const ArtworkSpace& space = artworkSpace(kind, part, isLarge);
    const bool isCovered = kind.type == kMakeupFaceshadow && fitted_.isMouthHidden;
    return {&templ,        &kind,
            &space,        isCovered ? &space.outsideMouth : &space.triangles,
            part,          levelOf(kind, part),
            space.anchors, (anchors_.*kind.anchors)(part)};
  }

  // Of a pair, one shows closed lips and one an open mouth, which a mask of the lips makes up for.
  void addLips(std::span<const StoredTemplate> pair, const MakeupKind& kind, bool isVideo,
               std::vector<PlacedTemplate>& worn) const {
    const bool showsFirst = fitted_.hasOpenMouth && !subject_.face.lips;
    const bool isTinted = pair[0].mergeType == kMakeupMultiply || pair[0].mergeType == kMakeupDarken;
    const MakeupParam& levels = isTinted ? fitted_.levels.left : fitted_.levels.right;
    for (int i = 0; i < 2; ++i) {
      worn.push_back(place(pair[i], kind, i, pair[1].isLarge));
      worn.back().level = (i == 0) == showsFirst ? levels.iLip : 0;
      if (isVideo && foldsUpperLip(worn.back().to)) worn.back().triangles = &worn.back().space->lowerLip;
    }
  }

 private:
  int levelOf(const MakeupKind& kind, int part) const {
    const auto& [left, right] = fitted_.levels;
    if (kind.type == kMakeupBling && part == 2) return right.iBlush;
    return (part == 0 ? left : right).*kind.level;
  }

  const MakeupSubject& subject_;
  const FittedMakeup& fitted_;
  const FaceAnchors anchors_;
};

// How far a point lies from the line through two others.
float distanceTo(PointF a, PointF b, PointF point) {
  const PointF way = b - a, off = point - a;
  return std::abs(way.x * off.y - way.y * off.x) / std::max(length(way), 1e-3f);
}

// The mean row of the brightest part of a catch light.
int highlightRow(const VImage& artwork) {
  constexpr int kFaintest = 9;
  const Plane pixels = plane(artwork);
  std::array<int64_t, 256> histogram = {};
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 3; x < pixels.width; x += 4) ++histogram[pixels.row(y)[x]];
  int64_t visible = 0, brightest = 0;
  for (int alpha = kFaintest; alpha < 256; ++alpha) visible += histogram[alpha];
  int limit = 256;
  while (limit > kFaintest && brightest < (3 * visible + 9) / 10) brightest += histogram[--limit];
  int64_t rows = 0, count = 0;
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 3; x < pixels.width; x += 4)
      if (pixels.row(y)[x] >= limit) rows += y, ++count;
  return count > 0 ? static_cast<int>(rows / count) : 0;
}

// Moves a pair of catch lights down where an upper lid comes close to the pupil, and to the other side of the pupils
// when the face is turned far away. Closed eyes don't count; a closed left one leaves the other's height as it is. The
// artwork stays as it is for the next face.
void fitEyelights(std::span<PlacedTemplate> pair, const std::array<bool, 2>& closedEyes) {
  constexpr float kTurned = 2.8f;
  float lowestLid = INFINITY, highestLid = 0;
  for (const PlacedTemplate& eye : pair) {
    if (closedEyes[eye.part]) continue;
    const auto at = [&](int i) { return placeOf(eye.to[i]); };
    const float iris = 2 * length(at(0) - at(1));
    if (iris < 1) return;
    float lid = INFINITY;
    for (int i = 9; i < 15; i += 2) lid = std::min(lid, distanceTo(at(i), at(i + 2), at(22)) / iris);
    lowestLid = std::min(lowestLid, lid);
    highestLid = std::max(highestLid, lid);
  }
  const auto& right = pair[1].to;
  const float toCorner = length(placeOf(right[0]) - placeOf(right[9]));
  const bool isTurned = length(placeOf(right[1]) - placeOf(right[9])) > kTurned * std::max(toCorner, 1.0f);

  int shift = 0;
  if (!closedEyes[0] && lowestLid < 0.25f) {
    const AnchorPoints& iris = pair[0].from;
    const int above = iris[1].y - highlightRow(*pair[0].templ->artwork), radius = std::abs(iris[3].y - iris[1].y);
    shift = std::clamp(above, 0, radius / 2);
    if (lowestLid > 0.23f) shift /= 2;
    if (highestLid < 0.12f) shift += radius / 4;
  }
  for (PlacedTemplate& eye : pair)
    for (OutlinePoint& point : eye.from) {
      point.y -= shift;
      if (isTurned && !closedEyes[eye.part]) point.x = eye.templ->artwork->i32Width - 1 - point.x;
    }
}

// The templates that belong together, from the first on; none when some are missing.
std::span<const StoredTemplate> groupAt(std::span<const StoredTemplate> templates, const MakeupKind& kind) {
  const size_t size = size_t{1} * kind.parts * (kind.type == kMakeupBling ? templates[0].images : 1);
  if (size > templates.size()) return {};
  const auto group = templates.first(size);
  return std::ranges::all_of(group, [&](const StoredTemplate& templ) { return templ.type == kind.type; })
             ? group
             : std::span<const StoredTemplate>();
}

}  // namespace

std::vector<PlacedTemplate> dress(std::span<const StoredTemplate> templates, const MakeupSubject& subject,
                                  const FittedMakeup& fitted, bool isVideo, uint64_t frameNumber) {
  const Dresser dresser(subject, fitted);
  std::vector<PlacedTemplate> worn;
  for (size_t i = 0; i < templates.size();) {
    const MakeupKind* kind = kindOf(templates[i].type);
    const auto group = kind && templates[i].enabled ? groupAt(templates.subspan(i), *kind) : templates.first(0);
    i += std::max<size_t>(group.size(), 1);
    if (group.empty()) continue;

    const size_t first = worn.size();
    if (kind->type == kMakeupLipColor) {
      dresser.addLips(group, *kind, isVideo, worn);
    } else {
      for (size_t k = 0; k < group.size(); ++k) {
        const int part = static_cast<int>(k) % kind->parts;
        worn.push_back(dresser.place(group[k], *kind, part));
      }
    }
    if (kind->type == kMakeupEyelight && !isVideo) fitEyelights(std::span(worn).subspan(first), fitted.closedEyes);
    if (kind->type == kMakeupBling) {
      const uint64_t shown = frameNumber / group[0].loopFrames % group[0].images;
      for (size_t k = 0; k < group.size(); ++k)
        if (k / 3 != shown) worn[first + k].level = 0;
    }
  }
  return worn;
}

}  // namespace kelo
