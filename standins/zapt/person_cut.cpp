#include "standins/zapt/person_cut.h"

#include <dlib/graph_cuts/find_max_factor_graph_potts.h>

#include <algorithm>
#include <cmath>

#include "standins/common/blob.h"
#include "standins/zapt/color_odds.h"

namespace kelo::zapt {
namespace {

constexpr int kLongestSide = 320;  // of the picture that is cut, about

// How far inside an outline a place is, in widths of the face; negative outside. The face stands at the origin.
float insideHead(float aside, float y) {
  // Hair is wider than the jaw.
  const float width = 0.65f - 0.08f * std::clamp(2.5f * y, 0.0f, 1.0f);
  const float head = 1 - std::hypot(aside / width, (y + 0.12f) / 0.98f);
  return head * (head > 0 ? 0.75f : y > 0 ? 0.8f : 0.5f);
}

float insideBody(float aside, float y) {
  constexpr float kNeck = 0.42f;  // where shoulders begin
  if (y <= kNeck) return -1;
  const float belowChest = std::clamp(2 * y - 3, 0.0f, 1.0f);
  const float shoulders = std::clamp(0.4f + 2.2f * (y - kNeck), 0.4f, 1.6f) - 0.4f * belowChest;
  // Somebody may stand sideways.
  const float mostSure = std::clamp(1.1f - 0.9f * aside, -0.3f, 0.8f);
  return std::min(2.5f * (shoulders - aside), mostSure);
}

float insidePerson(float aside, float y) {
  // Who leans forward has them beside the jaw.
  const float raised = y > 0 && aside > 0.75f && aside < 1.5f ? 0.5f * std::min(y, 0.7f) - 0.35f : -1;
  // Raised arms reach beyond any outline, hanging ones less.
  const float arms = -0.35f - 0.2f * std::clamp(0.6f - y, 0.0f, 1.0f) -
                     0.2f * std::clamp(2 * y - 1, 0.0f, 1.0f) * std::clamp(aside - 1.4f, 0.0f, 1.0f);
  return std::max({insideHead(aside, y), insideBody(aside, y), raised, arms});
}

enum Label : uint8_t { kOther, kPerson, kUnsure };

// What speaks for a person before anybody looks at colours, and the places whose colours tell the most.
struct Expected {
  Map beliefs;
  std::vector<uint8_t> labels;
};

Expected expectPeopleAt(const std::vector<OutlinePoints>& faces, int factor, int width, int height) {
  constexpr float kWeight = 3;
  constexpr float kNobody = -1, kInside = 0.8f;
  constexpr float kFaceWidth = 224, kMiddleX = 200, kMiddleY = 253;  // of the standard face
  constexpr float kTrunk = 0.7f;                                     // below a face there is nothing but its body
  Expected expected = {Map(width, height), std::vector<uint8_t>(size_t{1} * width * height)};
  Map& beliefs = expected.beliefs;
  std::ranges::fill(beliefs.values, kNobody);
  for (const OutlinePoints& face : faces) {
    const Similarity toStandard = toStandardFace(face);
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x) {
        const PointF at = toStandard({(static_cast<float>(x) + 0.5f) * static_cast<float>(factor),
                                      (static_cast<float>(y) + 0.5f) * static_cast<float>(factor)});
        const float aside = std::abs(at.x - kMiddleX) / kFaceWidth, down = (at.y - kMiddleY) / kFaceWidth;
        const size_t i = size_t{1} * y * width + x;
        beliefs[i] = std::max(beliefs[i], insidePerson(aside, down));
        if (insideHead(aside, down) > 0 || (aside < kTrunk && insideBody(aside, down) > 0))
          expected.labels[i] = kPerson;
      }
    }
  }
  for (size_t i = 0; i < beliefs.size(); ++i) {
    if (expected.labels[i] == kOther && beliefs[i] > 0) expected.labels[i] = kUnsure;
    beliefs[i] = kWeight * std::min(beliefs[i], kInside);
  }
  return expected;
}

// How much the frame changes from pixel to pixel: what the lens left out of focus changes little.
Map detailOf(const ConstPlane& luma, int factor, int width, int height) {
  constexpr float kMost = 0.2f;  // outlines are no finer than what they part
  Map detail(width, height);
  const int widthOfBlocks = width * factor;
  for (int y = 0; y < height * factor; ++y) {
    const uint8_t *row = luma.row(y), *below = luma.row(std::min(y + 1, luma.height - 1));
    float* out = &detail.values[size_t{1} * (y / factor) * width];
    for (int x = 0; x < widthOfBlocks; ++x) {
      const int change = std::abs(row[std::min(x + 1, luma.width - 1)] - row[x]) + std::abs(below[x] - row[x]);
      out[x / factor] += std::min(static_cast<float>(change) / static_cast<float>(row[x] + 60), kMost);
    }
  }
  for (float& value : detail.values) value /= static_cast<float>(factor * factor);
  // Seen from farther away, so that hair is one thing with the gaps in it.
  return boxMean(boxMean(detail, 2), 2);
}

// Which pixels are people's: the choice by which colours and edges agree best.
class Cut {
 public:
  using value_type = double;

  Cut(const Colors& colors, const Map& detail, const Expected& expected)
      : colors_(colors), beliefs_(expected.beliefs), odds_(colors.size()), labels_(expected.labels) {
    for (const float value : detail.values)
      details_.push_back(std::clamp(static_cast<int>(kDetails + 2 * std::log2(value + 1e-6f)), 0, kDetails - 1));
    double sum = 0;
    for (size_t i = 1; i < colors.size(); ++i) sum += colors.distance(i, i - 1);
    sharpness_ = static_cast<double>(colors.size()) / (2 * sum + 1e-6);
  }

  const std::vector<uint8_t>& labels() const { return labels_; }

  struct Weights {
    float elsewhere;  // of how common a colour is there, in pixels, beside those around a place
    float detail;
    float edges;  // what it costs to part neighbours of one colour
  };

  // Learns the colours of both sides and draws the line between them anew.
  void improve(const Weights& weights) {
    constexpr float kMostOfDetail = 2;  // clothes may be as smooth as a wall
    float total[3] = {1, 1, 1}, details[3][kDetails] = {};
    for (size_t i = 0; i < labels_.size(); ++i) {
      ++details[labels_[i]][details_[i]];
      ++total[labels_[i]];
    }
    const Palette people(colors_, labels_, kPerson), others(colors_, labels_, kOther);
    const auto count = [&](const Palette& side, size_t i) {
      return side.here(i) + weights.elsewhere * side.everywhere(i) + 0.5f;
    };
    for (size_t i = 0; i < odds_.size(); ++i) {
      const float sharp = (details[kPerson][details_[i]] + 20) / total[kPerson],
                  blurred = (details[kOther][details_[i]] + 20) / total[kOther];
      const float detail = std::clamp(weights.detail * std::log(sharp / blurred), -kMostOfDetail, kMostOfDetail);
      odds_[i] = std::log(count(people, i) / count(others, i)) + detail + beliefs_[i];
    }
    edges_ = weights.edges;
    dlib::array2d<dlib::node_label> labels;
    dlib::find_max_factor_graph_potts(*this, labels);
    for (size_t i = 0; i < labels_.size(); ++i) labels_[i] = (&labels[0][0])[i] != 0;
  }

  // What dlib asks: the picture's size, how much a pixel wants to be a person's, and what it costs to part neighbours.
  long nr() const { return beliefs_.height; }
  long nc() const { return beliefs_.width; }
  double factor_value(unsigned long i) const { return odds_[i]; }
  double factor_value_disagreement(unsigned long a, unsigned long b) const {
    constexpr double kLength = 0.5;
    const unsigned long apart = a > b ? a - b : b - a;
    if (apart != 1 && apart != static_cast<unsigned long>(nc())) return 0;  // on opposite sides of the picture
    return edges_ * std::exp(-sharpness_ * colors_.distance(a, b)) + kLength;
  }

 private:
  static constexpr int kDetails = 20;

  const Colors& colors_;
  const Map& beliefs_;
  std::vector<int> details_;
  std::vector<float> odds_;
  std::vector<uint8_t> labels_;
  double sharpness_;
  double edges_ = 0;
};

// Gives the parts of one kind that `isWrong` to the other.
template <class Test>
void correctParts(std::vector<uint8_t>& labels, int width, uint8_t label, Test&& isWrong) {
  std::vector<uint8_t> left(labels.size());
  std::ranges::transform(labels, left.begin(), [&](uint8_t sample) { return sample == label; });
  for (int i = 0; i < std::ssize(left); ++i) {
    if (!left[i]) continue;
    const std::vector<int> part = standins::takeBlob(left, width, i);
    if (isWrong(part))
      for (const int place : part) labels[place] = !label;
  }
}

// People are connected with their faces and have no small holes, and nothing thin stands out from them farther than
// hair does.
Map tidied(std::vector<uint8_t> labels, const Map& beliefs, float faceWidth) {
  Map people(beliefs.width, beliefs.height);
  std::ranges::copy(labels, people.values.begin());
  const int thin = static_cast<int>(0.035f * faceWidth) + 1;
  Map core = boxMean(people, thin);
  for (float& value : core.values) value = value > 0.999f;
  const Map around = boxMean(core, 2 * thin + 1);
  for (size_t i = 0; i < labels.size(); ++i) labels[i] = labels[i] && around[i] > 0;

  constexpr float kFace = 1.5f;
  correctParts(labels, beliefs.width, 1, [&](const std::vector<int>& part) {
    return std::ranges::none_of(part, [&](int place) { return beliefs[place] > kFace; });
  });
  correctParts(labels, beliefs.width, 0, [&](const std::vector<int>& part) {
    return static_cast<float>(part.size()) < 0.05f * faceWidth * faceWidth;
  });
  std::ranges::copy(labels, people.values.begin());
  return people;
}

}  // namespace

PersonCut cutPeople(const UprightFrame& frame, const std::vector<OutlinePoints>& faces) {
  const int width = frame.view().width(), height = frame.view().height();
  const int factor =
      std::clamp((std::max(width, height) + kLongestSide / 2) / kLongestSide, 1, std::min(width, height));
  const Colors colors(frame, factor);
  const Expected expected = expectPeopleAt(faces, factor, colors.width(), colors.height());
  Cut cut(colors, detailOf(frame.luma(), factor, colors.width(), colors.height()), expected);
  // Where the background is out of focus, that tells the most at first. Raised arms are found by the colours of the
  // whole person; then places with colours of both are settled. Detail would take a rim of the background along.
  for (const float detail : {3.0f, 1.2f, 1.2f, 1.2f}) cut.improve({1e7f, detail, 5});
  for (const float elsewhere : {1e3f, 1e2f}) cut.improve({elsewhere, 0.2f, 8});
  float faceWidth = 1e6f;
  for (const OutlinePoints& face : faces)
    faceWidth = std::min(faceWidth, 2.5f * length(face[kRightPupil] - face[kLeftPupil]) / static_cast<float>(factor));
  return {factor, tidied(cut.labels(), expected.beliefs, faceWidth)};
}

}  // namespace kelo::zapt
