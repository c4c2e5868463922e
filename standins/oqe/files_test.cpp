/*
 * Checks the file helpers in a temporary folder and on a few special paths, by the counts, codes
 * and bytes they give back.
 */
#include <gtest/gtest.h>

#include <string>

#include "phone/oqe.h"
#include "testing/temp_folder.h"

namespace oqe {
namespace {

TEST(Files, countWhatTheyMove) {
  const kelo::testing::TempFolder folder;
  const std::string path = folder.file("file"), missing = path + "_missing/file";
  EXPECT_EQ(FileOps::write(path.c_str(), "abc", 3, false), 3);
  EXPECT_EQ(FileOps::write(path.c_str(), "de", 2, true), 2);
  EXPECT_EQ(FileOps::size(path.c_str()), 5);
  char text[7] = "......";
  EXPECT_EQ(FileOps::read(path.c_str(), text, 4), 0);
  // The two dots left over show that the read stopped after four bytes.
  EXPECT_STREQ(text, "abcd..");
  EXPECT_NE(FileOps::read(path.c_str(), text, 6), 0);

  EXPECT_EQ(FileOps::write(missing.c_str(), "", 0, false), -1);
  // Each write to /dev/full fails for lack of space, so a buffered count would wrongly give 3
  // here.
  EXPECT_EQ(FileOps::write("/dev/full", "abc", 3, false), 0);
  EXPECT_EQ(FileOps::size(missing.c_str()), -1);
  // Wanting no bytes doesn't excuse a file that can't be opened.
  EXPECT_NE(FileOps::read(missing.c_str(), text, 0), 0);
  for (const char* unreadable : {missing.c_str(), "/tmp", "/dev/zero"})
    EXPECT_EQ(FileReader(unreadable).getData(), nullptr) << unreadable;

  EXPECT_EQ(FileOps::basename("/data/dump/a.nv21"), "a.nv21");
  EXPECT_EQ(FileOps::basename("a.nv21"), "a.nv21");
  EXPECT_EQ(FileOps::basename("/data/"), "");
}

}  // namespace
}  // namespace oqe
