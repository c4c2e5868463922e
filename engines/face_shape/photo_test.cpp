/*
 * Plays short films of a face that moves at most one pixel per frame, shapes each frame anew, and
 * checks that no landmark of the result jumps between two frames.
 */
#include "engines/face_shape/photo.h"

#include <gmock/gmock.h>

#include "engines/face_shape/features/feature.h"
#include "engines/face_shape/testing/faces.h"

namespace kelo {
namespace {

// A preview shapes each frame as a photo of its own.
TEST(ShapePhoto, keepsFacesOfAPreviewSteady) {
  constexpr int kWidth = 1080, kHeight = 1440, kFace = 300, kFrames = 30;
  struct Film {
    const char* what;
    Pixel from, step;
    std::optional<Pixel> neighbour;
    int comes = 0;  // the frame that shows the neighbour first
  };
  ShapeSettings settings;
  // The names refer to the settings themselves. Every feature is at 100 and the background
  // straight, so the grid with its looseness is tested as well.
  for (auto& [levels, fadeFrames, straightBackground] : settings.faces) {
    for (const ShapeFeature& feature : shapeFeatures()) levels.*feature.level = 100;
    straightBackground = true;
  }
  // In 30 frames the second face goes from x = 15 to -14, across the border. In the last film the
  // face rests and the neighbour appears in frame 15.
  for (const auto& [what, from, step, neighbour, comes] :
       {Film{"towards the edge", {390, 1090}, {0, 1}, {}},
        {"over the edge", {15, 500}, {-1, 0}, {}},
        {"away from another head", {480, 500}, {1, 0}, Pixel{100, 500}},
        {"while somebody comes", {200, 300}, {0, 0}, Pixel{700, 900}, kFrames / 2}}) {
    SCOPED_TRACE(what);
    std::vector<PointF> last;
    for (int frame = 0; frame < kFrames; ++frame) {
      std::vector<Face> faces = {faceAt({from.x + frame * step.x, from.y + frame * step.y}, kFace)};
      movePart(faces[0], kMouth, {15, 0});  // a crooked smile, which `symmetric` evens out
      if (neighbour && frame >= comes) faces.push_back(faceAt(*neighbour, kFace));
      std::vector<VRECT> rects;
      for (const Face& face : faces) rects.push_back(boxOf(face.outline()));
      ShapedPhoto photo;
      ASSERT_TRUE(shapePhoto(faces, rects, settings, kWidth, kHeight, {}, photo).ok());
      std::vector<PointF> now;
      for (const Pixel point : faces[0].outline()) now.push_back(photo(placeOf(point)));
      float farthest = 0;
      // The first frame has nothing to compare with, as `last` is still empty.
      for (size_t i = 0; i < last.size(); ++i) farthest = std::max(farthest, length(now[i] - last[i]));
      // The face itself moves by up to 1 pixel, which leaves about 1.5 for changes of its shape.
      EXPECT_LT(farthest, 2.5f) << "in frame " << frame;
      last = now;
    }
  }
}

}  // namespace
}  // namespace kelo
