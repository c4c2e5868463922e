#include "tools/picture.h"

#include <gmock/gmock.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <random>

#include "testing/portrait.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using Bytes = std::vector<uint8_t>;

class PictureFile : public ::testing::Test {
 protected:
  OwnedImage read(const Bytes& bytes) {
    std::ofstream(path_, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return readPicture(path_);
  }

  Bytes png() {
    writePng(path_, *portrait_.rgb);
    std::ifstream file(path_, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
  }

  Bytes jpeg() {
    const VImage& rgb = *portrait_.rgb;
    const tjhandle encoder = tjInitCompress();
    uint8_t* data = nullptr;
    unsigned long size = 0;
    tjCompress2(encoder, rgb.ppu8Plane[0], rgb.i32Width, rgb.pi32Pitch[0], rgb.i32Height, TJPF_RGB, &data, &size,
                TJSAMP_444, 95, 0);
    const Bytes bytes(data, data + size);
    tjFree(data);
    tjDestroy(encoder);
    return bytes;
  }

  const testing::TempFolder folder_;
  const std::string path_ = folder_.file("picture");
  testing::Portrait portrait_{61, 47};
};

TEST_F(PictureFile, ComesBackAsItWasWritten) {
  const Plane original = plane(*portrait_.rgb);
  EXPECT_TRUE(testing::samePixels(original, plane(*read(png()))));
  EXPECT_LT(testing::largestDifference(original, plane(*read(jpeg()))), 40);
}

TEST_F(PictureFile, DamagedOnesAreRefused) {
  for (const Bytes& whole : {png(), jpeg()}) {
    for (const size_t size : {size_t{0}, size_t{1}, size_t{8}, size_t{30}, whole.size() / 2, whole.size() - 20}) {
      SCOPED_TRACE(size);
      EXPECT_THROW(read({whole.begin(), whole.begin() + size}), std::runtime_error);
    }
    // Some damage can't be noticed; none may harm.
    std::mt19937 random(1);
    for (int i = 0; i < 200; ++i) {
      Bytes damaged = whole;
      for (int k = 0; k < 3; ++k) damaged[random() % (i % 2 ? 200 : damaged.size())] = static_cast<uint8_t>(random());
      try {
        read(damaged);
      } catch (const std::runtime_error&) {
      }
    }
  }
}

TEST_F(PictureFile, TheErrorNamesTheFileAndTheFault) {
  const auto message = [](const auto& call) -> std::string {
    try {
      call();
    } catch (const std::runtime_error& error) {
      return error.what();
    }
    return "";
  };
  EXPECT_EQ(message([] { readPicture("/nowhere/a.png"); }), "/nowhere/a.png: No such file or directory");
  EXPECT_EQ(message([&] { read({'G', 'I', 'F'}); }), path_ + ": neither a PNG nor a JPEG file");
  EXPECT_THAT(message([&] { writePng("/nowhere/a.png", *portrait_.rgb); }), ::testing::HasSubstr("/nowhere/a.png: "));
}

}  // namespace
}  // namespace kelo
