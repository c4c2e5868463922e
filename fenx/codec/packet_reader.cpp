/*
 * Reads a depth packet in two steps. Reader::parse checks magic and version and has one of two
 * parsers fill the record and note where the stored pixels lie; Reader::decodeAll then unpacks
 * these into the reader's own buffers and points the record's images at them. The noted strips are
 * views of the caller's packet, so its bytes must stay in place until decodeAll is done.
 */
#include <algorithm>
#include <cstring>

#include "fenx/base/log.h"
#include "fenx/codec/jpeg_codec.h"
#include "fenx/codec/packet_layout.h"
#include "fenx/codec/png_codec.h"
#include "imagelib/base/picture_file.h"

namespace kelo {
namespace {

// Old packets may hold the gaps between the rows as well: what all rows have in common tells how long one is.
void copyRaw(Bytes bytes, const Plane& rows) {
  const size_t width = static_cast<size_t>(rows.width), height = static_cast<size_t>(rows.height);
  // Four rows of 100 in 448 bytes give a pitch of 112; with 450 bytes, which 4 doesn't divide, the
  // rows count as packed. Too few bytes end the loop early, perhaps within a row.
  const size_t pitch = bytes.size() % height == 0 ? std::max(bytes.size() / height, width) : width;
  for (size_t y = 0; y < height && y * pitch < bytes.size(); ++y)
    std::memcpy(rows.row(static_cast<int>(y)), bytes.data() + y * pitch, std::min(width, bytes.size() - y * pitch));
}

int64_t unpackedBytes(Bytes bytes, StoredImage::Form form) {
  const auto area = [](PictureSize size) { return int64_t{size.width} * size.height; };
  switch (form) {
    case StoredImage::Form::kJpeg:
      return area(sizeOfJpeg(bytes));
    case StoredImage::Form::kPng:
      return area(sizeOfPng(bytes));
    default:
      return static_cast<int64_t>(bytes.size());
  }
}

Status decodeStrip(Bytes bytes, StoredImage::Form form, const Plane& rows) {
  switch (form) {
    case StoredImage::Form::kRaw:
      copyRaw(bytes, rows);
      return {};
    case StoredImage::Form::kJpeg:
      return jpegDecodingFromMemory(bytes, rows);
    case StoredImage::Form::kPng:
      return pngDecodingFromMemory(bytes, rows);
  }
  return Cause::kUnsupported;
}

}  // namespace

Status Reader::parse(Bytes packet) {
  // Cleared before the buffers, into which the previous record's images may point.
  meta_ = {};
  stored_ = {};
  for (ImageBuffer& pixels : pixels_) pixels.release();
  // More than the magic is needed, so that the version byte behind it exists.
  if (packet.size() <= kPacketMagic.size() || !std::equal(kPacketMagic.begin(), kPacketMagic.end(), packet.begin()))
    return Cause::kInvalid;
  meta_.version = packet[kPacketMagic.size()];
  if (meta_.version > kPacketVersion) return Cause::kUnsupported;
  const auto parseAll = meta_.version == kPacketVersion ? parseSections : parseOldPacket;
  KELO_RETURN_IF_ERROR(parseAll(packet, meta_, stored_));
  FENX_LOG(Debug, "Reader meta：version=%u isLegacy=%d packetSize=%zu", meta_.version, meta_.version != kPacketVersion,
           packet.size());
  logPacket(meta_, "Reader parsed");
  return {};
}

Status Reader::decodeAll() {
  // For all images together, and more than those of the largest photos need: a file of few bytes can claim any size.
  int64_t bytesLeft = 1 << 28;
  for (int i = 0; i < kPacketImages; ++i)
    KELO_RETURN_IF_ERROR(decode(stored_[i], bytesLeft, pixels_[i], meta_.*kPacketImageKeys[i].field));
  return {};
}

Status Reader::decode(const StoredImage& stored, int64_t& bytesLeft, ImageBuffer& pixels, VImage& image) const {
  constexpr int kLongestSide = 1 << 15;  // beyond that of any frame
  // An image with a strip missing is no error: it keeps its size and gets no plane here.
  if (stored.strips.empty() || std::ranges::any_of(stored.strips, &Bytes::empty)) return {};
  if (image.i32Width < 1 || image.i32Height < 1) return {};
  if (std::max(image.i32Width, image.i32Height) > kLongestSide) return kPacketDamaged;
  const int64_t rowBytes = packetRowBytes(image), bytes = rowBytes * image.i32Height;
  bytesLeft -= bytes;
  if (bytesLeft < 0) return kPacketDamaged;
  // For compressed strips this sums the pixels that sizeOfJpeg or sizeOfPng report, not the bytes
  // of the files: an image of 8000 bytes needs at least 4000.
  int64_t storedBytes = 0;
  for (const Bytes strip : stored.strips) storedBytes += unpackedBytes(strip, stored.form);
  if (storedBytes < bytes / 2) return kPacketDamaged;  // else a few bytes would take memory for any size

  KELO_RETURN_IF_ERROR(pixels.create(allocator_, static_cast<int32_t>(rowBytes), image.i32Height, kPixelGray));
  const Plane rows = plane(*pixels);
  // Raw strips may be short and pictures smaller than the image; what they don't cover is 0 rather
  // than leftover memory.
  for (int y = 0; y < rows.height; ++y) std::fill_n(rows.row(y), rows.width, uint8_t{0});
  const int strips = stored.strips.count;
  for (int i = 0; i < strips; ++i) {
    const int first = firstRowOfStrip(i, strips, rows.height), end = firstRowOfStrip(i + 1, strips, rows.height);
    if (const Status status = decodeStrip(stored.strips[i], stored.form, rows.rows(first, end)); !status.ok()) {
      pixels.release();
      return status;
    }
  }
  // Set once the last strip is decoded, so that a failure leaves no pointer to a released buffer.
  image.ppu8Plane[0] = pixels->ppu8Plane[0];
  image.pi32Pitch[0] = pixels->pi32Pitch[0];
  return {};
}

}  // namespace kelo
