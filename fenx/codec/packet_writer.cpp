/*
 * Packs a depth record into a buffer that the caller provides. Builder::pack checks that the fixed
 * head fits, then putAll hands the values to a PacketWriter, which notes them as entries in its
 * own copy of the head and puts longer data into the buffer, behind the head's place. The head
 * itself reaches the buffer when the writer is destroyed. An error ends the packing at once, and
 * exceptions become a Status.
 */
#include <algorithm>
#include <bit>
#include <vector>

#include "fenx/base/log.h"
#include "fenx/codec/packet_layout.h"
#include "fenx/codec/png_codec.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {
namespace {

constexpr uint32_t kBlobAlignment = 64;

// Needs a buffer of at least sizeof(PacketHead), 2404 bytes, since the destructor copies the head
// without a check. Unused table entries stay zero, so their present is 0 and SectionTable::find
// passes over them.
class PacketWriter {
 public:
  explicit PacketWriter(std::span<uint8_t> buffer) : buffer_(buffer) {
    head_.header = {kPacketMagic, kPacketVersion,      sizeof(PacketHead), static_cast<uint32_t>(buffer.size()), 0,
                    kMaxSections, sizeof(PacketHeader)};
  }
  // What it holds by then is whole, also after a failure.
  ~PacketWriter() { std::memcpy(buffer_.data(), &head_, sizeof head_); }

  uint32_t usedSize() const { return head_.header.usedSize; }

  // Keeps the bits of negative numbers: -1 becomes 0xFFFFFFFF, which the parser turns back.
  Status putU32(uint32_t key, int32_t value) {
    return putNumber(key, SectionType::kVTU32, std::bit_cast<uint32_t>(value));
  }
  Status putF32(uint32_t key, float value) {
    return putNumber(key, SectionType::kVTF32, std::bit_cast<uint32_t>(value));
  }

  Status putBytes(uint32_t key, Bytes bytes) {
    const uint64_t used = head_.header.usedSize;
    // Rounds up to a multiple of 64: behind the 2404 bytes of the head, data starts at 2432, and
    // the 28 bytes between are zeroed below.
    const uint64_t offset = (used + kBlobAlignment - 1) / kBlobAlignment * kBlobAlignment;
    // Reckoned in 64 bits, so that the sum can't wrap, and before a byte is written: a refused
    // section leaves the packet as it was.
    if (offset + bytes.size() > buffer_.size() || isFull()) return kPacketFull;
    FENX_LOG(Debug, "key %d buffer %p offset %d write size %d bufferCap %d", static_cast<int>(key),
             static_cast<void*>(buffer_.data()), static_cast<int>(offset), static_cast<int>(bytes.size()),
             static_cast<int>(buffer_.size()));
    std::fill(buffer_.begin() + used, buffer_.begin() + offset, uint8_t{0});
    std::ranges::copy(bytes, buffer_.begin() + offset);
    add({key, 1, SectionType::kVTBytes, {static_cast<uint32_t>(bytes.size())}, 0, static_cast<uint32_t>(offset)});
    head_.header.usedSize = static_cast<uint32_t>(offset + bytes.size());
    return {};
  }
  Status putRect(uint32_t key, const VRECT& rect) {
    return putBytes(key, {reinterpret_cast<const uint8_t*>(&rect), sizeof rect});
  }

  Status putImage(const PacketImage& kind, const VImage& image, bool isCompressed) {
    if (!image.ppu8Plane[0] || image.i32Width < 1 || image.i32Height < 1) return {};
    KELO_RETURN_IF_ERROR(putSize(kind, image));
    return putRows(kind.pixelsKey(), image, 0, image.i32Height, isCompressed);
  }
  // In strips, each a PNG file.
  Status putSpotMask(const VImage& image) {
    // With 3 rows, 3 / 4 is 0 and the first three strips would be empty, which the PNG encoder
    // refuses.
    if (!image.ppu8Plane[0] || image.i32Width < 1 || image.i32Height < kSpotStrips) return {};
    const PacketImage& kind = kPacketImageKeys[kSpotImage];
    KELO_RETURN_IF_ERROR(putSize(kind, image));
    // 1003 rows go out as 250, 250, 250 and 253.
    for (int strip = 0; strip < kSpotStrips; ++strip)
      KELO_RETURN_IF_ERROR(putRows(kind.pixelsKey(strip), image, firstRowOfStrip(strip, kSpotStrips, image.i32Height),
                                   firstRowOfStrip(strip + 1, kSpotStrips, image.i32Height), true));
    return {};
  }

 private:
  bool isFull() const { return head_.header.sectionCount == kMaxSections; }
  void add(const PacketSection& section) { head_.table[head_.header.sectionCount++] = section; }

  Status putNumber(uint32_t key, SectionType type, uint32_t value) {
    if (isFull()) return kPacketFull;
    add({key, 1, type, {value}, 0, 0});
    return {};
  }

  Status putSize(const PacketImage& kind, const VImage& image) {
    KELO_RETURN_IF_ERROR(putU32(kind.widthKey, image.i32Width));
    KELO_RETURN_IF_ERROR(putU32(kind.heightKey(), image.i32Height));
    return putU32(kind.formatKey(), static_cast<int32_t>(image.u32PixelArrayFormat));
  }

  // Without the gaps between them. Samples of any size are stored as bytes.
  Status putRows(uint32_t key, const VImage& image, int first, int end, bool isCompressed) {
    // The width is in bytes here, so that a row of wider samples is taken whole.
    const ConstPlane all = {image.ppu8Plane[0], static_cast<int>(packetRowBytes(image)), image.i32Height,
                            static_cast<ptrdiff_t>(image.pi32Pitch[0])};
    const ConstPlane rows = all.rows(first, end);
    std::vector<uint8_t> bytes;
    if (isCompressed) {
      KELO_RETURN_IF_ERROR(pngEncodingToMemory(rows, bytes));
    } else {
      for (int y = 0; y < rows.height; ++y) bytes.insert(bytes.end(), rows.row(y), rows.row(y) + rows.width);
    }
    return putBytes(key, bytes);
  }

  std::span<uint8_t> buffer_;
  PacketHead head_ = {};
};

Status putFaces(const DepthPacketMeta& meta, PacketWriter& writer) {
  // faceNum may be negative or exceed the arrays; the clamped count also sizes the two copies
  // below.
  const int count = std::clamp(meta.face.faceNum, 0, static_cast<int>(std::size(meta.face.rect)));
  KELO_RETURN_IF_ERROR(writer.putU32(kKeyFaceNum, count));
  if (count == 0) return {};
  KELO_RETURN_IF_ERROR(writer.putBytes(
      kKeyFaceRolls, {reinterpret_cast<const uint8_t*>(meta.face.roll), count * sizeof meta.face.roll[0]}));
  return writer.putBytes(kKeyFaceRects,
                         {reinterpret_cast<const uint8_t*>(meta.face.rect), count * sizeof meta.face.rect[0]});
}

// Takes the record by value, since it overwrites three numbers that the caller's record must keep.
// With all images and faces present it fills 82 of the 85 entries, so few new keys fit before
// kPacketFull.
Status putAll(DepthPacketMeta meta, PacketWriter& writer) {
  meta.sdkMajor = 6;
  meta.sdkMinor = 9;
  meta.sdkBuild = 29;
  // Goes over the same list twice: keys 77 and 78 wait until the focus point is in the table.
  const auto putIntegers = [&](bool areLater) -> Status {
    for (const auto& number : kPacketIntegers)
      if ((number.key >= kFirstLaterInteger) == areLater)
        KELO_RETURN_IF_ERROR(writer.putU32(number.key, meta.*number.field));
    return {};
  };
  KELO_RETURN_IF_ERROR(putIntegers(false));
  KELO_RETURN_IF_ERROR(writer.putU32(kKeyFocusX, meta.focusPoint.x));
  KELO_RETURN_IF_ERROR(writer.putU32(kKeyFocusY, meta.focusPoint.y));
  KELO_RETURN_IF_ERROR(putIntegers(true));
  for (const auto& number : kPacketFloats) KELO_RETURN_IF_ERROR(writer.putF32(number.key, meta.*number.field));
  KELO_RETURN_IF_ERROR(writer.putRect(kKeyAfFocusRect, meta.afFocusRect));
  KELO_RETURN_IF_ERROR(writer.putRect(kKeyMattingRegion, meta.mattingRegion));
  // These six images have one strip each; the spot mask, last in the list, is cut in four and
  // becomes PNG whatever useCompress says.
  for (const PacketImage& image : std::span(kPacketImageKeys).first(kSpotImage))
    KELO_RETURN_IF_ERROR(writer.putImage(image, meta.*image.field, meta.useCompress == 1));
  KELO_RETURN_IF_ERROR(writer.putSpotMask(meta.spotMask));
  if (!meta.spotTemplet.empty()) KELO_RETURN_IF_ERROR(writer.putBytes(kKeySpotTemplet, meta.spotTemplet));
  if (!meta.spotData.empty()) KELO_RETURN_IF_ERROR(writer.putBytes(kKeySpotData, meta.spotData));
  return putFaces(meta, writer);
}

}  // namespace

Status Builder::pack(const DepthPacketMeta& meta, std::span<uint8_t> buffer, uint32_t& usedSize) {
  if (!buffer.data() || buffer.size() < sizeof(PacketHead)) return Cause::kInvalid;
  logPacket(meta, "Builder::pack");
  // Outlives the guarded call, so that the head is written even after an exception; usedSize is
  // set on success alone.
  PacketWriter writer(buffer);
  KELO_RETURN_IF_ERROR(guarded([&] { return putAll(meta, writer); }));
  usedSize = writer.usedSize();
  return {};
}

}  // namespace kelo
