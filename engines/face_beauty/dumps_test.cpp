#include "engines/face_beauty/dumps.h"

#include <gmock/gmock.h>

#include <fstream>
#include <vector>

#include "testing/guarded_image.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::ElementsAre;

template <class T>
std::vector<T> read(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  const std::string bytes(std::istreambuf_iterator<char>(file), {});
  std::vector<T> values(bytes.size() / sizeof(T));
  std::copy_n(bytes.data(), values.size() * sizeof(T), reinterpret_cast<char*>(values.data()));
  return values;
}

TEST(FaceBeautyDumps, picturesHaveNoGaps) {
  const testing::TempFolder folder;
  testing::GuardedImage image(kPixelNV21, 4, 2, 60);
  image.fill(0, 1).fill(1, 2);
  dumpPicture(*image, folder.file("a"));
  EXPECT_THAT(read<uint8_t>(folder.file("a_4X2.NV21")), ElementsAre(1, 1, 1, 1, 1, 1, 1, 1, 2, 2, 2, 2));
}

TEST(FaceBeautyDumps, facesComeWithWhatTheyHave) {
  const testing::TempFolder folder;
  VRECT rect = {1, 2, 3, 4};
  int32_t roll = 5, points[] = {6, 7, 8, 9};
  const VFACES faces = {&rect, 1, &roll};
  const VOUTLINES outlines = {.pptOutlines = points, .iOutlineNumOneFace = 2, .iFacesNum = 1, .iPoseNum = 3};
  dumpFaces(faces, outlines, folder.file("faces"));
  EXPECT_THAT(read<int32_t>(folder.file("faces")), ElementsAre(1, 5, 1, 2, 3, 4, 1, 2, 6, 7, 8, 9, 0, 3));
}

}  // namespace
}  // namespace kelo
