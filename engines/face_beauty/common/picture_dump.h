/*
 * Writes a picture to a raw file and logs its path, unless dumpRaw() gives back an empty one.
 */
#pragma once

#include <string>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/raw_dump.h"

namespace kelo {

// The log says where.
inline void dumpPicture(const VImage& image, const std::string& base) {
  const std::string path = dumpRaw(image, base);
  if (!path.empty()) beautyLog.progress("_imgSaveRawToFile = %s\n", path.c_str());
}

}  // namespace kelo
