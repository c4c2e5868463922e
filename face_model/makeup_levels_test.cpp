/*
 * Pins down which word of the record holds which level, since other engines read the same words,
 * and checks that reading gives back what was written. Each level gets a number of its own, so
 * that a mix-up shows.
 */
#include "face_model/makeup_levels.h"

#include <gtest/gtest.h>

#include <bit>
#include <numeric>

namespace kelo {
namespace {

TEST(MakeupLevels, haveTheWordsThatOtherEnginesRead) {
  using Words = std::array<int32_t, 2 * MAKEUP_LEVELS>;
  using Levels = std::array<int32_t, sizeof(MakeupLevels) / sizeof(int32_t)>;
  // The bit casts compile only while MakeupLevels has exactly the size of this array.
  Levels numbers;
  std::iota(numbers.begin(), numbers.end(), 1);
  const auto levels = std::bit_cast<MakeupLevels>(numbers);
  MakeupLevelRecord record = {};
  writeLevels(levels, record);
  const auto words = std::bit_cast<Words>(record);
  // The right side's words follow the left's 18: blush is word 6 on the left, and lipGlitter,
  // which uses the same member on the right, is word 6 + 18 = 24.
  const std::pair<int, int32_t> kWords[] = {{0, levels.brows[0]},       {6, levels.blush},
                                            {7, levels.tintedLips},     {8, levels.contour},
                                            {13, levels.light[0]},      {14, levels.lipLight},
                                            {15, levels.artwork},       {16, levels.lashes3D[0]},
                                            {17, levels.brightEyes[0]}, {24, levels.lipGlitter},
                                            {25, levels.coveredLips},   {26, levels.physicalLight[0]},
                                            {31, levels.light[1]},      {33, levels.physicalLight[1]},
                                            {34, levels.lashes3D[1]},   {35, levels.brightEyes[1]}};
  for (const auto& [word, level] : kWords) EXPECT_EQ(words[word], level) << word;
  // If two levels shared a word, the later one would overwrite the earlier and both would read
  // back the same number. One that was left out would come back as 0.
  EXPECT_EQ(std::bit_cast<Levels>(readLevels(record)), numbers) << "none has another's word";
}

}  // namespace
}  // namespace kelo
