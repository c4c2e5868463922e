// gallery OUTDIR [PHOTO]: runs each ability on the photo, or on the drawn portrait, and writes a picture with before,
// after and their amplified difference side by side.
#include "tools/gallery/gallery.h"

#include <cstdio>
#include <exception>
#include <filesystem>
#include <string>
#include <vector>

#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

std::vector<GalleryRow>& rows() {
  static std::vector<GalleryRow> rows;
  return rows;
}

void show(const GalleryRow& row, testing::Portrait& portrait, const std::string& path) {
  const VImage& before = *portrait.rgb;
  OwnedImage after = copyOf(before);
  row.ability(portrait, *after);
  const OwnedImage difference = amplifiedDifference(before, *after);
  writePng(path, *sideBySide({&before, after.get(), difference.get()}));
  std::printf("%s\n", path.c_str());
}

}  // namespace

GalleryRow::GalleryRow(const char* name, Ability* ability) : name(name), ability(ability) { rows().push_back(*this); }

}  // namespace kelo

int main(int argc, char** argv) {
  using namespace kelo;
  if (argc < 2 || argc > 3) {
    std::fprintf(stderr, "usage: gallery OUTDIR [PHOTO]\n");
    return 2;
  }
  try {
    testing::Portrait portrait = argc > 2 ? testing::Portrait(readPicture(argv[2])) : testing::Portrait(900, 1000);
    const std::filesystem::path folder = argv[1];
    std::filesystem::create_directories(folder);
    for (const GalleryRow& row : rows()) show(row, portrait, folder / (std::string(row.name) + ".png"));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "gallery: %s\n", error.what());
    return 1;
  }
}
