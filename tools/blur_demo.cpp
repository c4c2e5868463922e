// blur_demo OUT.png PHOTO: shows a photo as it is and with more and more of its background out of focus; below, focused
// on the background, and focused anew by its depth packet.
#include <cstdio>
#include <exception>

#include "tools/gallery/blurred_photo.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

void run(const char* out, const char* photo) {
  constexpr int kWidth = 600, kHeight = 600;
  const OwnedImage picture = readPicture(photo);
  const auto shown = [&](auto&& ability) {
    OwnedImage copy = copyOf(*picture);
    ability(*copy);
    return fitted(*copy, kWidth, kHeight);
  };
  const auto blurred = [&](int level, BlurFocus focus) {
    return shown([=](VImage& copy) { blurPhoto(copy, level, focus); });
  };
  const OwnedImage above =
      sideBySide({shown([](VImage&) {}).get(), blurred(25, kOnPerson).get(), blurred(50, kOnPerson).get()});
  const OwnedImage below = sideBySide({blurred(100, kOnPerson).get(), blurred(50, kOnBackground).get(),
                                       shown([](VImage& copy) { refocusPhoto(copy, 50, kOnBackground); }).get()});
  writePng(out, *stacked({above.get(), below.get()}));
}

}  // namespace
}  // namespace kelo

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "usage: blur_demo OUT.png PHOTO\n");
    return 2;
  }
  try {
    kelo::run(argv[1], argv[2]);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "blur_demo: %s\n", error.what());
    return 1;
  }
}
