/*
 * Compares thread ids to see where a function ran: beside the caller, or on the caller's thread
 * when put off until get.
 */
#include "imagelib/threads/background.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <thread>

namespace kelo {
namespace {

TEST(Background, givesWhatItsFunctionGives) {
  const std::thread::id here = std::this_thread::get_id();
  Background<std::thread::id> beside([] { return std::this_thread::get_id(); }), later;
  later = Background<std::thread::id>([] { return std::this_thread::get_id(); }, Start::kWhenWaitedFor);
  EXPECT_NE(beside.get(), here);
  EXPECT_FALSE(beside.valid());
  EXPECT_EQ(later.get(), here);
  Background<int> failing([]() -> int { throw std::runtime_error("no"); });
  // Waiting doesn't throw; the exception is kept for get.
  failing.wait();
  EXPECT_THROW(failing.get(), std::runtime_error);
}

}  // namespace
}  // namespace kelo
