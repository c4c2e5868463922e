#include "fenx/base/scope_trace.h"

#include <gtest/gtest.h>

#include "standins/cutils/trace_control.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"

namespace kelo {
namespace {

class ScopeTrace : public ::testing::Test {
 protected:
  ~ScopeTrace() override {
    setSystemProperty("test.trace", nullptr);
    setTraceTags(0);
  }
  testing::LogCapture log_;
};

TEST_F(ScopeTrace, isSilentWhileThePropertyIsOff) {
  setTraceTags(0x400);
  for (const char* value : {static_cast<const char*>(nullptr), "0"}) {
    setSystemProperty("test.trace", value);
    fenx::ScopeTrace trace("test.trace", "quiet");
    setSystemProperty("test.trace", "1");  // too late for this scope
    EXPECT_STREQ(openTraceSection(), "");
  }
  { fenx::ScopeTrace trace("", "no property"); }
  EXPECT_TRUE(log_.lines().empty());
}

TEST_F(ScopeTrace, timesTheScopeAndShowsItToTheTracer) {
  setSystemProperty("test.trace", "1");
  // The first two are the tags that a scope looks for. 0x1 is neither, so that scope is logged
  // without a section.
  for (uint64_t tags : {0x400, 0x800, 0x1}) {
    setTraceTags(tags);
    log_.clear();
    {
      fenx::ScopeTrace trace("test.trace", "int work()");
      EXPECT_STREQ(openTraceSection(), tags == 0x1 ? "" : "int work()") << tags;
      // 0x400 becomes 0, while 0x1 becomes 0x401, switched on only after the scope began without a
      // section.
      setTraceTags(tags ^ 0x400);  // a section ends even when the tracer has stopped meanwhile
    }
    EXPECT_STREQ(openTraceSection(), "");
    EXPECT_EQ(log_.count("int work() scope trace...Beg"), 1);
    EXPECT_EQ(log_.count("int work() scope trace...End. timecost "), 1);
  }
}

}  // namespace
}  // namespace kelo
