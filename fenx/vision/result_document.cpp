/*
 * Stores an image as a pixel file plus a record of its size, format, strides and file name, and
 * reads both back. The reader takes stored values as possibly damaged: counts and places out of
 * range, unreadable lists and files that are too short end in DamagedResults. Image memory is
 * created only once the record has been read.
 */
#include "fenx/vision/result_document.h"

#include <algorithm>
#include <cinttypes>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_file.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/plane.h"

namespace kelo {
void ResultWriter::image(const std::string& fileName, const ImageBuffer& image) {
  if (!image) return;
  const std::string path = dumpImageIfEnabled(fileName, *image, true, true);
  // Keeps the bare file name, which the reader joins to its own folder, so the results can be
  // moved.
  record_.add("width", image->i32Width, "height", image->i32Height, "format", image->u32PixelArrayFormat, "stride",
              image->pi32Pitch, "name", oqe::FileOps::basename(path.c_str()));
}

// The limit itself is allowed, so an array of limit entries can hold what follows.
void ResultReader::count(const char* key, int32_t& count, int32_t limit) {
  value(key, count);
  if (count < 0 || count > limit) throw DamagedResults(std::string(key) + " is out of range");
}

// A count of 0 reads nothing, so the node may then be missing.
void ResultReader::list(const char* key, int32_t* values, int32_t count) {
  if (count > 0 && source_.json.getIntSubArray(node_, key, values, count) != 0)
    throw DamagedResults("Read node failed!");
  if (std::any_of(values, values + count,
                  [](int32_t value) { return value < -kFarthestPlace || value > kFarthestPlace; }))
    throw DamagedResults(std::string(key) + " is out of range");
}

void ResultReader::list(const char* key, float* values, int32_t count, float (*sound)(float)) {
  if (count > 0 && source_.json.getFloatSubArray(node_, key, values, count) != 0)
    throw DamagedResults("Read node failed!");
  // Floats aren't refused as integers are; sound replaces each one by the value to use.
  std::transform(values, values + count, values, sound);
}

void ResultReader::image(const std::string&, ImageBuffer& image) {
  // No error, since the writer adds no fields for an empty image. The caller's image stays as it
  // was.
  if (!has("width", true)) {
    FENX_LOG(Warning, "no width field in %s", name_.c_str());
    return;
  }
  int32_t format;
  value("format", format);
  VImage stored = {.u32PixelArrayFormat = static_cast<uint32_t>(format)};
  value("width", stored.i32Width);
  value("height", stored.i32Height);
  list("stride", stored.pi32Pitch, 4);
  // Nothing is put between the two parts, so folder has to end with its separator.
  const std::string path = source_.folder + oqe::FileOps::basename(source_.json.getStringSubData(node_, "name", ""));
  FENX_LOG(Debug, "load file: %s, format=%d", path.c_str(), format);

  const auto require = [](const Status& status) {
    if (!status.ok()) throw DamagedResults("createImage failed! ret " + std::to_string(fenxResultOf(status)));
  };
  const auto create = [&] { require(image.create(source_.allocator, stored.i32Width, stored.i32Height, format)); };
  if (format == kPixelGray || format == kPixelU16) {
    // The rows lie in the file as they lay in memory, with the gaps between them.
    const oqe::FileReader file(path.c_str());
    stored.ppu8Plane[0] = file.data;
    // Widened before multiplying, so large sizes don't overflow. A stride of 640 and 480 rows need
    // 307200 bytes.
    if (!hasPixels(stored) || file.size < int64_t{stored.pi32Pitch[0]} * stored.i32Height)
      throw DamagedResults("oqe::FileReader failed");
    FENX_LOG(Debug, "image width=%d, height=%d, stride=%d, fileSize=%" PRId64, stored.i32Width, stored.i32Height,
             stored.pi32Pitch[0], file.size);
    create();
    // Copied by planes, as the new image may have another stride than the file.
    copyPlanes(stored, *image);
  } else {
    create();
    require(oqe::ImgOps::loadImage(*image, path));
  }
}

}  // namespace kelo
