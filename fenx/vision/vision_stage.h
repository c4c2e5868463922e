// What the phone's vision library finds in a frame: faces with their outlines, and masks of the people.
#pragma once

#include <cstdint>
#include <string>

#include "fenx/base/fenx_context.h"
#include "kelo/fenx.h"

namespace kelo {

// The picture of a frame to look at: an HDR frame brings one that the library can read.
inline const VImageF& visionImage(const KeloFenxProcParam& frame) {
  return frame.srcImg.colorSpace == kFenxColorSpaceHDR ? frame.companionIn : frame.srcImg;
}

class VisionStage {
 public:
  explicit VisionStage(FenxContext& context);

  // Opens the library. Where that fails, so does every step below, and frames go on without faces.
  void create(const KeloFenxCreateParam& param);

  // Each step writes its results into the context and returns a KeloFenxResult.
  int32_t processMod(const VImageF& image, float zoom, int32_t rotation);  // detects faces, heads and bodies
  int32_t processOutline(const KeloFenxProcParam& frame);
  int32_t processPortraitLipSeg(const KeloFenxProcParam& frame);
  int32_t processFaceAttrs(const KeloFenxProcParam& frame);
  int32_t processFot(const KeloFenxProcParam& frame);  // tracks the outlines of the eyes
  int32_t processSeg(const KeloFenxProcParam& frame, bool matting);

  // Stored results in place of all the steps; false when the document can't be used.
  bool loadZaptResult(const std::string& path);
  void dumpZAPTParam();

 private:
  FenxContext& mContext;
};

}  // namespace kelo
