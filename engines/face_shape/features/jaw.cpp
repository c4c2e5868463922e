// A jaw that runs to a point, with a mouth and a nose that go along.
#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/smooth_line.h"

namespace kelo {
namespace {

// Where the pointed jaw passes the middle of two points of the left contour: in shares of the face's half width from
// the chin, and so much higher for each pixel further in. The right side is its mirror image.
struct JawPlace {
  int above, below;
  float width, rise;
};
constexpr JawPlace kLeftJaw[] = {{1, 2, 0.88f, 0.2f}, {3, 3, 0.78f, 0.2f}, {4, 5, 0.61f, 0.6f}, {6, 7, 0.33f, 0.2f}};
constexpr float kHalfWidth = 0.95f;  // of a face, where these shares were measured

constexpr int kSamples = 600;
// Those that the contour's points go to, from the left temple to the chin.
constexpr int kSampleOf[] = {0, 40, 80, 120, 160, 195, 225, 252, 276, 300};

struct PointedJaw {
  std::array<PointF, kSamples> line;
  float narrowing = 0;  // sum of how much further in each place lies, in shares of its distance from the chin

  explicit PointedJaw(const UprightFace& face);
  PointF operator[](int contourPoint) const {
    return line[contourPoint <= kChin ? kSampleOf[contourPoint] : kSamples - kSampleOf[opposite(contourPoint)]];
  }
};

PointedJaw::PointedJaw(const UprightFace& face) {
  const PointF chin = face[kChin], belowLip = chin - PointF{0, 0.4f * std::abs(chin.y - face[kLipBottom].y)};
  const auto place = [&](const JawPlace& jaw, bool isLeft) {
    const auto mirrored = [&](int i) { return isLeft ? i : opposite(i); };
    const PointF now = face.middle(mirrored(jaw.above), mirrored(jaw.below));
    const float half = std::abs(face[mirrored(kTemples[0])].x - chin.x) / kHalfWidth;
    const float distance = std::abs(now.x - chin.x);
    // A jaw that is narrower already stays.
    const float inward = std::max(distance - jaw.width * half, 0.0f);
    narrowing += inward / std::max(distance, 1e-3f);
    return now + PointF{isLeft ? inward : -inward, -jaw.rise * inward};
  };
  const auto left = [&](int i) { return place(kLeftJaw[i], true); };
  const auto right = [&](int i) { return place(kLeftJaw[i], false); };
  sampleLine({face[kTemples[0]], left(0), left(1), left(2), left(3), belowLip, right(3), right(2), right(1), right(0),
              face[kTemples[1]]},
             line);
}

void narrowNose(const UprightFace& face, float strength, ShapePoints& moved) {
  for (int i = kNose.first; i < kNose.end; ++i)
    moved[i].x += 0.15f * strength * (face[noseBaseBeside(i)].x - face[i].x);
  const float height = face.middle(kNostrils.first, kNoseBase[0]).y + face.middle(kNoseBase[1], kNostrils.end - 1).y -
                       face.middle(kNoseRootSides[0], kUpperNose[0]).y -
                       face.middle(kUpperNose[1], kNoseRootSides[1]).y;
  for (int i = kLowerNose[0]; i <= kLowerNose[1]; ++i) moved[i].y -= 0.0126f * strength * height;
}

void shrinkMouth(const UprightFace& face, float strength, ShapePoints& moved) {
  const float share = 0.15f * strength;
  pull(face, kMouth, face.middle(kMouth), {share, share}, moved);
  const float toNose = (face.middle(kLipTop - 2, kLipTop - 1).y + face.middle(kLipTop + 1, kLipTop + 2).y -
                        face.middle(kNostrils.first, kNoseBase[0]).y - face.middle(kNoseBase[1], kNostrils.end - 1).y) /
                       2;
  for (int i = kMouth.first; i < kMouth.end; ++i) moved[i].y -= share * toNose;
}

}  // namespace

void cutJaw(const UprightFace& face, float strength, ShapePoints& moved) {
  strength *= 0.7f;
  const PointedJaw jaw(face);
  // Faces that are far from such a jaw get less of it.
  const float share = std::min(strength * (1.45f - rising(jaw.narrowing, 1, 3.5)), 1.0f);
  for (int i = kTemples[0] + 1; i < kTemples[1]; ++i) {
    const bool isTurnedAway = (face.turn.cheeks > 1) == (i > kChin);
    const float weight = share * rising(face.turn.aside(), isTurnedAway ? 0.15 : 0.3, 4);
    moved[i] = face[i] + (jaw[i] - face[i]) * weight;
  }
  narrowNose(face, 0.6f * strength, moved);
  shrinkMouth(face, 0.6f * strength, moved);
}

}  // namespace kelo
