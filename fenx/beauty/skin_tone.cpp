#include "fenx/beauty/skin_tone.h"

#include <array>
#include <vector>

#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "phone/ct_lut.h"

namespace kelo {
namespace {

constexpr int kNeutral = 0, kWhite = 1, kCool = 2, kWarm = 3, kFileTables = 4;

constexpr int kLeastWhitening = 5;
constexpr int kCoolest = 43, kWarmest = 57;  // the first levels on both sides that tint

VImage table(uint8_t* bytes) {
  VImage record = {kPixelBGR, kLutNodes, kLutNodes * kLutNodes};
  record.ppu8Plane[0] = bytes;
  record.pi32Pitch[0] = 3 * kLutNodes;
  return record;
}

}  // namespace

bool BeautyLUT::isNeutral(int whiten, int color) {
  return whiten < kLeastWhitening && color > kCoolest && color < kWarmest;
}

Status BeautyLUT::process(const KeloFenxBufferData& lut, VImage& image, int whiten, int color) {
  fenx::ScopeTrace trace;
  if (!lut.data || lut.size < kFileTables * kLutTableBytes) {
    FENX_LOG(Error, "No lut data");
    return Cause::kWrongState;
  }
  if (const OzkLutVersion* version = OZKCT_LUT_GetVersion())
    FENX_LOG(Debug, "lut version: %s -- %s", version->name, version->build);

  const auto fileTable = [&](int which) {
    return table(const_cast<uint8_t*>(lut.data) + which * kLutTableBytes);  // the library only reads it
  };
  const VImage neutral = fileTable(kNeutral);
  // Each work table goes from the neutral one towards one of the file's, as far as its level says.
  std::vector<uint8_t> work(3 * kLutTableBytes);
  VImage whitening = table(work.data()), tint = table(work.data() + kLutTableBytes),
         both = table(work.data() + 2 * kLutTableBytes);
  const auto smooth = [&](VImage& out, int towards, float neutralShare, float scale) {
    const VImage end = fileTable(towards);
    const int32_t result = OZKCT_LUT_smooth(&neutral, &end, &out, neutralShare, scale);
    if (result != 0) FENX_LOG(Error, "OZKCT_LUT_smooth ret=%d", result);
    return result;
  };

  int32_t result = whiten < kLeastWhitening
                       ? smooth(whitening, kNeutral, 1, 1)
                       : smooth(whitening, kWhite, 1 - static_cast<float>(whiten - kLeastWhitening) / 95.0f, 1);
  if (result != 0) return Status::ofLibrary(result);
  if (color <= kCoolest)
    result = smooth(tint, kCool, static_cast<float>(color) / 43.0f, 43);
  else if (color >= kWarmest)
    result = smooth(tint, kWarm, 1 - static_cast<float>(color - kWarmest) / 43.0f, 1);
  else
    result = smooth(tint, kNeutral, 1, 1);
  if (result != 0) return Status::ofLibrary(result);

  result = OZKCT_LUT_merge(&whitening, &tint, &both);
  if (result != 0) {
    FENX_LOG(Error, "OZKCT_LUT_merge ret=%d", result);
    return Status::ofLibrary(result);
  }
  result = OZKCT_LUT_process(&both, &image, &image);
  if (result != 0) FENX_LOG(Error, "OZKCT_LUT_process ret=%d", result);
  return Status::ofLibrary(result);
}

}  // namespace kelo
