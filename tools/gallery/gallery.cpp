// gallery OUTDIR [PHOTO [ABILITY]]: runs each ability, or one, on the photo or on the drawn portrait, and writes a
// picture of its own for each: what the ability shows, or before, after and their amplified difference side by side.
#include "tools/gallery/gallery.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <exception>
#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

#include "face_model/standard_face.h"
#include "standins/zapt/caller.h"
#include "testing/portrait_canvas.h"
#include "tools/picture.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

std::vector<GalleryRow>& rows() {
  static std::vector<GalleryRow> rows;
  return rows;
}

// 255 where a mask of what is to be left out has 0.
OwnedBlock subjectOf(const VImageF& others) {
  OwnedBlock subject = testing::filledBlock(others.width, others.height, 0);
  for (int y = 0; y < others.height; ++y)
    for (int x = 0; x < others.width; ++x)
      plane(*subject).row(y)[x] = static_cast<uint8_t>(255 - others.data[0][y * others.stride[0] + x]);
  return subject;
}

// The photo with the faces that the vision library finds in it.
testing::Portrait portraitOf(OwnedImage photo) {
  zapt::Caller caller;
  caller.show(*photo);
  const std::vector<VRECT> boxes = caller.boxes(kZAPTObjectFace);
  const ZAPTOutlines* outlines = caller.outlines(boxes);
  testing::Portrait portrait(std::move(photo));
  for (size_t i = 0; i < boxes.size(); ++i) {
    std::array<PointF, kFacePoints> points;
    const ZAPTOutline& outline = outlines->objPtses[i];
    for (int k = 0; k < kFacePoints; ++k) points[k] = {outline.points[k].x, outline.points[k].y};
    portrait.addFace(points, boxes[i], 0, {outline.confidences, static_cast<size_t>(outline.confidenceNum)});
  }
  portrait.person = subjectOf(caller.portraitMask(kZAPTPortraitBody)->mask);
  return portrait;
}

void show(const GalleryRow& row, testing::Portrait& portrait, const std::string& path) {
  const VImage& before = *portrait.rgb;
  OwnedImage after = copyOf(before);
  try {
    row.ability(portrait, *after);
  } catch (const std::exception& error) {
    throw std::runtime_error(std::string(row.name) + ": " + error.what());
  }
  if (row.view == kResult)
    writePng(path, *after);
  else
    writePng(path, *sideBySide({&before, after.get(), amplifiedDifference(before, *after).get()}));
  std::printf("%s\n", path.c_str());
}

}  // namespace

GalleryRow::GalleryRow(const char* name, GalleryView view, Ability* ability)
    : name(name), view(view), ability(ability) {
  rows().push_back(*this);
}

}  // namespace kelo

int main(int argc, char** argv) {
  using namespace kelo;
  if (argc < 2 || argc > 4) {
    std::fprintf(stderr, "usage: gallery OUTDIR [PHOTO [ABILITY]]\n");
    return 2;
  }
  const std::string wanted = argc > 3 ? argv[3] : "";
  if (!wanted.empty() && std::ranges::find(rows(), wanted, &GalleryRow::name) == rows().end()) {
    std::fprintf(stderr, "gallery: there is no ability \"%s\", but\n", wanted.c_str());
    for (const GalleryRow& row : rows()) std::fprintf(stderr, "  %s\n", row.name);
    return 2;
  }
  try {
    testing::Portrait portrait = argc > 2 ? portraitOf(readPicture(argv[2])) : testing::Portrait(1800, 2000);
    const std::filesystem::path folder = argv[1];
    std::filesystem::create_directories(folder);
    for (const GalleryRow& row : rows())
      if (wanted.empty() || row.name == wanted) show(row, portrait, folder / (std::string(row.name) + ".png"));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "gallery: %s\n", error.what());
    return 1;
  }
}
