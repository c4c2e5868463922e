/*
 * Sends a flat gray NV21 image through the tables of a file at various levels and compares its
 * first luma and V bytes. The library's blend function is wrapped, so that the blended tables can
 * be counted.
 */
#include "fenx/beauty/skin_tone.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <utility>

#include "phone/ct_lut.h"
#include "phone/oqe.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"

// What the colour tables' library is asked for.
static int smoothedTables = 0;

// This definition is found before the library's own. RTLD_NEXT looks past it; a plain call by name
// would come back here without end.
int32_t OZKCT_LUT_smooth(const VImage* a, const VImage* b, VImage* out, float weight, float scale) {
  ++smoothedTables;
  const auto smooth = reinterpret_cast<decltype(&OZKCT_LUT_smooth)>(dlsym(RTLD_NEXT, "OZKCT_LUT_smooth"));
  return smooth(a, b, out, weight, scale);
}

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(SkinTone, levelsLeadFromNeutralToTheTables) {
  oqe::FileReader file(SKIN_TABLES);
  const KeloFenxBufferData tables = {file.getData(), static_cast<int32_t>(file.getSize())};
  GuardedImage gray(kPixelNV21, 16, 2);
  const auto toned = [&](int whiten, int color) {
    // Filled anew for each measurement, since process() changes the image in place.
    gray.fill(0, 120).fill(1, 128);
    EXPECT_TRUE(BeautyLUT::process(tables, *gray, whiten, color).ok());
    return std::pair(plane(*gray, 0).row(0)[0], plane(*gray, 1).row(0)[0]);  // luma, V
  };
  const auto tablesFor = [&](int whiten, int color) {
    smoothedTables = 0;
    toned(whiten, color);
    return smoothedTables;
  };
  // Level 5 is the first to whiten and 43 the last to cool, so each blends one table.
  EXPECT_EQ(tablesFor(5, 50), 1);
  EXPECT_EQ(tablesFor(4, 43), 1);
  EXPECT_EQ(tablesFor(5, 57), 2);
  EXPECT_NEAR(toned(5, 50).first, 120, 1);
  EXPECT_GT(toned(50, 50).first, 125);
  EXPECT_GT(toned(100, 50).first, toned(50, 50).first);
  EXPECT_NEAR(toned(100, 50).second, 128, 1);
  EXPECT_NEAR(toned(0, 43).second, 128, 1);
  EXPECT_NEAR(toned(0, 0).first, 120, 6);
  EXPECT_LT(toned(0, 0).second, 127);    // cooler
  EXPECT_GT(toned(0, 100).second, 129);  // warmer
  EXPECT_EQ(toned(INT32_MAX, INT32_MIN), toned(100, 0));
  EXPECT_EQ(toned(INT32_MIN, INT32_MAX), toned(0, 100));
  testing::LogCapture log;
  // The file holds exactly four tables, so a single byte less is too short.
  EXPECT_EQ(BeautyLUT::process({tables.data, tables.size - 1}, *gray, 100, 50), Status(Cause::kWrongState));
}

}  // namespace
}  // namespace kelo
