/*
 * Runs a whole engine over a drawn portrait with a blush while the dump property is set, and
 * checks the files that come of it. dumpedFiles() does the run and gathers the paths from the log,
 * in the order in which they were written. The tests look at number, size, permissions and first
 * values, and remove the files afterwards. The property and the log level belong to the whole
 * process, so dumpedFiles() resets both before it returns.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "engines/face_makeup/engine.h"
#include "engines/face_makeup/samples/drawn_makeup.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/face_makeup.h"
#include "standins/properties/set_property.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

namespace fs = std::filesystem;

int64_t prepareByRecords(MakeupEngine* engine, const VImage& image, const VOUTLINES& outlines) {
  return KELOFM_PreMakeup(engine, &image, &outlines);
}
// The way past the C interface, with faces instead of an outline record and without a mask of
// skin. Its signature must match prepareByRecords(), since either can be passed to dumpedFiles().
int64_t prepareByFaces(MakeupEngine* engine, const VImage& image, const VOUTLINES& outlines) {
  return resultOf(engine->prepare(image, facesOf(&outlines), {}));
}

// What a frame's dumps are called, by the log.
std::vector<fs::path> dumpedFiles(int64_t isVideo, const char* mode,
                                  decltype(prepareByFaces)* prepare = prepareByRecords) {
  constexpr char kProperty[] = "camera.ozk.fb.in.dumpMakeup";
  testing::Portrait portrait(200, 220);
  const VOUTLINES outlines = portrait.outlines();
  testing::GuardedImage image = portrait.nv21();
  DrawnMakeup blush(kMakeupBlush);
  MakeupEngine* engine = nullptr;
  KELOFM_CreateMakeupEngine(&engine, isVideo);
  KELOFM_UpdateMakeupTemplate(engine, blush.templates().data(), static_cast<uint32_t>(blush.templates().size()));
  const MakeupParam levels = {.iBlush = 100};
  KELOFM_SetParam(engine, &levels, 0);

  const testing::LogCapture log;
  // The paths are known from the log alone, so it has to be talkative during the run.
  const int32_t level = std::exchange(g_RI30_debug_level, 3);
  setSystemProperty(kProperty, mode);
  EXPECT_EQ(prepare(engine, *image, outlines), kOk);
  EXPECT_EQ(log.count("KELOFM_PreMakeup End,res=0"), 1);
  setSystemProperty(kProperty, nullptr);
  g_RI30_debug_level = level;
  KELOFM_ReleaseMakeupEngine(engine);

  // A line ends in " = " and the path, perhaps with a line break. In "X = /tmp/a\n" the match is
  // at 1 and the last character at 9, so the path starts at 4 and has 9 - 1 - 2 = 6 characters.
  std::vector<fs::path> files;
  for (const auto& line : log.lines())
    if (const size_t at = line.text.find(" = /tmp/"); at != std::string::npos)
      files.emplace_back(line.text.substr(at + 3, line.text.find_last_not_of('\n') - at - 2));
  return files;
}

TEST(MakeupDumps, ShowTheFrameToItsOwnerAlone) {
  for (const auto prepare : {prepareByRecords, prepareByFaces}) {
    const std::vector<fs::path> files = dumpedFiles(0, "2", prepare);
    ASSERT_EQ(files.size(), 5u);
    for (const fs::path& file : files) {
      SCOPED_TRACE(file);
      EXPECT_GT(fs::file_size(file), 0u);
      EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    }
    // Rows of 200 pixels are 208 bytes apart, and NV21 adds half as many rows of colour: 208 * 330
    // = 68640 bytes.
    EXPECT_EQ(fs::file_size(files[0]), 208 * 220 * 3 / 2u) << "rows with what lies between them";
    int32_t entries[4];  // faces, entries, and of the first its type and its switch
    std::ifstream(files[2], std::ios::binary).read(reinterpret_cast<char*>(entries), sizeof entries);
    EXPECT_EQ(std::vector(entries, entries + 4), (std::vector{1, 1, int{kMakeupBlush}, 1}));
    for (const fs::path& file : files) fs::remove(file);
  }
}

// Mode 1 is for videos and 2 for photos; 3 is neither and must not fall back to one of them.
TEST(MakeupDumps, AreForPhotosOrVideosAsAsked) {
  EXPECT_TRUE(dumpedFiles(0, "1").empty());
  EXPECT_TRUE(dumpedFiles(1, "2").empty());
  EXPECT_TRUE(dumpedFiles(0, "3").empty());
  const std::vector<fs::path> files = dumpedFiles(1, "1");
  EXPECT_EQ(files.size(), 5u);
  for (const fs::path& file : files) fs::remove(file);
}

}  // namespace
}  // namespace kelo
