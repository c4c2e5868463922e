/*
 * Checks the region tests one by one and then fateOf, which combines them. Regions are made up
 * from a size and a mean instead of being found in an image, so a case can sit right beside a
 * threshold. Helpers add the few fields a test needs, such as texture or dark pixels. Tables carry
 * a description that is printed when their case fails.
 */
#include "engines/face_beauty/despot/spot_filters.h"

#include <gmock/gmock.h>

#include "engines/face_beauty/despot/face_zones.h"

namespace kelo {
namespace {

// Made from default options. The last test relies on it to protect no nevus, freckle or painted
// mark.
const DespotParam kParam = despotParamFor({}, 100, {});

// A round region with this many columns and rows, filled as a disc is.
SpotRegion spot(int width, int height, int mean, int zone = kCheeks) {
  // 12 by 12 gives 115 pixels and sides of 11, because right and bottom are the last pixels
  // inside. 1 by 1 rounds down to an area of 0, which does no harm as isBlemish answers for a side
  // of 0 before it needs the mean.
  const int area = width * height * 4 / 5;
  return {.right = width - 1, .bottom = height - 1, .area = area, .sum = area * mean, .zone = zone};
}

// Takes the region by value and returns it, so that a table entry can alter one field in place.
template <class Change>
SpotRegion with(SpotRegion region, Change change) {
  change(region);
  return region;
}

TEST(SpotFilters, aBlemishHasContrastSizeAndShape) {
  // Neighbouring cases differ in what decides them. Mean 2 is enough for 80 pixels but not for the
  // 180 of the wide spot, which needs 1.27 times the threshold. The single row passes with mean 1,
  // where the square of mean 1 fails, since it is never asked for contrast. The frame fills 80 of
  // 19 * 19, about 0.22 of its box.
  const struct {
    const char* what;
    SpotRegion region;
    int spotClass;
    bool isBlemish;
    bool glasses = false;
  } kCases[] = {
      {"a pimple", spot(12, 12, 20), 1, true},
      {"a faint spot", spot(10, 10, 2), 1, true},
      {"fainter than skin is even", spot(10, 10, 1), 1, false},
      {"wide, so it has to stand out more", spot(15, 15, 2), 1, false},
      {"a speck", spot(1, 1, 3), 0, true},
      {"a single row", spot(12, 1, 1), 1, true},
      {"a wrinkle", spot(30, 6, 20), 1, false},
      {"a frame around something", with(spot(20, 20, 20), [](auto& region) { region.area = 80; }), 1, false},
      {"larger than its class", spot(30, 30, 20), 1, false},
      {"a large black nevus", spot(20, 20, 60), 2, false},
      {"as large, but pale", spot(20, 20, 50), 2, true},
      {"hair", with(spot(10, 10, 20), [](auto& region) { region.isHair = true; }), 1, false},
      {"a hair of the beard", spot(4, 6, 16, kJaw), 0, false},
      {"a blackhead beside the beard", spot(4, 6, 14, kJaw), 0, true},
      {"the mark of glasses", spot(8, 8, 15, kNoseSide), 1, false, true},
      {"the same on a face without any", spot(8, 8, 15, kNoseSide), 1, true},
  };
  for (const auto& [what, region, spotClass, expected, glasses] : kCases)
    EXPECT_EQ(isBlemish(region, spotClass, kParam, glasses), expected) << what;
}

TEST(SpotFilters, aTilakLiesBetweenTheBrows) {
  // One case for each of the three rules: sides of 11 with mean 8, sides of 7 with mean 16, and
  // sides of 17, where mean 3 will do. The fourth is too small for its mean, the fifth too long.
  EXPECT_TRUE(isTilak(spot(12, 12, 8, kBetweenBrows)));
  EXPECT_TRUE(isTilak(spot(8, 8, 16, kBetweenBrows)));
  EXPECT_TRUE(isTilak(spot(18, 18, 3, kBetweenBrows)));
  EXPECT_FALSE(isTilak(spot(8, 8, 8, kBetweenBrows)));
  EXPECT_FALSE(isTilak(spot(8, 24, 16, kBetweenBrows)));
  EXPECT_FALSE(isTilak(spot(12, 12, 8, kForehead)));
}

TEST(SpotFilters, hairsOfABeardStay) {
  // Turns a share into a count of textured pixels, rounded down: 0.6 of the thin hair's 24 pixels
  // are 14.
  const auto textured = [](SpotRegion region, float share, float around = 0) {
    region.texture = static_cast<int>(share * static_cast<float>(region.area));
    region.roughAround = around;
    return region;
  };
  // The 10 by 10 spots have 80 pixels, so shares of 0.1, 0.3 and 0.6 are 8, 24 and 48 textured
  // ones, on either side of the limits at 20 and 36. The large patch has sides of 23, beyond the
  // 20 at which class 1 stops being repaired when it isn't smooth.
  const struct {
    const char* what;
    SpotRegion region;
    int spotClass;
    SpotFate fate;
  } kCases[] = {
      {"smooth", textured(spot(8, 8, 10, kUpperLip), 0), 1, SpotFate::kRepair},
      {"the finest class", textured(spot(8, 8, 10, kUpperLip), 0.1f), 0, SpotFate::kLeave},
      {"a thin hair", textured(spot(3, 10, 10, kUpperLip), 0.6f), 1, SpotFate::kLeave},
      {"a pimple that a hair crosses", textured(spot(10, 10, 10, kUpperLip), 0.1f), 1, SpotFate::kRepairGently},
      {"the same on the jaw", textured(spot(10, 10, 10, kJaw), 0.1f), 1, SpotFate::kRepair},
      {"on the jaw, amid hairs", textured(spot(10, 10, 10, kJaw), 0.1f, 0.1f), 1, SpotFate::kRepairGently},
      {"a patch of hair", textured(spot(24, 24, 10, kJaw), 0.6f), 1, SpotFate::kLeave},
      {"a wide spot with some hair", textured(spot(10, 10, 10, kUpperLip), 0.3f), 2, SpotFate::kRepairGently},
      {"a wide tuft", textured(spot(10, 10, 10, kUpperLip), 0.6f), 2, SpotFate::kLeave},
  };
  for (const auto& [what, region, spotClass, fate] : kCases) EXPECT_EQ(fateInBeard(region, spotClass), fate) << what;
}

TEST(SpotFilters, aNevusHasADarkCore) {
  // Takes the darkness of one pixel, while the region stores the total.
  const auto dark = [](SpotRegion region, int pixels, int darkness) {
    region.dark = pixels;
    region.darkness = pixels * darkness;
    return region;
  };
  EXPECT_TRUE(isNevus(dark(spot(8, 8, 20), 4, 16), 1));
  EXPECT_FALSE(isNevus(dark(spot(8, 8, 20), 3, 16), 1));
  // Enough pixels, but 8 * 13 = 104 stays below 8 * 15.3 = 122.4.
  EXPECT_FALSE(isNevus(dark(spot(8, 8, 20), 8, 13), 1));
  // Sides of 14 allow the paler core: 12 * 13 = 156 reaches 12 * 12.65 = 151.8.
  EXPECT_TRUE(isNevus(dark(spot(15, 15, 20), 12, 13), 2));
  EXPECT_FALSE(isNevus(dark(spot(15, 15, 20), 1, 20), 2));
  EXPECT_TRUE(isNevus(dark(spot(25, 25, 20), 6, 13), 2));
  // A side of 39 is over the 30 of the widest rule, however dark the core is.
  EXPECT_FALSE(isNevus(dark(spot(40, 25, 20), 60, 20), 2));
  EXPECT_FALSE(isNevus(dark(spot(8, 8, 20, kTemple), 4, 16), 1));
}

TEST(SpotFilters, aFreckleIsPaleSmallAndRound) {
  // 21 columns are a side of 20, the largest allowed; one more column fails below.
  EXPECT_TRUE(isFreckle(spot(21, 21, 5), 1));
  EXPECT_FALSE(isFreckle(spot(21, 21, 6), 1));
  EXPECT_FALSE(isFreckle(spot(22, 21, 5), 1));
  EXPECT_FALSE(isFreckle(spot(21, 11, 5), 1));
  EXPECT_TRUE(isFreckle(spot(3, 3, 20), 0));
  EXPECT_FALSE(isFreckle(spot(3, 3, 20, kForehead), 0));
}

TEST(SpotFilters, switchesSayWhatStays) {
  DespotParam keeping = despotParamFor({.bEnAdvancedOption = 1,
                                        .bDespotProtectMustache = 1,
                                        .bDespotProtectTilak = 1,
                                        .bDespotDeBlackhead = 1,
                                        .bDespotProtectfreckle = 1},
                                       100, {});
  // 9 dark pixels with 150 in total are 16.7 each, above the 15.3 that sides of 7 ask for.
  const SpotRegion nevus = with(spot(8, 8, 20), [](auto& region) { region.dark = 9, region.darkness = 150; });
  const struct {
    const char* what;
    SpotRegion region;
    SpotFate kept, removed;
  } kCases[] = {
      {"a nevus", nevus, SpotFate::kKeepNevus, SpotFate::kRepair},
      {"a freckle", spot(6, 6, 4), SpotFate::kKeepFreckle, SpotFate::kRepair},
      {"a painted mark", spot(12, 12, 20, kBetweenBrows), SpotFate::kKeepTilak, SpotFate::kRepair},
      {"a dark freckle", spot(6, 6, 6), SpotFate::kRepair, SpotFate::kRepair},
      {"a lash", spot(6, 6, 20, kFeature), SpotFate::kLeave, SpotFate::kLeave},
  };
  for (const auto& [what, region, kept, removed] : kCases) {
    EXPECT_EQ(fateOf(region, 1, keeping, false), kept) << what;
    EXPECT_EQ(fateOf(region, 1, kParam, false), removed) << what;
  }
}

}  // namespace
}  // namespace kelo
