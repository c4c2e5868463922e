/*
 * Tests the log level, log output, time stamps and property parsing, using helpers that set
 * properties and capture the log.
 */
#include <gmock/gmock.h>

#include <string>

#include "phone/oqe.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"

// Defined here for the Debugger objects these tests create.
oqe::Debugger::Debugger() : logLevel(3), reserved(0) {}
oqe::Debugger::~Debugger() = default;

namespace oqe {
namespace {

TEST(Debugger, propertyOverridesTheLevel) {
  Debugger debugger;
  // The property isn't set yet, so the level passed in stands.
  debugger.setLogLevel(2, "test.oqe.level");
  EXPECT_EQ(debugger.logLevel, 2);
  setSystemProperty("test.oqe.level", "5");
  debugger.setLogLevel(2, "test.oqe.level");
  EXPECT_EQ(debugger.logLevel, 5);
  setSystemProperty("test.oqe.level", "high");
  // "high" has no leading number, so the default comes back.
  EXPECT_EQ(getIntProperty("test.oqe.level", 1), 1);
  setSystemProperty("test.oqe.level", nullptr);
}

TEST(Debugger, printsLinesAsTheyAre) {
  kelo::testing::LogCapture log;
  Debugger().printLog(6, "TAG", "100%s");
  ASSERT_EQ(log.lines().size(), 1u);
  EXPECT_EQ(log.lines()[0].text, "100%s");
  EXPECT_EQ(log.lines()[0].tag, "TAG");
}

TEST(TimeStamp, fitsAFileName) {
  const std::string text = TimeStamp::getTimestamp();
  EXPECT_THAT(text, ::testing::MatchesRegex("20[0-9]+_[0-9]+_[0-9]+"));
  // Date, time and milliseconds with two underscores: 8 + 1 + 6 + 1 + 3.
  EXPECT_EQ(text.size(), 19u);
}

}  // namespace
}  // namespace oqe
