// What the phone's vision library finds in a frame: faces with their outlines, and masks of the people.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "fenx/base/fenx_context.h"
#include "fenx/vision/zapt_client.h"
#include "kelo/fenx.h"

namespace kelo {

// The picture of a frame to look at: an HDR frame brings one that the library can read.
inline const VImageF& visionImage(const KeloFenxProcParam& frame) {
  return frame.srcImg.colorSpace == kFenxColorSpaceHDR ? frame.companionIn : frame.srcImg;
}

// The name of a SegmentationType, "unknown" for any other number.
const char* segTypeName(int32_t type);

struct BoxList {
  int32_t count = 0;
  std::array<VRECT, kMaxFaces> boxes;

  void add(const VRECT& box) { boxes[count++] = box; }
};

class VisionStage {
 public:
  explicit VisionStage(FenxContext& context);

  // Opens the library. Where that fails, so does every step below, and frames go on without faces.
  void create(const KeloFenxCreateParam& param);

  // Each step writes its results into the context and returns a KeloFenxResult. What has succeeded isn't repeated on
  // the same frame.
  int32_t processMod(const VImageF& image, float zoom, int32_t rotation);  // detects faces, heads and bodies
  int32_t processOutline(const KeloFenxProcParam& frame);
  int32_t processPortraitLipSeg(const KeloFenxProcParam& frame);
  int32_t processFaceAttrs(const KeloFenxProcParam& frame);
  int32_t processFot(const KeloFenxProcParam& frame);  // looks for folds and glasses around the eyes
  int32_t processSeg(const KeloFenxProcParam& frame, bool matting);

  // Stored results in place of all the steps. False when the document can't be used; nothing is then kept of it.
  bool loadZaptResult(const std::string& path);
  // Stores the frame's results for loadZaptResult where dumps are on.
  void dumpZAPTParam();

 private:
  static constexpr int32_t kNoFace = -1;  // an identifier

  void forgetFaces();
  void forgetResults();
  template <class Record>
  int32_t askAboutFaces(const ZaptQuestion& question, const KeloFenxProcParam& frame, const Record*& record);
  int32_t processPortraitSeg(const KeloFenxProcParam& frame);
  int32_t processSOD(const KeloFenxProcParam& frame);
  int32_t processPortraitMatting(const KeloFenxProcParam& frame);
  int32_t acquireSegImages(int32_t width, int32_t height);
  int32_t keep(const VImageF& image, FenxImage& holder);

  FenxContext& mContext;
  const bool mDumpEnable;
  ZaptClient mClient;
  BoxList mHeads;
  BoxList mBodies;
  std::array<std::vector<ZAPTPoint>, kMaxFaces> mOutlines;  // of the faces, as the library gave them
  VRECT mCropBox = {};                                      // the part of the frame with all people
};

}  // namespace kelo
