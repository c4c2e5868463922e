/*
 * Checks that result codes survive the way into a Status and back, and that failure lines carry
 * the place of the caller rather than that of the helper.
 */
#include "imagelib/base/cv_log.h"

#include <gtest/gtest.h>

#include "testing/log_capture.h"

namespace kelo {
namespace {

TEST(CvResult, keepsItsMeaningInOtherFamilies) {
  const struct {
    int32_t answer;
    Cause cause;
  } cases[] = {{kCvOk, Cause::kNone},
               {kCvInvalid, Cause::kInvalid},
               {kCvUnsupported, Cause::kUnsupported},
               {kCvOutOfMemory, Cause::kNoMemory},
               {77, Cause::kFailed}};
  // By its cause alone 77 would come back as kCvInvalid, so this case needs the status to keep the
  // foreign code.
  for (const auto& [answer, cause] : cases) {
    const Status status = cvStatusOf(answer);
    EXPECT_EQ(status, cause) << answer;
    EXPECT_EQ(cvResultOf(status), answer);
    EXPECT_EQ(resultOf(status), answer) << "an engine hands the code on";
  }
}

TEST(CvLog, failuresNameTheirPlace) {
  testing::LogCapture log;
  EXPECT_EQ(cvFailure(Cause::kUnsupported), Cause::kUnsupported);
  // The call must stay on the line directly above, which `__LINE__ - 1` names.
  EXPECT_EQ(log.lines()[0].text, "cv_log_test.cpp " + std::to_string(__LINE__ - 1) + " ret=4\n");
  EXPECT_EQ(cvAllocationFailure(), Cause::kNoMemory);
  EXPECT_EQ(log.count("cv_log_test.cpp "), 2);
}

}  // namespace
}  // namespace kelo
