/*
 * Turns a packet's record into readable debug lines, and measures an image row without padding.
 * The log walks the tables of settings and images through member pointers, so an entry added to a
 * table is logged without a change here; points, rectangles, spans and faces are listed by hand.
 */
#include "fenx/codec/depth_packet.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/codec/packet_layout.h"
#include "imagelib/base/pixel_format.h"

namespace kelo {

int64_t packetRowBytes(const VImage& image) {
  constexpr int kByte = 8;
  // Bits are rounded down to whole bytes, with at least 1: 16 bits at width 33 give 66. The
  // product is made in 64 bits, where an int would overflow for a width near 2^31.
  return int64_t{image.i32Width} * std::max(pixelFormat(image.u32PixelArrayFormat).pixelBits / kByte, 1);
}

void logPacket(const DepthPacketMeta& meta, const char* label) {
  if (!isLogged(kLogDebug)) return;
  const auto logRect = [](const char* name, const VRECT& rect) {
    FENX_LOG(Debug, "%s：[l=%d, t=%d, r=%d, b=%d]", name, rect.left, rect.top, rect.right, rect.bottom);
  };
  FENX_LOG(Debug, "==== dpacket %s packet log (begin) ====", label);
  for (const auto& number : kPacketIntegers) FENX_LOG(Debug, "%s：%d", number.name, meta.*number.field);
  for (const auto& number : kPacketFloats) FENX_LOG(Debug, "%s：%f", number.name, double{meta.*number.field});
  FENX_LOG(Debug, "focusPoint：[x=%d, y=%d]", meta.focusPoint.x, meta.focusPoint.y);
  logRect("afFocusRect", meta.afFocusRect);
  logRect("mattingRegion", meta.mattingRegion);
  for (const PacketImage& image : kPacketImageKeys) {
    const VImage& size = meta.*image.field;
    FENX_LOG(Debug, "%s：[w=%d, h=%d, fmt=%d]", image.name, size.i32Width, size.i32Height,
             static_cast<int>(size.u32PixelArrayFormat));
  }
  const auto logData = [](const char* name, std::span<const uint8_t> data) {
    FENX_LOG(Debug, "%s：[data=%p, size=%zu]", name, static_cast<const void*>(data.data()), data.size());
  };
  logData("spotTemplet", meta.spotTemplet);
  logData("spotData", meta.spotData);
  FENX_LOG(Debug, "face.faceNum：%d", meta.face.faceNum);
  // A count above the 30 slots logs just those, so the arrays aren't read past their end.
  for (int i = 0; i < std::min(meta.face.faceNum, static_cast<int32_t>(std::size(meta.face.rect))); ++i) {
    const VRECT& rect = meta.face.rect[i];
    FENX_LOG(Debug, "face[%d]：roll=%d rect=[l=%d, t=%d, r=%d, b=%d]", i, meta.face.roll[i], rect.left, rect.top,
             rect.right, rect.bottom);
  }
  FENX_LOG(Debug, "==== dpacket %s packet log (end) ====", label);
}

}  // namespace kelo
