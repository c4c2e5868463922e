/*
 * Writes a document with JsonWriter, then checks the raw text and the values JsonReader finds in
 * it. The first test covers replaced members, extreme numbers, escapes and the refusal of wrong
 * types or lengths. The second gives one reader a series of damaged texts, for which load must
 * return null.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <limits>
#include <string>
#include <string_view>

#include "phone/oqe.h"
#include "testing/temp_folder.h"

namespace oqe {
namespace {

// A failed ASSERT leaves this helper but not the test that called it.
void store(const std::string& path, std::string_view text) {
  ASSERT_EQ(FileOps::write(path.c_str(), text.data(), text.size(), false), text.size());
}

TEST(Json, documentReadsBackAsWritten) {
  const kelo::testing::TempFolder folder;
  const std::string path = folder.file("file");
  JsonWriter writer;
  // The next line replaces this "faces", so its count must be gone when the document is read.
  writer.setIntSubNode(writer.newNode(writer.root(), "faces"), "count", 7);
  JsonNode* faces = writer.newNode(writer.root(), "faces");
  JsonNode* face = writer.newNode(faces, "face0");
  writer.setIntSubNode(face, "roll", INT32_MIN);
  // Far above 2^53, beyond which a double can't hold every integer.
  writer.setLongSubNode(face, "time", 1700000000123456789);
  writer.setFloatSubNode(face, "score", 1e-5f);
  writer.setFloatSubNode(face, "score", 0.1f);
  writer.setFloatSubNode(face, "unknown", std::numeric_limits<float>::quiet_NaN());
  writer.setStringSubNode(face, "name", "a \"b\"\n/\\");
  // A null string is stored as an empty one, so reading it gives "" and not the default.
  writer.setStringSubNode(face, "path", nullptr);
  const int32_t box[] = {-1, 2, 3, 4};
  writer.setIntSubArray(face, "box", box, 4);
  writer.setIntSubArray(face, "none", nullptr, 0);
  const int64_t times[] = {INT64_MIN, INT64_MAX};
  writer.setLongSubArray(face, "times", times, 2);
  // 2^24, a fraction that needs all nine digits, and the largest float.
  const float poses[] = {16777216.0f, -0.333333343f, 3.40282347e+38f};
  writer.setFloatSubArray(face, "poses", poses, 3);
  ASSERT_EQ(writer.dump(path.c_str()), 0);

  // The reader has no call for 64-bit integers, so these digits are looked up in the text itself.
  const FileReader file(path.c_str());
  const std::string_view text = reinterpret_cast<const char*>(file.getData());
  for (const char* number : {"1700000000123456789", "0.100000001", "[-9223372036854775808, 9223372036854775807]"})
    EXPECT_NE(text.find(number), text.npos) << number;

  JsonReader reader;
  JsonNode* read = reader.getNode(reader.load(path.c_str()), "faces");
  EXPECT_EQ(reader.getIntSubData(read, "count", 0), 0) << "the first member of this name was replaced";
  EXPECT_EQ(reader.getIntSubData(read, "face0.roll", 0), INT32_MIN);
  // -2^31 is a power of two, so the float holds it exactly.
  EXPECT_EQ(reader.getFloatSubData(read, "face0.roll", 0), -0x1p31f);
  EXPECT_EQ(reader.getFloatSubData(read, "face0.score", 0), 0.1f);
  // NaN was written as null, which is not a number.
  EXPECT_EQ(reader.getFloatSubData(read, "face0.unknown", 5), 5);
  EXPECT_EQ(reader.getIntSubData(read, "face1.roll", 5), 5);
  EXPECT_STREQ(reader.getStringSubData(read, "face0.name", ""), "a \"b\"\n/\\");
  EXPECT_STREQ(reader.getStringSubData(read, "face0.path", "default"), "");
  EXPECT_STREQ(reader.getStringSubData(read, "face0.roll", "default"), "default");

  int32_t readBox[4];
  EXPECT_EQ(reader.getIntSubArray(read, "face0.box", readBox, 4), 0);
  EXPECT_TRUE(std::equal(box, box + 4, readBox));
  float readPoses[4];
  EXPECT_EQ(reader.getFloatSubArray(read, "face0.poses", readPoses, 3), 0);
  EXPECT_TRUE(std::equal(poses, poses + 3, readPoses));
  // Three elements can't fill four places.
  EXPECT_NE(reader.getFloatSubArray(read, "face0.poses", readPoses, 4), 0);
  EXPECT_NE(reader.getIntSubArray(read, "face0.roll", readBox, 1), 0);
  // An empty array satisfies a count of zero, while a missing one is a failure whatever the count.
  EXPECT_EQ(reader.getIntSubArray(read, "face0.none", readBox, 0), 0);
  EXPECT_NE(reader.getIntSubArray(read, "face0.missing", readBox, 0), 0);
}

TEST(Json, damagedDocumentsGiveNull) {
  const kelo::testing::TempFolder folder;
  const std::string path = folder.file("file");
  JsonReader reader;
  EXPECT_EQ(reader.load((path + "_missing").c_str()), nullptr);

  const std::string document = R"({"a": [1.5e3, true, "\u00e9\n"], "b": {"c": -2}})";
  // A line feed after the document is a blank and may stand there.
  store(path, document + "\n");
  EXPECT_NE(reader.load(path.c_str()), nullptr);
  // Each shorter beginning, the empty one included, lacks at least the closing brace.
  for (size_t length = 0; length < document.size(); ++length) {
    store(path, document.substr(0, length));
    EXPECT_EQ(reader.load(path.c_str()), nullptr) << length;
  }
  // A brace too many, a second document, about a million open brackets, which cJSON stops at its
  // nesting limit before the stack runs out, and text behind a zero byte, which must not pass for
  // the end.
  for (const std::string& text :
       {document + "}", document + document, std::string(1 << 20, '['), document + '\0' + "x"}) {
    store(path, text);
    EXPECT_EQ(reader.load(path.c_str()), nullptr) << text.substr(0, 100);
  }
}

}  // namespace
}  // namespace oqe
