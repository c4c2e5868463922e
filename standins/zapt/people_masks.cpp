/*
 * Finds where people, their skin and their hair are, by weighing where a face's outline lets each
 * class be expected against the colours that the class turns out to have. With faces, findPeople
 * takes a cut of the people, refines it to the frame's size as the matte, and lets a shrunken copy
 * of it restrain the classes before their colours are learned. Without faces, the same classifier
 * parts a thing in the middle from its surroundings. expectPeople goes by the expectation alone,
 * and followHair uses a finished people mask to move an outline's hair points.
 */
#include "standins/zapt/people_masks.h"

#include <algorithm>
#include <cmath>

#include "standins/common/edge_filter.h"
#include "standins/zapt/person_cut.h"

namespace kelo::zapt {
namespace {

constexpr int kLongestSide = 512;      // of found masks
constexpr int kLongestExpected = 256;  // of masks without a picture behind them

// The background comes after the classes of a person, so a loop that stops at kBackground touches
// just those.
enum PersonClass { kSkin, kHair, kClothes, kBackground, kPersonClasses };

// Rises straight from 0 at from to 1 at to: ramp(130, 90, 170) is 0.5. The two ends must differ,
// as their difference is the divisor.
float ramp(float value, float from, float to) { return std::clamp((value - from) / (to - from), 0.0f, 1.0f); }

// How likely each class is at a place around a face, in the standard face's own pixels.
std::array<float, kPersonClasses> expectedAt(PointF p) {
  // One distance serves both sides, as the standard face is symmetric about x = 200. For face and
  // head, 1 is the rim of an ellipse: at (200, 390), face is 150 / 150 = 1.
  const float aside = std::abs(p.x - 200);
  const float face = length({aside / 112, (p.y - 240) / 150});
  const float head = length({aside / 200, (p.y - 200) / 220});
  const float fringe = 1 - ramp(p.y, 90, 170);
  const float besideJaw = ramp(p.y, 290, 350);
  const float belowChin = ramp(p.y, 350, 390);
  // Shoulders fall from the neck.
  const float belowShoulders = ramp(p.y - 0.35f * std::max(aside - 80, 0.0f), 380, 460);

  const float faceSkin = (1 - ramp(face, 0.85f, 1.1f)) * (1 - 0.7f * fringe);
  // The neck widens into the collar's opening.
  const float neck = 70 + 0.7f * std::max(p.y - 410, 0.0f);
  const float neckSkin = p.y > 330 && p.y < 520 ? 0.5f * (1 - ramp(aside, neck, 1.5f * neck)) : 0;
  // Hair lies within the head but outside the face, except that the fringe lets it cover the
  // forehead. From y = 350 down, beside the jaw, a fifth of it is left.
  const float hair = (1 - ramp(head, 0.7f, 1.2f)) * std::max(ramp(face, 0.7f, 1), fringe) * (1 - 0.8f * besideJaw);
  const float clothes =
      std::max(belowShoulders * (1 - ramp(aside, 265, 430)), 0.9f * belowChin * (1 - ramp(aside, 115, 165)));
  // The background starts at the rim of the face, not of the head, so around a head it competes
  // with hair and colours must decide. Where clothes are certain, a twentieth of it remains.
  const float background = ramp(face, 0.95f, 1.25f) * (1 - 0.95f * clothes);
  // Nothing is impossible: bare arms, long hair, a scarf.
  return {std::max({faceSkin, neckSkin, 0.02f}), std::max(hair, 0.005f), std::max(clothes, 0.002f),
          std::max(background, 0.002f)};
}

std::vector<Map> expectedAround(const std::vector<OutlinePoints>& faces, const UprightView& view, int width,
                                int height) {
  std::vector<Map> expected(kPersonClasses, Map(width, height));
  // Each face can lower this but not raise it, so it has to start at the most it can be.
  std::ranges::fill(expected[kBackground].values, 1.0f);
  const PointF scale = {static_cast<float>(view.width()) / static_cast<float>(width),
                        static_cast<float>(view.height()) / static_cast<float>(height)};
  for (const OutlinePoints& face : faces) {
    const Similarity toStandard = toStandardFace(face);
    size_t i = 0;
    for (int y = 0; y < height; ++y) {
      for (int x = 0; x < width; ++x, ++i) {
        // Half a cell is added to look from the cell's middle: if the view is twice as wide as the
        // map, cell 0 is judged at x = 1.
        const auto here = expectedAt(
            toStandard({(static_cast<float>(x) + 0.5f) * scale.x, (static_cast<float>(y) + 0.5f) * scale.y}));
        // Each class of a person takes the strongest claim of any face and the background the
        // weakest, so one face can't wipe out what another one claims.
        for (int c = 0; c < kBackground; ++c) expected[c][i] = std::max(expected[c][i], here[c]);
        expected[kBackground][i] = std::min(expected[kBackground][i], here[kBackground]);
      }
    }
  }
  return expected;
}

// Things are expected in the middle.
std::vector<Map> expectedInMiddle(int width, int height) {
  std::vector<Map> expected(2, Map(width, height));
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      // Runs from -1 to 1 along each side, so the middle has distance 0, the middle of an edge
      // about 1 and a corner about 1.41, where the thing is down to its floor of 0.02.
      const float fromMiddle = length({2 * static_cast<float>(x) / static_cast<float>(width) - 1,
                                       2 * static_cast<float>(y) / static_cast<float>(height) - 1});
      const size_t i = size_t{1} * y * width + x;
      expected[0][i] = std::max(1 - ramp(fromMiddle, 0.2f, 1.1f), 0.02f);
      expected[1][i] = std::max(ramp(fromMiddle, 0.2f, 1.1f), 0.02f);
    }
  }
  return expected;
}

// The picture that masks are found in.
struct Picture {
  Map luma;                      // 0 to 1
  std::vector<uint16_t> colour;  // cells of the colour space

  static constexpr int kColours = 16 * 16 * 16;
};

int meanOfBlock(const ConstPlane& plane, int x, int y, int size) {
  return sumOfBlock(plane, x, y, size) / (size * size);
}

Picture reduced(const UprightFrame& frame, int factor) {
  // Colour differences of real things keep to the middle half of their range.
  const auto cellOf = [](int difference) { return std::clamp((difference - 64) / 8, 0, 15); };
  // Pixels at the right and bottom that don't fill a block are left out.
  Picture picture = {Map(frame.luma().width / factor, frame.luma().height / factor), {}};
  for (int y = 0; y < picture.luma.height; ++y) {
    for (int x = 0; x < picture.luma.width; ++x) {
      const int luma = meanOfBlock(frame.luma(), x, y, factor);
      // colour gains one entry per pixel, so its size is the index of the present pixel until the
      // push below.
      picture.luma[picture.colour.size()] = static_cast<float>(luma) / 255;
      // Packs 16 steps each of luma, blue and red into one number below kColours: luma 200, blue
      // 128 and red 150 give 12 * 256 + 8 * 16 + 10 = 3210.
      picture.colour.push_back(static_cast<uint16_t>(luma / 16 * 256 +
                                                     cellOf(meanOfBlock(frame.blue(), x, y, factor)) * 16 +
                                                     cellOf(meanOfBlock(frame.red(), x, y, factor))));
    }
  }
  return picture;
}

// Weighs where each class is expected by the colours that it turns out to have. The classes of a pixel sum to 1.
std::vector<Map> classify(const Picture& picture, const std::vector<Map>& expected) {
  constexpr int kRounds = 3;
  constexpr float kUnseen = 0.02f;  // pixels that every colour is taken to have had
  const standins::EdgeFilter smooth(picture.luma, std::max(picture.luma.width, picture.luma.height) / 100 + 1, 0.0004f);
  // The first round learns colours from the expectation alone, later ones from the result of the
  // round before.
  std::vector<Map> likely = expected;
  for (int round = 0; round < kRounds; ++round) {
    Map sum(picture.luma.width, picture.luma.height);
    for (size_t c = 0; c < likely.size(); ++c) {
      // The small start lets a colour that a class has not had yet stay possible for it. It also
      // keeps sum above 0, by which the shares are divided, as long as no expectation is 0.
      std::vector<float> colours(Picture::kColours, kUnseen);
      float total = kUnseen * Picture::kColours;
      for (size_t i = 0; i < sum.size(); ++i) {
        colours[picture.colour[i]] += likely[c][i];
        total += likely[c][i];
      }
      // Between counts, which favour large classes, and densities, which give small ones what lies around them.
      for (float& share : colours) share /= std::sqrt(total);
      for (size_t i = 0; i < sum.size(); ++i) {
        // Starts from expected again, not from the last result, so the expectation weighs in once
        // however many rounds there are.
        likely[c][i] = expected[c][i] * colours[picture.colour[i]];
        sum[i] += likely[c][i];
      }
    }
    for (Map& map : likely) {
      for (size_t i = 0; i < sum.size(); ++i) map[i] /= sum[i];
      map = smooth(map);
      // Smoothing may overshoot, and a negative share would be taken off the colour counts of the
      // next round.
      for (float& value : map.values) value = std::clamp(value, 0.0f, 1.0f);
    }
  }
  return likely;
}

Mask toMask(const Map& map) {
  Mask mask(map.width, map.height);
  // Doubtful values spread over the whole range while clear ones saturate: 0.2 and less give 0,
  // 0.65 gives 191, and 0.8 and more give 255.
  std::ranges::transform(map.values, mask.samples.begin(),
                         [](float value) { return static_cast<uint8_t>(ramp(value, 0.2f, 0.8f) * 255 + 0.5f); });
  return mask;
}

// The map at the frame's own size, drawn to the edges that only show there.
Map refined(const Map& map, const UprightFrame& frame, int factor) {
  const ConstPlane luma = frame.luma();
  Map guide(luma.width, luma.height), enlarged(luma.width, luma.height);
  for (int y = 0; y < luma.height; ++y) {
    // Pixels beyond the last whole block borrow the last row or column: 1030 pixels at factor 3
    // make 343 columns, and pixel 1029 would otherwise ask for column 343.
    const size_t row = size_t{1} * std::min(y / factor, map.height - 1) * map.width;
    for (int x = 0; x < luma.width; ++x) {
      const size_t i = size_t{1} * y * luma.width + x;
      guide[i] = static_cast<float>(luma.row(y)[x]) / 255;
      enlarged[i] = map[row + std::min(x / factor, map.width - 1)];
    }
  }
  return standins::EdgeFilter(std::move(guide), 2 * factor, 0.0004f)(enlarged);
}

// Drops incomplete blocks just as reduced does, so the result matches the picture cell for cell at
// the same factor.
Map shrunk(const Map& map, int factor) {
  Map small(map.width / factor, map.height / factor);
  for (int y = 0; y < small.height * factor; ++y)
    for (int x = 0; x < small.width * factor; ++x)
      small[size_t{1} * (y / factor) * small.width + x / factor] += map[size_t{1} * y * map.width + x];
  for (float& value : small.values) value /= static_cast<float>(factor * factor);
  return small;
}

}  // namespace

PeopleMasks findPeople(const UprightFrame& frame, const std::vector<OutlinePoints>& faces) {
  const int longest = std::max(frame.view().width(), frame.view().height());
  // Rounds up so that the longest side fits: 1920 gives 1919 / 512 + 1 = 4 and a map of 480, while
  // 512 gives 1. The shorter side caps it, or a very narrow frame would be reduced to nothing.
  const int factor = std::min((longest - 1) / kLongestSide + 1, std::min(frame.view().width(), frame.view().height()));
  const Picture picture = reduced(frame, factor);
  const int width = picture.luma.width, height = picture.luma.height;
  if (faces.empty()) {
    const Map thing = classify(picture, expectedInMiddle(width, height))[0];
    // Skin and hair are empty without a face, but keep the size of the first mask.
    return {toMask(thing), toMask(Map(width, height)), toMask(Map(width, height)),
            toMask(refined(thing, frame, factor))};
  }
  const PersonCut cut = cutPeople(frame, faces);
  // The cut has a factor of its own, so it goes up to the frame's size before it comes down to the
  // picture's.
  const Map matte = refined(cut.people, frame, cut.factor);
  const Map people = shrunk(matte, factor);
  std::vector<Map> expected = expectedAround(faces, frame.view(), width, height);
  // The cut favours its side without deciding alone: at least a hundredth of each expectation
  // remains for the colours to work on.
  for (int c = 0; c < kPersonClasses; ++c)
    for (size_t i = 0; i < people.size(); ++i)
      expected[c][i] *= std::clamp(c == kBackground ? 1 - people[i] : people[i], 0.01f, 1.0f);
  const std::vector<Map> found = classify(picture, expected);
  return {toMask(people), toMask(found[kSkin]), toMask(found[kHair]), toMask(matte)};
}

PeopleMasks expectPeople(const UprightView& view, const std::vector<OutlinePoints>& faces) {
  const int longest = std::max(view.width(), view.height());
  // Shrinks large views and leaves small ones as they are: 1920 x 1080 becomes 256 x 144, and 200
  // x 100 stays. A side keeps at least one cell.
  const auto reducedSide = [&](int side) { return std::max(side * std::min(kLongestExpected, longest) / longest, 1); };
  const int width = reducedSide(view.width()), height = reducedSide(view.height());
  if (faces.empty()) {
    const Mask thing = toMask(expectedInMiddle(width, height)[0]);
    return {thing, toMask(Map(width, height)), toMask(Map(width, height)), thing};
  }
  std::vector<Map> expected = expectedAround(faces, view, width, height);
  for (size_t i = 0; i < expected[0].size(); ++i) {
    expected[kBackground][i] /= 2;  // no colour can tell where hair and shoulders end
    const float sum = expected[kSkin][i] + expected[kHair][i] + expected[kClothes][i] + expected[kBackground][i];
    for (Map& map : expected) map[i] /= sum;
    // From here on this map holds the people: 1 less the background's share is the sum of the
    // other three. It has to follow the division, which needs the background itself.
    expected[kBackground][i] = 1 - expected[kBackground][i];
  }
  const Mask people = toMask(expected[kBackground]);
  return {people, toMask(expected[kSkin]), toMask(expected[kHair]), people};
}

void followHair(const Mask& people, const UprightView& view, OutlinePoints& outline) {
  const PointF scale = {static_cast<float>(people.width) / static_cast<float>(view.width()),
                        static_cast<float>(people.height) / static_cast<float>(view.height())};
  const auto isPerson = [&](PointF place) {
    // A plain cast would round -0.4 to 0 and take a place just outside for one inside. Places
    // outside count as nobody, which ends the walk below at the border.
    const auto x = static_cast<int>(std::floor(place.x * scale.x)), y = static_cast<int>(std::floor(place.y * scale.y));
    return x >= 0 && y >= 0 && x < people.width && y < people.height && people.plane().row(y)[x] >= 128;
  };
  const PointF middle = (outline[kHairEdge.first] + outline[kHairEdge.end - 1]) * 0.5f;
  std::array<float, kHairEdge.end - kHairEdge.first> reach;
  for (size_t i = 0; i < reach.size(); ++i) {
    const PointF way = outline[kHairEdge.first + i] - middle;
    // Walks outwards in steps of 0.02 of the point's distance until the person ends or about 1.5
    // is reached. If the first place is already off the person, the point is drawn in to 0.85.
    for (reach[i] = 0.85f; reach[i] < 1.5f && isPerson(middle + way * reach[i]);) reach[i] += 0.02f;
  }
  // Points move in a pass of their own, after all reaches were measured from the unmoved outline.
  for (size_t i = 0; i < reach.size(); ++i) {
    // The median with its neighbours leaves out a stray lock or a hole.
    const float a = reach[i ? i - 1 : i], b = reach[i], c = reach[std::min(i + 1, reach.size() - 1)];
    // Reaches of 1, 1.5 and 1.04 give 1.04. The first and last point stand in for their missing
    // neighbour and so keep their own reach.
    const float steady = std::max(std::min(a, b), std::min(std::max(a, b), c));
    PointF& point = outline[kHairEdge.first + i];
    point = middle + (point - middle) * steady;
  }
}

}  // namespace kelo::zapt
