#include "engines/face_beauty/soften/masks/mask_scene.h"

#include <utility>

#include "engines/face_beauty/soften/masks/skin_tone.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/masks/bayes_skin.h"
#include "imagelib/masks/mask_reader.h"
#include "imagelib/outline/face_skin_mask.h"
#include "imagelib/resize/resize.h"

namespace kelo {
namespace {

// A mask may miss parts of its faces.
Status repairByFaces(const MaskScene& scene, OwnedBlock& mask) {
  constexpr int kSoftness = 3;
  KELO_RETURN_IF_ERROR(unlessForMemory(fadeFromFaces(scene.pool(), scene.image(), scene.faces(), *mask)));
  return scene.smooth(plane(*mask), kSoftness);
}

// What the frame shows of people: by their mask, or by the colour of skin alone.
Status findPeople(MaskScene& scene) {
  const BeautyFrame& beauty = scene.frame.beauty;
  SkinMaskSet& masks = scene.frame.masks;
  const bool adjustsDistance =
      scene.frame.param.bEnableDistanceAdjust || scene.frame.settings().skinColors[0].bEnableHsvDistanceAdjust != 0;
  const Mask& segment = adjustsDistance ? beauty.people : beauty.mattedPeople;
  scene.knowsPeople = static_cast<bool>(segment);
  Status status = scene.create(scene.people);
  if (status.ok() && segment) {
    status = resizeBlock(scene.pool(), segment.samples, plane(*scene.people), kResizeBilinear);
    if (status.ok() && adjustsDistance) status = repairByFaces(scene, scene.people);
    if (status.ok()) status = scene.copy(scene.people, masks.people);
  }
  const bool comparesBody = scene.frame.settings().skinConsistency.bEnabledSkinConsistency != 0;
  if (status.ok() && (!segment || comparesBody)) {
    status = scene.create(masks.skinByColor);
    if (status.ok()) status = findSkinByColor(scene.pool(), scene.image(), plane(*masks.skinByColor));
  }
  if (status.ok() && !segment) {
    copyPlane<uint8_t>(plane(*masks.skinByColor), plane(*scene.people));
    scene.frame.param.bUsingDeColorBlock = false;
  }
  if (status.ok()) status = scene.copy(scene.people, scene.skin);
  return status;
}

Status findHair(MaskScene& scene) {
  KELO_RETURN_IF_ERROR(scene.create(scene.hair));
  readMask(scene.frame.beauty.hair, scene.image().i32Width, scene.image().i32Height, 255, plane(*scene.hair));
  return {};
}

// A face that wants less than the strongest gets less, and so do its neck and ears. What the strongest hide of them is
// theirs.
Status drawShares(MaskScene& scene) {
  const auto& levels = scene.frame.param.faceSoftenLevel;
  const int highest = *std::ranges::max_element(levels), faces = static_cast<int>(scene.faces().size());
  if (std::all_of(levels.begin(), levels.begin() + faces, [=](int level) { return level == highest; })) return {};
  KELO_RETURN_IF_ERROR(scene.create(scene.shares));
  const Plane shares = plane(*scene.shares);
  fillPlane(shares, 255);
  const auto lay = [&](int face, const FaceTemplate& part, Fuse how) -> Status {
    if (scene.faces()[face].confidence() < kClearFace) return {};
    const VImage& image = scene.image();
    PlacedMask placed;
    KELO_RETURN_IF_ERROR(
        unlessForMemory(part.lay(scene.pool(), scene.faces()[face], image.i32Width, image.i32Height, shares, placed)));
    if (how == Fuse::kMin)
      changeWeights(plane(*placed.mask), [&](int weight) { return 255 - weight * (highest - levels[face]) / highest; });
    fuse(placed, how, shares);
    return {};
  };
  for (int i = 0; i < faces; ++i)
    for (const FaceTemplate* part : {&headTemplate(), &neckTemplate()})
      if (levels[i] < highest) KELO_RETURN_IF_ERROR(lay(i, *part, Fuse::kMin));
  for (int i = 0; i < faces; ++i)
    if (levels[i] == highest) KELO_RETURN_IF_ERROR(lay(i, wholeFaceTemplate(), Fuse::kMax));
  return {};
}

// Where faces have their necks and ears.
Status drawNecks(const MaskScene& scene, OwnedBlock& necks) {
  KELO_RETURN_IF_ERROR(unlessForMemory(scene.draw(neckTemplate(), necks)));
  return scene.limit(besideFaceTemplate(), necks);
}

// What is left of a weight where only what surely is skin counts.
int surely(int skin, int weight) {
  constexpr int kDoubtful = 180;
  return weight * std::max(skin - kDoubtful, 0) / (255 - kDoubtful);
}

// Only what is surely skin counts there, since hair and clothes are near.
Status findNecks(MaskScene& scene, const OwnedBlock& drawn) {
  KELO_RETURN_IF_ERROR(scene.create(scene.neck.mask));
  fillPlane(plane(*scene.neck.mask), 0);
  const Plane necks = scene.at(scene.neck.mask), places = scene.at(drawn), skin = scene.at(scene.skin);
  for (int y = 0; y < necks.height; ++y)
    for (int x = 0; x < necks.width; ++x)
      necks.row(y)[x] = static_cast<uint8_t>(surely(skin.row(y)[x], places.row(y)[x]));
  return {};
}

// Of people, that with the colour of their faces, where the frame is calm.
Status keepSurelySkin(MaskScene& scene) {
  const VImage& image = scene.image();
  const Threads threads = scene.frame.beauty.threads;
  const Plane skin = plane(*scene.skin);
  scene.narrow(scene.skin);
  KELO_RETURN_IF_ERROR(scene.preview.create(scene.pool(), threads, image, scene.width, scene.height, scene.part));
  KELO_RETURN_IF_ERROR(keepSkinTones(scene.pool(), scene.preview, scene.faces(), image.i32Width, image.i32Height,
                                     plane(*scene.hair), skin, threads));
  KELO_RETURN_IF_ERROR(scene.copy(scene.skin, scene.tones));
  scene.narrow(scene.skin);
  KELO_RETURN_IF_ERROR(keepCalmAreas(scene.pool(), scene.at(scene.preview.luma()),
                                     std::max(scene.largestFace() / 40, 1), scene.at(skin)));
  scene.removeHair(scene.skin);
  return {};
}

// All that lies inside the faces' contours is skin, too, but hair nowhere is, since new colours would tint it. What is
// surely skin is no hair, whatever the hair's mask says.
void addFaces(const MaskScene& scene) {
  intersect(plane(*scene.contours.mask), plane(*scene.people));
  const Plane skin = plane(*scene.skin), faces = plane(*scene.contours.mask), hair = plane(*scene.hair);
  for (int y = 0; y < skin.height; ++y) {
    const uint8_t *inside = faces.row(y), *named = hair.row(y);
    uint8_t* row = skin.row(y);
    for (int x = 0, width = skin.width; x < width; ++x) {
      const int others = 255 - named[x] + surely(row[x], named[x]);
      row[x] = static_cast<uint8_t>(std::max(row[x], inside[x]) * others / 255);
    }
  }
}

}  // namespace

// A mask of people says what is skin inside the faces' contours, whatever lies on it; elsewhere people have hair and
// clothes. Without a mask, only faces and necks are skin for sure.
Status findSkin(MaskScene& scene) {
  KELO_TIME_STAGE(beautyLog, "Get skin Mask");
  const Faces faces = scene.faces();
  OwnedBlock necks;
  scene.textures.resize(faces.size());
  constexpr int kOthers = 5;
  Status status = parallelFor(scene.frame.beauty.threads, static_cast<int>(faces.size()) + kOthers, [&](int i) {
    switch (i) {
      case 0:
        return findPeople(scene);
      case 1:
        return drawNecks(scene, necks);
      case 2:
        return drawShares(scene);
      case 3:
        return findHair(scene);
      case 4:
        return unlessForMemory(scene.draw(wholeFaceTemplate(), scene.contours.mask));
      default:
        return findSmoothParts(scene.pool(), scene.image(), faces[i - kOthers], scene.textures[i - kOthers]);
    }
  });
  if (status.ok()) status = keepSurelySkin(scene);
  if (status.ok()) status = findNecks(scene, necks);
  KELO_RETURN_IF_ERROR(status);
  if (scene.knowsPeople) {
    addFaces(scene);
    scene.narrow(scene.skin);
    return {};
  }
  if (!scene.goesByFaces()) return {};
  OwnedBlock onFaces;
  KELO_RETURN_IF_ERROR(scene.drawOn(scene.skin, insideTemplate(), onFaces));
  std::swap(scene.skin, onFaces);
  fuse(scene.neck, Fuse::kMax, plane(*scene.skin));
  return {};
}

}  // namespace kelo
