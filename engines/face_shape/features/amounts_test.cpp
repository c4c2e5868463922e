// Callers have stored levels that they chose by eye: how far each feature moves a face must stay as it is. Here the
// same formulas stand written out point by point, by the numbers of docs/face_points.png.
#include <gmock/gmock.h>

#include <cmath>
#include <numbers>
#include <random>

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/testing/faces.h"
#include "face_model/upright.h"

namespace kelo {
namespace {

using L = ShapeLevels;

double sigmoid(double value) { return 1 / (1 + std::exp(-value)); }

struct Place {
  double x, y;
};

// A face before and after a feature, as it stands upright. Levels go to 150.
struct SlowFace {
  // Points 0 to 151: the outline's 103, the forehead's 15 and the inner ring's 34. Features read
  // from and write to, so what one step moved doesn't change what the next one measures.
  std::vector<Place> from, to;
  ShapeFrame frame;
  double cheeks, thirds, area;
  std::vector<double> sure = {};  // that its parts lie where they are said to

  double aside() const { return std::max(cheeks, 1 / cheeks); }
  double video(double factor) const { return frame.isVideo ? factor : 1; }
  double gap(int a, int b) const { return std::abs(from[a].x - from[b].x); }
  double drop(int a, int b) const { return std::abs(from[a].y - from[b].y); }
  double distance(int a, int b) const { return std::hypot(gap(a, b), drop(a, b)); }
  Place mean(int first, int last) const {
    Place sum = {};
    for (int i = first; i <= last; ++i) sum = {sum.x + from[i].x, sum.y + from[i].y};
    return {sum.x / (last - first + 1), sum.y / (last - first + 1)};
  }
  // A level of 150 goes the whole way, 75 half of it. The result counts from where the point
  // started, so a second move of the same coordinate replaces the first instead of adding to it.
  void moveX(int i, double level, double way) { to[i].x = from[i].x + way * level / 150; }
  void moveY(int i, double level, double way) { to[i].y = from[i].y + way * level / 150; }
  // Shares are parts of the distance to the place; negative ones push points away from it.
  void towards(int i, double level, Place place, double shareX, double shareY) {
    moveX(i, level, (place.x - from[i].x) * shareX);
    moveY(i, level, (place.y - from[i].y) * shareY);
  }

  void thinNose(double level);
  void spreadEyes(double level);
  void shrinkParts(double level, double eyes, double nose, double noseHeight, double mouth, double nosyness);
  double nosyness() const;
};

void smallHead(SlowFace& f, double level) {
  // Beyond 50 only three quarters count: 150 becomes 125.
  level = level > 50 ? 50 + 0.75 * (level - 50) : level;
  const double half = (f.from[74].x - f.from[63].x) / 2;
  // Shifts the centre towards the narrower cheek: with the left one twice as wide, by a quarter of
  // the width between 63 and 74, before the mean with brows and eyes halves that.
  const double aside = f.cheeks > 1 ? half * (1 - 1 / f.cheeks) : half * (f.cheeks - 1);
  const double x = ((f.from[63].x + f.from[74].x) / 2 + aside + f.mean(19, 62).x) / 2;
  const double y = (f.mean(19, 67).y * 49 + f.mean(70, 74).y * 5) / 54;
  // The inner ring follows at half the share of the face.
  for (int i = 0; i < 152; ++i) f.towards(i, level, {x, y}, i < 118 ? 0.1 : 0.05, i < 118 ? 0.1 : 0.05);
}

// Only where the pointed jaw passes between the contour's points: a smooth curve joins these places.
void faceCut(SlowFace& f, double level) {
  level *= 0.7;
  const double lip = 0.15 * ((f.from[76].y + f.from[77].y + f.from[79].y + f.from[80].y) / 4 - f.mean(67, 70).y);
  const Place mouth = f.mean(75, 94);
  for (int i = 75; i < 95; ++i) {
    f.moveX(i, 0.6 * level, 0.15 * (mouth.x - f.from[i].x));
    f.moveY(i, 0.6 * level, 0.15 * (mouth.y - f.from[i].y) - lip);
  }
  for (int i = 63; i < 68; ++i) f.moveX(i, 0.6 * level, 0.15 * f.gap(i, 68));
  for (int i = 70; i < 75; ++i) f.moveX(i, 0.6 * level, -0.15 * f.gap(i, 69));
  const double height = 4 * f.mean(67, 70).y - f.from[63].y - f.from[64].y - f.from[73].y - f.from[74].y;
  for (int i = 65; i < 73; ++i) f.moveY(i, 0.6 * level, -0.15 * 0.042 * height);

  double inward = 0;
  std::vector<Place> jaw;
  for (const auto& [a, b, share] : {std::tuple(1, 2, 0.88), {3, 3, 0.78}, {4, 5, 0.61}, {6, 7, 0.33}})
    for (const bool left : {true, false}) {
      const int i = left ? a : 18 - a, j = left ? b : 18 - b;
      const double now = std::abs((f.from[i].x + f.from[j].x) / 2 - f.from[9].x);
      // Sums how much of its width each place would have to lose. With 95 from cheek to chin, the
      // third place may keep 0.61 * 100 = 61; if it has 80, it adds 19 / 80. Places that are
      // narrow enough add 0.
      inward += std::max(now - share * f.gap(left ? 0 : 18, 9) / 0.95, 0.0) / now;
    }
  // The more a jaw has to go in, the weaker the level: a factor of about 1.42 when nothing is too
  // wide, 0.95 at a sum of 1, and down towards 0.45.
  level = std::min(150.0, level * (1.45 - sigmoid(3.5 * (inward - 1))));
  for (const int i : {3, 9, 15}) {
    // The side of the wider cheek gets a little less: with an aside near 1, about 0.94 against
    // 0.97.
    const double weight = sigmoid(4 * (f.aside() - ((f.cheeks > 1) == (i < 10) ? 0.3 : 0.15)));
    const double move = std::max(f.gap(i, 9) - 0.78 * f.gap(i < 9 ? 0 : 18, 9) / 0.95, 0.0);
    if (i != 9) f.moveX(i, level * weight, i < 9 ? move : -move);
    // Point 9 has no way inwards and rises by its distance to 84 instead. The other two rise by a
    // fifth of what they go in.
    f.moveY(i, level * weight, i == 9 ? -0.4 * f.drop(9, 84) : -0.2 * move);
  }
}

void SlowFace::thinNose(double level) {
  const double side = 0.25 * video(1.2);
  // The wings give way more at low levels: 1.7 times the side's share up to 25, 1.3 times at 75
  // and just the side's share from 112.5 on.
  const double wing = side * (1.7 - std::clamp((level - 25) * 1.2 / 150, 0.0, 0.7));
  for (const int i : {63, 64, 65}) moveX(i, level, side * gap(i, 68));
  for (const int i : {66, 67}) moveX(i, level, wing * gap(i, 68));
  for (const int i : {70, 71}) moveX(i, level, -wing * gap(i, 69));
  for (const int i : {72, 73, 74}) moveX(i, level, -side * gap(i, 69));
}

// One distance for a whole eye keeps its shape. Positive levels move the eyes apart, negative ones
// bring them together with a smaller share.
void SlowFace::spreadEyes(double level) {
  const double share = (level < 0 ? 0.36 : 0.4) * video(1.3);
  for (int i = 39; i < 51; ++i) moveX(i, level, -share * std::abs(mean(63, 65).x - from[45].x));
  for (int i = 51; i < 63; ++i) moveX(i, level, share * std::abs(mean(72, 74).x - from[51].x));
}

void faceThin(SlowFace& f, double level) {
  double width = 0;
  for (int i = 0; i < 9; ++i) width += f.gap(i, 18 - i) / 9;
  const double height = std::abs((f.from[21].y + f.from[32].y) / 2 - f.from[9].y), rr = f.aside();
  // Wide faces take more: when a face is as wide as high, a level of 100 counts as 130, and from
  // 116 on the limit of 150 holds.
  const double wide = std::min(150.0, (width / height + 0.3) * level);
  for (int i = 0; i < 19; ++i) {
    // The side of the narrower cheek, in photos. From an aside of 2 on, both sides move alike
    // again.
    const bool isFar = !f.frame.isVideo && rr < 2 && (f.cheeks > 1 ? i > 9 : i < 9);
    // Divides the move by 0.94 from the front, by 3.2 at an aside of 1.5 and by 4.9 just below 2.
    const double less = isFar ? 5.34 * rr * rr * rr - 25.1 * rr * rr + 41.9 * rr - 21.2 : 1;
    f.moveX(i, wide, (f.from[9].x - f.from[i].x) * (i % 18 == 0 ? 0.0625 : 0.065) * f.video(1.1) / less);
  }
  for (int i = 19; i < 39; ++i) f.moveX(i, wide, (f.from[9].x - f.from[i].x) * 0.041 * f.video(1.1));
  for (int i = 75; i < 95; ++i) f.moveX(i, level, (f.from[9].x - f.from[i].x) * 0.051 * f.video(1.1));
  // Nose and eyes narrow along with the rest. Neither touches a point moved above, so nothing gets
  // overwritten.
  f.thinNose(0.2 * wide);
  f.spreadEyes(-0.29 * wide);
}

double SlowFace::nosyness() const {
  const double nose = (gap(64, 73) + gap(65, 72) + gap(66, 71) + gap(67, 70)) / 4;
  // Runs from 0.8 to 1.8 and gives 1.3 when the nose takes 0.252 of the face's width, as 63 of
  // 250.
  return 0.8 + sigmoid(10 * (5 * nose / ((gap(1, 17) + gap(2, 16) + gap(3, 15)) / 3) - 1.26));
}

void SlowFace::shrinkParts(double level, double eyes, double nose, double noseHeight, double mouth, double broad) {
  const Place centre = mean(0, 117);
  // Small faces move nose and mouth less: 0.8 when the face takes 0.07 of the frame, close to 0.6
  // when it is far smaller and close to 1 when it is larger.
  const double size = 0.6 + 0.4 * sigmoid(100 * (area - 0.07));
  // Broad noses pull harder. Both factors end at 1.3 and are squared below, which makes 1.69 at
  // most.
  const double p = std::clamp(std::pow(broad, 1.6), 1.0, 1.3), j = std::clamp(broad, 1.0, 1.3);
  for (int i = 19; i < 39; ++i) towards(i, level, centre, eyes, 0.8 * eyes);
  for (const int eye : {39, 51})
    for (int i = eye; i < eye + 12; ++i) {
      // Takes the way of the eye's middle for all twelve points, so the eye moves without
      // shrinking.
      moveX(i, level, eyes * (centre.x - mean(eye, eye + 11).x));
      moveY(i, level, 0.8 * eyes * (centre.y - mean(eye, eye + 11).y));
    }
  for (int i = 63; i < 75; ++i) towards(i, level, centre, nose * p * p * size, noseHeight * p * p * size);
  for (int i = 75; i < 95; ++i) towards(i, level, centre, 0.9 * mouth * p * p * size, 0.6 * mouth * j * j * size);
}

void wholeFaceThin(SlowFace& f, double level) {
  const bool video = f.frame.isVideo;
  // Turning weakens the shares; in a video only by its root, and not at all for the inner parts.
  const double rr = f.aside(), fr = video ? std::sqrt(rr) : rr, inner = video ? 1 : rr;
  const double m = 0.05 / fr, a = 0.095 / fr, c = (video ? 0.05 : 0.025) / inner;
  const auto square = [&](int i, int j) { return f.gap(i, j) * f.gap(i, j); };
  const double d1 = f.drop(9, 68), d2 = f.drop(68, 21), u = square(1, 17) + square(2, 16);
  const double tq = std::max(d1, d2) / std::min(d1, d2), wq = u / (2 * square(5, 13));
  const double h2 = std::clamp((3.4 - u / (square(7, 11) + square(6, 12))) * 1.2 + 1, 0.8, 1.0);
  // Blends two sets of shares: close to 1 at low levels, one half at 50 and nearly 0 at 100. The
  // way of a point is therefore not proportional to the level.
  const double w = 1 / (1 + std::exp(level / 5 - 10));
  const bool odd = rr > 1.6 || video || wq >= 1.6 || tq > 1.6;
  const double h = odd ? w : w / 2;
  const double k[] = {(odd ? 1 : 1 - w / 2) * (a + m) / 2, (1 - w) * (m + 2 * a) / 3 + h * (m + 3 * a) / 3,
                      (1 - w) * (m + 3 * a) / 4 + h * (m + 3 * a) / 3, (m + 2 * a) / 3, (1 - w) * a + w * a / h2};
  const Place centre = f.mean(0, 117);
  for (int i = 0; i < 19; ++i) {
    const int place = std::min(i, 18 - i);
    // Counted from either end of the contour: five shares from the table, the fifth once more,
    // then a. Where odd is false, low levels get up to half as much again from the fourth place
    // on.
    const double share = (place < 5 ? k[place] : place == 5 ? k[4] : a) * (place > 2 && !odd ? 1 + 0.5 * w : 1);
    f.towards(i, level, centre, share, place == 9 ? 0.8 * share : share);
  }
  for (int i = 103; i < 118; ++i) {
    const int place = std::min(i - 103, 117 - i);
    const double x = place == 3 ? 0.75 : place == 4 || place == 5 ? 0.5 : 1;
    const double y = place < 3 ? 0.75 : place == 3 ? 0.6 : place < 6 ? 0.5 : 0.8;
    f.towards(i, level, centre, x * m, y * m);
  }
  f.shrinkParts(level, 0.045 / inner, c, 0.75 * c, 0.095 / inner, video || rr >= 2 ? 1 : f.nosyness());
}

void distortCorrect(SlowFace& f, double level) {
  // Only the inner parts move in this feature; the contour stays where it is.
  const double by = f.frame.isVideo ? 1.2 : 1 / f.aside();
  const double nose = f.frame.isVideo ? 0.036 : 0.02 * by;
  f.shrinkParts(level, 0.015 * by, nose, 0.6 * nose, 0.025 * by, f.aside() >= 2 ? 1 : f.nosyness());
}

void bigSmallFace(SlowFace& f, double level) {
  if (f.frame.isVideo) return;
  const double chin = f.from[9].x, middle = (chin + (f.from[8].x + f.from[10].x) / 2) / 2;
  // How the widths of the sides would compare if the left one went in by pull and the right one
  // out by as much; a negative pull swaps the roles.
  const auto leftOverRight = [&](double pull) {
    double left = 0, right = 0;
    for (int i = 2; i < 6; ++i) left += std::abs(f.from[i].x + pull * (chin - f.from[i].x) - middle);
    for (int i = 13; i < 17; ++i) right += std::abs(f.from[i].x - pull * (chin - f.from[i].x) - middle);
    return left / right;
  };
  const double wider = leftOverRight(0) > 1 ? 0.03 : -0.03;
  // Searches in steps of 0.01 for the weakest pull that brings the sides within 2 percent of each
  // other, and gives up at 1.9. The condition tries the factor one step back, so the first test is
  // a pull of 0.
  double factor = 0.01;
  while (factor < 1.9 && std::abs(std::log(leftOverRight((factor - 0.01) * wider))) > std::log(1.02)) factor += 0.01;
  // Sides that are even already still get 0.3 * 0.03 = 0.009.
  const double share = std::max(factor, 0.3) * wider;

  const double brows = (f.from[23].y + f.from[24].y + f.from[29].y + f.from[30].y) / 4;
  const double nose = f.mean(67, 70).y, third = (nose - brows) / (f.mean(8, 10).y - nose);
  // One half is left at an aside of 1.55, and half of that again where the heights above and below
  // the nose differ by a factor of 1.6.
  level *= (1 - sigmoid(6 * (f.aside() - 1.55))) * (1 - sigmoid(6 * (std::max(third, 1 / third) - 1.6)));
  for (int i = 0; i < 118; ++i) {
    const bool isMiddle = i == 9 || i == 78 || i == 89 || i == 93 || i == 110 || (i > 94 && i < 103);
    const bool isRight = (i > 9 && i < 19) || (i > 28 && i < 39) || (i > 50 && i < 63) || (i > 68 && i < 75) ||
                         (i > 78 && i < 85) || (i > 89 && i < 93) || i > 110;
    const bool isEye = i > 38 && i<63, isNose = i> 62 && i < 75;
    const double x = isEye ? f.mean(isRight ? 51 : 39, isRight ? 62 : 50).x : f.from[i].x;
    if (!isMiddle) f.moveX(i, level, (chin - x) * (isRight ? -share : share) * (isNose ? 4 / 3.0 : 1));
  }
}

void shortFace(SlowFace& f, double level) {
  const double cheeks = (f.from[2].y + f.from[16].y) / 2, nose = (f.from[64].y + f.from[73].y) / 2, v = f.video(1.2);
  for (int i = 2; i < 17; ++i) {
    f.moveX(i, level, 0.01 * v * (f.from[i].x - f.from[9].x));
    f.moveY(i, level, -0.07 * v * std::abs(f.from[i].y - cheeks));
  }
  for (int i = 75; i < 95; ++i) f.moveY(i, level, -0.06 * v * std::abs(f.from[i].y - cheeks));
  for (int i = 65; i < 73; ++i) f.moveY(i, level, -0.06 * v * std::abs(f.from[i].y - nose));
}

void eyeBig(SlowFace& f, double level) {
  const bool video = f.frame.isVideo, grid = f.frame.straightBackground;
  const double largest = std::max({f.drop(42, 48), f.gap(39, 45), f.drop(54, 60), f.gap(51, 57)});
  // Long, narrow eyes grow more than round ones: a width of twice the height leaves about 0.5 *
  // 0.31 of the level, 2.8 times the height about 0.74 * 0.5.
  const auto byShape = [&](int outer, int inner, int top, int bottom) {
    const double shape = f.distance(outer, inner) / f.distance(top, bottom);
    return level * std::clamp(sigmoid(1.3 * (shape - 2)), 0.35, 0.75) * sigmoid(shape - 2.8);
  };
  const double own = byShape(39, 45, 42, 48), other = byShape(51, 57, 54, 60);
  // right builds on the new left, so the order counts. Levels of 30 and 60 become 40 and (40 +
  // 120) / 3 = 53.
  const double left = (2 * own + other) / 3, right = (left + 2 * other) / 3;
  for (const int eye : {39, 51}) {
    const bool isLeft = eye == 39;
    const Place centre = f.mean(eye, eye + 11);
    const double height = f.drop(eye + 3, eye + 9), width = f.gap(eye, eye + 6);
    // Brings uneven eyes closer: one twice as high as the other gets 0.5, which squared is a
    // quarter of the growth, while the smaller one gets all of it.
    const double even = std::clamp((isLeft ? f.drop(54, 60) : f.drop(42, 48)) / height, 0.5, 1.0);
    double y = 1.8 * even * even, x;
    // Small faces get more: twice as much at 0.06 of the frame, three times as much from 0.02
    // down.
    if (grid) y *= 1 + 2 * std::clamp((0.1 - f.area) * 12.5, 0.0, 1.0);
    if (!video) y *= (0.2 + 0.8 * sigmoid(0.12 * (largest - 25))) * (1.1 - sigmoid(2 * (width / height - 6)));
    x = grid ? y / 2 : y;
    const int corner = isLeft ? 45 : 51;
    // Less room between eye and nose means less growth sideways. In the same way, the factor for y
    // falls with the room below the brow.
    const double toNose = isLeft ? f.from[63].x - f.from[45].x : f.from[51].x - f.from[74].x;
    x *= 0.4 * sigmoid(20 * (toNose / std::abs(f.from[corner].x - centre.x) - 0.5));
    y *= sigmoid(5 * ((f.from[eye + 3].y - f.from[isLeft ? 26 : 37].y) / (centre.y - f.from[eye + 3].y) - 0.6));

    // Up to a level of 42 in photos, the two directions mix less, 4 to 1 instead of 2 to 1, and
    // the points get shares of their own.
    const bool opens = !video && level <= 42;
    const double bx = opens ? (y + 4 * x) / 5 : (y + 2 * x) / 3, by = opens ? (x + 4 * y) / 5 : (x + 2 * y) / 3;
    for (int k = 0; k < 12; ++k) {
      const bool isCorner = k % 6 == 0, isUpper = k < 6;
      double sx = isCorner ? 0.6 * bx : video ? bx : isUpper ? 0.7 * bx : 1.3 * bx;
      double sy = isCorner ? 0.6 * by : video ? 1.3 * by : isUpper ? 0.7 * by : 1.3 * by;
      if (opens) {
        sx = isCorner ? 0.4 * x : isUpper ? 0.4 * bx : 0.8 * bx;
        sy = isCorner ? 0.4 * y : isUpper ? 0.7 * by : 1.3 * by;
      }
      f.towards(eye + k, isLeft ? left : right, centre, -sx, -sy);
    }
  }
}

void noseLong(SlowFace& f, double level) {
  const double height = std::abs(f.from[64].y + f.from[73].y - f.from[68].y - f.from[69].y) / 2;
  // Points 64 to 73 go down by one amount, or up for negative levels, while 63 and 74 stay.
  for (int i = 64; i < 74; ++i) f.moveY(i, level, (level < 0 ? 0.09 : 0.1) * f.video(1.2) * height);
}

void mouthShape(SlowFace& f, double level) {
  const Place centre = f.mean(75, 94);
  const double jaw = std::abs(f.from[14].x - f.from[4].x + f.from[13].x - f.from[5].x) / 4;
  // A mouth about as wide as half the jaw, which is what jaw holds, spreads up to a fifth less.
  const double wide = 0.22 * (1 - 0.2 * sigmoid(12 * (f.gap(75, 81) / jaw - 0.95)));
  for (int i = 75; i < 95; ++i) {
    double share = wide;
    // The two lists overlap: 82 and 86 are in both and keep 0.6 * 0.7 = 0.42 of the share.
    for (const int lower : {82, 83, 84, 85, 86, 92, 93, 94}) share *= i == lower ? 0.6 : 1;
    for (const int corner : {75, 76, 80, 81, 82, 86, 87, 91}) share *= i == corner ? 0.7 : 1;
    // With level and share both below 0, the mouth shrinks towards its centre, by one share for
    // all of its points.
    if (level < 0)
      f.towards(i, level, centre, -0.2 * f.video(1.2), -0.2 * f.video(1.2));
    else
      f.towards(i, level, centre, -0.9 * share * f.video(1.2), -share * f.video(1.2));
  }
}

void chinLong(SlowFace& f, double level) {
  const double share = (level < 0 ? 0.132 : 0.11) * f.video(1.1), jaw = (f.from[4].y + f.from[14].y) / 2;
  for (int i = 7; i < 12; ++i) {
    f.moveX(i, level, 0.4 * share * (f.from[9].x - f.from[i].x));
    f.moveY(i, level, share * std::abs(f.from[i].y - jaw));
  }
}

void noseHigh(SlowFace& f, double level) {
  const double mean = (f.gap(63, 74) + f.gap(64, 73) + f.gap(65, 72) + f.gap(66, 71)) / 4, rr = f.aside();
  // Eyes set further apart allow more. The limits continue the slope without a jump: 0.1104 * 0.95
  // = 0.10488 and 0.1104 * 1.5 = 0.1656.
  const double q = f.gap(45, 51) / mean - 0.4, k = q < 0.95 ? 0.10488 : q > 1.5 ? 0.1656 : 0.1104 * q;
  const bool leftIsFar = f.cheeks < 1;
  double left = leftIsFar ? 1 : 0.8, right = leftIsFar ? 0.8 : 1, most = (1 + 2.6 * (rr - 1)) * k;
  std::vector<Place> shares = {{0.27, 0.25}, {0.23, 0.2}, {0.23, 0.2}, {0.13, 0.11}};
  if (rr > 1.5) {
    // far reaches 0 at an aside of 2.5 and goes below it beyond, so that the far side then moves
    // the other way in x. The height takes the absolute value and keeps rising.
    const double far = 2 - 4 * sigmoid(0.8 * (rr - 2.5)), near = 0.8 - 0.56 * sigmoid(0.4 * (rr - 5));
    left = leftIsFar ? far : near;
    right = leftIsFar ? near : far;
    most = k * (0.8 - 0.4 * sigmoid(0.8 * (rr - 4)));
    shares = {{1.15, 1.15}, {0.9, 0.9}, {0.9, 0.9}, {0.55, 0.44}};
  }
  for (int i = 0; i < 4; ++i) {
    const double width = f.gap(63 + i, 74 - i) * most;
    f.moveX(63 + i, level, left * shares[i].x * width);
    f.moveY(63 + i, level, -std::abs(left) * shares[i].y * width);
    f.moveX(74 - i, level, -right * shares[i].x * width);
    f.moveY(74 - i, level, -std::abs(right) * shares[i].y * width);
  }
}

void foreHead(SlowFace& f, double level) {
  const double height = std::abs(f.from[110].y - (f.from[104].y + f.from[116].y) / 2);
  // One amount lifts all points but the two at the ends, 103 and 117.
  for (int i = 104; i < 117; ++i) f.moveY(i, level, -0.2 * (level > 0 ? f.video(1.2) : 1) * height);
}

void philtrum(SlowFace& f, double level) {
  const double toNose = (f.from[77].y + f.from[79].y - f.from[68].y - f.from[69].y) / 2;
  const double toChin =
      (f.from[9].y + (f.from[8].y + f.from[10].y) / 2) / 2 - (f.from[84].y + (f.from[83].y + f.from[85].y) / 2) / 2;
  const double way = 0.2 * f.video(1.2) * toNose;
  // A positive level lifts the mouth. A negative one lowers it, at -150 by no more than half the
  // way to the chin, so that the lips don't run into it.
  for (int i = 75; i < 95; ++i) f.moveY(i, level, level > 0 ? -way : -std::min(way, 0.5 * toChin));
}

void cheekbones(SlowFace& f, double level) {
  const double rr = f.aside(), k = 0.07 * f.video(1.2), front = 1 / rr;
  // Fades for the side of the narrower cheek: the cheekbones lose half at an aside of 5, the
  // temples at 2.
  const double bones = sigmoid(30 * (front - 0.2)), temple = bones * sigmoid(20 * (front - 0.5));
  const double turned = rr > 1.6 ? 0.7 + 0.3 / (1 + std::exp(10 * (rr - 2))) : 1;
  const auto soft = [&](int a, int b, int c, int d) {
    const auto slope = [&](int i, int j) { return (f.from[i].y - f.from[j].y) / (f.from[i].x - f.from[j].x); };
    // Softens only faces that are little turned and whose contour takes a second step of more than
    // 1.5 times the first.
    if (rr >= 1.6 || (f.from[c].x - f.from[b].x) / (f.from[b].x - f.from[a].x) <= 1.5) return 1.0;
    const double first = slope(a, b), second = slope(c, d);
    // The angle in degrees between two stretches of the contour, from the tangent of a difference.
    // Around 9 degrees the factor falls from 1 towards 0.8.
    const double bend = std::atan((second - first) / (1 + first * second)) * 180 / std::numbers::pi;
    return 0.8 + 0.2 / (1 + std::exp(5 * (std::abs(bend) - 9)));
  };
  // The weaker side counts for both, so that they stay alike.
  const double cf = std::min(soft(0, 1, 2, 3), soft(18, 17, 16, 15));
  const double chin = (f.from[9].y + (f.from[8].y + f.from[10].y) / 2) / 2;
  const Place shares[] = {{k * turned / 2.5, 0}, {k / 1.5, k / 10}, {k * cf / 1.5, k / 7}, {k * cf / 4, k / 15}};
  for (int i = 0; i < 4; ++i) {
    const Place target = {(f.from[i].x + f.from[18 - i].x) / 2, chin};
    const double left = f.cheeks < 1 ? bones : 1, right = f.cheeks < 1 ? 1 : bones;
    f.towards(i, level, target, left * shares[i].x, left * shares[i].y);
    f.towards(18 - i, level, target, right * shares[i].x, right * shares[i].y);
  }
  const double middle = (f.from[103].x + f.from[117].x) / 2, left = f.cheeks < 1 ? temple : 1,
               right = f.cheeks < 1 ? 1 : temple;
  f.moveX(103, level, left * k / 4 * (middle - f.from[103].x));
  f.moveX(117, level, right * k / 4 * (middle - f.from[117].x));
  f.moveX(104, level, left * k / 10 * (middle - f.from[104].x));
  f.moveX(116, level, right * k / 10 * (middle - f.from[116].x));
}

void symmetric(SlowFace& f, double level) {
  const double rr = f.aside(), toChin = f.drop(9, 68), toBrow = f.drop(68, 21);
  if (f.frame.isVideo || rr >= 1.5 || std::max(toChin, toBrow) / std::min(toChin, toBrow) >= 1.7) return;
  const std::vector<double>& c = f.sure;
  const double axis = f.mean(0, 117).x;

  const double lines =
      level * sigmoid(10 * (std::min({c[0], c[1], c[6], c[7]}) - 0.7)) * std::min(1.1 - sigmoid(10 * (rr - 1.2)), 1.0);
  // Runs inwards from both ends; the middle points, 9 and 110, have no partner and stay.
  for (const auto& [first, last, opposite] : {std::tuple(0, 8, 18), {103, 109, 117}})
    for (int i = first, j = opposite; i <= last; ++i, --j) {
      // x is twice the distance of the pair's middle from the axis. The point further out takes a
      // third of it and the other a fifth: at full strength an x of 30 moves them by 10 and 6 and
      // leaves 14.
      const double x = f.from[i].x + f.from[j].x - 2 * axis, y = f.from[i].y - f.from[j].y;
      f.moveX(i, lines, x > 0 ? -x / 5 : -x / 3);
      f.moveY(i, lines, x > 0 ? -y / 5 : -y / 4);
      f.moveX(j, lines, x > 0 ? -x / 3 : -x / 5);
      f.moveY(j, lines, x > 0 ? y / 4 : y / 5);
    }

  const auto apart = [&](int left, int right) {
    const Place a = f.mean(left, right - 1), b = f.mean(right, 2 * right - left - 1);
    return Place{a.x + b.x - 2 * axis, a.y - b.y};
  };
  const Place brows = apart(19, 29), eyes = apart(39, 51);
  const auto likely = [](double brow, double eye, double size) {
    // Small offsets count almost fully, large ones fade: 0.6 is left when twice the larger offset
    // makes 0.3 of the size.
    return std::min(1.1 - sigmoid(20 * (2 * std::max(std::abs(brow), std::abs(eye)) / size - 0.3)), 1.0);
  };
  // Four confidences decide over a quarter of the level each, and none counts for more than c[1].
  double parts = 0;
  for (const double part : {(c[2] + c[3]) / 2, (c[4] + c[5]) / 2, c[6], c[7]})
    parts += level * sigmoid(10 * (std::min(c[1], part) - 0.6)) / 4;
  parts *= std::min(1.1 - sigmoid(8 * (rr - 1.35)), 1.0) * likely(brows.x, eyes.x, f.gap(19, 0) + f.gap(34, 18));
  const double heights = parts * likely(brows.y, eyes.y, f.drop(26, 22) + f.drop(37, 31));
  for (int i = 19; i < 63; ++i) {
    const Place& way = i < 39 ? brows : eyes;
    f.moveX(i, parts, -way.x / 2);
    // Left and right go half the difference towards each other and meet at one height at full
    // strength, while x shifts both the same way.
    f.moveY(i, heights, i < 29 || (i > 38 && i < 51) ? -way.y / 2 : way.y / 2);
  }
  // Nose and mouth each move as one and reach the axis at full strength.
  for (int i = 63; i < 95; ++i) f.moveX(i, parts, axis - (i < 75 ? f.mean(63, 74) : f.mean(75, 94)).x);
}

struct Feature {
  const char* name;
  float L::*level;
  void (*move)(SlowFace& face, double level);
  enum { kAll, kEyes, kNoseThin, kAlways, kMouthParts, kHead } loses;  // when a face is turned
  bool goesBothWays = false;
};
const Feature kSymmetric = {"symmetric", &L::symmetric, symmetric, Feature::kAlways};
const Feature kFeatures[] = {
    {"smallHead", &L::smallHead, smallHead, Feature::kHead},
    {"faceCut", &L::faceCut, faceCut, Feature::kAll},
    {"faceThin", &L::faceThin, faceThin, Feature::kAll},
    {"wholeFaceThin", &L::wholeFaceThin, wholeFaceThin, Feature::kAll},
    {"distortCorrect", &L::distortCorrect, distortCorrect, Feature::kAll},
    {"bigSmallFace", &L::bigSmallFace, bigSmallFace, Feature::kAll},
    {"shortFace", &L::shortFace, shortFace, Feature::kAll},
    {"eyeBig", &L::eyeBig, eyeBig, Feature::kEyes},
    {"eyeDist", &L::eyeDist, [](SlowFace& f, double level) { f.spreadEyes(level); }, Feature::kEyes, true},
    {"noseThin", &L::noseThin, [](SlowFace& f, double level) { f.thinNose(level); }, Feature::kNoseThin},
    {"noseLong", &L::noseLong, noseLong, Feature::kAll, true},
    {"mouthShape", &L::mouthShape, mouthShape, Feature::kMouthParts, true},
    {"chinLong", &L::chinLong, chinLong, Feature::kAll, true},
    {"noseHigh", &L::noseHigh, noseHigh, Feature::kAlways},
    {"foreHead", &L::foreHead, foreHead, Feature::kAll, true},
    {"philtrum", &L::philtrum, philtrum, Feature::kMouthParts, true},
    {"cheekbones", &L::cheekbones, cheekbones, Feature::kAlways},
    kSymmetric,
};

// What is left of a level on a turned or nodding face.
double shareOf(const Feature& feature, const SlowFace& f) {
  // Follows bearableLevels for faces whose outline is believable and lies well inside the frame,
  // so the test faces have to keep to that.
  const double rr = f.aside(), th = f.thirds;
  const bool video = f.frame.isVideo, grid = f.frame.straightBackground;
  const double loss = video || grid ? 0.2 : 0.4;
  const double byNod = 1 - loss * sigmoid(4.5 * (th - 1.9));
  const double all = std::min(1 - loss * sigmoid(0.4 * (rr - 4)), byNod);
  // What certaintyOf gives when all confidences are 1, about 0.95.
  if (feature.loses == Feature::kHead) return video ? 1 : sigmoid(10 * (1 - 0.7));
  if (feature.loses == Feature::kAlways) return 1;
  if (video) {
    const bool isHeld = feature.loses == Feature::kAll || feature.loses == Feature::kNoseThin;
    return isHeld ? std::min(1.1 * all, 1.0) : 1;
  }
  if (feature.loses == Feature::kEyes) return std::min(1 - loss * sigmoid(0.4 * (rr - 3)), byNod);
  if (feature.loses != Feature::kNoseThin) return all;
  return grid ? std::min(1.1 - 0.7 * sigmoid(2.5 * (rr - 2)), 1 - 0.4 * sigmoid(2.5 * (th - 2))) : 1;
}

double between(Pixel a, Pixel b) { return std::hypot(a.x - b.x, a.y - b.y); }

SlowFace slowFaceOf(const Face& face, const Deformation& mesh, const ShapeFrame& frame) {
  const auto& p = face.points;
  const Pixel brows = {(p[22].x + p[31].x) / 2, (p[22].y + p[31].y) / 2};
  const Pixel nose = {(p[68].x + p[69].x) / 2, (p[68].y + p[69].y) / 2};
  const VRECT box = boxOf(face.outline());
  SlowFace slow = {.frame = frame,
                   .cheeks = between(p[3], p[66]) / between(p[15], p[71]),
                   .thirds = between(brows, nose) / between(nose, p[kChin]),
                   .area = 1.0 * widthOf(box) * heightOf(box) / (frame.width * frame.height)};
  const Upright upright(outlineOf(face));
  // Starts from the mesh's own points, turned upright, so that only the moves are compared and not
  // how forehead and ring are laid out.
  for (int i = 0; i < kInnerRing.end; ++i) slow.from.push_back({upright(mesh.from[i]).x, upright(mesh.from[i]).y});
  slow.to = slow.from;
  for (int part = 0; part < 8; ++part) slow.sure.push_back(face.confidence(part));
  return slow;
}

void expectAmount(const Feature& feature, float level, const Face& face, const ShapeFrame& frame) {
  const Deformation fast = reshaped(face, feature.level, level, frame);
  SlowFace slow = slowFaceOf(face, fast, frame);
  // The formulas get the weakened level, while reshaped got the plain one and is expected to
  // weaken it by itself.
  feature.move(slow, level * shareOf(feature, slow));
  const Upright upright(outlineOf(face));
  double most = 0, worst = 0;
  int where = 0;
  for (int i = 0; i < kInnerRing.end; ++i) {
    const bool isCarried = i == 87 || i == 91 || (i >= kInnerLip.end && i < kFacePoints);
    // Of a cut jaw only 3, 9 and 15 have a written-out place; the contour's other points lie on
    // the curve.
    const bool isOnCurve = feature.level == &L::faceCut && i < kContour.end && i % 6 != 3;
    if (isCarried || isOnCurve) continue;
    most = std::max(most, std::hypot(slow.to[i].x - slow.from[i].x, slow.to[i].y - slow.from[i].y));
    const PointF place = upright(fast.to[i]);
    const double off = std::hypot(place.x - slow.to[i].x, place.y - slow.to[i].y);
    if (off > worst) worst = off, where = i;
  }
  // Allows 2 percent of the feature's longest move plus 0.05: 0.85 for a move of 40.
  EXPECT_LE(worst, 0.02 * most + 0.05) << feature.name << " " << level << ", point " << where << ", of " << most
                                       << ", video " << frame.isVideo << ", grid " << frame.straightBackground;
}

TEST(Amounts, areThoseThatLevelsWereStoredFor) {
  // Makes 36 pairs of frame and face with 84 checks each: 12 features at the 4 positive levels and
  // 6 features at all 6.
  for (const ShapeFrame& frame : {kPhoto, kGridPhoto, kVideo})
    for (const float size : {0.2f, 0.5f, 1.0f})
      for (const int degrees : {-15, -3, 3, 15}) {
        SCOPED_TRACE(std::to_string(degrees) + " degrees, size " + std::to_string(size));
        Face face = turnedFace(static_cast<float>(degrees));
        for (Pixel& point : face.points)
          point = pixelOf(PointF{2000, 1500} + (placeOf(point) - PointF{2000, 1300}) * size);
        for (const Feature& feature : kFeatures)
          for (const float level : {25.0f, 60.0f, 100.0f, 150.0f, -60.0f, -150.0f})
            if (level > 0 || feature.goesBothWays) expectAmount(feature, level, face, frame);
      }
}

// Turned heads and doubtful outlines look uneven as well.
TEST(Amounts, ofSymmetryDependOnWhatIsSure) {
  // The same seed gives the same 300 faces on each run. The plain remainder keeps them equal
  // between standard libraries too, whose distributions may differ.
  std::mt19937 random(1);
  const auto upTo = [&](int most) { return static_cast<int>(random() % (most + 1)); };
  for (int round = 0; round < 300; ++round) {
    Face face = turnedFace(static_cast<float>(upTo(60) - 30));
    for (const PointRange& part : {PointRange{1, 8}, kLeftBrow, kRightEye, kNose, kMouth}) {
      const int most = upTo(40);
      movePart(face, part, {upTo(2 * most) - most, upTo(2 * most) - most});
    }
    movePart(face, {6, 13}, {0, upTo(200)});  // as seen from above or below
    face.confidences.count = 10;
    // Lies between 0.5 and 1 and so on both sides of 0.6 and 0.7, where the fades of symmetric
    // have their middles.
    for (float& confidence : face.confidences) confidence = 1 - 0.01f * static_cast<float>(upTo(50));
    SCOPED_TRACE("round " + std::to_string(round));
    for (const float level : {5.0f, 25.0f, 100.0f}) expectAmount(kSymmetric, level, face, kGridPhoto);
  }
}

}  // namespace
}  // namespace kelo
