// What the phone's vision library finds in a frame: faces with their outlines, and masks of the people.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "fenx/base/fenx_context.h"
#include "fenx/base/image_buffer.h"
#include "fenx/base/rescale.h"
#include "fenx/vision/zapt_client.h"
#include "kelo/fenx.h"

namespace kelo {

// The picture of a frame to look at: an HDR frame brings one that the library can read.
inline const VImageF& visionImage(const KeloFenxProcParam& frame) {
  return frame.srcImg.colorSpace == kFenxColorSpaceHDR ? frame.companionIn : frame.srcImg;
}

// The name of a SegmentationType, "unknown" for any other number.
const char* segTypeName(int32_t type);

// Of each face, as many as the documents of stored results hold.
inline constexpr int kMaxKeyPoints = 200, kMaxKeyPointConfs = 20;

class VisionStage {
 public:
  explicit VisionStage(FenxContext& context);

  // Opens the library. Where that fails, so does every step below, and frames go on without faces.
  void create(const KeloFenxCreateParam& param);

  // Each step writes its results into the context's `vision`. What has succeeded isn't repeated on the same frame.
  Status processMod(const VImageF& image, float zoom, int32_t rotation);  // detects faces, heads and bodies
  Status processOutline(const KeloFenxProcParam& frame);
  Status processPortraitLipSeg(const KeloFenxProcParam& frame);
  Status processFaceAttrs(const KeloFenxProcParam& frame);
  Status processFot(const KeloFenxProcParam& frame);  // looks for folds and glasses around the eyes
  Status processSeg(const KeloFenxProcParam& frame, bool matting);
  // Takes all places from the pixels of the picture that was looked at to those of the frame.
  void placeInFrame(const KeloFenxProcParam& frame);
  // The next frame finds its own.
  void endFrame() { done_ = 0; }

  // Stored results in place of all the steps, for a picture of the size that they were found in. False when the
  // document can't be used; nothing is then kept of it.
  bool loadZaptResult(const std::string& path, const VImageF& image);
  // Stores the frame's results for loadZaptResult where dumps are on.
  void dumpZAPTParam();
  // Lets go of all masks and forgets all faces.
  void forgetResults();

 private:
  using Boxes = List<VRECT, kMaxFaces>;

  enum Step : uint32_t {
    kDetection = 0x1,
    kOutline = 0x2,
    kLips = 0x4,
    kAttributes = 0x8,
    kAllSteps = ~0u,
  };
  template <class Take>
  Status once(Step step, Take take);

  // Of what was detected in another size of the picture.
  void placeDetected(const Rescale& scale);
  void forgetFaces();
  void forgetMasks();
  template <class Record>
  Status askAboutFaces(const ZaptQuestion& question, const KeloFenxProcParam& frame, const Record*& record);
  Status processPortraitSeg(const KeloFenxProcParam& frame);
  Status processSOD(const KeloFenxProcParam& frame);
  Status processPortraitMatting(const KeloFenxProcParam& frame);
  Status acquireSegImages(int32_t width, int32_t height);
  Status keep(const VImageF& image, ImageBuffer& holder);
  void publishMasks(const VImageF& image);
  template <class Members>
  void exchange(Members document);

  FenxContext& context_;
  const bool dumpEnable_;
  ZaptClient client_;
  uint32_t done_ = 0;                               // steps that have succeeded on this frame
  int32_t detectedWidth_ = 0, detectedHeight_ = 0;  // of the picture in which people were detected
  Boxes heads_;
  Boxes bodies_;
  std::array<std::vector<ZAPTPoint>, kMaxFaces> outlines_;  // of the faces, as the library gave them
  VRECT cropBox_ = {};                                      // the part of the frame with all people

  // What the masks of `vision` show.
  std::array<ImageBuffer, kSegTypes> masks_;
  std::array<ImageBuffer, kMaxFaces> lips_;
};

}  // namespace kelo
