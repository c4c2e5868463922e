/*
 * Registers the row in which drawFindings paints masks and outlines straight onto the picture.
 */
#include "tools/gallery/gallery.h"
#include "tools/overlay.h"

namespace kelo {
namespace {

const GalleryRow kFindings("outlines_and_masks", kResult,
                           [](testing::Portrait& portrait, VImage& picture) { drawFindings(picture, portrait); });

}  // namespace
}  // namespace kelo
