/*
 * Writes images and face outlines to files as raw values. A path base made from folder and time
 * gets size and format appended by dumpRaw(), which then writes plane after plane. A DumpFile that
 * fails to open or write turns false and ignores further writes, so callers need to check only
 * once, at the end.
 */
#include "imagelib/base/raw_dump.h"

#include <fcntl.h>
#include <sys/time.h>

#include <ctime>
#include <vector>

#include "imagelib/base/plane.h"

namespace kelo {
namespace {

const char* extension(uint32_t format) {
  switch (format) {
    case kPixelNV21:
      return "NV21";
    case kPixelGray:
      return "Gray";
    case kPixelBGR:
      return "bgr";
    case kPixelBGRA:
      return "bgra";
    default:
      return nullptr;
  }
}

FILE* newPrivateFile(const std::string& path) {
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
  return file < 0 ? nullptr : fdopen(file, "wb");
}

}  // namespace

DumpFile::DumpFile(const std::string& path) : file_(newPrivateFile(path), fclose) {}

// Two values for each point: 2 faces of 5 points give 20. The face count is widened to 64 bits
// before it is multiplied. A null list is skipped, though its length is still written.
void DumpFile::write(const VOUTLINES& outlines) {
  const int64_t faces = outlines.iFacesNum;
  write(&outlines.iFacesNum, 1);
  write(&outlines.iOutlineNumOneFace, 1);
  write(outlines.pptOutlines, 2 * faces * outlines.iOutlineNumOneFace);
  write(&outlines.iConfidNum, 1);
  write(outlines.pOutConfidence, faces * outlines.iConfidNum);
  write(&outlines.iPoseNum, 1);
  write(outlines.pOutPose, faces * outlines.iPoseNum);
}

DumpFile newDumpFile(const EngineLog& log, const char* writer, const std::string& path) {
  log.progress("%s: path = %s\n", writer, path.c_str());
  DumpFile file(path);
  // The caller gets the file even so; writing to it does nothing.
  if (!file) log.error("%s: faild to open %s\n", writer, path.c_str());
  return file;
}

std::string newDumpBase(const std::string& folder) {
  timeval now;
  gettimeofday(&now, nullptr);
  tm local;
  localtime_r(&now.tv_sec, &local);
  char time[64];
  // tm_mon counts from 0, so March is written as 3.
  snprintf(time, sizeof time, "/%d_%d_%d_%d_%d_%ld", local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min,
           local.tm_sec, static_cast<long>(now.tv_usec));
  return folder + time;
}

std::string newSecondsDumpBase(const std::string& folder) {
  timeval now;
  gettimeofday(&now, nullptr);
  return folder + "/" + std::to_string(now.tv_sec) + std::to_string(now.tv_usec);
}

std::string dumpRaw(const VImage& image, const std::string& base) {
  const char* type = extension(image.u32PixelArrayFormat);
  // hasPixels() also ensures that no pitch is smaller than its row, which keeps the size of
  // `lastGap` from going negative.
  if (!type || !hasPixels(image)) return "";
  const std::string path =
      base + "_" + std::to_string(image.i32Width) + "X" + std::to_string(image.i32Height) + "." + type;
  DumpFile file(path);
  for (int i = 0; i < pixelFormat(image.u32PixelArrayFormat).planes; ++i) {
    const Plane pixels = plane(image, i);
    // With width 100, height 2 and pitch 128, the first write takes 228 bytes and 28 zeros follow,
    // which makes 2 * 128.
    const std::vector<uint8_t> lastGap(pixels.pitch - pixels.width);  // the image may end before its own
    file.write(pixels.data, pixels.pitch * pixels.height - std::ssize(lastGap));
    file.write(lastGap.data(), std::ssize(lastGap));
  }
  // The test flushes the file, so a late write error also gives an empty path.
  return file ? path : "";
}

}  // namespace kelo
