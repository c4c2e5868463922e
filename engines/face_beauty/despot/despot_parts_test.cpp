// What despot is made of, each against what it should be by definition.
#include <gmock/gmock.h>

#include <numeric>
#include <queue>

#include "engines/face_beauty/despot/convolution_pyramid.h"
#include "engines/face_beauty/despot/face_zones.h"
#include "engines/face_beauty/despot/spot_map.h"
#include "engines/face_beauty/despot/spot_regions.h"
#include "engines/face_beauty/despot/spot_repair.h"
#include "imagelib/filters/pyramid.h"
#include "testing/guarded_image.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedBlock;

// The expected values fit a straight line from 50 at level 0 down to 2 at level 100, in whole
// numbers: level 50 gives 50 - 24 = 26, and level 99 gives 50 - 47.52 = 2.48, which has to come
// out as 2.
TEST(DespotParams, aLowerLevelAsksForMoreContrast) {
  EXPECT_EQ(despotParamFor({}, 100, {}).spotMeanDifTh, (PerClass<int32_t>{2, 2, 2}));
  EXPECT_EQ(despotParamFor({}, 99, {}).spotMeanDifTh, (PerClass<int32_t>{2, 2, 2}));
  EXPECT_EQ(despotParamFor({}, 50, {}).spotMeanDifTh, (PerClass<int32_t>{26, 26, 26}));
  EXPECT_EQ(despotParamFor({}, 0, {}).spotMeanDifTh, (PerClass<int32_t>{50, 50, 50}));
}

// The third argument holds the first face's settings. Their bOptPerformance raises the threshold
// from 2 to 10 whether it is 1 or 2, and even without bEnAdvancedOption, while the quick search
// needs both bEnAdvancedOption and a value of exactly 1.
TEST(DespotParams, theFirstFaceSaysForAllHowQuicklySpotsAreFound) {
  const struct {
    AdvancedDespotParam first;
    int threshold;
    bool fast;
  } kCases[] = {{{}, 2, false},
                {{.bOptPerformance = 1}, 10, false},
                {{.bEnAdvancedOption = 1, .bOptPerformance = 1}, 10, true},
                {{.bEnAdvancedOption = 1, .bOptPerformance = 2}, 10, false}};
  for (const auto& [first, threshold, fast] : kCases) {
    // The face's own settings ask for speed in each case, so the rows that expect false would fail
    // if these were read in place of the first face's.
    const DespotParam param = despotParamFor({.bEnAdvancedOption = 1, .bOptPerformance = 1}, 100, first);
    EXPECT_EQ(param.spotMeanDifTh[0], threshold);
    EXPECT_EQ(param.bOptPerformance, fast);
  }
}

TEST(DespotParams, onlyRealSwitchesReplaceTheDocuments) {
  // A 2 is neither on nor off, so bDespotProtectTilak has to stay false, which it wouldn't if
  // everything but 0 counted as on. bDespotDeBlacknevus isn't set here and so is 0, a real value
  // that turns it off.
  const AdvancedDespotParam advanced = {.bEnAdvancedOption = 1, .bDespotProtectTilak = 2, .bDespotProtectfreckle = 1};
  EXPECT_FALSE(despotParamFor(advanced, 100, {}).bDespotProtectTilak);
  EXPECT_TRUE(despotParamFor(advanced, 100, {}).bDespotProtectfreckle);
  EXPECT_FALSE(despotParamFor(advanced, 100, {}).bDespotDeBlacknevus);
  AdvancedDespotParam off = advanced;
  // Without bEnAdvancedOption the same 0 is ignored, and the value of the parameters themselves,
  // which is on, holds again.
  off.bEnAdvancedOption = 0;
  EXPECT_TRUE(despotParamFor(off, 100, {}).bDespotDeBlacknevus);
}

TEST(DespotParams, refusesWhatDoesntFit) {
  DespotParam param;
  // The 7 shows whether a call has touched the parameters. It has to outlive an object without
  // deSpot, which is accepted, as well as each refusal below, so a document must be checked in
  // full before anything of it is stored.
  param.nevusMinSize = 7;
  EXPECT_TRUE(OZKFB_ParseDespotJson("{}", param).ok());
  for (const char* text : {"", R"({"deSpot": {"spotMaxSize": [1, 2]}})", R"({"deSpot": {"spotWHRatio": [1, 2, 3, 4]}})",
                           R"({"deSpot": {"boxFilterR": 64}})"}) {
    EXPECT_FALSE(OZKFB_ParseDespotJson(text, param).ok()) << text;
    EXPECT_EQ(param.nevusMinSize, 7);
  }
  EXPECT_TRUE(OZKFB_ParseDespotJson(R"({"deSpot": {"spotMaxSize": [1, 2, 3]}})", param).ok());
  EXPECT_EQ(param.spotMaxSize[1], 2);
  // An accepted deSpot starts from the defaults: what it doesn't mention is reset rather than left
  // at the 7 from before.
  EXPECT_EQ(param.nevusMinSize, DespotParam().nevusMinSize);
  // Levels are brought into 2 to 5 instead of being refused. A negative one doesn't go to the
  // nearer end: -1 becomes 5, while 1 becomes 2.
  for (const auto& [text, levels] : {std::pair("1", 2), {"3", 3}, {"9", 5}, {"-1", 5}}) {
    const std::string document = std::string(R"({"deSpot": {"pyramidLevel": )") + text + "}}";
    EXPECT_TRUE(OZKFB_ParseDespotJson(document.c_str(), param).ok());
    EXPECT_EQ(param.pyramidLevel, levels) << text;
  }
}

TEST(DespotParams, doubtfulFacesLoseOnlySmallSpots) {
  // Only the last class's limit shrinks. The values fit a line from 0 at a confidence of 0.05 to
  // the full 500 at 0.5: 0.3 gives 500 * 0.25 / 0.45 = 277.8, and 0.06 gives 11.1, both rounded
  // down.
  for (const auto& [confidence, largest] : {std::pair(0.9f, 500), {0.3f, 277}, {0.06f, 11}}) {
    DespotParam param;
    param.spotMaxSize.fill(500);
    limitSpots(confidence, param);
    EXPECT_EQ(param.spotMaxSize, (PerClass<int32_t>{500, 500, largest}));
  }
}

GuardedBlock<uint8_t> randomSkin(int width, int height) {
  // The fixed seed gives the same pixels in each run, so a failure can be repeated. About a
  // quarter of them are random bytes and the others 200, which leaves both flat skin and sharp
  // steps.
  std::mt19937 random(1);
  GuardedBlock<uint8_t> skin(width, height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) skin.at(x, y) = static_cast<uint8_t>(random() % 4 == 0 ? random() : 200);
  return skin;
}

TEST(SpotMap, showsHowMuchDarkerAPixelIsThanItsSurroundings) {
  const GuardedBlock<uint8_t> skin = randomSkin(150, 139);
  GuardedBlock<uint8_t> difference(150, 139);
  for (const int radius : {1, 3, 4, 9, kLargestBoxRadius}) {
    BoxFilterDiffData(skin.plane(), radius, difference.plane());
    EXPECT_TRUE(difference.intact());
    const int window = 2 * radius + 1;
    // Rounds down once for each row and again over the rows, and the filter must do the same to
    // match exactly. With a radius of 1, rows that add up to 5, 5 and 8 have the means 1, 1 and 2,
    // which gives 4 / 3 = 1, where a single division would give 18 / 9 = 2.
    const auto meanOfRow = [&](int x, int y) {
      const uint8_t* first = skin.plane().row(y) + x - radius;
      return std::accumulate(first, first + window, 0) / window;
    };
    for (int y = 0; y < 139; ++y)
      for (int x = 0; x < 150; ++x) {
        int sum = 0;
        // The whole window has to lie in the picture. Nearer to an edge the filter must write 0,
        // and the sum below is skipped, as it would read outside the rows.
        const bool isInside = std::min({x, y, 149 - x, 138 - y}) >= radius;
        for (int v = y - radius; isInside && v <= y + radius; ++v) sum += meanOfRow(x, v);
        // A pixel brighter than its surroundings counts as 0: with a mean of 180, a pixel of 150
        // gives 30 and one of 200 gives nothing.
        ASSERT_EQ(difference.at(x, y), isInside ? std::max(sum / window - skin.at(x, y), 0) : 0) << x << ", " << y;
      }
  }
}

// Each pixel between those of a coarser map is the mean of its neighbours, rounded down.
TEST(SpotMap, doesntWidenSpots) {
  const GuardedBlock<uint8_t> skin = randomSkin(64, 48);
  GuardedBlock<uint8_t> half(32, 24), coarse(32, 24);
  // Builds by hand what class 1 does with default parameters: halve the picture once, then compare
  // with a box of radius 4.
  for (int y = 0; y < 24; ++y) reduceRow(skin.plane(), y, 0, 32, half.plane().row(y));
  BoxFilterDiffData(half.plane(), 4, coarse.plane());
  OwnedBlock map;
  ASSERT_TRUE(generateSpotMap(nullptr, skin.plane(), 1, {}, map).ok());
  for (int y = 0; y < 48; ++y)
    for (int x = 0; x < 64; ++x) {
      // An even position lies on a coarse pixel and takes it twice, an odd one lies between two: x
      // = 4 reads column 2 twice, x = 5 reads columns 2 and 3. The last column, 63, would need
      // column 32, so it repeats 31.
      const int right = std::min((x + 1) / 2, 31), below = std::min((y + 1) / 2, 23);
      const int sum =
          coarse.at(x / 2, y / 2) + coarse.at(right, y / 2) + coarse.at(x / 2, below) + coarse.at(right, below);
      ASSERT_EQ(plane(*map).row(y)[x], sum / 4) << x << ", " << y;
    }
}

TEST(SpotMap, addsUpTheWiderClassesInAHurry) {
  const GuardedBlock<uint8_t> skin = randomSkin(160, 96);
  for (const int levels : {2, 3}) {
    // The number of levels changes the weight of class 1 in the sum, hence a run with each.
    const DespotParam param = {.pyramidLevel = levels};
    OwnedBlock sum, small, wide;
    EXPECT_TRUE(generateSpotMap_opt(nullptr, skin.plane(), param, sum).ok());
    EXPECT_TRUE(generateSpotMap(nullptr, skin.plane(), 1, param, small).ok());
    EXPECT_TRUE(generateSpotMap(nullptr, skin.plane(), 2, param, wide).ok());
    for (int y = 0; y < 96; y += 4)  // where no map lies between its pixels
      for (int x = 0; x < 160; x += 4) {
        const int first = plane(*small).row(y)[x], second = plane(*wide).row(y)[x];
        // With 3 levels the first map counts twice: 100 and 80 give 280, which must stop at 255
        // and not wrap round to 24. With 2 levels they give 180.
        ASSERT_EQ(plane(*sum).row(y)[x], std::min((levels - 1) * first + second, 255));
      }
  }
}

TEST(SpotMap, hasAClassForEachSize) {
  // Draws a disc that is 50 darker than the skin and returns what each class finds at its centre.
  // A class finds nothing there once its window lies wholly inside the disc, because the mean is
  // then the disc's own luma.
  const auto depths = [](int radius) {
    GuardedBlock<uint8_t> skin(160, 160);
    for (int y = 0; y < 160; ++y)
      for (int x = 0; x < 160; ++x)
        skin.at(x, y) = (x - 80) * (x - 80) + (y - 80) * (y - 80) <= radius * radius ? 150 : 200;
    PerClass<OwnedBlock> maps;
    for (int i = 0; i < kSpotClasses; ++i) EXPECT_TRUE(generateSpotMap(nullptr, skin.plane(), i, {}, maps[i]).ok());
    return std::array{plane(*maps[0]).row(80)[80], plane(*maps[1]).row(80)[80], plane(*maps[2]).row(80)[80]};
  };
  // A small disc shows in all classes. As it grows, the classes drop out from the narrowest on,
  // until at a radius of 12 only the last one still sees skin around it.
  EXPECT_THAT(depths(2), ::testing::Each(::testing::Gt(20)));
  EXPECT_THAT(depths(6), ::testing::ElementsAre(0, ::testing::Gt(20), ::testing::Gt(30)));
  EXPECT_THAT(depths(12), ::testing::ElementsAre(0, 0, ::testing::Gt(20)));
}

// Fills a region of the mask with a label, and returns what is known of it.
DespotRegionStat flood(ConstPlane mask, int x, int y, int label, PlaneOf<int> labels) {
  // The top is never lowered later on, so the start must lie in the region's topmost row. The
  // caller sees to that by scanning the rows from above.
  DespotRegionStat region = {.left = x, .top = y, .right = x, .bottom = y};
  std::queue<std::pair<int, int>> open({{x, y}});
  // Pixels are labelled when they are queued, not when they are taken out. Otherwise several
  // neighbours could queue the same pixel, and it would be counted more than once in the area.
  labels.row(y)[x] = label;
  for (; !open.empty(); open.pop()) {
    const auto [column, row] = open.front();
    ++region.area;
    region.left = std::min(region.left, column);
    region.right = std::max(region.right, column);
    region.bottom = std::max(region.bottom, row);
    // Diagonal neighbours belong to the region too, and the limits keep the search inside the
    // mask.
    for (int v = std::max(row - 1, 0); v <= std::min(row + 1, mask.height - 1); ++v)
      for (int u = std::max(column - 1, 0); u <= std::min(column + 1, mask.width - 1); ++u)
        if (mask.row(v)[u] > 9 && labels.row(v)[u] < 0) {
          labels.row(v)[u] = label;
          open.push({u, v});
        }
  }
  return region;
}

TEST(SpotRegions, areThoseOfAFloodFill) {
  std::mt19937 random(1);
  // One pixel in 2, 3 or 6 is set, which ranges from large tangled regions, where parts found
  // separately have to be merged, to small scattered ones.
  for (const unsigned share : {2u, 3u, 6u}) {
    GuardedBlock<uint8_t> mask(61, 43);
    // The values lie on either side of the threshold: 10 is part of a region, and 9, equal to the
    // threshold, isn't.
    for (int y = 0; y < 43; ++y)
      for (int x = 0; x < 61; ++x) mask.at(x, y) = random() % share == 0 ? 10 : 9;
    const DespotLabelInfo found = ozkConnectivityLabeling_despot(mask.plane(), 9);

    GuardedBlock<int> labels(61, 43);
    fillPlane(labels.plane(), -1);
    std::vector<DespotRegionStat> expected;
    // Scanning in reading order numbers each region by its first pixel. The regions are compared
    // index by index, so the labelling has to keep this order as well.
    for (int y = 0; y < 43; ++y)
      for (int x = 0; x < 61; ++x)
        if (mask.at(x, y) > 9 && labels.at(x, y) < 0)
          expected.push_back(flood(mask.plane(), x, y, static_cast<int>(expected.size()), labels.plane()));
    ASSERT_EQ(found.regions.size(), expected.size());
    for (size_t i = 0; i < expected.size(); ++i) {
      const DespotRegionStat &a = found.regions[i], &b = expected[i];
      EXPECT_EQ(std::tuple(a.left, a.top, a.right, a.bottom, a.area),
                std::tuple(b.left, b.top, b.right, b.bottom, b.area));
    }
    // A run ends before run.end, and its region is an index into found.regions.
    for (const RegionRun& run : found.runs)
      for (int x = run.first; x < run.end; ++x) ASSERT_EQ(labels.at(x, run.y), run.region);
  }
}

TEST(SpotRegions, knowHowRoughTheSkinAroundThemIs) {
  GuardedBlock<uint8_t> map(30, 30), texture(30, 30);
  fillPlane(map.plane(), 0);
  fillPlane(map.plane().part(10, 10, 8, 8), 50);
  fillPlane(texture.plane(), kTextured - 1);
  // The spot's columns are 10 to 17 and the window starts at column 7, so 5 of its 13 columns are
  // textured. Two of these run through the spot for 8 rows, which leaves 65 - 16 = 49 textured
  // pixels out of 169 - 64 = 105, about 0.47.
  fillPlane(texture.plane().part(0, 0, 12, 30), kTextured);
  const DespotLabelInfo labels = ozkConnectivityLabeling_despot(map.plane(), 9);
  // Of 13 x 13 pixels, 64 are the spot's own.
  EXPECT_FLOAT_EQ(roughnessAround(labels.regions[0], texture.plane(), map.plane(), 9), (5 * 13 - 2 * 8) / 105.0f);
}

TEST(ConvolutionPyramid, fillsAHoleSmoothlyFromItsEdge) {
  // One pyramid serves all the sizes, smaller and larger, so nothing of an earlier size may show
  // in a later result.
  ConvolutionPyramid pyramid;
  for (const auto& [width, height] : {std::pair(5, 4), {9, 30}, {100, 100}, {300, 180}}) {
    SCOPED_TRACE(width);
    // Sets values on the outermost pixels and 0 inside, then runs the pyramid in place. The
    // remainders are 0 just for the first and last column or row: with a width of 5, x % 4 is 0 at
    // 0 and 4.
    const auto fill = [&, w = width, h = height](auto value) {
      GuardedBlock<float> values(w, h);
      for (int y = 0; y < h; ++y)
        for (int x = 0; x < w; ++x) values.at(x, y) = x % (w - 1) == 0 || y % (h - 1) == 0 ? value(x) : 0;
      pyramid.eval_PyramidProc(values.plane(), values.plane());
      EXPECT_TRUE(values.intact());
      return values;
    };
    // The result alone fades with the distance from the edge. Running ones through the same
    // pyramid tells how much weight arrives at each pixel, and dividing by it turns the result
    // into a weighted mean of the edge.
    const auto weights = fill([](int) { return 1.0f; }), even = fill([](int) { return 150.0f; });
    const auto ramp = fill([&, w = width](int x) { return 100 + 100 * static_cast<float>(x) / static_cast<float>(w); });
    for (int y = 1; y < height - 1; ++y)
      for (int x = 1; x < width - 1; ++x) {
        // A constant edge cancels out in the division and must come back almost exactly. A ramp is
        // only approximated by the weights, so it may be off by up to 10.
        ASSERT_NEAR(even.at(x, y) / weights.at(x, y), 150, 0.01f);
        ASSERT_NEAR(ramp.at(x, y) / weights.at(x, y), 100 + 100 * x / width, 10);
      }
  }
}

// Skin with a disc of another colour in its middle, and a mask of the disc.
struct SkinWithSpot {
  static constexpr int kSide = 80, kRadius = 6;
  testing::GuardedImage skin{kPixelNV21, kSide, kSide};
  GuardedBlock<uint8_t> mask{kSide, kSide};

  // stepAround darkens the skin to the right of the centre, so that the spot lies across an edge
  // in the luma.
  SkinWithSpot(uint8_t luma, int stepAround = 0) {
    for (int y = 0; y < kSide; ++y)
      for (int x = 0; x < kSide; ++x) {
        const bool inSpot = std::hypot(x - 40, y - 40) <= kRadius;
        mask.at(x, y) = inSpot ? 255 : 0;
        plane(*skin).row(y)[x] = inSpot ? luma : static_cast<uint8_t>(180 - (x > 40 ? stepAround : 0));
        // In NV21 four pixels share a pair of V and U. It is written four times here, and the last
        // of them, with odd x and y, decides whether the pair belongs to the spot.
        plane(*skin, 1).row(y / 2)[x / 2 * 2] = inSpot ? 170 : 150;
        plane(*skin, 1).row(y / 2)[x / 2 * 2 + 1] = inSpot ? 90 : 110;
      }
  }
  // The luma and the chroma in the middle, afterwards.
  std::array<int, 3> repaired(bool gentle) {
    const DespotSpotList list = {{{{40 - kRadius, 40 - kRadius, 40 + kRadius, 40 + kRadius}, gentle}}, mask.plane()};
    EXPECT_TRUE(spot_repair(nullptr, {}, list, 1, despotParamFor({}, 100, {}), *skin).ok());
    EXPECT_TRUE(skin.intact());
    // The pair of pixel (40, 40) lies in row 20, and it starts at byte 40 because each pair takes
    // two bytes for two columns.
    const uint8_t* pair = plane(*skin, 1).row(20) + 40;
    return {plane(*skin).row(40)[40], pair[0], pair[1]};
  }
};

TEST(SpotRepair, fillsASpotWithTheSkinAroundIt) {
  const auto near = [](int luma, int v, int u) {
    return ::testing::ElementsAre(::testing::AllOf(::testing::Ge(luma - 2), ::testing::Le(luma + 2)),
                                  ::testing::AllOf(::testing::Ge(v - 2), ::testing::Le(v + 2)),
                                  ::testing::AllOf(::testing::Ge(u - 2), ::testing::Le(u + 2)));
  };
  SkinWithSpot pimple(100);
  EXPECT_THAT(pimple.repaired(false), near(180, 150, 110));
  // The middle alone wouldn't show a dark ring where the mask ends, so the whole picture is
  // compared with the skin.
  for (int y = 0; y < SkinWithSpot::kSide; ++y)
    for (int x = 0; x < SkinWithSpot::kSide; ++x)
      ASSERT_NEAR(plane(*pimple.skin).row(y)[x], 180, 2) << "a rim is left at " << x << ", " << y;
  // From 100 towards 180 a quarter is 20, which gives 120. In the same way V goes from 170 to 165,
  // and U from 90 to 95.
  EXPECT_THAT(SkinWithSpot(100).repaired(true), near(120, 165, 95)) << "a quarter of the way";
  // The luma of a bright spot is kept, although its chroma still takes the colour of the skin.
  EXPECT_THAT(SkinWithSpot(220).repaired(false), near(220, 150, 110)) << "nothing gets darker";
  // The skin is 180 on one side and 142 or 120 on the other. Such a spot has to stay exactly as it
  // was, in luma and chroma, so this comparison has no tolerance.
  for (const int step : {38, 60})
    EXPECT_THAT(SkinWithSpot(60, step).repaired(false), ::testing::ElementsAre(60, 170, 90)) << "on an edge";
}

TEST(SpotRepair, leavesWhatIsTooLargeToBeFilledFromItsEdge) {
  constexpr int kSide = 200;
  // Both oblong spots have a longer side of 120, yet only the one with a side of 86 is filled, so
  // the longer side alone can't be what decides.
  for (const auto& [width, height, isRepaired] : {std::tuple(86, 86, true), {87, 120, false}, {120, 86, true}}) {
    const VRECT spot = {40, 40, 40 + width, 40 + height};
    testing::GuardedImage skin(kPixelNV21, kSide, kSide);
    GuardedBlock<uint8_t> mask(kSide, kSide);
    skin.fill(0, 180).fill(1, 128);
    fillPlane(mask.plane(), 0);
    fillPlane(mask.plane().part(spot.left, spot.top, width, height), 255);
    fillPlane(plane(*skin).part(spot.left, spot.top, width, height), 100);
    ASSERT_TRUE(spot_repair(nullptr, {}, {{{spot, false}}, mask.plane()}, 1, despotParamFor({}, 100, {}), *skin).ok());
    // Pixel (80, 80) lies inside all three spots. It stays at 100 if the spot is left alone and
    // comes near 180 if it is filled, so 150 tells the two apart.
    EXPECT_EQ(plane(*skin).row(80)[80] > 150, isRepaired) << width << " x " << height;
  }
}

TEST(FaceZones, lieOnTheFeaturesOfAnyFace) {
  // Turned by -120 degrees the face is nearly upside down, so the zones can't be right unless they
  // follow the outline rather than the rows of the picture.
  for (const float roll : {0.0f, 30.0f, -120.0f}) {
    SCOPED_TRACE(roll);
    testing::Portrait portrait(600, 600, {{{300, 300}, 260, roll}});
    const auto* points = reinterpret_cast<const Pixel*>(portrait.outlines().pptOutlines);
    GuardedBlock<uint8_t> zones(600, 600);
    getBasicMask_despot({points, 103}, zones.plane(), 0, 600);
    EXPECT_TRUE(zones.intact());
    // The middle between two points lies well inside a zone, where a rounding error of a pixel
    // does no harm.
    const auto zoneAt = [&](Pixel a, Pixel b) { return zones.at((a.x + b.x) / 2, (a.y + b.y) / 2); };
    EXPECT_EQ(zoneAt(points[96], points[96]), kFeature) << "pupil";
    EXPECT_EQ(zoneAt(points[78], points[84]), kFeature) << "lips";
    EXPECT_EQ(zoneAt(points[67], points[68]), kFeature) << "nostril";
    EXPECT_EQ(zoneAt(points[24], points[29]), kBetweenBrows);
    EXPECT_EQ(zoneAt(points[69], points[78]), kUpperLip);
    EXPECT_EQ(zoneAt(points[84], points[9]), kJaw);
    EXPECT_EQ(zoneAt(points[4], points[66]), kCheeks);
    EXPECT_EQ(zones.at(5, 5), kOutsideFace);
    for (const int contour : {2, 6, 9, 12, 16}) {
      const Pixel edge = points[contour], tip = points[102];
      // A thirtieth of the way from the contour to the tip of the nose is just inside the face,
      // where the rim has to cover the other zones.
      EXPECT_EQ(zones.at(edge.x + (tip.x - edge.x) / 30, edge.y + (tip.y - edge.y) / 30), kFaceRim) << contour;
    }
  }
}

}  // namespace
}  // namespace kelo
