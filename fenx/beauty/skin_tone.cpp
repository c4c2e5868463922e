/*
 * Blends colour tables from the caller's file and recolours an image through the result. Whitening
 * and tint are each a blend between the file's neutral table and another of its tables; the two
 * are merged into one, and the image goes through that table once, in place. The steps are chained
 * by their status, so a failed blend or merge leaves the image untouched.
 */
#include "fenx/beauty/skin_tone.h"

#include <algorithm>
#include <vector>

#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "phone/ct_lut.h"

namespace kelo {
namespace {

constexpr int kNeutral = 0, kWhite = 1, kCool = 2, kWarm = 3, kFileTables = 4;

constexpr int kLeastWhitening = 5;
constexpr int kFirstCool = 43, kFirstWarm = 57;  // colour levels in between don't tint

VImage table(uint8_t* bytes) {
  VImage record = {kPixelBGR, kLutNodes, kLutNodes * kLutNodes};
  record.ppu8Plane[0] = bytes;
  record.pi32Pitch[0] = 3 * kLutNodes;
  return record;
}

// What the tables' library has answered, logged where it failed.
Status answerOf(const char* function, int32_t result) {
  if (result != 0) FENX_LOG(Error, "%s ret=%d", function, result);
  return Status::ofLibrary(result);
}

}  // namespace

// Agrees with the cases in process(): 44 to 56 get no tint, while 43 and 57 count as a wish,
// though their blend is still wholly neutral.
bool BeautyLUT::isNeutral(int whiten, int color) {
  return whiten < kLeastWhitening && color > kFirstCool && color < kFirstWarm;
}

Status BeautyLUT::process(const KeloFenxBufferData& lut, VImage& image, int whiten, int color) {
  fenx::ScopeTrace trace(fenx::kTraceKey,
                         "int BeautyLUT::process(const KeloFenxBufferData &, VImageF &, VImageF &, int, int)");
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
  // Room for the merged table, the whitening and the tint. Cool and warm share the third place,
  // since no level is both at most 43 and at least 57.
  std::vector<uint8_t> work(3 * kLutTableBytes);
  const auto workTable = [&](int which) { return table(work.data() + which * kLutTableBytes); };
  VImage whitening = neutral, tint = neutral, both = workTable(0);
  // From the neutral table towards another one of the file, as far as a level says.
  const auto smooth = [&](VImage& out, int towards, float neutralShare, float scale) {
    const VImage end = fileTable(towards);
    return answerOf("OZKCT_LUT_smooth", OZKCT_LUT_smooth(&neutral, &end, &out, neutralShare, scale));
  };
  const auto above = [](int level, int first) { return static_cast<float>(std::min(level, 100) - first); };

  Status status;
  // Level 5 gives a neutral share of 1, level 50 gives 1 - 45 / 95 = 0.53, and 100 or more gives
  // 0.
  if (whiten >= kLeastWhitening)
    status = smooth(whitening = workTable(1), kWhite, 1 - above(whiten, kLeastWhitening) / 95.0f, 1);
  // Here the share grows with the level: 0 or less gives 0, and 43 gives 1.
  if (status.ok() && color <= kFirstCool)
    status = smooth(tint = workTable(2), kCool, static_cast<float>(std::max(color, 0)) / 43.0f, 43);
  if (status.ok() && color >= kFirstWarm)
    status = smooth(tint = workTable(2), kWarm, 1 - above(color, kFirstWarm) / 43.0f, 1);
  if (status.ok()) status = answerOf("OZKCT_LUT_merge", OZKCT_LUT_merge(&whitening, &tint, &both));
  if (status.ok()) status = answerOf("OZKCT_LUT_process", OZKCT_LUT_process(&both, &image, &image));
  return status;
}

}  // namespace kelo
