/*
 * Makes lists of marks in the coordinates of the standard face and paints them into a portrait's
 * RGB pixels. The lists are constants or follow from index arithmetic, so they are the same in
 * each run. MarkPainter takes its scale and origin from the first face's outline once, when it is
 * made, and maps each mark through them. Painting blends with what is there, so a mark painted
 * twice gets stronger.
 */
#include "testing/skin_marks.h"

#include <algorithm>

#include "face_model/standard_face.h"

namespace kelo::testing {
namespace {

constexpr Colour kPimple = {206, 108, 98}, kPapule = {184, 88, 80}, kScab = {150, 58, 54};
constexpr Colour kFreckle = {196, 148, 112}, kHairTone = {60, 44, 38};

constexpr SkinMark kBlemishes[] = {
    {{150, 110}, 2.0f, kPimple}, {{185, 105}, 3.0f, kPapule}, {{205, 120}, 1.5f, kScab},   {{262, 118}, 4.0f, kPimple},
    {{285, 140}, 2.5f, kPapule}, {{120, 135}, 3.5f, kPimple}, {{170, 140}, 1.8f, kPapule}, {{228, 150}, 2.2f, kPimple},
    {{108, 225}, 2.0f, kPapule}, {{115, 245}, 3.0f, kPimple}, {{140, 245}, 4.5f, kPimple}, {{160, 240}, 1.5f, kScab},
    {{150, 262}, 2.5f, kPapule}, {{120, 280}, 3.5f, kPapule}, {{142, 285}, 1.8f, kPimple}, {{235, 240}, 2.0f, kPimple},
    {{262, 255}, 3.2f, kPapule}, {{282, 240}, 1.6f, kScab},   {{290, 262}, 2.6f, kPimple}, {{262, 275}, 4.0f, kPapule},
    {{278, 305}, 2.0f, kPapule}, {{198, 222}, 1.5f, kPapule}, {{202, 244}, 1.2f, kScab},   {{140, 318}, 2.8f, kPimple},
    {{206, 150}, 2.2f, kPapule}, {{140, 150}, 3.2f, kPimple}, {{190, 130}, 1.8f, kScab},   {{256, 318}, 2.4f, kPapule},
    {{260, 145}, 1.6f, kPimple}, {{108, 264}, 1.4f, kScab}};

}  // namespace

std::span<const SkinMark> blemishes() { return kBlemishes; }

std::vector<SkinMark> freckles() {
  std::vector<SkinMark> marks;
  for (int i = 0; i < 24; ++i) {
    // Odd i give x from 134 to 222, even i from 180 to 268, and y stays within 216 to 227. i = 1
    // lies at (134, 223), i = 2 at (188, 218).
    const auto x = static_cast<float>(i % 2 ? 130 + 4 * i : 180 + 4 * i), y = static_cast<float>(216 + i * 7 % 12);
    marks.push_back({{x, y}, 1.2f, kFreckle, 0.6f});
  }
  return marks;
}

std::vector<SkinMark> stubble() {
  std::vector<SkinMark> marks;
  for (int i = 0; i < 120; ++i) {
    // 37 and 136 share no factor, so all 120 hairs get different columns. i = 1 lies at (169,
    // 355), i = 2 at (206, 354).
    const auto x = static_cast<float>(132 + i * 37 % 136), y = static_cast<float>(332 + i * 23 % 24);
    marks.push_back({{x, y}, 0.5f, kHairTone, 0.8f, 5});
  }
  return marks;
}

MarkPainter::MarkPainter(Portrait& portrait) : pixels_(plane(*portrait.rgb)) {
  // The portrait must have a face, whose outline comes first here.
  const int32_t* points = portrait.outlines().pptOutlines;
  const PointF left = kStandardFace[kContour.first], right = kStandardFace[kContour.end - 1];
  // If the contour's ends lie 100 units apart on the standard face and 50 pixels apart here, the
  // scale is 0.5. Only x is compared, which is why the face must be upright.
  scale_ = static_cast<float>(points[2 * (kContour.end - 1)] - points[0]) / (right.x - left.x);
  // Where the standard face's origin lands. Point 0 is matched with kContour.first, so the contour
  // has to start at 0.
  corner_ = PointF{static_cast<float>(points[0]), static_cast<float>(points[1])} - left * scale_;
}

void MarkPainter::paint(std::span<const SkinMark> marks) const {
  for (const SkinMark& mark : marks) paint(mark);
}

// Full up to two thirds of its width, and softer from there on.
void MarkPainter::paint(const SkinMark& mark) const {
  const PointF centre = centreOf(mark);
  const float size = halfWidthOf(mark);
  const uint8_t colour[] = {mark.colour.red, mark.colour.green, mark.colour.blue};
  // The end is exclusive: middle 10.4 and reach 2 give 8 to 14. For a mark outside the picture the
  // start isn't below the end, and nothing is painted.
  const auto range = [](float middle, float reach, int end) {
    return std::pair(std::max(static_cast<int>(middle - reach), 0),
                     std::min(static_cast<int>(middle + reach) + 2, end));
  };
  // The plane's width counts bytes, three to a pixel.
  const auto [left, right] = range(centre.x, size, pixels_.width / 3);
  const auto [top, bottom] = range(centre.y, size * mark.length, pixels_.height);
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x) {
      const PointF away = {static_cast<float>(x) - centre.x, (static_cast<float>(y) - centre.y) / mark.length};
      // With opacity 0.8, a pixel at five sixths of the half width gets (3 - 2.5) * 0.8 = 0.4.
      const float share = mark.opacity * std::clamp(3 - 3 * length(away) / size, 0.0f, 1.0f);
      for (int i = 0; i < 3; ++i) {
        uint8_t& value = pixels_.row(y)[3 * x + i];
        value = static_cast<uint8_t>(static_cast<float>(value) * (1 - share) + colour[i] * share + 0.5f);
      }
    }
}

}  // namespace kelo::testing
