// What the vision library finds in the picture, and in one of several people made from it.
#include <algorithm>
#include <cmath>

#include "face_model/standard_face.h"
#include "standins/zapt/caller.h"
#include "tools/gallery/gallery.h"
#include "tools/overlay.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// A view of the mask's first plane without a copy, so the mask must outlive it.
ConstPlane samples(const VImageF& mask) { return {mask.data[0], mask.width, mask.height, mask.stride[0]}; }

// Rounds the points to whole pixels, since VOUTLINES holds integers, and passes them on as the
// outlines of a single face.
void drawOutline(const VImage& picture, const ZAPTOutline& outline) {
  std::vector<int32_t> points;
  for (int i = 0; i < kFacePoints; ++i)
    for (const float coordinate : {outline.points[i].x, outline.points[i].y})
      points.push_back(static_cast<int32_t>(std::lround(coordinate)));
  drawOutlines(picture, {.pptOutlines = points.data(), .iOutlineNumOneFace = kFacePoints, .iFacesNum = 1});
}

void drawWhatIsSeen(const VImage& picture) {
  // The library looks at this copy, so the tints painted below can't change what it finds.
  const OwnedImage seen = copyOf(picture);
  zapt::Caller caller;
  // Has to come before the questions below, which are about this picture.
  caller.show(*seen);
  const std::vector<VRECT> faces = caller.boxes(kZAPTObjectFace);
  tint(picture, samples(caller.portraitMask(kZAPTPortraitBody)->mask), {0, 60, 255});  // all but people
  tint(picture, samples(caller.portraitMask(kZAPTPortraitHair)->mask), {255, 200, 0});
  tint(picture, samples(caller.portraitMask(kZAPTPortraitSkin)->mask), {0, 255, 90});
  const ZAPTOutlines* outlines = caller.outlines(faces);
  // The lips need box and points of each face together. Outline i belongs to box i, and an entry
  // borrows the outline's points instead of copying them.
  std::vector<ZAPTFace> entries;
  for (size_t i = 0; i < faces.size(); ++i) {
    const ZAPTOutline& outline = outlines->objPtses[i];
    entries.push_back({.faceRect = faces[i], .pointNum = outline.pointNum, .points = outline.points});
  }
  tint(picture, samples(caller.lips(entries)->mask), {255, 0, 60});
  // Drawn last, so that the lines lie above the tints.
  for (size_t i = 0; i < faces.size(); ++i) drawOutline(picture, outlines->objPtses[i]);
}

// Three of the picture's people side by side, half as large, the middle one mirrored.
void crowd(const VImage& picture) {
  // The picture is overwritten from the top, so the pixels have to come from a copy.
  const OwnedImage person = copyOf(picture);
  const Plane from = plane(*person), to = plane(picture);
  const int width = picture.i32Width, bottom = picture.i32Height - 1;
  for (int y = 0; y <= bottom; ++y) {
    // Steps two rows up in the source for one here, counted from the bottom, so that the people
    // stand on the lower edge. With 100 rows, row 50 takes row 1; from row 49 up, the top row
    // repeats.
    const uint8_t* row = from.row(std::max(bottom - 2 * (bottom - y), 0));
    for (int x = 0; x < width; ++x) {
      const int place = 3 * x / width;
      // Twice the distance from the middle of the third. At width 600 the middles are 100, 300 and
      // 500, so x = 150 gives 100.
      const int aside = 2 * (x - (2 * place + 1) * width / 6);
      // Takes 47 percent of the width as the person's middle. At width 600 that is 282, so 100
      // aside reads column 382, or 182 in the mirrored third. The clamp keeps columns inside the
      // picture.
      const int column = std::clamp(width * 47 / 100 + (place == 1 ? -aside : aside), 0, width - 1);
      std::copy_n(row + 3 * column, 3, to.row(y) + 3 * x);
    }
  }
}

const GalleryRow kVision("vision", kResult, [](testing::Portrait&, VImage& picture) { drawWhatIsSeen(picture); });
const GalleryRow kCrowd("vision_of_several", kResult, [](testing::Portrait&, VImage& picture) {
  // Must come first, so that the library sees the three people.
  crowd(picture);
  drawWhatIsSeen(picture);
});

}  // namespace
}  // namespace kelo
