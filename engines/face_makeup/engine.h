// What stands behind a MakeupEngine.
#pragma once

#include <array>
#include <memory>
#include <optional>

#include "engines/face_makeup/dumps.h"
#include "engines/face_makeup/handed_out.h"
#include "engines/face_makeup/levels/makeup_fitter.h"
#include "engines/face_makeup/wardrobe.h"

namespace kelo {

// What callers found in a frame.
struct Findings {
  struct Lips {
    OwnedBlock mask;
    VRECT area = {};
  };
  OwnedBlock skin;
  bool lipsSearched = false;
  std::array<Lips, kMadeUpFaces> lips;  // where they were found
  std::array<std::optional<bool>, kMadeUpFaces> openMouths;
  std::array<EyeRegions, kMadeUpFaces> glasses;
};

}  // namespace kelo

struct MakeupEngine {
  MakeupEngine(bool forVideo, void* memory) : isVideo(forVideo), pool(memory) {}

  // For whoever found something. The first finding after a photo clears that photo's; a video keeps what isn't found
  // anew.
  kelo::Findings& nextFindings();
  // Flat templates take the place of older ones, and without any, everything goes. Of a set for three dimensions, the
  // engine only wants to know what its light falls on.
  kelo::Status update(std::span<const MakeupTemplate> templates);
  // What makeup suits the faces of a frame: first comes how they are lit, which stays for the frames to come until
  // somebody looks again, or forgets it. To fit makeup, the image may lack its planes.
  kelo::Status lookAtLight(const VImage& image, const VOUTLINES& outlines);
  void forgetLight() { fitter_.forgetLight(); }
  kelo::Status fit(const VImage& image, const VOUTLINES& outlines);
  // Both at once for those who know their faces' eyes and lips. Masks are theirs, until the photo is painted.
  kelo::Status prepare(const VImage& photo, kelo::Faces faces, const kelo::Mask& skin, const kelo::Mask& bodies = {});
  bool isSeen() const;  // whether there is anything to paint
  kelo::Status paint(const VImage& source, const VImage& destination) const;
  // For another renderer.
  kelo::Status handOut(MakeupDeformOutput& output);

  const bool isVideo;
  void* const pool;
  std::unique_ptr<void, int32_t (*)(void*)> tasks = {nullptr, nullptr};
  kelo::Threads threads;  // may be those tasks
  std::array<MakeupParam, kelo::kMadeUpFaces> wishes = {};
  std::array<int32_t, 2> lightKinds = {};
  kelo::Wardrobe wardrobe;

  std::vector<kelo::DressedFace> faces;  // of the last frame
  kelo::HandedOut handedOut;             // as it comes in the templates
  std::array<kelo::MakeupLevels, kelo::kMadeUpFaces> levels = {};
  std::array<MakeupLevelRecord, kelo::kMadeUpFaces> levelRecords = {};  // for whoever asks for them, with their entries
  std::array<MakeupLevelEntry, kelo::kMadeUpFaces> levelEntries = {};
  std::array<int32_t, 10> noLevels = {};  // for the entries' reserved pointers

 private:
  kelo::MakeupSubject subjectOf(const kelo::Face& face, int index, const VImage& image) const;
  kelo::MakeupFrame frameOf(const VImage& image, const VOUTLINES& outlines) const;
  kelo::Status lookAtLight(kelo::MakeupFrame frame);
  kelo::Status fit(const kelo::MakeupFrame& frame, const VOUTLINES& outlines);
  void undress();

  kelo::Findings findings_;
  bool areFindingsUsed_ = false;
  bool areTemplatesNew_ = false;
  uint64_t frameNumber_ = 0;
  kelo::Mask skin_;  // of the last frame, as its size
  int width_ = 0, height_ = 0;
  kelo::MakeupFitter fitter_;
  kelo::MakeupDumps dumps_;
};
