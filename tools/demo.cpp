// demo OUT.png [PHOTO]: writes the drawn portrait with its outline and masks over it, beside the photo.
#include <cstdio>
#include <exception>

#include "tools/overlay.h"
#include "tools/picture.h"
#include "tools/sheet.h"

int main(int argc, char** argv) {
  using namespace kelo;
  if (argc < 2 || argc > 3) {
    std::fprintf(stderr, "usage: demo OUT.png [PHOTO]\n");
    return 2;
  }
  try {
    testing::Portrait portrait(512, 512);
    const OwnedImage before = argc > 2 ? readPicture(argv[2]) : copyOf(*portrait.rgb);
    drawFindings(*portrait.rgb, portrait);
    writePng(argv[1], *sideBySide({before.get(), portrait.rgb.get()}));
    std::printf("%s\n", argv[1]);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "demo: %s\n", error.what());
    return 1;
  }
}
