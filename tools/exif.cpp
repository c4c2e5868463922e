/*
 * Finds how a JPEG is to be turned by walking its segments up to the scan and reading the first
 * directory of the first APP1 segment that begins with the Exif mark. Reads are clipped at the end
 * of the bytes, so a cut or missing note gives 0 or no match, and the answer falls back to 1.
 */
#include "tools/exif.h"

#include <algorithm>
#include <string_view>

#include "imagelib/base/picture_file.h"

namespace kelo {
namespace {

using Bytes = std::span<const uint8_t>;

constexpr int kUpright = 1, kLastOrientation = 8;

// From `start` on; nothing past the end.
Bytes from(Bytes bytes, size_t start) { return bytes.subspan(std::min(start, bytes.size())); }

// 0 where the bytes have ended.
uint32_t number(Bytes bytes, size_t start, size_t size, bool lowestFirst) {
  const Bytes digits = from(bytes, start);
  if (digits.size() < size) return 0;
  uint32_t value = 0;
  // With the lowest byte first, 12 01 is read from its end: 01, then 12, which makes 0x112.
  for (size_t i = 0; i < size; ++i) value = value << 8 | digits[lowestFirst ? size - 1 - i : i];
  return value;
}

bool startsWith(Bytes bytes, std::string_view text) {
  return bytes.size() >= text.size() && std::equal(text.begin(), text.end(), bytes.begin());
}

// The first directory of a TIFF file holds the notes on the picture, 12 bytes each: tag, type, count and value.
int tiffOrientation(Bytes tiff) {
  constexpr uint32_t kOrientation = 0x112, kEntryBytes = 12;
  const bool lowestFirst = startsWith(tiff, "II");
  // The offset counts from the byte-order mark, so the caller has to cut off the Exif mark first.
  const Bytes directory = from(tiff, number(tiff, 4, 4, lowestFirst));
  const uint32_t entries = number(directory, 0, 2, lowestFirst);
  for (uint32_t i = 0; i < entries; ++i) {
    const Bytes entry = from(directory, 2 + i * kEntryBytes);
    if (number(entry, 0, 2, lowestFirst) != kOrientation) continue;
    const auto orientation = static_cast<int>(number(entry, 8, 2, lowestFirst));
    return orientation >= kUpright && orientation <= kLastOrientation ? orientation : kUpright;
  }
  return kUpright;
}

}  // namespace

int exifOrientation(Bytes jpeg) {
  using namespace std::string_view_literals;
  // The sv suffix keeps both zero bytes, so 6 bytes are compared and skipped.
  constexpr auto kExif = "Exif\0\0"sv;
  constexpr uint8_t kApp1 = 0xE1, kScan = 0xDA;
  JpegSegments segments(jpeg);
  for (auto segment = segments.next(); segment && segment->marker != kScan; segment = segments.next())
    if (segment->marker == kApp1 && startsWith(segment->content, kExif))
      return tiffOrientation(from(segment->content, kExif.size()));
  return kUpright;
}

}  // namespace kelo
