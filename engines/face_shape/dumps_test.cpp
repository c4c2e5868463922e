/*
 * Dumps an engine with two faces, three rectangles and default settings into a temporary folder,
 * then checks name, size and access rights of the four files.
 */
#include "engines/face_shape/dumps.h"

#include <gmock/gmock.h>

#include <filesystem>

#include "engines/face_shape/testing/faces.h"
#include "testing/guarded_image.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

// They show people: nobody else may read them.
TEST(DumpPhoto, writesFilesForTheCameraAlone) {
  FaceShapeEngine engine;
  engine.faces = {standardFace(), standardFace()};
  engine.rects.resize(3);
  const testing::TempFolder folder;
  testing::GuardedImage image(kPixelNV21, 64, 48, 0);
  dumpPhoto(engine, *image, folder.file("1"));
  using std::filesystem::perms;
  const auto outlines = 4 + 4 + 2 * 103 * 8 + 4 + 2 * 4 + 4 + 2 * 3 * 4 + 4;
  // 24 bytes are four edges, an angle and a score. 900 bytes are five faces of 45 numbers, as the
  // settings are written whole whether or not a level is set.
  for (const auto& [name, size] : {std::pair("1_ImgIn_64X48.NV21", 64 * 48 * 3 / 2),
                                   {"1_Fd.txt", 4 + 3 * 24},
                                   {"1_Outline.txt", outlines},
                                   {"1_param.txt", 900}}) {
    const std::filesystem::path path = folder.file(name);
    ASSERT_TRUE(exists(path)) << name;
    EXPECT_EQ(file_size(path), static_cast<uintmax_t>(size)) << name;
    EXPECT_EQ(status(path).permissions(), perms::owner_read | perms::owner_write) << name;
  }
}

}  // namespace
}  // namespace kelo
