/*
 * Writes what the engine got for a photo into files that share one base path: the picture,
 * rectangles, outlines and settings. Single values go out as 32-bit integers without names, so a
 * reader depends on the order of the writes. A caller asks wantsDumps first, makes a base with
 * newShapeDumpBase and gives it to dumpPhoto.
 */
#include "engines/face_shape/dumps.h"

#include <sys/stat.h>

#include "engines/face_shape/face_shape_log.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"

namespace kelo {
namespace {

constexpr char kFolder[] = "/data/misc/camera/ozk_faceshape";
constexpr int kOn = 2;

void write(DumpFile& file, int32_t value) { file.write(&value, 1); }

void dumpRects(const std::vector<VRECT>& rects, const std::string& path) {
  DumpFile file = newDumpFile(shapeLog, "_SaveFdInfo", path);
  const auto count = static_cast<int32_t>(rects.size());
  write(file, count);
  file.write(rects.data(), count);
  // Two zeros for each rectangle keep the file's layout: 24 bytes a face with the 16 of the
  // rectangle.
  const std::vector<int32_t> anglesAndScores(2 * rects.size());  // which the engine doesn't keep
  file.write(anglesAndScores.data(), 2 * count);
}

void dumpOutlines(const FaceShapeEngine& engine, const std::string& path) {
  DumpFile file = newDumpFile(shapeLog, "_SaveFsOutlineInfo", path);
  const OutlineRecord record(engine.faces, true);
  file.write(*record);
  write(file, (*record).iOutlineNumOneFace == kHeadTop.end);
}

void dumpSettings(const FaceShapeEngine& engine, const std::string& path) {
  using L = ShapeLevels;
  // The order is part of the file's layout. With the frames of a fade put before the level of
  // symmetric, a face takes 2 + 18 + 19 + 3 + 3 = 45 numbers, or 180 bytes.
  constexpr float L::*kLevels[] = {
      &L::bigSmallFace, &L::cheekbones, &L::chinLong,  &L::distortCorrect, &L::eyeBig,    &L::eyeDist,
      &L::faceCut,      &L::faceThin,   &L::foreHead,  &L::mouthShape,     &L::noseHigh,  &L::noseLong,
      &L::noseThin,     &L::philtrum,   &L::shortFace, &L::smallHead,      &L::symmetric, &L::wholeFaceThin};
  DumpFile file = newDumpFile(shapeLog, "_SaveFsParamInfo", path);
  for (const auto& [levels, fadeFrames, straightBackground] : engine.settings.faces) {
    write(file, levels.any());
    write(file, straightBackground);
    for (const auto level : kLevels) write(file, levels.*level != 0);
    for (const auto level : kLevels) {
      if (level == &L::symmetric) write(file, fadeFrames);
      write(file, static_cast<int32_t>(levels.*level));
    }
    write(file, engine.photo.width);
    write(file, engine.photo.height);
    write(file, fadeFrames);
    for (int i = 0; i < 3; ++i) write(file, 0);  // a video's state
  }
}

}  // namespace

bool wantsDumps(bool before) {
  constexpr char kProperty[] = "camera.ozk.fb.in.dumpFaceshape";
  return textProperty(kProperty).empty() ? before : intProperty(kProperty, 0) == kOn;
}

std::string newShapeDumpBase() {
  // Fails when the folder is there already, which does no harm.
  mkdir(kFolder, 0700);
  const std::string base = newSecondsDumpBase(kFolder);
  shapeLog.progress("%s = %s\n", "_GetFaceshapeBasePath", base.c_str());
  return base;
}

void dumpPhoto(const FaceShapeEngine& engine, const VImage& image, const std::string& base) {
  // Other formats go without the picture alone; the three files below are written all the same.
  if (image.u32PixelArrayFormat == kPixelNV21)
    shapeLog.progress("_SaveImgRawToFile = %s\n", dumpRaw(image, base + "_ImgIn").c_str());
  dumpRects(engine.rects, base + "_Fd.txt");
  dumpOutlines(engine, base + "_Outline.txt");
  dumpSettings(engine, base + "_param.txt");
}

}  // namespace kelo
