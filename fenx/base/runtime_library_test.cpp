/*
 * Checks through the captured log that a library is reported as closed once, whether by assignment
 * or at the end of its scope.
 */
#include "fenx/base/runtime_library.h"

#include <gtest/gtest.h>

#include "fenx/base/log.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

TEST(RuntimeLibrary, tellsWhenItIsClosed) {
  const int32_t level = oqe::Default::getDebugger()->logLevel;
  oqe::Default::getDebugger()->logLevel = 4;
  testing::LogCapture log;
  {
    RuntimeLibrary library("libcutils.so");
    EXPECT_EQ(log.count("dlclose("), 0);
    library = RuntimeLibrary("libabsent.so");
    EXPECT_EQ(log.count("dlclose(libcutils.so)"), 1);
    library = RuntimeLibrary("liboqe.so");
  }
  EXPECT_EQ(log.count("dlclose(liboqe.so)"), 1);
  // Two lines in all: neither the moved-from temporaries nor the absent library may report a
  // closing.
  EXPECT_EQ(log.count("dlclose("), 2);
  oqe::Default::getDebugger()->logLevel = level;
}

}  // namespace
}  // namespace kelo
