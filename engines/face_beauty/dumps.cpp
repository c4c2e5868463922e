/*
 * Writes masks, faces and retouched pictures to files, and tells from system properties whether
 * dumps are wanted. The dump functions don't check those switches themselves, so that is up to the
 * caller. newDumpBase gives the start of a path, to which names are added for the single files.
 */
#include "engines/face_beauty/dumps.h"

#include <sys/stat.h>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"
#include "imagelib/base/saturate.h"
#include "imagelib/outline/outline_record.h"

namespace kelo {
namespace {

constexpr char kFolder[] = "/data/misc/camera/ozk_fb";

}  // namespace

// Off unless the property is exactly 1; it is read anew on each call.
bool imageDumpsEnabled() { return intProperty("camera.ozk.fb.in.dumpPreProcess", 0) == 1; }
bool processDumpsEnabled() { return intProperty("camera.ozk.fb.in.dumpAllProcess", 0) == 1; }

std::string newDumpBase() {
  // The result is ignored because the call also fails when the folder already exists. It creates
  // the last level of the path only.
  mkdir(kFolder, 0775);
  const std::string base = newDumpBase(kFolder);
  beautyLog.progress("%s = %s\n", "_vgetBasePath", base.c_str());
  return base;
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
  DumpFile file(path);
  if (!file) {
    beautyLog.error("%s faild to open \n", "_saveFaceOutlineInfo");
    return;
  }
  beautyLog.progress("_saveFaceOutlineInfo = %s\n", path.c_str());
  const auto count = static_cast<int32_t>(faces.size());
  file.write(&count, 1);
  for (const Face& face : faces) {
    // Rolls are written as whole numbers here; the outline record holds the pose as floats.
    const auto roll = saturate<int32_t>(face.pose[0]);
    file.write(&roll, 1);
  }
  // A loop of its own, because the file has all the rolls before the first box.
  for (const Face& face : faces) file.write(&face.box, 1);
  file.write(*OutlineRecord(faces));
}

void dumpRetouchedFaces(const FBGtrParam& param, const std::string& base) {
  const std::string path = base + "_AIFusionParam.txt";
  beautyLog.progress("_saveGtrInfo = %s\n", path.c_str());
  DumpFile file(path);
  if (!file) beautyLog.error("%s faild to open \n", "_saveGtrInfo");
  file.write(&param.bEnable, 1);
  file.write(&param.nFace, 1);
  // The number is written above as it came, but no more than FB_MAX_FACES entries follow it, as
  // the arrays have no more.
  for (int i = 0; i < std::min<int>(param.nFace, FB_MAX_FACES); ++i) {
    file.write(&param.rtFaces[i], 1);
    file.write(&param.sortID[i], 1);
    dumpPicture(param.imgGtr[i], base + "_Gtr_" + std::to_string(i));
  }
}

}  // namespace kelo
