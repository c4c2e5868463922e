/*
 * Builds small JPEG files around a Huffman table, and a bare PNG header, and checks the size read
 * from each; 0 means the file was refused. A table of more than 256 codes has to be found wherever
 * a decoder would meet it, but not inside the content of a comment or note.
 */
#include "imagelib/base/picture_file.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "testing/made_jpeg.h"

namespace kelo {
namespace {

using testing::FileBytes;
using testing::MadeJpeg;

constexpr uint8_t kTables = 0xC4, kComment = 0xFE, kNote = 0xE1, kStuffed = 0x00, kRestart = 0xD0;

FileBytes operator+(FileBytes first, const FileBytes& second) {
  first.insert(first.end(), second.begin(), second.end());
  return first;
}

// With codes of 15 and 16 bits.
FileBytes table(int codes) {
  // One byte for the table's class and number, 16 counts by code length, then a value for each
  // code. A count is a single byte, so 257 codes are split into 128 and 129.
  FileBytes bytes(17 + codes);
  bytes[15] = static_cast<uint8_t>(codes / 2);
  bytes[16] = static_cast<uint8_t>(codes - codes / 2);
  return bytes;
}

TEST(PictureFile, aJpegThatWouldHarmItsDecoderHasNoSize) {
  // In `hidden`, 1 and 20 are the segment's length: 1 * 256 + 20 = 276, which is 2 length bytes +
  // 17 + 257.
  const FileBytes full = table(256), tooFull = table(257), hidden = FileBytes{0xFF, kTables, 1, 20} + tooFull;
  const auto fresh = [] { return MadeJpeg(16); };
  const auto begun = [] { return MadeJpeg(16).addScan(); };
  const struct {
    const char* name;
    MadeJpeg jpeg;
    bool isSound;
  } cases[] = {{"a full table", fresh().add(kTables, full), true},
               {"too many codes", fresh().add(kTables, tooFull), false},
               {"too many codes in the second table", fresh().add(kTables, full + tooFull), false},
               {"too many codes between scans", begun().add(kTables, tooFull), false},
               {"too many codes amid a scan", begun().add(kStuffed, hidden), false},
               {"too many codes behind a restart", begun().add(kRestart, hidden), false},
               {"a table that is cut off", fresh().add(kTables, {full.begin(), full.end() - 1}), false},
               {"a comment like a table", begun().add(kComment, hidden), true},
               {"a note like a table", fresh().add(kNote, hidden), true}};
  for (const auto& [name, jpeg, isSound] : cases)
    EXPECT_EQ(sizeOfJpeg(MadeJpeg(jpeg).addScan().bytes()).height, isSound ? 16 : 0) << name;
}

TEST(PictureFile, aHeaderAloneHasNoSize) {
  EXPECT_EQ(sizeOfJpeg(MadeJpeg(4096).bytes()).width, 0);
  EXPECT_EQ(sizeOfJpeg(MadeJpeg(4096).addScan().bytes()).width, 4096);
  FileBytes png(33);
  // Chunk length 13, its type, then width and height, each 16 * 256 = 4096. The 33 bytes end with
  // this chunk.
  std::ranges::copy(std::array{0, 0, 0, 13, int{'I'}, int{'H'}, int{'D'}, int{'R'}, 0, 0, 16, 0, 0, 0, 16, 0}, &png[8]);
  EXPECT_EQ(sizeOfPng(png).width, 0);
  png.resize(4096);
  EXPECT_EQ(sizeOfPng(png).width, 4096);
}

}  // namespace
}  // namespace kelo
