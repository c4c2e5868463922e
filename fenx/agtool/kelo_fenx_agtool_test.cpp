/*
 * Runs the tool's C interface from a configuration file to output pixels, and checks the limits
 * and result codes of its arguments. The fixture writes the configuration into a temporary folder,
 * keeps the handle and gives it back at the end. The two picture tests set up a script made from a
 * drawn portrait before init, and keep it in scope while they process.
 */
#include "kelo/fenx_agtool.h"

#include <gmock/gmock.h>

#include <fstream>

#include "fenx/agtool/json_schema.h"
#include "fenx/base/image_descriptor.h"
#include "phone/power.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

class AGToolTest : public ::testing::Test {
 protected:
  // Each call overwrites the same file, so a configuration lasts only until the next one is
  // written.
  std::string configFile(const std::string& text) {
    std::ofstream(folder_.file("tool.conf")) << text;
    return folder_.file("tool.conf");
  }
  int32_t init(const std::string& path, uint32_t ability = kKFAGtrMask) {
    const AGToolConfig config = {.confPath = path.c_str(), .logLevel = 1, .ability = ability};
    return keloFenxAGToolInit(&handle_, &config);
  }
  ~AGToolTest() override {
    // Init leaves null after a failure, so this runs only for a handle that was really made.
    if (handle_) keloFenxAGToolUninit(handle_);
  }

  testing::TempFolder folder_;
  void* handle_ = nullptr;
};

TEST_F(AGToolTest, retouchesStoredImagesOneAfterTheOther) {
  testing::Portrait portrait(300, 400);
  const zapt::ScriptFile script(zapt::scriptOf(portrait));
  ASSERT_EQ(init(configFile("<gtrConfPath>/retouch</gtrConfPath>")), kFenxOk);
  // The unretouched call between the rounds has to copy its input exactly, which shows that no
  // setting stays behind from the call before.
  for (int round = 0; round < 2; ++round) {
    testing::GuardedImage in = portrait.nv21(), out(kPixelNV21, 300, 400);
    // The slots not listed are zeroed and so count as absent.
    VImageF images[kAGToolSlots] = {VImage2VImageF(*in), VImage2VImageF(*out)};
    ASSERT_EQ(keloFenxAGToolProcess(handle_, images,
                                    R"({"beautyParam": {"BeautyParams": [{"gtrParam": {"skinSoften": 100}}]}})"),
              kFenxOk);
    EXPECT_FALSE(testing::samePixels(plane(*in), plane(*out))) << round;
    ASSERT_EQ(keloFenxAGToolProcess(handle_, images, nullptr), kFenxOk);
    EXPECT_TRUE(testing::samePixels(plane(*in), plane(*out))) << round;
  }
}

TEST_F(AGToolTest, blursByTheDepthOfOnePicture) {
  testing::Portrait portrait(300, 400, {{{150, 200}, 100}});
  const zapt::ScriptFile script(zapt::scriptOf(portrait));
  ASSERT_EQ(init(configFile("<bokehConfPath>/bokeh</bokehConfPath>"), kKFABokehMask), kFenxOk);
  testing::GuardedImage in = portrait.nv21(), out(kPixelNV21, 300, 400);
  // Makes row 5 a white line one pixel high. Blur mixes it with the rows around it, so its 255 has
  // to fall below 240 at column 20.
  for (int x = 0; x < 300; ++x) plane(*in).row(5)[x] = 255;
  VImageF images[kAGToolSlots] = {VImage2VImageF(*in), VImage2VImageF(*out)};
  ASSERT_EQ(keloFenxAGToolProcess(handle_, images, R"({"bokehParam": {"aperture": 95}})"), kFenxOk);
  EXPECT_LT(plane(*out).row(5)[20], 240);
}

TEST_F(AGToolTest, refusesWhatItCantUse) {
  testing::LogCapture log;
  EXPECT_EQ(init(folder_.file("missing")), kFenxFileNotOpened);
  EXPECT_EQ(init(configFile("nothing in it")), kFenxBadArgument);
  // The tags add 27 bytes to the 16384 blanks, which puts the file over the limit.
  EXPECT_EQ(init(configFile("<gtrConfPath></gtrConfPath>" + std::string(16384, ' '))), kFenxFileNotOpened);
  EXPECT_EQ(handle_, nullptr);
  // A tag without a path is enough for a valid configuration, unlike a file with no tag at all.
  ASSERT_EQ(init(configFile("<gtrConfPath></gtrConfPath>")), kFenxOk);

  testing::GuardedImage image(kPixelNV21, 16, 8);
  VImageF images[kAGToolSlots] = {VImage2VImageF(*image), VImage2VImageF(*image)};
  // Exactly at the limit, and blanks alone pass as no settings; the next line is one byte over.
  EXPECT_EQ(keloFenxAGToolProcess(handle_, images, std::string(65536, ' ').c_str()), kFenxOk);
  EXPECT_EQ(keloFenxAGToolProcess(handle_, images, std::string(65537, ' ').c_str()), kFenxBadArgument);
  images[kAGToolOut].height = 0;
  EXPECT_EQ(keloFenxAGToolProcess(handle_, images, ""), kFenxBadArgument);
  EXPECT_EQ(keloFenxAGToolUninit(nullptr), kFenxBadArgument);
}

TEST_F(AGToolTest, handsOutTheSchema) {
  testing::LogCapture log;
  const std::string path = folder_.file("schema");
  std::ofstream(path) << "{\"a\": 1}";
  char buffer[16];
  // The schema has 8 characters, so 9 bytes with the NUL. The failures are written as plain
  // numbers to pin down what callers receive.
  EXPECT_EQ(readJsonSchema(path.c_str(), nullptr, 0), 9);
  EXPECT_EQ(readJsonSchema(path.c_str(), buffer, 0), -3);
  EXPECT_EQ(readJsonSchema(path.c_str(), buffer, 8), -9);
  EXPECT_EQ(readJsonSchema(path.c_str(), buffer, 9), 9);
  EXPECT_STREQ(buffer, "{\"a\": 1}");
  EXPECT_EQ(readJsonSchema(folder_.file("none").c_str(), buffer, 9), -18);
  EXPECT_GT(keloFenxAGToolGetJsonSchema(nullptr, 0), 1000);
}

}  // namespace
}  // namespace kelo
