/*
 * Checks that text without a section leaves the record alone, while a section replaces all of it.
 */
#include "engines/face_beauty/pouches/depouch_param.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(DepouchParam, isReadFromItsSectionOnly) {
  DepouchParam param = {true, 7};
  EXPECT_EQ(readDepouchParam("", param), Status(Cause::kInvalid));
  EXPECT_TRUE(readDepouchParam("{}", param).ok());
  EXPECT_TRUE(param.bEnable);
  EXPECT_EQ(param.iDiffthrehold, 7);
  // Lower-case names are found too, and the absent Enable switches bEnable off.
  EXPECT_TRUE(readDepouchParam(R"({"depouch": {"diffthrehold": 3}})", param).ok());
  EXPECT_FALSE(param.bEnable);
  EXPECT_EQ(param.iDiffthrehold, 3);
}

}  // namespace
}  // namespace kelo
