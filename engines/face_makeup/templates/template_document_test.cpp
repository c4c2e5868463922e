/*
 * Runs JSON makeup documents through KELOFM_CreateMakeupTemplateFromJson and checks the templates
 * that come out. ReadSet makes the call and gives the result back for freeing, while with() turns
 * one good text into its damaged or changed variants. The rule behind most cases is that damage
 * inside one kind of makeup still gives kOk and costs only templates of that kind, so a good kind
 * is often appended to show that it survives. Pictures, faces and light maps are named by path in
 * the documents, so the tests write them to a temporary folder before they read.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <functional>
#include <string>

#include "engines/face_makeup/samples/template_writer.h"
#include "engines/face_makeup/templates/stored_picture.h"
#include "engines/face_makeup/templates/template_set.h"
#include "imagelib/base/owned.h"
#include "imagelib/base/result.h"
#include "kelo/face_makeup.h"
#include "testing/failing_memory.h"
#include "testing/made_jpeg.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

// Frees what a C caller would have to.
class ReadSet {
 public:
  // The call writes into set while result is being initialized, so set has to be declared before
  // result. The other way round, its own initializer would wipe the templates just received.
  explicit ReadSet(const std::string& text) : result(KELOFM_CreateMakeupTemplateFromJson(text.c_str(), &set)) {}
  // Runs after a failed read as well, so a TemplateSet must be able to take over a set without
  // templates.
  ~ReadSet() { const TemplateSet owner(set); }
  MakeupTemplateSet set = {};
  int64_t result;
};

// LightNum disagrees with the two colours and two directions on purpose, and no roughness is
// given, so that the first test can see what the reader makes of both.
constexpr char kPbrLip[] = R"({"3dlightpbrlip": {"Is3D": 1, "LightNum": 5, "LightColor": [[1, 2, 3], [4, 5, 6]],
    "LightDir": [[0, 0, 1], [0, 1, 0]], "BaseColor": [255, 128, 0], "Normal": "n.png", "Material": "m.png"}})";

// Replaces the first place where old occurs. It has to occur: otherwise find() returns npos and
// replace() throws std::out_of_range. The text is taken by value, so the shared documents stay as
// they are.
std::string with(std::string text, const std::string& old, const std::string& fresh) {
  return text.replace(text.find(old), old.size(), fresh);
}

TEST(TemplateDocument, DescribesLightAndMaterial) {
  const ReadSet read(kPbrLip);
  ASSERT_EQ(read.result, kOk);
  ASSERT_EQ(read.set.iTemplateNum, 1);
  const MakeupTemplate& lip = read.set.pTemplates[0];
  EXPECT_EQ(lip.iType, kMakeup3DLightPBRLip);
  EXPECT_EQ(lip.iIs3DLight, kMakeupPBRLight);
  // Two lights are listed, though the text claims 5. Two is also kMostLights, the room in each
  // list of lights.
  EXPECT_EQ(lip.iLightNum, 2);
  // Colours lie one after the other, three values a light, so index 5 is the last value of the
  // second light, [4, 5, 6].
  EXPECT_EQ(lip.pfLightColor[5], 6);
  // 255, 128 and 0 become the bytes FF, 80 and 00 from the top, and a colour of three values gets
  // FF as its lowest byte.
  EXPECT_EQ(lip.uColor, 0xFF8000FFu);
  EXPECT_EQ(lip.fRoughness, 0.5f);
  EXPECT_STREQ(lip.pMaterialPath, "m.png");
}

TEST(TemplateDocument, ADamagedKindIsLeftOut) {
  // With its terminating zero this path takes MAKEUP_MAX_PATH + 1 characters.
  const std::string longPath(MAKEUP_MAX_PATH, 'x');
  // All of these are still well-formed JSON, which is why the call succeeds and only leaves the
  // kind out. Removing ", [4, 5, 6]", for example, leaves one colour for two directions, and the
  // last text has a number, a list and a string where a kind should be an object.
  const std::string damaged[] = {
      with(kPbrLip, "\"Is3D\": 1", "\"Is3D\": 0"),
      with(kPbrLip, "[4, 5, 6]", "[4, 5]"),
      with(kPbrLip, "[4, 5, 6]", "[4, 5, \"6\"]"),
      with(kPbrLip, "[4, 5, 6]", "7"),
      with(kPbrLip, ", [4, 5, 6]", ""),
      with(kPbrLip, "\"n.png\"", "5"),
      with(kPbrLip, "n.png", longPath),
      with(kPbrLip, "\"Normal\"", "\"fBumpLevel\": 0.5, \"Normal\""),
      with(kPbrLip, "3dlightpbrlip", "3DLightEye"),  // whose lights need more
      R"({"Blush": {"TempNumber": 1000000000, "TempList": [5], "TempNumberOther": 1000000000}})",
      R"({"Blush": 3, "3DLightEye": [1], "3DLightLip": "x"})",
  };
  for (const std::string& text : damaged) {
    // Cut to 200 characters, since one of the texts contains longPath.
    SCOPED_TRACE(text.substr(0, 200));
    const ReadSet alone(text);
    EXPECT_EQ(alone.result, kOk);
    EXPECT_EQ(alone.set.iTemplateNum, 0);
    // What a damaged kind had read already isn't found in the next.
    const std::string next = with(kPbrLip, "3dlightpbrlip", "3DLightPBRFaceWhole");
    // Joins two objects into one: the first loses its closing brace, the second its opening one.
    // The second has another key than the first, so neither replaces the other.
    const ReadSet both(text.substr(0, text.size() - 1) + "," + next.substr(1));
    EXPECT_EQ(both.result, kOk);
    EXPECT_EQ(both.set.iTemplateNum, 1);
  }
  // A text that breaks off isn't JSON at all, which is an error of the whole call and not of one
  // kind.
  EXPECT_EQ(ReadSet("{\"Blush\": ").result, kInvalidValue);
  EXPECT_EQ(KELOFM_CreateMakeupTemplateFromJson(nullptr, nullptr), kNullArgument);
  MakeupTemplate other;
  // A set that already points at templates is refused and keeps its pointer. Overwriting it would
  // lose the caller's templates.
  MakeupTemplateSet used = {&other, 1};
  EXPECT_EQ(KELOFM_CreateMakeupTemplateFromJson("{}", &used), kOutOfMemory);
  EXPECT_EQ(used.pTemplates, &other);
}

// Pictures of one value each, and a document with two templates of two pictures.
struct FlatMakeup {
  // The members are complete before this body runs, so the folder exists when the pictures are
  // saved.
  FlatMakeup() {
    // left.png is filled with 10, right.v2.png with 11 and both.png with 12, so a single byte
    // tells a test which picture it is looking at.
    int value = 10;
    for (const char* name : {"left.png", "right.v2.png", "both.png"}) save(name, 6, 4, value++);
    // At 1201 pixels it is wider than the tests' artwork and textures may be.
    save("large.png", 1201, 1, 0);
  }
  void save(const char* name, int width, int height, int value) const {
    OwnedImage image;
    EXPECT_TRUE(image.create(nullptr, width, height, kPixelBGRA).ok());
    // Fills all four channels, alpha included, so every byte of a row has the same value.
    fillPlane(plane(*image), static_cast<uint8_t>(value));
    const std::vector<uint8_t> png = pngOf(*image);
    // The stream is a temporary, so the file is flushed and closed at the end of this statement,
    // before anything reads it.
    std::ofstream(folder.file(name), std::ios::binary) << std::string(png.begin(), png.end());
  }

  // Has to be declared before text, whose initializer asks it for paths.
  const testing::TempFolder folder;
  // Lists such as BGRList and MergeType have one entry for each of the two templates, while the
  // picture of TempListOther is shared by both.
  const std::string text = R"({"eyeshadow": {"TempNumber": 2, "Enable": 1, "TempLeftTop": [[1, 2], [3, 4]],
      "BGRList": [[1, 2, 3, 4], [5, 6, 7]], "MergeType": ["SCREEN", "Lighten"], "OptionLevel": [[], [8, 9]],
      "SmoothFrame": 3, "TempNumberOther": 1, "TempList": [")" +
                           folder.file("left.png") + "\", \"" + folder.file("right.v2.png") +
                           R"("], "TempListOther": [")" + folder.file("both.png") + "\"]}}";
};

TEST(TemplateDocument, DescribesFlatMakeup) {
  const FlatMakeup makeup;
  const ReadSet read(makeup.text);
  ASSERT_EQ(read.result, kOk);
  ASSERT_EQ(read.set.iTemplateNum, 2);
  // The first colour has four values and keeps its own lowest byte, 04. The second, [5, 6, 7], is
  // filled up with FF.
  EXPECT_EQ(read.set.pTemplates[0].uColor, 0x01020304u);
  const MakeupTemplate& right = read.set.pTemplates[1];
  EXPECT_EQ(right.iType, kMakeupEyeshadow);
  EXPECT_EQ(right.uColor, 0x050607FFu);
  EXPECT_EQ(right.iMergeType, kMakeupLighten);
  EXPECT_EQ(right.piOptLevel[1], 9);
  EXPECT_EQ(right.pPoints[0][1], 4);
  EXPECT_EQ(right.iIsHeavyMakeUp, 1);
  // Its own picture and the one from TempListOther.
  EXPECT_EQ(right.iImgNum, 2);
  // Only the last extension is cut off, not everything from the first dot.
  EXPECT_STREQ(right.pName, "right.v2");
  const Plane artwork = plane(*right.pTemplImg);
  // The two pictures of 4 rows lie one above the other. A row has 6 * 4 = 24 bytes, so row(3)[23]
  // is the last byte of right.v2.png and row(4)[0] the first of both.png.
  ASSERT_EQ(artwork.height, 8);
  EXPECT_EQ(artwork.row(3)[23], 11);
  EXPECT_EQ(artwork.row(4)[0], 12);

  // Exchanges the key and slips in one more field, which leaves the rest of the document the same
  // for another kind.
  const ReadSet bling(with(makeup.text, "eyeshadow\": {", "Bling\": {\"TempLoopNum\": 7, "));
  ASSERT_EQ(bling.set.iTemplateNum, 2);
  EXPECT_EQ(bling.set.pTemplates[1].iTempLoopNum, 7);
}

TEST(TemplateDocument, MaterialComesFromItsFiles) {
  EXPECT_EQ(ReadSet(with(kPbrLip, "n.png", "")).set.iTemplateNum, 1) << "no file is no damage";
  const FlatMakeup pictures;
  const ReadSet read(
      with(with(kPbrLip, "n.png", pictures.folder.file("right.v2.png")), "m.png", pictures.folder.file("large.png")));
  ASSERT_EQ(read.set.iTemplateNum, 1);
  const MakeupTemplate& lip = read.set.pTemplates[0];
  ASSERT_EQ(lip.pNormal->i32Height, 4);
  EXPECT_EQ(plane(*lip.pNormal).row(3)[23], 11);
  // large.png exceeds the 720 pixels a material may be wide. The template stays, with an image
  // that has no pixels.
  EXPECT_EQ(lip.pMaterial->ppu8Plane[0], nullptr);
}

// A pixel of blue 0, green 255 and red 255.
std::string bitmap() {
  const uint8_t bytes[58] = {'B', 'M', 58, 0, 0, 0, 0, 0, 0, 0, 54, 0, 0, 0, 40,
                             0,   0,   0,  1, 0, 0, 0, 1, 0, 0, 0,  1, 0, 24};
  // The size is passed along because the array contains zeros, at the first of which a C string
  // would end.
  std::string file(reinterpret_cast<const char*>(bytes), sizeof bytes);
  file[55] = file[56] = '\xFF';
  return file;
}

TEST(TemplateDocument, DamagedFlatMakeupIsLeftOut) {
  const FlatMakeup makeup;
  // An intact bitmap, to show that artwork in another format than PNG is refused.
  std::ofstream(makeup.folder.file("artwork.bmp"), std::ios::binary) << bitmap();
  const std::string& text = makeup.text;
  // The number says how many of the two flat templates remain. Damage that concerns the second
  // alone leaves the first, so "LIGHTEN" gives 1, while damage to the first or to something they
  // share, like both.png, gives 0.
  const std::pair<std::string, int> damaged[] = {
      {with(text, "SCREEN", "screen"), 0},
      {with(text, "Lighten", "LIGHTEN"), 1},
      {with(text, "[\"SCREEN\", ", "["), 0},
      {with(text, "\"TempNumberOther\": 1", "\"TempNumberOther\": 2"), 0},
      {with(text, "TempListOther", "Nothing"), 0},
      {with(text, "left.png", "missing.png"), 0},
      {with(text, "left.png", "artwork.bmp"), 0},
      {with(text, "right.v2.png", "large.png"), 1},
      {with(text, "both.png", "large.png"), 0},
      {with(text, "\"Enable\"", "\"Is3D\": 1, \"Enable\""), 0},
      {with(text, "\"Enable\"", "\"LutEnable\": 1, \"Enable\""), 0},
  };
  for (const auto& [flat, count] : damaged) {
    SCOPED_TRACE(flat);
    const ReadSet both(flat.substr(0, flat.size() - 1) + "," + std::string(kPbrLip).substr(1));
    EXPECT_EQ(both.result, kOk);
    ASSERT_EQ(both.set.iTemplateNum, count + 1);
    // Templates follow the order of the document, so the lip comes right behind the flat ones that
    // remain.
    EXPECT_EQ(both.set.pTemplates[count].iType, kMakeup3DLightPBRLip);
  }
}

TEST(TemplateDocument, ArtworkOnTheHeadBringsItsTriangles) {
  const FlatMakeup makeup;
  std::ofstream(makeup.folder.file("faces")) << "f 1 2 3\n\nf 7 8 9\n";
  const ReadSet read(R"({"3DWarp": {"TempNumber": 1, "TempList": [")" + makeup.folder.file("left.png") +
                     R"("], "Tri": ")" + makeup.folder.file("faces") + "\"}}");
  ASSERT_EQ(read.set.iTemplateNum, 1);
  const MakeupTemplate& warp = read.set.pTemplates[0];
  // The empty line between the faces doesn't count.
  EXPECT_EQ(warp.iTriNum, 2);
  // Corners are counted from 1 in the file and from 0 in the template, so the 9 becomes 8.
  EXPECT_EQ(warp.piTriangles[1][2], 8);
}

TEST(TemplateDocument, SurroundingsComeFromTheirFiles) {
  const testing::TempFolder folder;
  // Two pixels: (1, 0.5, 0) and (0, 0, 2), as mantissas and a common exponent.
  constexpr char kHeader[] = "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 1 +X 2\n";
  constexpr uint8_t kPixels[] = {128, 64, 0, 129, 0, 0, 128, 130};
  std::ofstream(folder.file("light.hdr"), std::ios::binary)
      << kHeader << std::string(reinterpret_cast<const char*>(kPixels), sizeof kPixels);
  // Its first packed row ends in the middle.
  std::ofstream(folder.file("cut.hdr"), std::ios::binary) << "#?RADIANCE\nFORMAT=32-bit_rle_rgbe\n\n-Y 4 +X 16\n"
                                                          << std::string("\x02\x02\x00\x10\x88", 5);
  const std::string text = with(kPbrLip, "\"Normal\"",
                                "\"fIblIntensity\": 1, \"IBL_HDRI\": \"" + folder.file("light.hdr") +
                                    "\", \"IBL_IRR\": \"" + folder.file("cut.hdr") + "\", \"Normal\"");
  const ReadSet read(text);
  ASSERT_EQ(read.set.iTemplateNum, 1);
  const MakeupFloatImage& light = *read.set.pTemplates[0].pIblHdri;
  ASSERT_EQ(light.iWidth, 2);
  // Two pixels of three floats each. Values above 1 are kept, as the 2 shows.
  EXPECT_EQ(std::vector(light.pfData, light.pfData + 6), (std::vector{1.0f, 0.5f, 0.0f, 0.0f, 0.0f, 2.0f}));
  // A light map that can't be read doesn't cost the template, which then has a MakeupFloatImage
  // without data.
  EXPECT_EQ(read.set.pTemplates[0].pIblIrr->pfData, nullptr);

  std::ofstream(folder.file("light.bmp"), std::ios::binary) << bitmap();
  const ReadSet simple(with(text, "light.hdr", "light.bmp"));
  const MakeupFloatImage& plain = *simple.set.pTemplates[0].pIblHdri;
  ASSERT_EQ(plain.iWidth, 1);
  // Bytes are scaled so that 255 becomes 1, and red comes first here although it is last in the
  // bitmap.
  EXPECT_EQ(std::vector(plain.pfData, plain.pfData + 3), (std::vector{1.0f, 1.0f, 0.0f}));

  for (testing::FailingMemory memory; memory.nextRound();) {
    MakeupTemplateSet set = {};
    const int64_t result = memory.during([&] { return KELOFM_CreateMakeupTemplateFromJson(text.c_str(), &set); });
    EXPECT_EQ(result, memory.hasFailed() ? kOutOfMemory : kOk);
    EXPECT_EQ(set.pTemplates != nullptr, result == kOk);
    // Takes over what this round has read, so that no round leaves its templates behind.
    const TemplateSet owner(set);
  }
}

TEST(TemplateDocument, SurroundingsThatWouldHarmTheirDecoderAreNotRead) {
  const testing::TempFolder folder;
  const std::string path = folder.file("light.jpg");
  const std::string text =
      with(kPbrLip, "\"Normal\"",
           "\"fIblIntensity\": 1, \"IBL_HDRI\": \"" + path + "\", \"IBL_IRR\": \"" + path + "\", \"Normal\"");
  // A JPEG's table of codes has one byte for its number, 16 counts by length of code, then a value
  // for each code. With each count at 255 that makes 1 + 16 + 16 * 255 bytes, or 4080 codes where
  // the format allows 256.
  testing::FileBytes tooManyCodes(17 + 16 * 255, 255);
  tooManyCodes[0] = 0;
  // The same picture without the table has to be read, which shows that the table is what makes
  // the difference.
  for (const bool isHarmful : {false, true}) {
    testing::MadeJpeg jpeg(8, 3);
    jpeg.addScan();
    // Stands between two scans, so it only turns up after a first scan that is in order.
    if (isHarmful) jpeg.add(0xC4, tooManyCodes);
    const testing::FileBytes bytes = jpeg.addScan().bytes();
    std::ofstream(path, std::ios::binary) << std::string(bytes.begin(), bytes.end());
    const ReadSet read(text);
    ASSERT_EQ(read.set.iTemplateNum, 1);
    EXPECT_EQ(read.set.pTemplates[0].pIblHdri->pfData == nullptr, isHarmful);
  }
}

// The decoder's memory is about as large as the file, whose first copy has just been freed.
TEST(TemplateDocument, SurroundingsCantBringTablesInTheMemoryOfTheirDecoder) {
  const testing::TempFolder folder;
  const std::string path = folder.file("light.jpg");
  constexpr uint8_t kComment = 0xFE, kScan = 0xDA, kMissing = 0x11;
  testing::MadeJpeg jpeg(8, 3);
  // Decoders skip comments. This one makes the file large and fills it with a known value other
  // than zero, so that the memory it leaves behind isn't empty by chance.
  jpeg.add(kComment, testing::FileBytes(20000, 8));
  // Three components, each with its number and a byte that names its two tables, here number 1 for
  // both.
  jpeg.add(kScan, {3, 1, kMissing, 2, kMissing, 3, kMissing, 0, 0, 0});
  const testing::FileBytes bytes = jpeg.bytes();
  std::ofstream(path, std::ios::binary) << std::string(bytes.begin(), bytes.end());
  MakeupFloatImage light = {};
  ASSERT_TRUE(readLightMap(path.c_str(), 8, 8, light).ok());
  // 0.22 is about (128 / 255) to the power of 2.2, a middle gray.
  for (int i = 0; i < 3 * 8 * 8; ++i) EXPECT_NEAR(light.pfData[i], 0.22f, 0.01f) << "gray, as without any data";
  // The light map was read without a TemplateSet that would own it, so the test has to free it.
  free(light.pfData);
}

}  // namespace
}  // namespace kelo
