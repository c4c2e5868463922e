/*
 * Moves the brows, irises and lip edges of an outline to where the picture shows them, and tells
 * half-seen faces and eyes under hair. FaceAxes turns places of the picture into pixels of the
 * standard face and back, so that distances hold for faces of any size and tilt. For brows and
 * lips, Votes are gathered for every shift of every point in a row, and bestBend weighs them
 * against stiffness; irises are found by trying discs. A fit writes to the outline only where its
 * clarity passes a least value, so points in a vague picture keep their exact places.
 */
#include "standins/zapt/feature_fit.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>
#include <vector>

namespace kelo::zapt {
namespace {

// The face's own axes, from the middle between the eyes: right and down, in pixels of the standard face.
class FaceAxes {
 public:
  explicit FaceAxes(const OutlinePoints& outline) {
    constexpr float kEyeDistance = 98, kEyesToMouth = 96;  // a turned head shortens one of them
    const auto middle = [&](PointRange eye) { return (outline[eye.first] + outline[eye.first + 6]) * 0.5f; };
    const PointF left = middle(kLeftEye), right = middle(kRightEye);
    const PointF mouth = (outline[kMouthCorners[0]] + outline[kMouthCorners[1]]) * 0.5f;
    origin_ = (left + right) * 0.5f;
    const float across = std::max(length(right - left), 1e-3f);
    // The larger measure wins: eyes 196 picture pixels apart give 2, and a mouth 150 away, which
    // gives 1.56, changes nothing. The last value keeps a face without extent from dividing by
    // zero.
    size_ = std::max({across / kEyeDistance, length(mouth - origin_) / kEyesToMouth, 1e-3f});
    // As long as one standard pixel is in the picture. If both eyes coincide it is zero, every
    // place falls on the origin, and the fits find nothing to move.
    toRight_ = (right - left) * (size_ / across);
  }

  PointF inPicture(PointF p) const { return origin_ + toRight_ * p.x + PointF{-toRight_.y, toRight_.x} * p.y; }
  // The inverse of inPicture. Both factors of the dot products carry size_, so its square is
  // divided out.
  PointF onFace(PointF p) const {
    const PointF way = (p - origin_) * (1 / (size_ * size_));
    return {way.x * toRight_.x + way.y * toRight_.y, way.y * toRight_.x - way.x * toRight_.y};
  }

 private:
  PointF origin_, toRight_;
  float size_;
};

// The height of a line that leads from left to right.
float heightAt(std::span<const PointF> line, float x) {
  // Needs at least two points. Beyond either end the clamped share gives the height of that end.
  size_t i = 1;
  while (i + 1 < line.size() && line[i].x < x) ++i;
  const PointF from = line[i - 1], to = line[i];
  const float width = std::max(to.x - from.x, 1e-3f);
  return from.y + (to.y - from.y) * std::clamp((x - from.x) / width, 0.0f, 1.0f);
}

constexpr int kReach = 12;  // the farthest move

// What speaks for each move of a point, from -kReach to kReach.
class Votes {
 public:
  float& operator[](int move) { return votes_[move + kReach]; }
  // Bends give fractions: 2.4 reads the vote for 2, and 2.5 that for 3. A parabola can also swing
  // past its three given moves, as -12, 12, 12 reaches 15 at share 0.75; the clamp keeps the index
  // inside the array.
  float at(float move) const {
    return votes_[std::clamp(static_cast<int>(std::floor(move + 0.5f)), -kReach, kReach) + kReach];
  }

 private:
  std::array<float, 2 * kReach + 1> votes_ = {};
};

// Moves of a row of points that leave it smooth: a parabola over the row, given at its start, middle and end.
struct Bend {
  int start = 0, middle = 0, end = 0;
  float clarity = 0;  // what speaks for it, in the mean of all points

  // The share runs from 0 to 1 and meets `middle` at a half. Moves of 0, 4, 0 give slope 16 and
  // curve -16, so 3 at a quarter, 4 at a half and 0 at the end.
  float operator()(float share) const {
    const int slope = 4 * middle - 3 * start - end, curve = 2 * (start + end - 2 * middle);
    return static_cast<float>(start) + share * (static_cast<float>(slope) + share * static_cast<float>(curve));
  }
};

// `stiffness` is what speaks against the farthest moves and the strongest bends.
Bend bestBend(std::span<const Votes> row, float stiffness) {
  // Shares are divided by this, so a row needs two points or more.
  const auto last = static_cast<float>(row.size() - 1);
  const auto clarityOf = [&](const Bend& bend) {
    float sum = 0;
    for (size_t i = 0; i < row.size(); ++i) sum += row[i].at(bend(static_cast<float>(i) / last));
    const auto& [start, middle, end, unused] = bend;
    const int up = middle - start, down = end - middle, curve = down - up;
    // Zero only for a row that stays put, so equal votes everywhere move nothing. A plain shift by
    // 6 strains by 3 * 36 = 108, which costs 0.75 of the stiffness.
    const int strain = start * start + middle * middle + end * end + up * up + down * down + curve * curve;
    return sum / (last + 1) - stiffness * static_cast<float>(strain) / (kReach * kReach);
  };
  constexpr int kStep = 2;
  Bend best = {.clarity = -INFINITY};
  // Every second move is tried at each of the three places, 13 * 13 * 13 bends in all, with the
  // unmoved row among them.
  for (int start = -kReach; start <= kReach; start += kStep)
    for (int middle = -kReach; middle <= kReach; middle += kStep)
      for (int end = -kReach; end <= kReach; end += kStep) {
        Bend bend = {start, middle, end};
        bend.clarity = clarityOf(bend);
        if (bend.clarity > best.clarity) best = bend;
      }
  return best;
}

// A brow is a dark band with lighter skin on both sides.
class BrowFit {
 public:
  BrowFit(const ConstPlane& luma, const FaceAxes& axes, std::span<PointF> brow) : axes_(axes), brow_(brow) {
    // Points 0 to 5 follow the upper edge from left to right, 6 to 9 the lower one back.
    for (int i = 0; i < 10; ++i) points_[i] = axes.onFace(brow[i]);
    // Turned round and closed with the upper edge's ends, since heightAt needs a line from left to
    // right.
    lowerEdge_ = {points_[0], points_[9], points_[8], points_[7], points_[6], points_[5]};
    for (int i = 0; i < kColumns; ++i) {
      const PointF middle = middleAt(shareOf(i));
      for (int y = -kFar; y <= kFar; ++y) {
        float value = 0;
        for (const float aside : {-2.0f, 0.0f, 2.0f})
          value += sample(luma, axes.inPicture(middle + PointF{aside, static_cast<float>(y)}));
        // Running sums down the column, with a zero in front, let mean() get any stretch from one
        // subtraction.
        sums_[i][y + kFar + 1] = sums_[i][y + kFar] + value / 3;
      }
    }
  }

  void fit() {
    constexpr float kLeastWidth = 10, kLeastClarity = 0.08f;
    const float left = points_[0].x, width = points_[5].x - left;
    if (width < kLeastWidth) return;
    Band band;
    // Thicknesses compete by clarity. An empty Band has clarity 0, so one counts only if its votes
    // outweigh its strain.
    for (int half = 2; half <= 8; ++half)
      if (const Band other = bestBand(half); other.bend.clarity > band.bend.clarity) band = other;
    if (band.bend.clarity < kLeastClarity) return;

    // With one bare column at the left the brow starts at 1/12 of its length, with two at 2/12,
    // and likewise at the right. All ten points are squeezed into what is left.
    const float start = shareOf(missing(band, 0, 1)), end = 1 - shareOf(missing(band, kColumns - 1, -1));
    const float thicker = std::clamp(static_cast<float>(band.half) / kUsualHalf, 0.6f, 1.4f);
    for (int i = 0; i < 10; ++i) {
      const float share = (points_[i].x - left) / width, moved = start + share * (end - start);
      // The distance from the middle line is scaled, not the height itself: half 4 makes the brow
      // 4 / 6.5 = 0.62 times as thick.
      const float aside = points_[i].y - middleAt(share).y;
      brow_[i] = axes_.inPicture(middleAt(moved) + PointF{0, band.bend(moved) + aside * thicker});
    }
  }

 private:
  // The farthest look is that of half 8 moved by 12: it ends at 20, and 13 rows of skin reach 33.
  // With a larger kReach or thicker bands, kFar may have to grow, or mean() reads outside the
  // sums.
  static constexpr int kColumns = 13, kFar = 36;
  static constexpr float kUsualHalf = 6.5f;  // of the standard face's brows

  struct Band {
    int half = 0;  // of its thickness
    Bend bend;
    std::array<Votes, kColumns> votes;
  };

  static float shareOf(int column) { return static_cast<float>(column) / (kColumns - 1); }

  // On the line through the brow, which leads from left to right.
  PointF middleAt(float share) const {
    const float x = points_[0].x + share * (points_[5].x - points_[0].x);
    return {x, (heightAt(std::span(points_).first(6), x) + heightAt(lowerEdge_, x)) / 2};
  }

  float mean(int column, int from, int to) const {
    return (sums_[column][to + kFar + 1] - sums_[column][from + kFar]) / static_cast<float>(to + 1 - from);
  }

  Band bestBand(int half) const {
    constexpr float kStiffness = 0.03f;
    const int skin = half + half / 2 + 1;                           // as much of it counts on each side
    const float weight = std::pow(static_cast<float>(half), 0.4f);  // of two that are as dark, the thicker one
    Band band = {.half = half};
    for (int i = 0; i < kColumns; ++i)
      for (int move = -kReach; move <= kReach; ++move) {
        const int top = move - half, bottom = move + half;
        const float inside = mean(i, top, bottom);
        const auto darkerThan = [&](float outside) {
          // Contrast as a share of the outer brightness: 150 outside and 105 inside give 0.3. Due
          // to the cap, a band that is dark against one side only gets at most half of the full
          // vote. The 10 tames noise in near black.
          return std::clamp((outside - inside) / std::max(outside, 10.0f), -0.4f, 0.4f);
        };
        band.votes[i][move] =
            weight * (darkerThan(mean(i, top - skin, top - 1)) + darkerThan(mean(i, bottom + 1, bottom + skin))) / 2;
      }
    band.bend = bestBend(band.votes, kStiffness);
    return band;
  }

  // How many columns at one end show no hairs. The very end is too thin to tell.
  static int missing(const Band& band, int first, int step) {
    constexpr int kMost = 2;
    int count = 0;
    const auto isBare = [&](int column) {
      // A column is bare if its vote for the chosen bend is less than half of the band's clarity.
      return band.votes[column].at(band.bend(shareOf(column))) < band.bend.clarity / 2;
    };
    while (count < kMost && isBare(first + (count + 1) * step)) ++count;
    return count;
  }

  const FaceAxes& axes_;
  std::span<PointF> brow_;
  std::array<PointF, 10> points_;
  std::array<PointF, 6> lowerEdge_;
  std::array<std::array<float, 2 * kFar + 2>, kColumns> sums_ = {};
};

// An iris is a dark disc with white on its left and right, as far as the lids leave them free.
class IrisFit {
 public:
  IrisFit(const ConstPlane& luma, const FaceAxes& axes, std::span<const PointF> eye) : luma_(luma), axes_(axes) {
    for (int i = 0; i < 7; ++i) {
      upperLid_[i] = axes.onFace(eye[i]);
      // The eye's 12 points run from its left corner over the upper lid and back along the lower
      // one. This reads 0, 11, 10 and so on to 6, so both lids lead from left to right and share
      // their corners.
      lowerLid_[i] = axes.onFace(eye[(12 - i) % 12]);
    }
    int count = 0;
    for (float x = left(); x < right(); ++x)
      for (float y = heightAt(upperLid_, x); y < heightAt(lowerLid_, x); ++y, ++count) {
        mean_ += valueAt({x, y});
        middle_ += y;
      }
    // An eye without any opening has no samples; the least values keep this and later divisions
    // finite.
    mean_ = std::max(mean_ / static_cast<float>(std::max(count, 1)), 1.0f);
    middle_ /= static_cast<float>(std::max(count, 1));
  }

  void fit(std::span<PointF> iris) const {
    constexpr float kStep = 0.75f, kMargin = 3, kUpAndDown = 4, kLeastClarity = 0.4f;
    // Starting from the least clarity, each clearer disc overwrites the last. If none is clear
    // enough, the iris is never written.
    float best = kLeastClarity;
    for (float radius = 7.5f; radius <= 10; radius += 0.5f)
      for (float x = left() + kMargin; x <= right() - kMargin; x += kStep)
        for (float y = middle_ - kUpAndDown; y <= middle_ + kUpAndDown; ++y) {
          const float clarity = clarityOf({x, y}, radius);
          if (clarity <= best) continue;
          best = clarity;
          // Left edge, centre and right edge at one height: a centre at 30 with radius 8 gives 22,
          // 30 and 38.
          for (int i = 0; i < 3; ++i) iris[i] = axes_.inPicture({x + static_cast<float>(i - 1) * radius, y});
        }
  }

 private:
  float left() const { return upperLid_[0].x; }
  float right() const { return upperLid_[6].x; }
  float valueAt(PointF p) const { return sample(luma_, axes_.inPicture(p)); }
  // In means of the eye. Catch lights count as white.
  float brightness(PointF p) const { return std::min(valueAt(p) / mean_, 1.5f); }
  bool isFree(PointF p) const {
    return p.x > left() - 2 && p.x < right() + 2 && p.y > heightAt(upperLid_, p.x) && p.y < heightAt(lowerLid_, p.x);
  }

  float clarityOf(PointF centre, float radius) const {
    constexpr float kUsualRadius = 8.8f;
    float edges = 0, inside = 0;
    int insideCount = 0;
    for (const float side : {-1.0f, 1.0f}) {
      float edge = 0;
      int count = 0;
      // Nine heights on each side. For radius 8.8 the white is read 10.4 from the centre and the
      // iris 7.2, and heights where a lid covers the white are skipped.
      for (float up = -0.8f; up < 0.9f; up += 0.2f) {
        const PointF way = PointF{side * std::sqrt(1 - up * up), up} * radius;
        if (const PointF within = centre + way * 0.5f; isFree(within)) inside += brightness(within), ++insideCount;
        const PointF beyond = centre + way * 1.18f;
        if (!isFree(beyond)) continue;
        edge += std::clamp(brightness(beyond) - brightness(centre + way * 0.82f), -0.4f, 0.4f);
        ++count;
      }
      if (count > 1) edges += edge / static_cast<float>(count);
    }
    // Too little of the disc is visible to judge it, and 0 is below the least clarity of fit().
    if (insideCount < 3) return 0;
    const float up = centre.y - middle_, larger = radius - kUsualRadius;
    // Both edges give at most 0.8 and a black disc 0.5. A centre 4 above or below the eye's middle
    // loses 16 / 50 = 0.32, a radius of 10 only 0.03.
    return edges + (1 - inside / static_cast<float>(insideCount)) / 2 - up * up / 50 - larger * larger / 50;
  }

  const ConstPlane luma_;
  const FaceAxes& axes_;
  std::array<PointF, 7> upperLid_, lowerLid_;
  float mean_ = 0, middle_ = 0;
};

// An edge of the lips, in the order of the landmarks; the mouth's corners before and after it stay where they are.
struct LipEdge {
  // Two to five of them: kMostPoints bounds the arrays, and shares divide by the count less one.
  // The point before the first is read as its neighbour.
  PointRange points;
  int after;
  bool isInner = false;
  int leastMove = -kReach;  // outwards
};

// A lip ends where skin or teeth are less pink.
void fitLipEdge(const UprightFrame& frame, const FaceAxes& axes, const LipEdge& edge, OutlinePoints& outline) {
  constexpr float kStiffness = 1, kLeastClarity = 2, kNever = -100;
  constexpr int kDepth = 5, kMostPoints = 5;
  const int count = edge.points.end - edge.points.first;
  const auto pinkAt = [&](PointF p) {
    const PointF place = axes.inPicture(p);
    return sample(frame.red(), place) + 1.2f * sample(frame.blue(), place);
  };
  std::array<PointF, kMostPoints> points, outwards;
  std::array<Votes, kMostPoints> votes;
  for (int i = 0; i < count; ++i) {
    const int point = edge.points.first + i, next = i + 1 < count ? point + 1 : edge.after;
    const PointF along = axes.onFace(outline[next]) - axes.onFace(outline[point - 1]);
    points[i] = axes.onFace(outline[point]);
    // The order of the points decides what is outwards: the upper lip leads right, and (1, 0)
    // turns to (0, -1), up; the lower lip leads left, and (-1, 0) turns to (0, 1), down. A range
    // in the other order would be searched the wrong way.
    outwards[i] = PointF{along.y, -along.x} * (1 / std::max(length(along), 1e-3f));
    const PointF towardsLip = outwards[i] * (edge.isInner ? 1.0f : -1.0f);
    // A price rather than a ban: one such vote lowers the mean of five points by 20.
    for (int move = -kReach; move < edge.leastMove; ++move) votes[i][move] = kNever;
    for (int move = edge.leastMove; move <= kReach; ++move)
      for (const float aside : {-2.5f, 0.0f, 2.5f}) {
        const PointF place =
            points[i] + outwards[i] * static_cast<float>(move) + PointF{-outwards[i].y, outwards[i].x} * aside;
        for (int depth = 1; depth <= kDepth; ++depth) {
          const PointF way = towardsLip * static_cast<float>(depth);
          // The mean, over 15 pairs of places, of how much pinker the lip's side is.
          votes[i][move] += (pinkAt(place + way) - pinkAt(place - way)) / (3 * kDepth);
        }
      }
  }
  const Bend bend = bestBend(std::span(votes).first(static_cast<size_t>(count)), kStiffness);
  if (bend.clarity < kLeastClarity) return;
  // Written only after all votes are in, since each direction rests on the neighbours' old places.
  for (int i = 0; i < count; ++i)
    outline[edge.points.first + i] =
        axes.inPicture(points[i] + outwards[i] * bend(static_cast<float>(i) / static_cast<float>(count - 1)));
}

void fitLips(const UprightFrame& frame, const FaceAxes& axes, OutlinePoints& outline) {
  constexpr float kOpen = 5;  // between the lips, in pixels of the standard face
  // Upper lips in the shade are hardly pink: they don't get thinner for that.
  const LipEdge upper = {{kMouthCorners[0] + 1, kMouthCorners[1]}, kMouthCorners[1], false, 0};
  const LipEdge lower = {{kMouthCorners[1] + 1, kOuterLip.end}, kMouthCorners[0]};
  // Teeth lie inside this edge, so it may only move away from them, down into the lip.
  const LipEdge belowTeeth = {{kGapBottom - 1, kInnerLip.end}, kInnerLip.first, true, 0};
  fitLipEdge(frame, axes, upper, outline);
  fitLipEdge(frame, axes, lower, outline);
  if (axes.onFace(outline[kGapBottom]).y - axes.onFace(outline[kGapTop]).y > kOpen)
    fitLipEdge(frame, axes, belowTeeth, outline);
}

// How much the luma below an eye changes from place to place, as a share of it.
float roughnessBelow(const ConstPlane& luma, const FaceAxes& axes, PointF eye) {
  constexpr float kStep = 2;
  std::vector<float> changes;
  float total = 0;
  for (float y = 12; y < 26; y += kStep)
    for (float x = -22; x <= 22; x += kStep) {
      const auto at = [&](float aside, float down) {
        return sample(luma, axes.inPicture(eye + PointF{x + aside, y + down}));
      };
      const float here = at(0, 0);
      // Even shading cancels out: 90, 100, 110 gives 0, while a strand of 60 between skin of 150
      // gives 180.
      changes.push_back(std::abs(2 * here - at(-kStep, 0) - at(kStep, 0)) +
                        std::abs(2 * here - at(0, -kStep) - at(0, kStep)));
      total += here;
    }
  // The median stays low unless about half of the 161 places change, so a few spots hardly count.
  // Dividing by the mean luma makes a shaded cheek comparable with a bright one.
  const auto middle = changes.begin() + static_cast<ptrdiff_t>(changes.size() / 2);
  std::ranges::nth_element(changes, middle);
  return *middle * static_cast<float>(changes.size()) / std::max(total, 1.0f);
}

// Whether what should be a cheek goes on beyond the face's contour.
bool isCheekMissing(const UprightFrame& frame, const FaceAxes& axes, const OutlinePoints& outline, bool isRight) {
  constexpr float kAlike = 15;
  const auto differenceOf = [&](PointF a, PointF b) {
    float difference = 0;
    for (const float down : {-3.0f, 0.0f, 3.0f}) {
      const PointF inside = axes.inPicture(a + PointF{0, down}), outside = axes.inPicture(b + PointF{0, down});
      // Differences of 5 in luma and 2 in both colour planes make 5 + 4 + 4 = 13, which still
      // passes as alike.
      for (const auto& [plane, weight] : {std::pair{frame.luma(), 1.0f}, {frame.blue(), 2.0f}, {frame.red(), 2.0f}})
        difference += weight * std::abs(sample(plane, inside) - sample(plane, outside)) / 3;
    }
    return difference;
  };
  int alike = 0, places = 0;
  for (int i = 1; i <= 5; ++i) {
    const PointF edge = axes.onFace(outline[isRight ? kContour.end - 1 - i : i]);
    for (const float aside : {8.0f, 16.0f, 24.0f}) {
      alike += differenceOf(edge - PointF{aside, 0}, edge + PointF{aside, 0}) < kAlike;
      ++places;
    }
  }
  // At least 13 of the 15 places must be alike: 12 give 60 against 60, which isn't enough.
  return 5 * alike > 4 * places;
}

}  // namespace

bool isHalfAFace(const UprightFrame& frame, const OutlinePoints& outline) {
  const FaceAxes axes(outline);
  // Exactly one side has to lack its edge. In a picture of a single colour both do, which says
  // nothing about a turned head.
  return isCheekMissing(frame, axes, outline, false) != isCheekMissing(frame, axes, outline, true);
}

std::array<bool, 2> coveredEyes(const UprightFrame& frame, const OutlinePoints& outline) {
  constexpr float kSmooth = 0.01f, kCovered = 3.5f;  // beards and freckles make less than twice the difference
  const FaceAxes axes(outline);
  const auto roughness = [&](PointRange eye) {
    const PointF middle = (outline[eye.first] + outline[eye.first + 6]) * 0.5f;
    // The added share keeps tiny differences between two smooth cheeks from counting: 0.02 against
    // 0 becomes 0.03 against 0.01, only three times as much.
    return kSmooth + roughnessBelow(frame.luma(), axes, axes.onFace(middle));
  };
  const float left = roughness(kLeftEye), right = roughness(kRightEye);
  // Never both: hair over the two eyes alike gives two similar values and so no answer.
  return {left > kCovered * right, right > kCovered * left};
}

void fitFeatures(const UprightFrame& frame, OutlinePoints& outline) {
  // Taken once before anything moves, so all parts are measured alike. The fits keep a reference
  // to it, and none of them moves the eye corners or mouth corners it rests on.
  const FaceAxes axes(outline);
  const auto part = [&](PointRange range) { return std::span(outline).subspan(range.first, range.end - range.first); };
  for (const PointRange brow : {kLeftBrow, kRightBrow}) BrowFit(frame.luma(), axes, part(brow)).fit();
  for (const auto& [iris, eye] : {std::pair{kLeftIris, kLeftEye}, std::pair{kRightIris, kRightEye}})
    IrisFit(frame.luma(), axes, part(eye)).fit(part(iris));
  fitLips(frame, axes, outline);
}

}  // namespace kelo::zapt
