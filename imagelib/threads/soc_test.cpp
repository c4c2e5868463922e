/*
 * Writes made-up kernel files to a temporary folder and follows each from detectSoc to bigCores
 * with eight CPUs.
 */
#include "imagelib/threads/soc.h"

#include <gtest/gtest.h>

#include <fstream>

#include "testing/temp_folder.h"

namespace kelo {
namespace {

TEST(Soc, isReadFromTheKernelsDescription) {
  const testing::TempFolder folder;
  const std::string info = folder.file("cpuinfo"), type = folder.file("cpu_type");
  struct Case {
    const char *info, *type;
    SocType soc;
    bool known;
    uint32_t first, last;
  };
  // The cases cover blanks or a tab before the colon, an unlisted Qualcomm chip with an empty
  // number file, the bare MT prefix, and the number file, once with a blank line first.
  for (const Case& c :
       {Case{"processor : 0\n\nHardware        : Qualcomm Technologies, Inc SDM712\n", "", kSocSdm710, true, 6, 7},
        Case{"processor : 0\nHardware        : Qualcomm Technologies, Inc XX1\n", "", kSocUnrecognised, false, 0, 7},
        Case{"processor : 0\nHardware\t: MT6765V\n", "", kSocMt6765, true, 0, 3},
        Case{"processor : 0\nHardware        : MT9999\n", "", kSocMtUnlisted, false, 0, 7},
        Case{"processor : 0\n", "\n6150\n", kSocSm6150, true, 6, 7},
        Case{"processor : 0\n", "1234\n", kSocUnlisted, false, 0, 7}}) {
    SCOPED_TRACE(c.info);
    // The temporary stream closes at the semicolon, so the file is complete before it is read;
    // opening it empties what the case before wrote.
    std::ofstream(info) << c.info;
    std::ofstream(type) << c.type;
    const SocType soc = detectSoc(info.c_str(), type.c_str());
    EXPECT_EQ(soc, c.soc);
    uint32_t first, last;
    EXPECT_EQ(bigCores(soc, 8, &first, &last), c.known);
    EXPECT_EQ(first, c.first);
    EXPECT_EQ(last, c.last);
  }
  uint32_t first, last;
  EXPECT_TRUE(bigCores(kSocUnlisted, 6, &first, &last));
  EXPECT_EQ(last, 5u);
}

}  // namespace
}  // namespace kelo
