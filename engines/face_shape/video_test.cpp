/*
 * Feeds VideoShaper made-up videos, frame by frame, and checks how outlines follow faces, how
 * levels fade in and when a change is reported. Each test keeps its shapers from frame to frame,
 * since a result depends on the frames before it. Outlines are read from faces() and moves from
 * the deformations that next() returns.
 */
#include "engines/face_shape/video.h"

#include <gmock/gmock.h>

#include <random>

#include "engines/face_shape/testing/faces.h"

namespace kelo {
namespace {

// At this width follow() has a scale of 1, so its limits of 4 and 15 are plain pixels here.
constexpr int kWidth = 1080, kHeight = 1920;

ShapeSettings thinFaces(float level) {
  ShapeSettings settings;
  for (auto& face : settings.faces) face.levels.faceThin = level;
  return settings;
}

Face faceAt(int x, int y) {
  Face face = standardFace({2 * x, 2 * y});
  for (Pixel& point : face.points) point = {point.x / 2, point.y / 2};
  return face;
}

float thinning(const std::vector<Deformation>& frame, int face = 0) { return moveOf(frame.at(face), 4).x; }

TEST(VideoShaper, fadesIn) {
  VideoShaper fading(true), atOnce(false);
  std::vector<float> moves;
  for (int frame = 0; frame < 30; ++frame) {
    moves.push_back(thinning(fading.next(std::vector{faceAt(200, 400)}, thinFaces(100), kWidth, kHeight)));
    // Expects a fade of 20 frames: frame 0 has share 0, frame 5 a quarter and frame 20 all. The
    // last change is the step from 19/20 to 1, in frame 20.
    EXPECT_EQ(fading.hasChanged(), frame <= 20) << frame;
  }
  EXPECT_EQ(moves[0], 0);
  EXPECT_NEAR(moves[5], moves[20] / 4, 0.01f);
  EXPECT_GT(moves[20], 5);
  EXPECT_EQ(moves[29], moves[20]);
  EXPECT_NEAR(thinning(atOnce.next(std::vector{faceAt(200, 400)}, thinFaces(100), kWidth, kHeight)), moves[20], 1e-3f);
}

TEST(VideoShaper, keepsAStillFaceStill) {
  VideoShaper shaper(false);
  std::mt19937 random(1);
  std::vector<PointF> first;
  for (int frame = 0; frame < 30; ++frame) {
    Face face = faceAt(200, 400);
    // The search for landmarks is never steady.
    if (frame > 0)
      for (Pixel& point : face.points) {
        // Each axis is off by 2 at most, so the mean motion can't exceed 4, up to which follow()
        // leaves an outline where it was. Frame 0 has no noise and sets that place.
        point.x += static_cast<int>(random() % 5) - 2;
        point.y += static_cast<int>(random() % 5) - 2;
      }
    const std::vector<PointF> now = shaper.next(std::vector{face}, thinFaces(100), kWidth, kHeight)[0].to;
    if (frame == 0) first = now;
    for (int i = 0; i < kShapePoints; ++i) EXPECT_EQ(length(now[i] - first[i]), 0) << i << " in frame " << frame;
  }
}

TEST(VideoShaper, followsAFaceAtAnySpeed) {
  for (int speed = 1; speed <= 40; ++speed) {
    VideoShaper shaper(false);
    int last = 0;
    for (int frame = 0; frame < 30; ++frame) {
      const Face face = faceAt(speed * frame - 100, 400);
      shaper.next(std::vector{face}, thinFaces(100), kWidth, kHeight);
      const int behind = face.points[kChin].x - shaper.faces()[0].face.points[kChin].x;
      EXPECT_GE(behind, 0) << frame << " at speed " << speed;
      EXPECT_LE(behind, speed < 15 ? 4 : 0) << frame << " at speed " << speed;
      // The lag needs a few frames to settle. At speed 5 it nears 2.67: the motion is then 7.67,
      // of which 4 * (15 - 7.67) / 11 = 2.67 is left.
      if (frame > 5) {
        EXPECT_EQ(behind, last) << "it swings in frame " << frame << " at speed " << speed;
      }
      last = behind;
    }
  }
}

TEST(VideoShaper, doesNotShakeWhileAFaceGetsFaster) {
  VideoShaper shaper(false);
  float x = 0, speed = 0;
  int last = 0, lastStep = 0;
  for (int frame = 0; frame < 60; ++frame) {
    speed = std::min(speed + 0.5f, 9.0f);
    x += speed;
    shaper.next(std::vector{faceAt(static_cast<int>(x), 400)}, thinFaces(100), kWidth, kHeight);
    const int now = shaper.faces()[0].face.points[kChin].x, step = now - last;
    // Frame 2 is the first with two real steps to compare, as frame 0 measures its step from zero.
    if (frame > 1) {
      EXPECT_LE(std::abs(step - lastStep), 3) << frame;
    }
    last = now;
    lastStep = step;
  }
}

TEST(VideoShaper, takesFacesAsTheyComeAndGo) {
  VideoShaper shaper(false);
  ShapeSettings settings = thinFaces(0);
  settings.faces[1].levels.faceThin = 100;
  const Face left = faceAt(-100, 400), right = faceAt(400, 400), elsewhere = faceAt(300, 900);
  EXPECT_EQ(shaper.next(std::vector{left, right}, settings, kWidth, kHeight).size(), 2);
  const std::vector<Deformation> alone = shaper.next(std::vector{Face(), right}, settings, kWidth, kHeight);
  ASSERT_EQ(alone.size(), 1);
  EXPECT_GT(thinning(alone), 5) << "a face keeps its level when another one leaves";
  // Levels belong to places in the list, so a face that leaves changes none of them.
  EXPECT_FALSE(shaper.hasChanged());
  // Whoever comes back is where they are now.
  shaper.next(std::vector{elsewhere, right}, settings, kWidth, kHeight);
  EXPECT_EQ(shaper.faces()[0].face.points[kChin], elsewhere.points[kChin]);
  settings.faces[0].levels.noseHigh = 1;
  shaper.next(std::vector{elsewhere, right}, settings, kWidth, kHeight);
  EXPECT_TRUE(shaper.hasChanged());
  shaper.next(std::vector{elsewhere, right}, settings, kHeight, kWidth);
  EXPECT_TRUE(shaper.hasChanged());
}

// Some renderers take a mesh only when something has changed.
TEST(VideoShaper, tellsOfNewFaces) {
  VideoShaper fading(true), atOnce(false);
  for (int frame = 0; frame < 100; ++frame) {
    const bool isThere = frame >= 40 && (frame < 55 || frame >= 70);
    const std::vector faces = {faceAt(-100, 400), isThere ? faceAt(400, 400) : Face()};
    fading.next(faces, thinFaces(100), kWidth, kHeight);
    // The second face is new for 20 frames in which it is seen: 15 from frame 40 on, and the other
    // 5 from frame 70 to 74. Its absence doesn't start the count again, so without fading only
    // frame 40 reports it.
    EXPECT_EQ(fading.hasChanged(), frame <= 20 || (isThere && frame < 75)) << frame;
    atOnce.next(faces, thinFaces(100), kWidth, kHeight);
    EXPECT_EQ(atOnce.hasChanged(), frame == 0 || frame == 40) << frame;
  }
}

}  // namespace
}  // namespace kelo
