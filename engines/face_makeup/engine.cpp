/*
 * Carries a frame through the engine: templates are stored, light is measured, makeup is fitted to
 * each face, and the result is painted or handed to another renderer. fit() is the centre of it;
 * it fills faces and handedOut and keeps the skin and the size of the picture, which isSeen(),
 * paint() and handOut() then work from. So these only make sense after fit(), and a change of
 * templates or new findings undo it. Callers either collect findings and call lookAtLight() and
 * fit() themselves, or pass complete faces to prepare(), which does both.
 */
#include "engines/face_makeup/engine.h"

#include <algorithm>

#include "engines/face_makeup/makeup_log.h"
#include "engines/face_makeup/paint.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/outline/outline_record.h"

using namespace kelo;

namespace {

// Far enough outside for a face that is cut off, and near enough to compute with. A mask of lips that lies farther away
// is none.
void limitTo(const VImage& image, Face& face) {
  const int width = image.i32Width, height = image.i32Height;
  // In a picture 600 wide, x stays between -599 and 1198.
  face.limit([=](Pixel place) -> Pixel {
    return {std::clamp(place.x, 1 - width, 2 * width - 2), std::clamp(place.y, 1 - height, 2 * height - 2)};
  });
  const auto& [left, top, right, bottom] = face.lips.area;
  if (left <= -width || right >= 2 * width || top <= -height || bottom >= 2 * height) face.lips = {};
}

// Meant for a face that went through limitTo(): one that was far outside is squeezed onto a line
// there, and a box without width or height counts as outside.
bool isIn(const VImage& image, const Face& face) {
  const VRECT box = boxOf(face.outline());
  return box.right > 0 && box.bottom > 0 && box.left < image.i32Width && box.top < image.i32Height &&
         box.left < box.right && box.top < box.bottom;
}

// What a set for three dimensions lets its light fall on: 0 the whole face, 1 eyes, 2 lips.
int lightKind(int32_t type) {
  if (type == kMakeup3DLightLip || type == kMakeup3DLightPBRLip) return 2;
  return type == kMakeup3DLightEye || type == kMakeup3DLightPBREye ? 1 : 0;
}

// The part of the picture that makeup may reach, on whole pairs of pixels.
VRECT reachOf(std::span<const DressedFace> faces, const VImage& image) {
  // Starts inside out, so the first box replaces it. If nothing is visible it stays that way,
  // which callers recognise by left >= right.
  VRECT reach = {image.i32Width, image.i32Height, 0, 0};
  for (const DressedFace& face : faces)
    for (const PlacedTemplate& placed : face.worn) {
      if (placed.level < 1) continue;
      const VRECT box = boxOf(placed.to);
      // The 2 makes up for rounding down to even numbers below: a right edge of 101 becomes 103
      // and then 102, so that column 101 is still covered.
      reach = {std::min(reach.left, box.left), std::min(reach.top, box.top), std::max(reach.right, box.right + 2),
               std::max(reach.bottom, box.bottom + 2)};
    }
  return {std::max(reach.left, 0) & ~1, std::max(reach.top, 0) & ~1, std::min(reach.right, image.i32Width) & ~1,
          std::min(reach.bottom, image.i32Height) & ~1};
}

}  // namespace

void MakeupEngine::undress() {
  // Built from the faces, so it goes before them.
  handedOut = {};
  faces.clear();
}

// Several searches may add to the same findings until a fit uses them. After that a photo's engine
// starts afresh, as the next search is for another picture, while a video keeps its findings and
// its light from frame to frame.
Findings& MakeupEngine::nextFindings() {
  undress();
  if (areFindingsUsed_ && !isVideo) {
    findings_ = {};
    forgetLight();
  }
  areFindingsUsed_ = false;
  return findings_;
}

Status MakeupEngine::update(std::span<const MakeupTemplate> templates) {
  constexpr StepLines kLines = {"%s Start\n", "%s End,res=%d,time=%.2fms,defomNum=%d\n"};
  int32_t stored = 0;
  const auto work = [&]() -> Status {
    const MakeupTemplate* first = templates.empty() ? nullptr : &templates[0];
    // A set for three dimensions only leaves a note of where its light falls. The wardrobe and
    // what is worn stay as they are.
    if (first && first->iIs3D == 1) {
      if (first->iIs3DLight == kMakeupPhongLight || first->iIs3DLight == kMakeupPBRLight)
        lightKinds[first->iIs3DLight - kMakeupPhongLight] = lightKind(first->iType);
      return {};
    }
    // Checked before undress(), so a call refused here leaves the last fit intact.
    if (first && (!first->pTemplImg || !first->pTemplImg->ppu8Plane[0])) return Cause::kMissing;
    // What is worn points to templates in the wardrobe, so it must go before they are replaced.
    undress();
    const Status status = wardrobe.take(templates);
    stored = static_cast<int32_t>(wardrobe.templates().size());
    // Stays set until fit() has passed it on, even if a later update fails.
    areTemplatesNew_ |= status.ok();
    return status;
  };
  return logged(kLines, "KELOFM_UpdateMakeupTemplate", work, stored);
}

// In this image; without points outside of it.
MakeupSubject MakeupEngine::subjectOf(const Face& face, int index, const VImage& image) const {
  MakeupSubject subject;
  subject.face = face;
  limitTo(image, subject.face);
  if (!subject.face.hasIrises()) return subject;
  if (isIn(image, subject.face))
    subject.wishes = wishes[index];
  else
    subject.face.setPoints({});
  return subject;
}

MakeupFrame MakeupEngine::frameOf(const VImage& image, const VOUTLINES& outlines) const {
  MakeupFrame frame = {.image = image,
                       .isVideo = isVideo,
                       .skin = {},
                       .lightKinds = lightKinds,
                       .hasLipStatus = findings_.openMouths[0].has_value(),
                       .faces = {}};
  if (findings_.skin->pu8Data) frame.skin = maskOf(*findings_.skin);
  std::vector<Face> found = readOutlines(outlines, kMadeUpFaces);
  for (size_t i = 0; i < found.size(); ++i) {
    found[i].glasses = findings_.glasses[i];
    const Findings::Lips& lips = findings_.lips[i];
    if (lips.mask->pu8Data) found[i].lips = {plane(*lips.mask), lips.area, 255};
    frame.faces.push_back(subjectOf(found[i], static_cast<int>(i), image));
    frame.faces.back().openMouth = findings_.openMouths[i];
    // Lips count as hidden if they were searched for and this face has none, which includes a mask
    // that subjectOf() dropped for lying too far away. Hence the look at the subject and not at
    // the face found.
    frame.faces.back().hidesLips = findings_.lipsSearched && !frame.faces.back().face.lips;
  }
  return frame;
}

Status MakeupEngine::lookAtLight(const VImage& image, const VOUTLINES& outlines) {
  return lookAtLight(frameOf(image, outlines));
}

// Takes its own copy of the frame, since the image in it may be swapped for a converted one that
// lives only as long as this call.
Status MakeupEngine::lookAtLight(MakeupFrame frame) {
  return logged(kPassLines, "KELOFM_PreCalcParams", [&]() -> Status {
    if (std::ranges::none_of(frame.faces, &MakeupSubject::wantsMakeup)) {
      // Otherwise a later fit would use the light of an older picture.
      forgetLight();
      return {};
    }
    OwnedImage converted;
    const VImage& image = frame.image;
    constexpr uint32_t kWithLuma[] = {kPixelNV12, kPixelNV21, kPixelYV12};
    if (std::ranges::find(kWithLuma, image.u32PixelArrayFormat) == std::end(kWithLuma)) {
      const VImage whole = evenPart(image);
      KELO_RETURN_IF_ERROR(converted.create(pool, whole.i32Width, whole.i32Height, kPixelNV21));
      const Status status = convertImage(whole, *converted);
      if (!status.ok()) forgetLight();
      // A format that can't be converted is no failure here; makeup goes on without a measured
      // light.
      if (status.cause == Cause::kUnsupported) return {};
      KELO_RETURN_IF_ERROR(status);
      frame.image = *converted;
    }
    fitter_.lookAtLight(frame);
    return {};
  });
}

Status MakeupEngine::fit(const VImage& image, const VOUTLINES& outlines) {
  // Tells nextFindings() that the next search belongs to another picture.
  areFindingsUsed_ = true;
  return fit(frameOf(image, outlines), outlines);
}

Status MakeupEngine::fit(const MakeupFrame& frame, const VOUTLINES& outlines) {
  constexpr StepLines kLines = {kPassLines.start, "%s End,res=%d,time=%.2fms,deformNum=%d\n"};
  int32_t entries = 0;
  const auto work = [&]() -> Status {
    undress();
    skin_ = frame.skin;
    width_ = frame.image.i32Width;
    height_ = frame.image.i32Height;
    const std::vector<FittedMakeup> fitted = logged(kLookLines, "GetFacePoints", [&] { return fitter_.fit(frame); });
    // Cleared first, so that a face that is gone or wants no makeup doesn't keep its old levels.
    levels = {};
    for (size_t i = 0; i < frame.faces.size(); ++i) {
      if (!frame.faces[i].wantsMakeup()) continue;
      levels[i] = fitted[i].levels;
      faces.push_back({frame.faces[i].face, fitted[i],
                       dress(wardrobe.templates(), frame, frame.faces[i], fitted[i], frameNumber_)});
    }
    // Only when the last face is in, because a growing vector moves its elements.
    handedOut = HandedOut(faces, areTemplatesNew_);
    entries = handedOut.output().iEntryNum;
    // A video's renderer is told once, which takes a face that wears something.
    if (isVideo && entries > 0) areTemplatesNew_ = false;
    // Counts frames without faces too, so glitter keeps its pace when a face comes back.
    ++frameNumber_;
    // After handedOut is set, which the dumps read.
    dumps_.follow(*this, frame.image, outlines);
    return {};
  };
  return logged(kLines, "KELOFM_PreCalcPoints", work, entries);
}

Status MakeupEngine::prepare(const VImage& photo, Faces people, const Mask& skin, const Mask& bodies) {
  MakeupFrame frame = {.image = photo,
                       .isVideo = isVideo,
                       .skin = skin,
                       .people = bodies,
                       .lightKinds = lightKinds,
                       .hasLipStatus = true,
                       .faces = {}};
  // Asked of all people before the list is cut, since a mask on a face that gets no makeup also
  // shows that lips were searched for.
  const bool lipsSearched = std::ranges::any_of(people, [](const Face& face) { return bool{face.lips}; });
  people = people.first(std::min<size_t>(people.size(), kMadeUpFaces));
  for (const Face& face : people) {
    frame.faces.push_back(subjectOf(face, static_cast<int>(frame.faces.size()), photo));
    frame.faces.back().hidesLips = lipsSearched && !frame.faces.back().face.lips;
  }
  return logged(kPassLines, "KELOFM_PreMakeup", [&]() -> Status {
    KELO_RETURN_IF_ERROR(lookAtLight(frame));
    // The temporary record lives until the call returns, which is as long as fit() needs it.
    return fit(frame, *OutlineRecord(people));
  });
}

// False when nothing is worn, when every level is 0, or when the makeup lies outside the picture
// last fitted.
bool MakeupEngine::isSeen() const {
  const VRECT reach = reachOf(faces, {.i32Width = width_, .i32Height = height_});
  return reach.left < reach.right && reach.top < reach.bottom;
}

Status MakeupEngine::paint(const VImage& source, const VImage& destination) const {
  // Comes before the early return, so the destination holds the picture even if there is nothing
  // to paint.
  if (source.ppu8Plane[0] != destination.ppu8Plane[0]) KELO_RETURN_IF_ERROR(copyPixels(source, destination));
  const VRECT reach = reachOf(faces, destination);
  if (reach.left >= reach.right || reach.top >= reach.bottom) return {};

  Canvas canvas = {.pool = pool, .threads = threads, .image = evenPart(destination), .skin = skin_};
  OwnedImage converted;
  if (destination.u32PixelArrayFormat != kPixelNV21) {
    const VImage whole = evenPart(destination);
    KELO_RETURN_IF_ERROR(converted.create(pool, whole.i32Width, whole.i32Height, kPixelNV21));
    // Only the part that makeup can reach is converted, here and on the way back, so the pixels
    // around it don't suffer from the change of format.
    KELO_RETURN_IF_ERROR(convertImage(VImgCrop(&whole, &reach), VImgCrop(converted.get(), &reach)));
    canvas.image = *converted;
  }
  Status painted;
  for (const DressedFace& face : faces) {
    const Status status = kelo::paint(canvas, face);
    // One face's failure doesn't stop the others. The first one is kept and returned after the
    // conversion back, so what did succeed still reaches the destination.
    if (painted.ok()) painted = status;
  }
  if (converted->ppu8Plane[0])
    KELO_RETURN_IF_ERROR(convertImage(VImgCrop(converted.get(), &reach), VImgCrop(&destination, &reach)));
  return painted;
}

Status MakeupEngine::handOut(MakeupDeformOutput& output) {
  output = handedOut.output();
  // A video's artwork stays with its renderer from frame to frame.
  if (isVideo) return {};
  // Has a size but no pixels, since fit() doesn't keep the photo.
  const VImage size = {.i32Width = width_, .i32Height = height_};
  return handedOut.limit({.pool = pool, .threads = threads, .image = size, .skin = skin_}, faces);
}
