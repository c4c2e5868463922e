// Small JPEG files, put together from their segments as no encoder would.
#pragma once

#include <cstdint>
#include <vector>

namespace kelo::testing {

using FileBytes = std::vector<uint8_t>;

// A gray square whose sides are multiples of 8.
class MadeJpeg {
 public:
  explicit MadeJpeg(int side, uint8_t channels = 1)
      : blocks_(side / 8 * (side / 8)), channels_(channels), bytes_{0xFF, 0xD8} {
    const auto high = static_cast<uint8_t>(side >> 8), low = static_cast<uint8_t>(side);
    FileBytes frame = {8, high, low, high, low, channels};
    for (uint8_t i = 1; i <= channels; ++i) frame.insert(frame.end(), {i, 0x11, 0});
    FileBytes quantisation(1 + 64, 1);
    quantisation[0] = 0;
    FileBytes codes = {0x00, 1};  // a single one, for "nothing"
    codes.resize(1 + 16 + 1);
    add(0xDB, quantisation).add(0xC2, frame).add(0xC4, codes);
    codes[0] = 0x10;
    add(0xC4, codes);
  }

  MadeJpeg& add(uint8_t marker, const FileBytes& content) {
    const size_t length = content.size() + 2;
    bytes_.insert(bytes_.end(), {0xFF, marker, static_cast<uint8_t>(length >> 8), static_cast<uint8_t>(length)});
    bytes_.insert(bytes_.end(), content.begin(), content.end());
    return *this;
  }
  // The whole picture, and later on nothing new for its first channel.
  MadeJpeg& addScan() {
    FileBytes head = {isBegun_ ? uint8_t{1} : channels_};
    for (uint8_t i = 1; i <= head[0]; ++i) head.insert(head.end(), {i, 0});
    head.insert(head.end(), {isBegun_, static_cast<uint8_t>(isBegun_ ? 63 : 0), 0});
    add(0xDA, head);
    bytes_.resize(bytes_.size() + (blocks_ * head[0] + 7) / 8);  // a bit for each block
    isBegun_ = true;
    return *this;
  }
  FileBytes bytes() const {
    FileBytes whole = bytes_;
    whole.insert(whole.end(), {0xFF, 0xD9});
    return whole;
  }

 private:
  int blocks_;
  uint8_t channels_;
  bool isBegun_ = false;
  FileBytes bytes_;
};

}  // namespace kelo::testing
