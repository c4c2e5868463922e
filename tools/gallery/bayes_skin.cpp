// The likelihood of skin by its colour, white where it is highest.
#include "kelo/color.h"
#include "kelo/masks.h"
#include "testing/portrait_canvas.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

const GalleryRow kBayesSkin("skin_by_colour", kResult, [](testing::Portrait&, VImage& picture) {
  OwnedBlock mask = testing::filledBlock(picture.i32Width, picture.i32Height, 0);
  VSkinMask_Bayes_RGB(nullptr, &picture, mask.get());
  for (uint64_t channel = 0; channel < 3; ++channel) VImgSetChannel(&picture, mask.get(), channel);
});

}  // namespace
}  // namespace kelo
