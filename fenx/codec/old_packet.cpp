// Packets before version 7: a head of fixed places, a block of settings and the data that both name by offset and
// length. All numbers have 32 bits.
#include <algorithm>

#include "fenx/codec/packet_layout.h"

namespace kelo {
namespace {

constexpr uint32_t kSettings = 64;  // where their block begins, with its length in bytes

// Numbers beyond the end are 0.
template <class Number>
Number numberAt(Bytes bytes, uint64_t offset) {
  Number number = 0;
  // The offset has 64 bits, so the sum doesn't wrap for offsets that were read as 32 bits. The
  // copy also allows for unaligned numbers.
  if (offset + sizeof number <= bytes.size()) std::memcpy(&number, bytes.data() + offset, sizeof number);
  return number;
}

Bytes dataAt(Bytes packet, uint32_t offset, uint32_t length) {
  // Offset 0 means that there is no data. The sum needs 64 bits: in 32, offset 0xFFFFFFF0 with
  // length 0x20 would wrap to 0x10 and pass.
  if (offset == 0 || length == 0 || uint64_t{offset} + length > packet.size()) return {};
  return packet.subspan(offset, length);
}

VRECT rectAt(Bytes bytes, uint64_t offset) {
  const auto side = [&](int i) { return numberAt<int32_t>(bytes, offset + i * sizeof(int32_t)); };
  return {side(0), side(1), side(2), side(3)};
}

// A number of faces, slots for their rectangles, of which the last may be empty, and their rolls.
void readFaces(Bytes block, int slots, DepthPacketMeta& meta) {
  const int count = std::clamp(numberAt<int32_t>(block, 0), 0, slots);
  const size_t rects = sizeof(int32_t), rolls = rects + slots * sizeof(VRECT);
  // With 5 slots the rolls begin at 4 + 5 * 16 = 84, so 3 faces need 96 bytes. A shorter block
  // gives no faces rather than some with rolls of 0.
  if (block.size() < rolls + count * sizeof(int32_t)) return;
  meta.face.faceNum = count;
  for (int i = 0; i < count; ++i) {
    meta.face.rect[i] = rectAt(block, rects + i * sizeof(VRECT));
    meta.face.roll[i] = numberAt<int32_t>(block, rolls + i * sizeof(int32_t));
  }
}

// The first versions mark the offsets that count.
uint32_t spotDataOffset(uint32_t stored, int version) {
  constexpr uint32_t kMarker = 0x0F000000;
  if (version > 2) return stored;
  // A marked 0x0F000158 becomes 0x158, and an unmarked offset becomes 0, which dataAt takes as no
  // data.
  return (stored & kMarker) == kMarker ? stored - kMarker : 0;
}

}  // namespace

Status parseOldPacket(Bytes packet, DepthPacketMeta& meta, StoredImages& images) {
  if (packet.size() < kSettings) return kPacketDamaged;
  const auto inHead = [&](uint32_t offset) { return numberAt<uint32_t>(packet, offset); };
  meta.mask = {kPixelGray, numberAt<int32_t>(packet, 8), numberAt<int32_t>(packet, 12)};
  images[kMaskImage].strips.add(dataAt(packet, inHead(20), inHead(16)));
  meta.depth = {kPixelGray, numberAt<int32_t>(packet, 24), numberAt<int32_t>(packet, 28)};
  images[kDepthImage].strips.add(dataAt(packet, inHead(36), inHead(32)));

  const int32_t length = numberAt<int32_t>(packet, kSettings);
  // Without settings the packet is still valid: it has the images of its head, and the other
  // fields keep what they had.
  if (length < 1) return {};
  const Bytes settings = packet.subspan(kSettings, std::min<size_t>(length, packet.size() - kSettings));
  const auto number = [&](uint32_t offset) { return numberAt<int32_t>(settings, offset); };
  const auto data = [&](uint32_t offset, uint32_t size) {
    return dataAt(packet, numberAt<uint32_t>(settings, offset), numberAt<uint32_t>(settings, size));
  };

  // Fields without an old offset keep their defaults, such as -1 for galleryFlipFlag. Those newer
  // than the packet become 0 instead, whatever its bytes hold.
  for (const auto& field : kPacketIntegers)
    if (field.oldOffset) meta.*field.field = meta.version >= field.sinceVersion ? number(field.oldOffset) : 0;
  for (const auto& field : kPacketFloats)
    if (field.oldOffset) meta.*field.field = numberAt<float>(settings, field.oldOffset);
  meta.focusPoint = {number(52), number(56)};
  meta.afFocusRect = rectAt(settings, 212);

  const bool hasMatting = meta.version >= 4;
  if (hasMatting) {
    meta.mattingRegion = rectAt(settings, 156);
    meta.matting = {kPixelGray, number(116), number(120)};
    images[kMattingImage].strips.add(data(128, 124));
  }
  // The loop over the integers has set this flag, so it has to run first.
  if (meta.brightSpotMaskEnable == 1) {
    meta.spotMask = {numberAt<uint32_t>(settings, 204), number(192), number(196)};
    images[kSpotImage].strips.add(data(200, 188));
  }
  // One form holds for all images, those of the head included. It is known only once the settings
  // are read, so this comes after them.
  for (StoredImage& image : images) image.form = static_cast<StoredImage::Form>(meta.useCompress);

  constexpr int kFewFaces = 5, kManyFaces = 16;
  // The slots decide where the rolls begin, so a wrong number for the version would read
  // rectangles as rolls.
  readFaces(data(36, 40), hasMatting ? kManyFaces : kFewFaces, meta);
  const uint32_t spots = spotDataOffset(numberAt<uint32_t>(settings, 20), meta.version);
  meta.spotData = dataAt(packet, spots, numberAt<uint32_t>(settings, 16));
  return {};
}

}  // namespace kelo
