/*
 * Writes pictures and reads them back through one path in a temporary folder. The tests build PNG
 * and JPEG bytes with writePng, libpng or TurboJPEG, cut, damage or mark them where needed, and
 * pass them to read(), which replaces the file before readPicture opens it. So a read() or png()
 * overwrites what an earlier one left at path_. The last test also makes writes fail, and writes
 * to a device and a pipe.
 */
#include "tools/picture.h"

#include <gmock/gmock.h>
#include <png.h>
#include <sys/resource.h>
#include <turbojpeg.h>
#include <unistd.h>

#include <array>
#include <csignal>
#include <filesystem>
#include <fstream>
#include <functional>
#include <random>

#include "testing/portrait.h"
#include "testing/temp_folder.h"

namespace kelo {
namespace {

using Bytes = std::vector<uint8_t>;

// Empty if nothing is thrown, so a comparison with the expected text fails then too.
std::string message(const std::function<void()>& call) {
  try {
    call();
  } catch (const std::runtime_error& error) {
    return error.what();
  }
  return "";
}

// Writes fail beyond this many bytes of a file while it lives, as on a full disk.
class FullDisk {
 public:
  explicit FullDisk(rlim_t bytes) {
    // By default this signal ends the process; ignored, it leaves the write to fail with an error
    // that the writer can report.
    signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &before_);
    // Only the soft limit sinks: without privileges, a lowered hard limit could not be raised
    // again in the destructor.
    const rlimit small = {bytes, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
  }
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &before_);
    signal(SIGXFSZ, SIG_DFL);
  }

 private:
  rlimit before_;
};

class PictureFile : public ::testing::Test {
 protected:
  OwnedImage read(const Bytes& bytes) {
    // The stream is a temporary that closes at the end of this statement, so the bytes are in the
    // file before readPicture opens it.
    std::ofstream(path_, std::ios::binary).write(reinterpret_cast<const char*>(bytes.data()), std::ssize(bytes));
    return readPicture(path_);
  }

  Bytes png() {
    writePng(path_, *portrait_.rgb);
    std::ifstream file(path_, std::ios::binary);
    return Bytes(std::istreambuf_iterator<char>(file), {});
  }

  // All of one gray, and without a word about colours.
  static Bytes deepPng(uint16_t gray) {
    const auto append = [](png_structp png, uint8_t* data, size_t size) {
      auto& file = *static_cast<Bytes*>(png_get_io_ptr(png));
      file.insert(file.end(), data, data + size);
    };
    Bytes file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_write_fn(png, &file, append, nullptr);
    png_set_IHDR(png, info, 2, 2, 16, PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_write_info(png, info);
    const auto high = static_cast<uint8_t>(gray >> 8), low = static_cast<uint8_t>(gray);
    for (int y = 0; y < 2; ++y) png_write_row(png, std::array{high, low, high, low}.data());
    png_write_end(png, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
  }

  static Bytes jpeg(const VImage& rgb) {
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

  // With a camera's note, in either order of bytes.
  static Bytes withOrientation(Bytes jpeg, uint8_t orientation) {
    // Odd orientations use little-endian numbers (II), even ones big-endian (MM). The length 34
    // counts itself (2), the Exif mark (6), the TIFF header (8), the entry count (2), one entry
    // with tag 0x0112 (12) and the closing offset (4).
    const Bytes note = orientation % 2
                           ? Bytes{0xFF, 0xE1, 0,    34, 'E', 'x', 'i', 'f', 0, 0, 'I',         'I', 42, 0, 8, 0, 0, 0,
                                   1,    0,    0x12, 1,  3,   0,   1,   0,   0, 0, orientation, 0,   0,  0, 0, 0, 0, 0}
                           : Bytes{0xFF, 0xE1, 0, 34,   'E', 'x', 'i', 'f', 0, 0, 'M', 'M',         0, 42, 0, 0, 0, 8,
                                   0,    1,    1, 0x12, 0,   3,   0,   0,   0, 1, 0,   orientation, 0, 0,  0, 0, 0, 0};
    // A JPEG's two-byte start marker has to stay first.
    jpeg.insert(jpeg.begin() + 2, note.begin(), note.end());
    return jpeg;
  }

  const testing::TempFolder folder_;
  const std::string path_ = folder_.file("picture");
  testing::Portrait portrait_{61, 47};
};

TEST_F(PictureFile, ComesBackAsItWasWritten) {
  const Plane original = plane(*portrait_.rgb);
  EXPECT_TRUE(testing::samePixels(original, plane(*read(png()))));
  EXPECT_LT(testing::largestDifference(original, plane(*read(jpeg(*portrait_.rgb)))), 40);
  // 0x4040 is 257 x 0x40, so it gives 0x40 whether the low byte is dropped or the value is scaled.
  EXPECT_EQ(plane(*read(deepPng(0x4040))).row(1)[1], 0x40);
}

TEST_F(PictureFile, StandsTheWayUpThatTheCameraNoted) {
  // Stored with a white first corner, and a gray one at the end of the first row.
  constexpr int kWidth = 32, kHeight = 16, kCorner = 8;
  OwnedImage stored = createRgb(kWidth, kHeight);
  fillPlane(plane(*stored), 0);
  // A corner is one 8 x 8 JPEG block, so every block is flat and compression stays within the
  // tolerance of 3.
  fillPlane(plane(imagePart(*stored, 0, 0, kCorner, kCorner)), 255);
  fillPlane(plane(imagePart(*stored, kWidth - kCorner, 0, kCorner, kCorner)), 128);
  struct Seen {
    uint8_t orientation;
    std::array<int, 4> corners;  // top left, top right, bottom left, bottom right
  };
  // 6, for instance, is a quarter turn clockwise: white goes from top left to top right, gray from
  // top right to bottom right. 9 is out of range and must read like 1.
  for (const auto& [orientation, corners] : {Seen{1, {255, 128, 0, 0}},
                                             {2, {128, 255, 0, 0}},
                                             {3, {0, 0, 128, 255}},
                                             {4, {0, 0, 255, 128}},
                                             {5, {255, 0, 128, 0}},
                                             {6, {0, 255, 0, 128}},
                                             {7, {0, 128, 0, 255}},
                                             {8, {128, 0, 255, 0}},
                                             {9, {255, 128, 0, 0}}}) {
    SCOPED_TRACE(int{orientation});
    const OwnedImage picture = read(withOrientation(jpeg(*stored), orientation));
    const bool lies = orientation < 5 || orientation > 8;
    ASSERT_EQ(picture->i32Width, lies ? kWidth : kHeight);
    ASSERT_EQ(picture->i32Height, lies ? kHeight : kWidth);
    // For i = 3 in a 16 x 32 picture this is row 31 and byte 45, the red of the last pixel.
    for (int i = 0; i < 4; ++i)
      EXPECT_NEAR(plane(*picture).row(i / 2 * (picture->i32Height - 1))[i % 2 * 3 * (picture->i32Width - 1)],
                  corners[i], 3)
          << i;
  }
}

TEST_F(PictureFile, DamagedOnesAreRefused) {
  for (const Bytes& whole : {png(), withOrientation(jpeg(*portrait_.rgb), 6)}) {
    // 8 bytes are just the PNG signature; 30 end inside the PNG's header chunk or the JPEG's Exif
    // note.
    for (const size_t size : {size_t{0}, size_t{1}, size_t{8}, size_t{30}, whole.size() / 2, whole.size() - 20}) {
      SCOPED_TRACE(size);
      EXPECT_THROW(read({whole.begin(), whole.begin() + size}), std::runtime_error);
    }
    // Some damage can't be noticed; none may harm.
    std::mt19937 random(1);
    // Odd rounds hit the first 200 bytes, where the headers are, even ones the whole file. The
    // fixed seed repeats the same damage in each run.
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
  EXPECT_EQ(message([] { readPicture("/nowhere/a.png"); }), "/nowhere/a.png: No such file or directory");
  EXPECT_EQ(message([&] { read({'G', 'I', 'F'}); }), path_ + ": neither a PNG nor a JPEG file");
  EXPECT_EQ(message([&] { read({}); }), path_ + ": the file is empty");
  const Bytes whole = jpeg(*portrait_.rgb);
  EXPECT_EQ(message([&] {
              read({whole.begin(), whole.begin() + 20});
            }),
            path_ + ": damaged, or the file ends before the picture begins");
  writePng(path_, *createRgb(1, 1));
  EXPECT_EQ(message([&] { readPicture(path_); }), path_ + ": too small: one row or column");
  EXPECT_EQ(message([] { createRgb(50'000, 50'000); }), "the picture is too large: 50000 x 50000");
  EXPECT_THAT(message([&] { writePng("/nowhere/a.png", *portrait_.rgb); }), ::testing::HasSubstr("/nowhere/a.png: "));
}

TEST_F(PictureFile, SurvivesAFailedWrite) {
  const Bytes before = png();
  {
    // The limit holds for all files that the process writes, so it covers just this one write. The
    // same picture can't fit in half its size.
    const FullDisk full(before.size() / 2);
    EXPECT_THAT(message([&] { writePng(path_, *portrait_.rgb); }), ::testing::StartsWith(path_ + ": "));
  }
  EXPECT_TRUE(testing::samePixels(plane(*portrait_.rgb), plane(*readPicture(path_))));
  // Checked before the link below adds an entry; a leftover temporary file would make it 2.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder_.path()), {}), 1) << "nothing else is left";

  // Devices and pipes are written to, and stay whatever happens.
  const std::string device = folder_.file("device");
  // /dev/full fails each write for lack of space. The check below follows the link, so a regular
  // file in its place would fail it.
  std::filesystem::create_symlink("/dev/full", device);
  EXPECT_THAT(message([&] { writePng(device, *portrait_.rgb); }), ::testing::StartsWith(device + ": "));
  EXPECT_TRUE(std::filesystem::is_character_file(device));
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  // Nobody reads until writePng returns, so the picture must fit in the pipe's buffer.
  writePng("/proc/self/fd/" + std::to_string(ends[1]), *createRgb(2, 2));
  std::array<char, 4> start = {};
  EXPECT_EQ(::read(ends[0], start.data(), start.size()), 4);
  EXPECT_EQ(std::string(start.data() + 1, 3), "PNG");
  close(ends[0]);
  close(ends[1]);
}

}  // namespace
}  // namespace kelo
