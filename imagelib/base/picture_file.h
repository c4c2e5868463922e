// What picture files say about themselves. No decoder gets to see one that hasn't been looked at here.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>

namespace kelo {

struct PictureSize {
  int width, height;
};

inline constexpr std::array<uint8_t, 8> kPngSignature = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'};

// Nothing for a file that is too short for a picture of its size. Any signature will do.
PictureSize sizeOfPng(std::span<const uint8_t> file);

// The same, and nothing for a file that could harm its decoder or keep it busy for long.
PictureSize sizeOfJpeg(std::span<const uint8_t> file);

struct JpegSegment {
  uint8_t marker;
  std::span<const uint8_t> content;
};

// Goes through a JPEG file up to its end as decoders do: over the data of scans, and whatever else lies between two
// segments.
class JpegSegments {
 public:
  explicit JpegSegments(std::span<const uint8_t> file) : rest_(file) {}

  std::optional<JpegSegment> next();

 private:
  std::span<const uint8_t> rest_;
};

}  // namespace kelo
