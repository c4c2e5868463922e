/*
 * Tests the pool on a small aligned buffer whose capacity is known to the byte. Being able to
 * allocate the whole room again is the proof that released cells were merged completely. Refusals
 * are checked through null results and through counts of captured log lines.
 */
#include "ruva/ruva_mem_pool.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <vector>

#include "ruva/vtensor.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

class MemoryPool : public ::testing::Test {
 protected:
  // Two headers of 32 bytes leave exactly kRoom; the odd last byte of the buffer is lost to
  // rounding.
  static constexpr int64_t kHeaders = 64, kRoom = 512;
  alignas(32) uint8_t buffer_[kRoom + kHeaders + 1] = {};
  ruva_memp pool_{buffer_, sizeof buffer_};
  testing::LogCapture log_;
};

TEST_F(MemoryPool, givesAllOfItsMemoryAgainHoweverItCameBack) {
  std::vector<int> order = {0, 1, 2};
  do {
    void* const blocks[] = {pool_.just_alloc(1), pool_.just_alloc(64), pool_.just_alloc(100)};
    for (void* block : blocks) EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
    EXPECT_EQ(pool_.just_alloc(kRoom), nullptr);
    for (const int i : order) pool_.just_free(blocks[i]);
    void* const all = pool_.just_alloc(kRoom);
    EXPECT_NE(all, nullptr);
    pool_.just_free(all);
  } while (std::ranges::next_permutation(order).found);
  // Three blocks have six release orders, and each round has one request for the whole room that
  // fails while they are held.
  EXPECT_EQ(log_.count("RUVA Alloc failed."), 6);
}

TEST_F(MemoryPool, servesTensorsWithoutElements) {
  _vtensor_ nothing(&pool_);
  nothing.c = 2, nothing.h = nothing.w = 3;
  nothing.new_f32(FMT_NHWC);
  EXPECT_NO_THROW(nothing.u8(FMT_NCHW));
}

TEST_F(MemoryPool, refusesWhatItCannotServe) {
  for (const int64_t size : {int64_t{0}, int64_t{-1}, int64_t{0xFFFFFFFF}, std::numeric_limits<int64_t>::max()})
    EXPECT_EQ(pool_.just_alloc(size), nullptr);
  void* const first = pool_.just_alloc(32);
  void* const second = pool_.just_alloc(32);
  pool_.just_free(first);
  pool_.just_free(second);
  log_.clear();
  // Releasing both merged everything into the first cell, so the walk no longer meets the second
  // header. The first is found but already free.
  pool_.just_free(second);  // part of another cell by now
  pool_.just_free(first);
  pool_.just_free(&pool_);
  pool_.just_free(nullptr);
  EXPECT_EQ(log_.count("ptr = "), 4);
  EXPECT_NE(pool_.just_alloc(kRoom), nullptr);

  // Starting one byte in costs 31 bytes. The 95 left round down to 64, which the headers use up;
  // 96 leave a single cell of 32.
  ruva_memp tiny(buffer_ + 1, 95 + 31);
  EXPECT_EQ(tiny.just_alloc(1), nullptr);
  ruva_memp small(buffer_ + 1, 96 + 31);
  EXPECT_NE(small.just_alloc(32), nullptr);
  EXPECT_EQ(small.just_alloc(1), nullptr);
}

}  // namespace
}  // namespace kelo
