/*
 * Checks that readBlushParam keeps the old record without a section or after a failure, and
 * replaces it whole on success.
 */
#include "engines/face_beauty/blush/blush_param.h"

#include <gtest/gtest.h>

#include "kelo/blend.h"

namespace kelo {
namespace {

TEST(BlushParam, knowsItsMergeTypes) {
  FBBlushParam param = {true, kMergeDarken};
  EXPECT_TRUE(readBlushParam("{}", param).ok());
  for (const char* text : {"", R"({"Blush": {"MergeType": "LIGHTEN"}})"}) {
    EXPECT_EQ(readBlushParam(text, param), Status(Cause::kInvalid)) << text;
    EXPECT_EQ(param.mergeType, kMergeDarken);
  }
  // Keys in lower case are found too, and the absent Enable turns the flag from true to false.
  EXPECT_TRUE(readBlushParam(R"({"blush": {"mergetype": "OVERLAY"}})", param).ok());
  EXPECT_EQ(param.mergeType, kMergeOverlay);
  EXPECT_FALSE(param.isEnabled);
}

}  // namespace
}  // namespace kelo
