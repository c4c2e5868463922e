// Both eyes of each face, with the glasses and the folds that are found around them.
#include "engines/face_lrot/eye_regions.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/resize/resize.h"
#include "kelo/face_lrot.h"
#include "testing/portrait_canvas.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

using testing::Colour;

// Draws a square of twice the radius, a fiftieth of the picture's height but at least 4 pixels: a
// tile 1000 high gets 20 by 20. The bounds are those of the view passed in, so a point near or
// beyond a tile's edge can't spill into the neighbouring tile.
void dot(const VImage& picture, int x, int y, Colour colour) {
  const int radius = std::max(picture.i32Height / 100, 2);
  for (int row = std::max(y - radius, 0); row < std::min(y + radius, picture.i32Height); ++row)
    for (int column = std::max(x - radius, 0); column < std::min(x + radius, picture.i32Width); ++column) {
      uint8_t* const pixel = plane(picture).row(row) + 3 * column;
      pixel[0] = colour.red, pixel[1] = colour.green, pixel[2] = colour.blue;
    }
}

// Fills the tile with the surroundings of an eye.
void showEye(const VImage& photo, const Face& face, int eye, const VImage& tile) {
  const int corner = (eye == 0 ? kLeftEye : kRightEye).first;
  const Pixel left = face.points[corner], right = face.points[corner + 6];
  // The part is four times as high as the eye is wide, and its width follows the tile's shape: an
  // eye of 100 in a tile of 900 by 500 gives 720 by 400. The lower bound of 2 keeps the divisions
  // in mark from meeting a zero when both corners coincide.
  const int height = std::clamp(4 * std::abs(right.x - left.x), 2, photo.i32Height);
  const int width = std::clamp(height * tile.i32Width / tile.i32Height, 2, photo.i32Width);
  // Centred between the eye's corners, then pushed back inside the photo if the eye is near its
  // border.
  const int x = std::clamp((left.x + right.x - width) / 2, 0, photo.i32Width - width);
  const int y = std::clamp((left.y + right.y - height) / 2, 0, photo.i32Height - height);
  if (!resizeImage(imagePart(photo, x, y, width, height), tile, kResizeBilinear).ok()) return;
  // Takes points from the photo's coordinates to the tile's. Each axis has its own scale, so the
  // dots still fit when a clamp above has changed the part's proportions.
  const auto mark = [&](const EyeRegions& regions, Colour colour) {
    if (!regions.isAt(eye)) return;
    for (const Pixel point : regions.pointsOf(eye))
      dot(tile, (point.x - x) * tile.i32Width / width, (point.y - y) * tile.i32Height / height, colour);
  };
  mark(face.glasses, face.glasses.labels[eye] == kDarkGlasses ? Colour{255, 150, 0} : Colour{255, 0, 200});
  mark(face.folds, {0, 255, 60});
}

const GalleryRow kEyeRegions("eye_regions", kResult, [](testing::Portrait& portrait, VImage& picture) {
  // Both copies have to be made before the first tile is written, as the tiles overwrite the
  // picture they come from.
  const OwnedImage photo = copyOf(picture), frame = frameOf(picture);
  std::vector<Face> faces = readOutlines(portrait.outlines(), LROT_MAX_FACES);
  if (faces.empty() || !findEyeRegions(*frame, faces).ok()) return;
  // One row of two tiles for each face. The division needs the check for empty faces above, and it
  // rounds down: three faces in 2000 pixels get 666 each, and the last two pixel rows keep the
  // photo.
  const int width = picture.i32Width / 2, height = picture.i32Height / static_cast<int>(faces.size());
  for (int top = 0; const Face& face : faces) {
    for (const int eye : {0, 1}) showEye(*photo, face, eye, imagePart(picture, eye * width, top, width, height));
    top += height;
  }
});

}  // namespace
}  // namespace kelo
