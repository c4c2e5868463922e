#include "standins/kelo_bokeh/cut_out.h"

#include <dlib/graph_cuts/find_max_factor_graph_potts.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>

#include "imagelib/filters/guided_filter.h"
#include "standins/kelo_bokeh/blob.h"

namespace kelo::bokeh {
namespace {

constexpr int kLongestSide = 320;  // of the picture that is cut

// Brightness and two colour differences, from 0 to 1, which also fall into the cells of a cube.
class Colors {
 public:
  static constexpr int kSide = 16, kCells = kSide * kSide * kSide;

  explicit Colors(const Field& light) : colors_(size_t{1} * light.width * light.height), cells_(colors_.size()) {
    for (size_t i = 0; i < colors_.size(); ++i) {
      const float* pixel = light.values.data() + 4 * i;
      const float red = std::sqrt(pixel[0]), green = std::sqrt(pixel[1]), blue = std::sqrt(pixel[2]);
      const float luma = 0.3f * red + 0.6f * green + 0.1f * blue;
      // What is dark differs in less.
      const float scale = 0.5f / (luma + 0.15f);
      colors_[i] = {1.15f * luma / (luma + 0.15f), 0.5f + scale * (red - luma), 0.5f + scale * (blue - luma)};
      for (const float value : colors_[i])
        cells_[i] = cells_[i] * kSide + std::clamp(static_cast<int>(value * kSide), 0, kSide - 1);
    }
  }

  size_t size() const { return colors_.size(); }
  int cell(size_t i) const { return cells_[i]; }
  float distance(size_t a, size_t b) const {
    float sum = 0;
    for (int c = 0; c < 3; ++c) sum += (colors_[a][c] - colors_[b][c]) * (colors_[a][c] - colors_[b][c]);
    return sum;
  }

 private:
  std::vector<std::array<float, 3>> colors_;
  std::vector<int> cells_;
};

// Counts of colours, each spread over its neighbours.
std::vector<float> smoothed(std::vector<float> counts) {
  for (int step = 1; step < Colors::kCells; step *= Colors::kSide) {
    const std::vector<float> old = counts;
    for (int i = 0; i < Colors::kCells; ++i) {
      const int place = i / step % Colors::kSide;
      counts[i] = old[i] / 2 + (old[place > 0 ? i - step : i] + old[place < Colors::kSide - 1 ? i + step : i]) / 4;
    }
  }
  return counts;
}

// How much a picture changes from pixel to pixel: what the lens left out of focus changes little.
Field detailOf(const Field& light, Threads threads) {
  Field detail(light.width, light.height, 1);
  const auto luma = [](const float* pixel) { return std::sqrt(pixel[1]); };
  parallelRows(threads, light.height, 1, [&](int first, int end) {
    for (int y = first; y < end; ++y) {
      const float *row = light.row(y), *below = light.row(std::min(y + 1, light.height - 1));
      for (int x = 0; x < light.width; ++x) {
        const float here = luma(row + 4 * x), right = luma(row + 4 * std::min(x + 1, light.width - 1));
        detail.row(y)[x] = (std::abs(right - here) + std::abs(luma(below + 4 * x) - here)) / (here + 0.1f);
      }
    }
  });
  return detail;
}

// How far inside the outline of a head and its shoulders a place is, in widths of the face; negative outside. The face
// stands at the origin.
float insidePerson(float x, float y) {
  const float aside = std::abs(x);
  const float head = 1 - std::hypot(aside / 0.8f, (y + 0.1f) / 1.0f);
  const float shoulders = std::clamp(0.45f + 3 * (y - 0.6f), 0.45f, 1.8f);
  const float body = y > 0.5f ? 2 * (shoulders - aside) : 0.5f * (y - 0.5f) - std::max(aside - 0.45f, 0.0f);
  return std::max(head * 0.75f, body);
}

// `scale` leads from the faces' picture to the field.
Field expectedPeople(std::span<const PersonFace> faces, float scale, int width, int height) {
  Field inside(width, height, 1);
  std::ranges::fill(inside.values, -1.0f);
  for (const PersonFace& face : faces) {
    const float size = static_cast<float>(std::max(face.box.right - face.box.left, 1)) * scale;
    const float middleX = static_cast<float>(face.box.left + face.box.right) / 2 * scale;
    const float middleY = static_cast<float>(face.box.top + face.box.bottom) / 2 * scale;
    const float angle = static_cast<float>(face.roll) * std::numbers::pi_v<float> / 180, sine = std::sin(angle),
                cosine = std::cos(angle);
    for (int y = 0; y < height; ++y)
      for (int x = 0; x < width; ++x) {
        const float right = (static_cast<float>(x) - middleX) / size, down = (static_cast<float>(y) - middleY) / size;
        float& value = inside.row(y)[x];
        value = std::max(value, insidePerson(right * cosine - down * sine, right * sine + down * cosine));
      }
  }
  return inside;
}

// Which pixels are people's: the choice by which colours and edges agree best.
class Cut {
 public:
  using value_type = double;

  Cut(const Colors& colors, const Field& detail, const Field& beliefs)
      : colors_(colors), beliefs_(beliefs), odds_(colors.size()), labels_(colors.size()) {
    for (const float value : detail.values)
      details_.push_back(std::clamp(static_cast<int>(kDetails + 2 * std::log2(value + 1e-6f)), 0, kDetails - 1));
    for (size_t i = 0; i < labels_.size(); ++i) labels_[i] = beliefs.values[i] > 0;
    double sum = 0;
    for (size_t i = 1; i < colors.size(); ++i) sum += colors.distance(i, i - 1);
    sharpness_ = static_cast<double>(colors.size()) / (2 * sum + 1e-6);
  }

  bool isPerson(size_t i) const { return labels_[i] != 0; }
  // Without the scraps that merely have their colours.
  Field people() const {
    std::vector<std::vector<int>> parts;
    std::vector<uint8_t> mask(labels_.begin(), labels_.end());
    for (int i = 0; i < std::ssize(mask); ++i)
      if (mask[i]) parts.push_back(takeBlob(mask, beliefs_.width, i));
    size_t largest = 0;
    for (const auto& part : parts) largest = std::max(largest, part.size());
    Field people(beliefs_.width, beliefs_.height, 1);
    for (const auto& part : parts)
      for (const int place : part) people.values[place] = 10 * part.size() > largest ? 1.0f : 0.0f;
    return people;
  }

  // Learns the colours of both sides and draws the line between them anew.
  void improve() {
    std::vector<float> counts[2] = {std::vector<float>(Colors::kCells), std::vector<float>(Colors::kCells)};
    float total[2] = {1, 1}, details[2][kDetails] = {};
    for (size_t i = 0; i < labels_.size(); ++i) {
      ++details[isPerson(i)][details_[i]];
      ++counts[isPerson(i)][colors_.cell(i)];
      ++total[isPerson(i)];
    }
    constexpr float kUnseen = 0.05f;
    for (auto& count : counts) count = smoothed(count);
    for (size_t i = 0; i < odds_.size(); ++i) {
      const int cell = colors_.cell(i);
      const float person = (counts[1][cell] + kUnseen) / total[1], other = (counts[0][cell] + kUnseen) / total[0];
      const float sharp = (details[1][details_[i]] + 20) / total[1],
                  blurred = (details[0][details_[i]] + 20) / total[0];
      odds_[i] = std::log(person / other) + std::log(sharp / blurred) + beliefs_.values[i];
    }
    dlib::array2d<dlib::node_label> labels;
    dlib::find_max_factor_graph_potts(*this, labels);
    std::copy_n(&labels[0][0], labels_.size(), labels_.begin());
  }

  // What dlib asks: the picture's size, how much a pixel wants to be a person's, and what it costs to part neighbours.
  long nr() const { return beliefs_.height; }
  long nc() const { return beliefs_.width; }
  double factor_value(unsigned long i) const { return odds_[i]; }
  double factor_value_disagreement(unsigned long a, unsigned long b) const {
    constexpr double kEdge = 8, kLength = 0.5;
    const unsigned long apart = a > b ? a - b : b - a;
    if (apart != 1 && apart != static_cast<unsigned long>(nc())) return 0;  // on opposite sides of the picture
    return kEdge * std::exp(-sharpness_ * colors_.distance(a, b)) + kLength;
  }

 private:
  static constexpr int kDetails = 20;

  const Colors& colors_;
  const Field& beliefs_;
  std::vector<int> details_;
  std::vector<float> odds_;
  std::vector<dlib::node_label> labels_;
  double sharpness_;
};

Field reduced(Field field, Threads threads) {
  while (std::max(field.width, field.height) >= 2 * kLongestSide) field = halved(field, threads);
  const int longest = std::max(field.width, field.height);
  if (longest <= kLongestSide) return field;
  const auto shorter = [&](int side) { return std::max(side * kLongestSide / longest, 1); };
  return stretched(field, shorter(field.width), shorter(field.height), threads);
}

// What speaks for a person before anybody looks at colours.
Field beliefsOf(const Field& mask, std::span<const PersonFace> faces, float scale, int width, int height) {
  constexpr float kShape = 3, kMask = 0.3f, kMaskAlone = 2;
  constexpr float kOutside = -0.45f, kInside = 0.8f;  // arms reach beyond any outline
  Field beliefs = expectedPeople(faces, scale, width, height);
  const Field people = stretched(mask, width, height, {});
  for (size_t i = 0; i < beliefs.values.size(); ++i) {
    float& belief = beliefs.values[i];
    const float masked = 2 * people.values[i] - 1;
    belief = faces.empty() ? kMaskAlone * masked : kShape * std::clamp(belief, kOutside, kInside) + kMask * masked;
  }
  return beliefs;
}

// Single hairs and soft edges, by the colours on both sides.
Field softened(const Field& cut, const Field& light, Threads threads) {
  const int width = light.width, height = light.height;
  std::vector<uint8_t> colors(size_t{3} * width * height), matte(size_t{1} * width * height);
  parallelRows(threads, height, 1, [&](int first, int end) {
    std::vector<float> row;
    for (int y = first; y < end; ++y) {
      stretchedRow(cut, y, width, height, row);
      const size_t start = size_t{1} * y * width;
      for (int x = 0; x < width; ++x) {
        matte[start + x] = static_cast<uint8_t>(row[x] * 255 + 0.5f);
        for (int c = 0; c < 3; ++c)
          colors[3 * (start + x) + c] =
              static_cast<uint8_t>(std::sqrt(std::min(light.row(y)[4 * x + c], 1.0f)) * 255 + 0.5f);
      }
    }
  });
  VImage picture = {.u32PixelArrayFormat = kPixelRGB, .i32Width = width, .i32Height = height};
  picture.ppu8Plane[0] = colors.data();
  picture.pi32Pitch[0] = 3 * width;
  const Plane plane = {matte.data(), width, height, width};
  const int radius = std::max(width, height) * 3 / kLongestSide;
  if (radius > 1) (void)fitMatte(threads, picture, plane, plane, {radius, std::max(radius / 4, 1), 0.0002f});

  Field shares(width, height, 1);
  std::ranges::transform(matte, shares.values.begin(), [](uint8_t sample) {
    return std::clamp((static_cast<float>(sample) / 255 - 0.1f) / 0.8f, 0.0f, 1.0f);
  });
  return shares;
}

}  // namespace

Field cutOut(const Field& light, const Field& mask, std::span<const PersonFace> faces, Threads threads) {
  constexpr int kRounds = 4;
  // Noise isn't detail.
  Field medium = light;
  while (std::max(medium.width, medium.height) > 3 * kLongestSide) medium = halved(medium, threads);
  const Field small = reduced(medium, threads);
  const int width = small.width, height = small.height;
  const float scale = static_cast<float>(width) / static_cast<float>(2 * light.width);
  const Field beliefs = beliefsOf(mask, faces, scale, width, height);
  if (std::ranges::none_of(beliefs.values, [](float belief) { return belief > 0; }))
    return Field(light.width, light.height, 1);
  const Colors colors(small);
  // Seen from farther away, so that hair is one thing with the gaps in it.
  const Field detail = halved(halved(reduced(detailOf(medium, threads), threads), threads), threads);
  Cut cut(colors, stretched(detail, width, height, threads), beliefs);
  for (int round = 0; round < kRounds; ++round) cut.improve();
  return softened(cut.people(), light, threads);
}

}  // namespace kelo::bokeh
