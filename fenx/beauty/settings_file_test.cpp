#include "fenx/beauty/settings_file.h"

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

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
  // A new version may bring the old one's time along.
  const auto time = std::filesystem::last_write_time(path);
  std::this_thread::sleep_for(std::chrono::milliseconds(50));  // files count in ticks of the system
  std::ofstream(path) << "bc";
  std::filesystem::last_write_time(path, time);
  EXPECT_EQ(file.read(path.c_str()).size, 2);
  EXPECT_EQ(file.read(nullptr).data, nullptr);
}

}  // namespace
}  // namespace kelo
