#include "imagelib/base/picture_file.h"

#include <algorithm>
#include <numeric>

namespace kelo {
namespace {

using Bytes = std::span<const uint8_t>;

int number16(Bytes bytes, size_t at) { return bytes[at] << 8 | bytes[at + 1]; }

// A file of few bytes can claim any size, and decoders take memory for all of it.
PictureSize sizeIn(Bytes file, int width, int height, int mostPixelsPerByte) {
  const int64_t room = static_cast<int64_t>(file.size()) * mostPixelsPerByte;
  return width > 0 && height > 0 && int64_t{width} * height <= room ? PictureSize{width, height} : PictureSize{0, 0};
}

// Some decoders write past the end of tables with more codes than there are bytes.
bool areHuffmanTables(Bytes tables) {
  constexpr size_t kLengths = 16, kMostCodes = 256;
  while (!tables.empty()) {
    if (tables.size() <= kLengths) return false;
    const Bytes codesOfLength = tables.subspan(1, kLengths);
    const size_t codes = std::accumulate(codesOfLength.begin(), codesOfLength.end(), size_t{0});
    if (codes > kMostCodes || 1 + kLengths + codes > tables.size()) return false;
    tables = tables.subspan(1 + kLengths + codes);
  }
  return true;
}

}  // namespace

PictureSize sizeOfPng(Bytes file) {
  constexpr uint8_t kHeader[] = {0, 0, 0, 13, 'I', 'H', 'D', 'R'};
  constexpr size_t kWidth = kPngSignature.size() + sizeof kHeader, kHeight = kWidth + 4;
  constexpr int kMostPixelsPerByte = 8 * 1032;  // of one bit each, packed as well as can be
  if (file.size() < kHeight + 4 || !std::ranges::equal(file.subspan(kPngSignature.size(), sizeof kHeader), kHeader))
    return {0, 0};
  const auto number = [&](size_t at) { return number16(file, at) << 16 | number16(file, at + 2); };
  return sizeIn(file, number(kWidth), number(kHeight), kMostPixelsPerByte);
}

PictureSize sizeOfJpeg(Bytes file) {
  constexpr uint8_t kFrame = 0xC0, kProgressiveFrame = 0xC2, kHuffmanTables = 0xC4, kScan = 0xDA;
  constexpr int kMostPixelsPerByte = 8 * 64;             // a bit for each block
  constexpr int64_t kMostScannedPixels = 2'000'000'000;  // 10 scans of 200 megapixels
  PictureSize size = {0, 0};
  int64_t scans = 0;
  JpegSegments segments(file);
  while (const auto segment = segments.next()) {
    const auto& [marker, content] = *segment;
    if (marker == kHuffmanTables && !areHuffmanTables(content)) return {0, 0};
    if (kFrame <= marker && marker <= kProgressiveFrame) {
      if (size.width > 0 || content.size() < 5) return {0, 0};
      size = sizeIn(file, number16(content, 3), number16(content, 1), kMostPixelsPerByte);
      if (size.width == 0) return size;
    }
    scans += marker == kScan;
  }
  // A decoder goes over the whole picture for each scan, and a scan may take a few bytes only.
  return scans * size.width * size.height <= kMostScannedPixels ? size : PictureSize{0, 0};
}

std::optional<JpegSegment> JpegSegments::next() {
  constexpr uint8_t kMark = 0xFF, kEnd = 0xD9, kLengthBytes = 2;
  // Data of scans have a 0 behind each mark of their own.
  const auto isAlone = [](uint8_t marker) { return marker <= 0x01 || (0xD0 <= marker && marker <= 0xD8); };
  uint8_t marker = 0;
  while (isAlone(marker)) {
    const auto marks = std::ranges::find(rest_, kMark);
    const auto place = std::find_if(marks, rest_.end(), [](uint8_t byte) { return byte != kMark; });
    rest_ = {place, rest_.end()};
    if (rest_.size() <= kLengthBytes || rest_[0] == kEnd) return {};
    marker = rest_[0];
    rest_ = rest_.subspan(1);
  }
  const Bytes segment = rest_.first(std::clamp<size_t>(number16(rest_, 0), kLengthBytes, rest_.size()));
  rest_ = rest_.subspan(segment.size());
  return JpegSegment{marker, segment.subspan(kLengthBytes)};
}

}  // namespace kelo
