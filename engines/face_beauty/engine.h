// What stands behind a FaceBeautyEngine, and what the library itself calls: retouches the faces of a frame.
//
//   FaceBeautyEngine engine;
//   engine.settings = ...;                                                   // stay until they are replaced
//   engine.prepare(image, faces, peopleMask, engine.neededFor(faces));       // once for each image
//   engine.process(image, image);
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>

#include "engines/ai_skin/engine.h"
#include "engines/face_beauty/callers_eyes.h"
#include "engines/face_beauty/common/feature.h"
#include "engines/face_beauty/frame_margins.h"
#include "engines/face_beauty/people_masks.h"
#include "engines/face_beauty/skin_colors.h"
#include "kelo/face_beauty.h"

namespace kelo {

using BeautyFeatures = std::span<const BeautyFeature* const>;

// All features, in the order in which they work on a frame.
BeautyFeatures beautyFeatures();

}  // namespace kelo

struct FaceBeautyEngine {
  explicit FaceBeautyEngine(void* memoryPool = nullptr) : pool(memoryPool) {}

  // Whether the settings ask for anything on these faces.
  bool hasWork(kelo::Faces faces) const;
  // What the wanted features will read: BeautyNeeds.
  uint32_t neededFor(kelo::Faces faces) const;

  // Takes over the image's first faces and makes what is needed. Nothing of an earlier image stays. Faces are retouched
  // without a mask too, so only a lack of memory counts as a failure. Bystanders are the others in the image, who get
  // no skin colour of their own. Hair counts only beside a mask of people.
  kelo::Status prepare(const VImage& image, kelo::Faces faces, const kelo::Mask& people, uint32_t needs,
                       kelo::Faces bystanders = {}, const kelo::Mask& hair = {});
  void forgetImage();

  // Source and target may be one image. Every feature gets its turn, whatever becomes of the others; the first failure
  // is returned.
  kelo::Status process(const VImage& source, const VImage& target,
                       kelo::BeautyFeatures features = kelo::beautyFeatures()) const;

  // The frame without its image and its threads.
  kelo::BeautyFrame frame(kelo::BeautyFindings& findings) const;

  void* const pool;  // may be null
  kelo::BeautySettings settings;
  bool retouchedFacesWereUsed = false;   // the caller may have freed them since
  kelo::AISkinMemory usedAISkin;         // still there when its photo was refused
  kelo::CallersEyes callersEyes;         // what the caller found itself
  std::optional<kelo::Threads> threads;  // of the caller; without them, each function makes its own

 private:
  // `widened` becomes the image with margins, if it needs any and something will be looked for in it.
  kelo::Status takeFaces(const VImage& image, kelo::Faces faces, bool isSeen, kelo::OwnedImage& widened);
  // Makes what the features need. They do without what can't be made; only a lack of memory is returned.
  kelo::Status look(const VImage& image, const kelo::Mask& people, const kelo::Mask& hair, uint32_t needs,
                    kelo::Faces bystanders);
  kelo::BeautyRequest requestFor(kelo::Faces faces) const;

  kelo::FrameMargins margins_;  // all that is known of the image counts places from their corner
  kelo::List<kelo::Face, FB_MAX_FACES> faces_;
  kelo::PeopleMasks people_;
  kelo::SkinColors colors_;
  // How the paths of dumps begin: of what comes in, and of the frame after each feature. Empty when they are off.
  std::string imageDumps_, processDumps_;
};
