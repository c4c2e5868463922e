#include "fenx/beauty/settings_file.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>

#include "testing/temp_folder.h"

namespace kelo {
namespace {

TEST(SettingsFile, isReadAgainWhenItHasChanged) {
  const testing::TempFolder folder;
  const std::string path = folder.file("tables");
  SettingsFile file;
  EXPECT_EQ(file.read(path.c_str()).data, nullptr);
  std::ofstream(path) << "a";
  ASSERT_EQ(file.read(path.c_str()).size, 1);
  const uint8_t* first = file.read(path.c_str()).data;
  EXPECT_EQ(file.read(path.c_str()).data, first);
  std::ofstream(path) << "bc";
  std::filesystem::last_write_time(path, std::filesystem::file_time_type::clock::now() + std::chrono::seconds(2));
  EXPECT_EQ(file.read(path.c_str()).size, 2);
  EXPECT_EQ(file.read(nullptr).data, nullptr);
}

}  // namespace
}  // namespace kelo
