#include "engines/face_beauty/dumps.h"

#include <sys/stat.h>

#include <fstream>

#include "engines/face_beauty/common/feature.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"
#include "imagelib/base/saturate.h"
#include "imagelib/outline/outline_record.h"

namespace kelo {
namespace {

constexpr char kFolder[] = "/data/misc/camera/ozk_fb";

template <class T>
void write(std::ofstream& file, const T* values, int64_t count) {
  if (values && count > 0) file.write(reinterpret_cast<const char*>(values), count * int64_t{sizeof(T)});
}

}  // namespace

bool imageDumpsEnabled() { return intProperty("camera.ozk.fb.in.dumpPreProcess", 0) == 1; }
bool processDumpsEnabled() { return intProperty("camera.ozk.fb.in.dumpAllProcess", 0) == 1; }

std::string newDumpBase() {
  mkdir(kFolder, 0775);
  const std::string base = newDumpBase(kFolder);
  beautyLog.progress("%s = %s\n", "_vgetBasePath", base.c_str());
  return base;
}

void dumpPicture(const VImage& image, const std::string& base) {
  const std::string path = dumpRaw(image, base);
  if (!path.empty()) beautyLog.progress("_imgSaveRawToFile = %s\n", path.c_str());
}

void dumpMask(const Mask& mask, const std::string& base) {
  if (!mask) return;
  const auto& [samples, width, height, pitch] = mask.samples;
  dumpPicture({.u32PixelArrayFormat = kPixelGray,
               .i32Width = width,
               .i32Height = height,
               .ppu8Plane = {const_cast<uint8_t*>(samples)},  // which a dump only reads
               .pi32Pitch = {static_cast<int32_t>(pitch)}},
              base);
}

void dumpFaces(Faces faces, const std::string& path) {
  std::ofstream file(path, std::ios::binary);
  if (!file) {
    beautyLog.error("%s faild to open \n", "_saveFaceOutlineInfo");
    return;
  }
  beautyLog.progress("_saveFaceOutlineInfo = %s\n", path.c_str());
  const auto count = static_cast<int32_t>(faces.size());
  write(file, &count, 1);
  for (const Face& face : faces) {
    const auto roll = saturate<int32_t>(face.pose[0]);
    write(file, &roll, 1);
  }
  for (const Face& face : faces) write(file, &face.box, 1);

  const OutlineRecord record(faces);
  const VOUTLINES& outlines = *record;
  write(file, &outlines.iFacesNum, 1);
  write(file, &outlines.iOutlineNumOneFace, 1);
  write(file, outlines.pptOutlines, int64_t{2} * count * outlines.iOutlineNumOneFace);
  write(file, &outlines.iConfidNum, 1);
  write(file, outlines.pOutConfidence, int64_t{count} * outlines.iConfidNum);
  write(file, &outlines.iPoseNum, 1);
  write(file, outlines.pOutPose, int64_t{count} * outlines.iPoseNum);
}

void dumpRetouchedFaces(const FBGtrParam& param, const std::string& base) {
  const std::string path = base + "_AIFusionParam.txt";
  beautyLog.progress("_saveGtrInfo = %s\n", path.c_str());
  std::ofstream file(path, std::ios::binary);
  if (!file) beautyLog.error("%s faild to open \n", "_saveGtrInfo");
  write(file, &param.bEnable, 1);
  write(file, &param.nFace, 1);
  for (int i = 0; i < std::min<int>(param.nFace, FB_MAX_FACES); ++i) {
    write(file, &param.rtFaces[i], 1);
    write(file, &param.sortID[i], 1);
    dumpPicture(param.imgGtr[i], base + "_Gtr_" + std::to_string(i));
  }
}

}  // namespace kelo
