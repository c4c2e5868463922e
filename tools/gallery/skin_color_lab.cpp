// The skin moved to its target colour in CIE Lab, at the default levels.
#include "engines/skin_color/lab/measure.h"
#include "engines/skin_color/lab/testing/picture.h"
#include "face_model/face_template.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/base/result.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/face_beauty.h"
#include "kelo/outline.h"
#include "testing/portrait_canvas.h"
#include "tools/check.h"
#include "tools/gallery/gallery.h"
#include "tools/picture.h"

namespace kelo {
namespace {

// The masks have this size whatever the picture's is, so outline points must be scaled to it.
constexpr int kMaskSize = 512;

// The skin of the people and their whole faces without brows, eyes and lips.
OwnedBlock skinOf(const VImage& picture, const VOUTLINES& outlines, Faces faces) {
  const int width = picture.i32Width, height = picture.i32Height;
  OwnedBlock skin = testing::filledBlock(kMaskSize, kMaskSize, 0);
  VSegRot_BasedOutlineAndAngle(nullptr, &picture, skin.get(), &outlines, 0);
  VGuideMatting(nullptr, &picture, &outlines, skin.get(), skin.get());
  VCombineSkinMsk(nullptr, skin.get(), &picture, &outlines, skin.get());

  // Starts as full coverage; the features are cut out of it further down.
  const OwnedBlock features = testing::filledBlock(kMaskSize, kMaskSize, 255);
  LabSkin fullLight;
  // Equal zooms of 1 stand in for measured ones, as just the map's weight is wanted here.
  fullLight.zooms.fill(1);
  SkinLightMap map;
  // Must run before the features are cut out, while the mask passed in is still 255 everywhere.
  // The maximum adds the faces to the skin where segmentation missed them. If no map can be made,
  // the skin stays as segmented.
  if (makeLightMap(nullptr, fullLight, faces, width, height, *features, map).ok())
    fuse({.mask = std::move(map.weight)}, Fuse::kMax, plane(*skin));
  for (const Face& face : faces)
    for (const PointRange part : {kLeftBrow, kRightBrow, kLeftEye, kRightEye, kOuterLip}) {
      Path edge;
      // Scales from picture to mask: x = 1500 in a picture 3000 wide becomes 256.
      for (int i = part.first; i < part.end; ++i)
        edge.push_back({static_cast<float>(face.points[i].x) * kMaskSize / static_cast<float>(width),
                        static_cast<float>(face.points[i].y) * kMaskSize / static_cast<float>(height)});
      fill(plane(*features), edge, 0);
    }
  // After the last cut and before the intersection, so that the skin takes over soft edges around
  // the features.
  feather(plane(*features), 2);
  intersect(plane(*skin), plane(*features));
  return skin;
}

void correct(testing::Portrait& portrait, const VImage& picture, const SkinColorParam& param) {
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  // Takes at most FB_MAX_FACES faces.
  const std::vector<Face> faces = readOutlines(outlines, FB_MAX_FACES);
  const OwnedBlock skin = skinOf(picture, outlines, faces);
  LabSkin color;
  SkinLightMap map;
  // Fills color, which the light map and the correction below both need.
  check(resultOf(measureSkin({picture, faces, maskOf(*skin)}, {&param, 1}, color)), "the look at the skin");
  check(resultOf(makeLightMap(nullptr, color, faces, picture.i32Width, picture.i32Height, *skin, map)), "the light");
  testing::LabPicture lab(picture);
  // One mask limits the change of lightness and that of colour.
  lab.correct(color, {.wanted = {&param, 1}, .lMask = skin.get(), .abMask = skin.get(), .lightMap = &map});
  // Until this call the new colours exist in the Lab copy alone.
  lab.writeBack();
}

// The even part shares its pixels with the picture, so the correction shows up there.
const GalleryRow kSkinColorLab("skin_color_lab", kBeforeAndAfter, [](testing::Portrait& portrait, VImage& picture) {
  correct(portrait, evenPart(picture), kSkinColorLabDefaults);
});

}  // namespace
}  // namespace kelo
