#include "fenx/base/debug_dumps.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "fenx/base/bmp.h"
#include "fenx/base/debugger.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/image_file.h"
#include "fenx/base/result.h"
#include "imagelib/base/plane.h"
#include "standins/properties/set_property.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::LogCapture;

class Dumps : public ::testing::Test {
 protected:
  ~Dumps() override { setSystemProperty(kDumpKey, nullptr); }

  std::string file(const std::string& name) const { return folder_.file(name); }

  const testing::TempFolder folder_;
};

TEST_F(Dumps, loadWhatWasDumped) {
  std::mt19937 random(1);
  for (uint32_t format : {kPixelBGR, kPixelRGB, kPixelGray, kPixelU16, kPixelBGRA, kPixelS16, kPixelF32, kPixelI420,
                          kPixelNV12, kPixelNV21, kPixelYUV444, kPixelYV12, kPixelP010, kPixelRGB16}) {
    SCOPED_TRACE(pixelFormat(format).name);
    const bool keepsStride = pixelFormat(format).planes == 1 && !oqe::fitsBmp(format);
    GuardedImage dumped(format, 10, 6, 6), loaded(format, 10, 6, keepsStride ? 6 : 8);
    dumped.fillRandom(random);
    ASSERT_TRUE(oqe::ImgOps::dumpImage(*dumped, file("image")).ok());
    ASSERT_TRUE(oqe::ImgOps::loadImage(*loaded, file("image")).ok());
    for (int i = 0; i < pixelFormat(format).planes; ++i)
      EXPECT_TRUE(testing::samePixels(plane(*dumped, i), plane(*loaded, i))) << "plane " << i;
    EXPECT_TRUE(loaded.intact());
  }
}

TEST_F(Dumps, writesBmpFilesThatOthersRead) {
  GuardedImage rgb(kPixelRGB, 3, 2, 1), gray(kPixelGray, 10, 10), deep(kPixelU16, 4, 1);
  const uint8_t red[] = {255, 2, 1};
  std::copy(std::begin(red), std::end(red), plane(*rgb).row(1));
  EXPECT_TRUE(oqe::ImgOps::dumpImage(*rgb, file("rgb.bmp")).ok());
  EXPECT_TRUE(oqe::ImgOps::dumpImage(*gray, file("gray.bmp")).ok());
  EXPECT_TRUE(oqe::ImgOps::dumpImage(*deep, file("deep.bmp")).ok());

  const oqe::FileReader colour(file("rgb.bmp").c_str());
  ASSERT_EQ(colour.size, 1078 + 2 * 12);
  EXPECT_EQ(std::string(colour.data, colour.data + 2), "BM");
  EXPECT_EQ(colour.data[1078], 1) << "the bottom row comes first, blue before red";
  EXPECT_EQ(colour.data[1080], 255);
  EXPECT_EQ(oqe::FileOps::size(file("gray.bmp").c_str()), 1078 + 10 * 12);
  EXPECT_EQ(oqe::FileOps::size(file("deep.bmp").c_str()), 70 + 8);
}

TEST_F(Dumps, refusesFilesThatDoNotFitTheImage) {
  LogCapture log;
  std::mt19937 random(1);
  GuardedImage gray(kPixelGray, 10, 6), wider(kPixelGray, 12, 6), nv21(kPixelNV21, 10, 6);
  const auto write = [&](int64_t size) {
    oqe::FileOps::write(file("raw").c_str(), std::string(1000, 'x').data(), size, false);
  };
  EXPECT_TRUE(oqe::ImgOps::dumpImage(*wider, file("wider.bmp")).ok());
  EXPECT_EQ(oqe::ImgOps::loadImage(*gray, file("wider.bmp")).cause, Cause::kMismatch);
  EXPECT_TRUE(oqe::ImgOps::dumpImage(*gray, file("short.bmp")).ok());
  std::filesystem::resize_file(file("short.bmp"), 1078 + 6 * 12 - 1);
  EXPECT_EQ(oqe::ImgOps::loadImage(*gray, file("short.bmp")).cause, Cause::kMismatch);
  write(20);
  EXPECT_EQ(oqe::ImgOps::loadImage(*gray, file("raw")).cause, Cause::kMismatch);

  write(89);  // one short of 10 x 6 and 10 x 3 bytes
  EXPECT_EQ(oqe::ImgOps::loadImage(*nv21, file("raw")).cause, Cause::kMismatch);
  write(18 * 9 + 1);
  EXPECT_TRUE(oqe::ImgOps::loadImage(*nv21, file("raw")) == kFileTooLarge);
  EXPECT_TRUE(oqe::ImgOps::loadImage(*nv21, file("nothing")) == kFileNotOpened);
  EXPECT_EQ(plane(*nv21).row(0)[0], 0xCD);
  write(18 * 9);  // with the gaps of the image's own rows
  EXPECT_TRUE(oqe::ImgOps::loadImage(*nv21, file("raw")).ok());
  EXPECT_TRUE(nv21.intact());

  EXPECT_TRUE(oqe::ImgOps::dumpImage(*gray, file("no folder/gray.bmp")) == kFileNotOpened);
  EXPECT_EQ(oqe::ImgOps::dumpImage(*gray, "").cause, Cause::kMissing);
  gray->u32PixelArrayFormat = 3;
  EXPECT_EQ(oqe::ImgOps::dumpImage(*gray, file("unknown")).cause, Cause::kUnsupported);
}

TEST_F(Dumps, settingsBelongToKeysThatWereEnabled) {
  LogCapture log;
  oqe::DebuggerEx debugger;
  debugger.setDumpPath("some.key", "/early");
  EXPECT_EQ(debugger.getDumpLevel("some.key"), 0);
  EXPECT_EQ(log.count("dumpKey some.key not exist"), 2);
  EXPECT_EQ(debugger.getLogLevel("some.key"), 1);
  EXPECT_EQ(log.count("logKey some.key not exist"), 1);

  log.clear();
  EXPECT_EQ(debugger.getDumpLevel(nullptr) + debugger.dumpEnable(""), 0);
  EXPECT_TRUE(log.lines().empty());

  setSystemProperty(kDumpKey, "3");
  debugger.setDumpEnable(kDumpKey);
  debugger.setDumpPath(kDumpKey, "/dump");
  debugger.setDumpFilePrefix(kDumpKey, "p");
  setSystemProperty(kDumpKey, "0");
  debugger.setDumpEnable(kDumpKey);
  EXPECT_FALSE(debugger.dumpEnable(kDumpKey));
  EXPECT_EQ(dumpFilePath(debugger, kDumpKey, "name"), "/dump/p_name");

  debugger.setLogLevel(5, kDumpKey);
  EXPECT_EQ(debugger.getLogLevel(kDumpKey), 0);
}

TEST_F(Dumps, threadsShareTheSettings) {
  LogCapture log;
  oqe::DebuggerEx debugger;
  const auto create = [&](int first) {
    for (int i = first; i < first + 200; ++i) {
      const std::string key = "key" + std::to_string(i);
      debugger.setDumpEnable(key.c_str());
      debugger.setDumpPath(key.c_str(), key.c_str());
      EXPECT_EQ(debugger.getDumpPath(key.c_str()), key);
    }
  };
  std::thread other(create, 100);
  create(0);
  other.join();
}

TEST_F(Dumps, filesAreNamedForWhatTheyHold) {
  LogCapture log;
  setSystemProperty(kDumpKey, "3");
  oqe::DebuggerEx* debugger = oqe::DefaultEx::getDebugger();
  debugger->setDumpEnable(kDumpKey);
  debugger->setDumpPath(kDumpKey, folder_.path().c_str());
  debugger->setDumpFilePrefix(kDumpKey, "p");

  struct Case {
    uint32_t format;
    bool raw;
    const char* name;
    int64_t bytes;  // 10 x 6 pixels, with 6 bytes after each row
  };
  for (const Case& c : {
           Case{kPixelNV21, false, "p_n_10x6.nv21", 90},
           Case{kPixelP010, false, "p_n_10x6.p010", 180},
           Case{kPixelGray, false, "p_n_10x6.bmp", 1078 + 6 * 12},
           Case{kPixelGray, true, "p_n_10x6.gray", 6 * 16},
           Case{kPixelRGB, true, "p_n_10x6.rgb", 6 * 36},
           Case{kPixelBGRA, false, "p_n_10x6.dat", 6 * 46},
           Case{kPixelRGBA, false, "p_n_10x6_46x6.dat", 6 * 46},
           Case{kPixelU16, false, "p_n_10x6_26x6.gray16u", 6 * 26},
       }) {
    GuardedImage image(c.format, 10, 6, 6);
    const std::string path = dumpImageIfEnabled("n", VImage2VImageF(*image), true, c.raw);
    EXPECT_EQ(path, file(c.name));
    EXPECT_EQ(oqe::FileOps::size(path.c_str()), c.bytes) << c.name;
    EXPECT_EQ(dumpImageIfEnabled("n", *image, false), "");
  }

  const VImage packet = {0, 3, 1, 0, {reinterpret_cast<uint8_t*>(const_cast<char*>("packet"))}, {6}};
  EXPECT_EQ(dumpImageIfEnabled("packet", packet, true), file("p_packet_3x1_6x1.dat"));
  EXPECT_EQ(dumpImageIfEnabled("empty", VImageF{}, true), "");
  EXPECT_EQ(dumpDataIfEnabled("data", "1234", 4, true), file("p_data.dat"));

  oqe::JsonWriter document;
  EXPECT_EQ(debugger->dumpJsonFile(kDumpKey, "doc", document), file("p_doc.json"));
  EXPECT_GT(oqe::FileOps::size(file("p_doc.json").c_str()), 0);

  debugger->setDumpPath(kDumpKey, "/no/such/folder");
  EXPECT_EQ(dumpDataIfEnabled("data", "1234", 4, true), "");
  EXPECT_EQ(debugger->dumpJsonFile(kDumpKey, "doc", document), "");
  GuardedImage image(kPixelNV21, 10, 6);
  EXPECT_EQ(dumpImageIfEnabled("n", *image, true), "");
}

}  // namespace
}  // namespace kelo
