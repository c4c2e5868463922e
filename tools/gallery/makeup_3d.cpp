// Each kind of makeup in three dimensions, on the road that a photo takes.
#include <string>

#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/gallery/main_interface.h"

namespace kelo {
namespace {

// Ties a template file to two fields: the level in KeloFenxMakeup and the path in
// KeloFenxMakeupTemplate. Kinds that share both fields, such as kGloss and kSatin, differ in the
// file alone.
struct Kind {
  const char* file;  // none: it needs no template
  int32_t KeloFenxMakeup::*level;
  const char* KeloFenxMakeupTemplate::*path;
};
using M = KeloFenxMakeup;
using T = KeloFenxMakeupTemplate;
// Where the file is null, as for kEyes, the path member may be null too, because makeUp looks at
// the file before it uses the path.
constexpr Kind kGloss = {"lightLip3D_gloss", &M::lightLip3D, &T::lightLip3D},
               kSatin = {"lightLip3D_satin", &M::lightLip3D, &T::lightLip3D},
               kGlow = {"lightFaceWhole3D_glow", &M::lightFaceWhole3D, &T::lightFaceWhole3D},
               kSilk = {"lightFaceWhole3D_silk", &M::lightFaceWhole3D, &T::lightFaceWhole3D},
               kShimmer = {"lightFaceWhole3D_shimmer", &M::lightFaceWhole3D, &T::lightFaceWhole3D},
               kCopper = {"lightFaceWhole3D_copper", &M::lightFaceWhole3D, &T::lightFaceWhole3D},
               kLashes = {"eyelash3D_long", &M::eyelash3D, &T::eyelash3D},
               kLeaves = {"warp3D_leaves", &M::warp3D, &T::warp3D}, kEyes = {nullptr, &M::eyeBrighten, nullptr};

std::string pathOf(const char* file) { return std::string(MAKEUP_SAMPLES "/kelo_fmTemplate_") + file + ".fmd"; }

// Gloss lies on lipstick.
void makeUp(const Kind& kind, int level, VImage& picture) {
  // Both strings need names here: the wishes hold bare pointers into them, which must stay valid
  // until processPicture returns.
  const std::string lipstick = pathOf("lipcolor_qise"), path = kind.file ? pathOf(kind.file) : "";
  // Compares member pointers, so it is true for kGloss and kSatin.
  const bool isOnLips = kind.level == &M::lightLip3D;
  KeloFenxBeautyParams wishes = {.makeupNum = 1};
  // The lipstick stays at 90 whatever the level is. At level 0 the tile therefore shows lipstick
  // without gloss, and the next tiles differ from it by the gloss alone.
  wishes.makeup[0] = {.lipBeauty = isOnLips ? 90 : 0};
  // Has to follow the assignment above, which sets all levels that it doesn't name to 0.
  wishes.makeup[0].*kind.level = level;
  wishes.makeupTemplate.lipBeauty = lipstick.c_str();
  if (kind.file) wishes.makeupTemplate.*kind.path = path.c_str();
  processPicture(picture, kKFAMakeup, {.beautyParams = &wishes});
}

// Before and without it, below that at 50 and at 100.
void show(testing::Portrait& portrait, VImage& picture, const Kind& kind, PointRange points, float zoom) {
  // Tile 1 gets level 0, tile 2 gets 50 and tile 3 gets 100. Tile 1 still takes the whole road, so
  // it shows what the road itself changes.
  showPainted(portrait, picture, points, zoom,
              [&](int tile, VImage& painted) { makeUp(kind, 50 * (tile - 1), painted); });
}

template <const Kind& kKind>
void showLips(testing::Portrait& portrait, VImage& picture) {
  show(portrait, picture, kKind, kOuterLip, 1.6f);
}
template <const Kind& kKind>
void showEyes(testing::Portrait& portrait, VImage& picture) {
  show(portrait, picture, kKind, {kLeftBrow.first, kRightEye.end}, 1.2f);
}
template <const Kind& kKind>
void showFace(testing::Portrait& portrait, VImage& picture) {
  show(portrait, picture, kKind, kContour, 1.7f);
}

// Shimmer and copper set the same level as glow and silk, but are shown around the eyes instead of
// on the whole face.
const GalleryRow kRows[] = {
    {"makeup_3d_gloss", kResult, showLips<kGloss>},     {"makeup_3d_satin", kResult, showLips<kSatin>},
    {"makeup_3d_glow", kResult, showFace<kGlow>},       {"makeup_3d_silk", kResult, showFace<kSilk>},
    {"makeup_3d_shimmer", kResult, showEyes<kShimmer>}, {"makeup_3d_copper", kResult, showEyes<kCopper>},
    {"makeup_3d_lashes", kResult, showEyes<kLashes>},   {"makeup_3d_artwork", kResult, showFace<kLeaves>},
    {"makeup_3d_eyes", kResult, showEyes<kEyes>},
};

}  // namespace
}  // namespace kelo
