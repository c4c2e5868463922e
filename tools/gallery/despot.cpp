// The first face at several levels of despot.
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"

namespace kelo {
namespace {

const GalleryRow kDespot("despot", kResult, [](testing::Portrait& portrait, VImage& picture) {
  showLevels(portrait, picture, {0, kFacePoints}, 1.3f,
             [](int level) { return FaceBeautyParam{.bEnableDespot = level > 0, .iDespotLevel = level}; });
});

}  // namespace
}  // namespace kelo
