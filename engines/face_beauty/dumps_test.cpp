/*
 * Writes dumps into a temporary folder and reads them back as plain numbers, which pins down the
 * exact layout of the files. Any change to the order or width of a field shows up as a different
 * list.
 */
#include "engines/face_beauty/dumps.h"

#include <gmock/gmock.h>

#include <bit>
#include <fstream>
#include <vector>

#include "testing/guarded_image.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using ::testing::_;
using ::testing::ElementsAre;

template <class T>
std::vector<T> read(const std::string& path) {
  // A file that can't be opened gives an empty list, and bytes at the end that don't fill a whole
  // T are dropped.
  std::ifstream file(path, std::ios::binary);
  const std::string bytes(std::istreambuf_iterator<char>(file), {});
  std::vector<T> values(bytes.size() / sizeof(T));
  std::copy_n(bytes.data(), values.size() * sizeof(T), reinterpret_cast<char*>(values.data()));
  return values;
}

TEST(FaceBeautyDumps, picturesKeepTheirPitch) {
  const testing::TempFolder folder;
  testing::GuardedImage image(kPixelNV21, 4, 2, 2);
  image.fill(0, 1).fill(1, 2);
  dumpPicture(*image, folder.file("a"));
  // Rows of 4 bytes lie 6 apart. The gap between two rows may hold anything, but the one after the
  // last row of a plane has to be 0.
  EXPECT_THAT(read<uint8_t>(folder.file("a_4X2.NV21")),
              ElementsAre(1, 1, 1, 1, _, _, 1, 1, 1, 1, 0, 0, 2, 2, 2, 2, 0, 0));
}

TEST(FaceBeautyDumps, facesComeWithWhatTheyHave) {
  const testing::TempFolder folder;
  std::vector<Face> faces(1);
  faces[0] = {.box = {1, 2, 3, 4}, .pose = {5, 0, 0}, .points = {2, {{{6, 7}, {8, 9}}}}, .landmarks = 2};
  dumpFaces(faces, folder.file("faces"));
  const std::vector<int32_t> written = read<int32_t>(folder.file("faces"));
  const int32_t roll = std::bit_cast<int32_t>(5.0f);
  // The number, the roll as an integer and the box come first, then the outline record. In it, 0
  // is the length of an empty list, and 3 that of the pose, whose floats are compared by their
  // bits.
  EXPECT_THAT(written, ElementsAre(1, 5, 1, 2, 3, 4, 1, 2, 6, 7, 8, 9, 0, 3, roll, 0, 0));
}

TEST(FaceBeautyDumps, retouchedFacesComeWithTheirPlaces) {
  const testing::TempFolder folder;
  testing::GuardedImage picture(kPixelNV21, 4, 2, 0), other(kPixelGray, 4, 2, 0);
  const FBGtrParam param = {.bEnable = 1,
                            .nFace = 2,
                            .rtFaces = {{1, 2, 3, 4}, {5, 6, 7, 8}},
                            .imgGtr = {*picture, *other},
                            .sortID = {9, 10}};
  dumpRetouchedFaces(param, folder.file("a"));
  EXPECT_THAT(read<int32_t>(folder.file("a_AIFusionParam.txt")), ElementsAre(1, 2, 1, 2, 3, 4, 9, 5, 6, 7, 8, 10));
  // 4 x 2 pixels take 8 bytes of luma and 4 of chroma in NV21, and 8 in gray.
  EXPECT_EQ(read<uint8_t>(folder.file("a_Gtr_0_4X2.NV21")).size(), 12u);
  EXPECT_EQ(read<uint8_t>(folder.file("a_Gtr_1_4X2.Gray")).size(), 8u);
}

}  // namespace
}  // namespace kelo
