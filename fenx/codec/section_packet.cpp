/*
 * Turns the table of a version 7 packet into a depth record. parseSections has SectionTable::read
 * check and copy the table, then looks values up by key, converted from the type they were stored
 * in. Image strips are views into the packet and last as long as its bytes do. Missing or unusable
 * sections don't fail the parse: they give a default or an empty view, or leave the record's field
 * as it is.
 */
#include <algorithm>
#include <bit>

#include "fenx/base/log.h"
#include "fenx/codec/packet_layout.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

class SectionTable {
 public:
  // kPacketDamaged when it doesn't lie in the packet.
  Status read(Bytes packet) {
    packet_ = packet;
    PacketHeader header;
    if (packet.size() < sizeof header) return kPacketDamaged;
    std::memcpy(&header, packet.data(), sizeof header);
    // A maxSections of 40 needs 24 + 40 * 28 = 1144 bytes; numbers above 85 are cut to 85, the
    // room in sections_.
    const size_t count = std::min<size_t>(header.maxSections, kMaxSections);
    const size_t bytes = count * sizeof(PacketSection);
    if (sizeof header + bytes > packet.size() || header.usedSize > packet.size()) return kPacketDamaged;
    sections_.count = static_cast<int32_t>(count);
    // Copied because the packet may start at an address that isn't aligned for PacketSection.
    std::memcpy(sections_.begin(), packet.data() + sizeof header, bytes);
    return {};
  }

  template <class Number>
  Number number(uint32_t key, Number missing) const {
    const PacketSection* section = find(key);
    if (!section) return missing;
    switch (section->valueType) {
      case SectionType::kVTU32:
        // Goes through int32_t, so that 0xFFFFFFFF gives -1, also for a float.
        return static_cast<Number>(std::bit_cast<int32_t>(section->value[0]));
      case SectionType::kVTF32:
        return narrow<Number>(double{std::bit_cast<float>(section->value[0])});
      case SectionType::kVTF64:
        // A double takes both words of the value, the low one first.
        return narrow<Number>(std::bit_cast<double>(section->value));
      case SectionType::kVTBytes:
        break;
    }
    return missing;
  }

  Bytes bytes(uint32_t key) const {
    const PacketSection* section = find(key);
    if (!section) return {};  // no packet has them all
    if (section->valueType != SectionType::kVTBytes) {
      FENX_LOG(Error, "findSection(key:%u) result=%p (!s || s->valueType != kVTBytes)", key,
               static_cast<const void*>(section));
      return {};
    }
    // In 64 bits, offset 4294967290 and length 10 end at 4294967300 and are refused; in 32 bits
    // the sum would wrap to 4.
    const uint64_t length = section->value[0], end = section->dataOffset + length;
    if (length == 0) {
      FENX_LOG(Error, "len <= 0");
      return {};
    }
    if (end > packet_.size()) {
      FENX_LOG(Error, "off + (uint32_t)len > totalSize");
      return {};
    }
    return packet_.subspan(section->dataOffset, length);
  }

  // Leaves the records as they are unless the packet has all of them.
  template <class Record>
  void copy(uint32_t key, std::span<Record> records) const {
    const Bytes stored = bytes(key);
    if (!records.empty() && stored.size() >= records.size_bytes())
      std::memcpy(records.data(), stored.data(), records.size_bytes());
  }

 private:
  // Of several present entries with the same key, the first counts.
  const PacketSection* find(uint32_t key) const {
    const auto isIt = [key](const PacketSection& section) { return section.present == 1 && section.key == key; };
    const PacketSection* found = std::find_if(sections_.begin(), sections_.end(), isIt);
    return found == sections_.end() ? nullptr : found;
  }

  template <class Number>
  static Number narrow(double value) {
    // A plain cast of a double beyond the integer's range would be undefined.
    if constexpr (std::is_integral_v<Number>) return saturate<Number>(value);
    return static_cast<Number>(value);
  }

  Bytes packet_;
  List<PacketSection, kMaxSections> sections_;
};

}  // namespace

Status parseSections(Bytes packet, DepthPacketMeta& meta, StoredImages& images) {
  SectionTable table;
  KELO_RETURN_IF_ERROR(table.read(packet));
  // Whatever else a new record starts with, packets without these numbers mean 0.
  for (const auto& number : kPacketIntegers) {
    // bokehDofRange is the exception: without its section it keeps the value that meta came with,
    // so the caller has to pass a new record, as Reader::parse does.
    const int32_t missing = number.field == &DepthPacketMeta::bokehDofRange ? meta.bokehDofRange : 0;
    meta.*number.field = table.number(number.key, missing);
  }
  for (const auto& number : kPacketFloats) meta.*number.field = table.number(number.key, meta.*number.field);
  meta.focusPoint = {table.number(kKeyFocusX, 0), table.number(kKeyFocusY, 0)};
  table.copy(kKeyAfFocusRect, std::span(&meta.afFocusRect, 1));
  table.copy(kKeyMattingRegion, std::span(&meta.mattingRegion, 1));

  for (int i = 0; i < kPacketImages; ++i) {
    const PacketImage& kind = kPacketImageKeys[i];
    VImage& image = meta.*kind.field;
    image.i32Width = table.number(kind.widthKey, 0);
    image.i32Height = table.number(kind.heightKey(), 0);
    image.u32PixelArrayFormat = static_cast<uint32_t>(table.number(kind.formatKey(), 0));
    const int strips = i == kSpotImage ? kSpotStrips : 1;
    // Needs useCompress, which the loop over the integers has read by now.
    images[i].form = strips > 1 || meta.useCompress == 1 ? StoredImage::Form::kPng : StoredImage::Form::kRaw;
    // A strip that isn't there is added as an empty one, and Reader::decode then skips the whole
    // image.
    for (int strip = 0; strip < strips; ++strip) images[i].strips.add(table.bytes(kind.pixelsKey(strip)));
  }
  meta.spotTemplet = table.bytes(kKeySpotTemplet);
  meta.spotData = table.bytes(kKeySpotData);

  // Clamped before the spans are made, since copy fills as many records as its span names.
  const int faces = std::clamp(table.number(kKeyFaceNum, 0), 0, static_cast<int32_t>(std::size(meta.face.rect)));
  meta.face.faceNum = faces;
  table.copy(kKeyFaceRolls, std::span(meta.face.roll, faces));
  table.copy(kKeyFaceRects, std::span(meta.face.rect, faces));
  return {};
}

}  // namespace kelo
