#include "fenx/vision/vision_stage.h"

#include "fenx/base/log.h"

namespace kelo {
namespace {

int32_t libraryMissing() {
  FENX_LOG(Error, "ZAPTClient is nullptr!");
  return kFenxFailed;
}

}  // namespace

VisionStage::VisionStage(FenxContext& context) : mContext(context) {}

void VisionStage::create(const KeloFenxCreateParam&) {}

int32_t VisionStage::processMod(const VImageF&, float, int32_t) {
  mContext.detected.faceNum = 0;
  mContext.detected.silkwormGlassNum = 0;
  return libraryMissing();
}

int32_t VisionStage::processOutline(const KeloFenxProcParam&) { return libraryMissing(); }
int32_t VisionStage::processPortraitLipSeg(const KeloFenxProcParam&) { return libraryMissing(); }
int32_t VisionStage::processFaceAttrs(const KeloFenxProcParam&) { return libraryMissing(); }
int32_t VisionStage::processFot(const KeloFenxProcParam&) { return libraryMissing(); }
int32_t VisionStage::processSeg(const KeloFenxProcParam&, bool) { return libraryMissing(); }

bool VisionStage::loadZaptResult(const std::string&) { return false; }
void VisionStage::dumpZAPTParam() {}

}  // namespace kelo
