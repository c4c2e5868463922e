/*
 * Turns the state of a blurred photo into a packet of bytes and back. writePacket gathers context
 * and depth into one DepthPacketMeta, lets Builder pack it into the caller's buffer and returns an
 * image record that describes the bytes used. readPacket goes the other way and replaces the
 * context's wishes, faces, people and spots as well as the depth record. Masks of people are
 * passed on as references to the packet's pixels, while the maps and the spot mask are copied into
 * buffers that the two records own.
 */
#include "fenx/bokeh/photo_packet.h"

#include <algorithm>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"

namespace kelo {
namespace {

// A size of zero or less gives an empty span. Without that check a negative size would become a
// huge one in the cast.
std::span<const uint8_t> spanOf(const uint8_t* data, int32_t size) {
  return data && size > 0 ? std::span(data, static_cast<size_t>(size)) : std::span<const uint8_t>();
}

// The images are taken as records that point at existing pixels and the spans refer to the
// caller's data, so the result holds only as long as context and depth stay unchanged.
DepthPacketMeta packetOf(const BokehContext& context, const FoundDepth& depth) {
  const KeloFenxBokehParams& wishes = context.wishes;
  DepthPacketMeta packet = {.depthType = depth.type,
                            .orientation = context.photo.devRotation,
                            .isNight = wishes.isNight != 0,
                            .cameraIsFront = wishes.isFront != 0,
                            .intensity = wishes.intensity,
                            .spanHaloOn = wishes.spanHaloOn,
                            .noiseEnable = wishes.noiseEnable,
                            .brightSpotShape = wishes.spotTemplet.spotShape,
                            .lightSpotThreshDay = wishes.spotThreshDay,
                            .lightSpotThreshNight = wishes.spotThreshNight,
                            .lensFlag = context.zoomLevel(),
                            .bokehRenderType = wishes.bokehType,
                            .bokehDofExpand = wishes.bokehDofExpand,
                            .bokehDofRange = wishes.bokehDofRange,
                            .bokehDofExpandVal = wishes.bokehDofExpandVal,
                            .brightSpotMaskEnable = static_cast<bool>(context.spots.mask),
                            .captureSceneType = wishes.bokehScene,
                            .focalDistance = depth.focalLength,
                            .focalLengthFromMono = depth.focalLengthFromMono,
                            .originImageWidth = context.photo.srcImg.width,
                            .originImageHeight = context.photo.srcImg.height,
                            .UIRatio = context.photo.uiZoom,
                            .zoomRatio = wishes.spotZoomRatio,
                            .rectifyFB = static_cast<float>(depth.rectifyFB),
                            .bokehDofRatio = wishes.bokehDofRatio,
                            .bokehDofHistThred = wishes.bokehDofHistThred,
                            .ratioConfidence = wishes.ratioConfidence,
                            .ratioExpandDefocus = wishes.ratioExpandDefocus,
                            .gardientBG = wishes.gardientBG,
                            .gardientFG = wishes.gardientFG,
                            .focusPoint = depth.focusPoint,
                            .mattingRegion = context.people.matteBox,
                            .mask = context.people.body,
                            .disp = *depth.denseDisp,
                            .depth = *depth.denseDepth,
                            .matting = context.people.matte,
                            .spotMask = *context.spots.mask};
  const auto [left, top, right, bottom] = wishes.afFocusInfo.AFFocusRect;
  packet.afFocusRect = {left, top, right, bottom};
  packet.spotTemplet = spanOf(wishes.spotTemplet.data, wishes.spotTemplet.spotSize);
  const KeloFenxBufferData spots = context.spotData();
  packet.spotData = spanOf(spots.data, spots.size);
  // One count serves both lists, which takeFaces and readPacket fill with equal lengths.
  packet.face.faceNum = context.faceRects.count;
  std::ranges::copy(context.faceRects, packet.face.rect);
  std::ranges::copy(context.faceRolls, packet.face.roll);
  return packet;
}

// A source without pixels counts as success and leaves the target as it was, so a packet without
// such a map can still be read.
Status copyMap(oqe::MemAlloctor& allocator, const VImage& source, ImageBuffer& target) {
  if (!source.ppu8Plane[0]) return {};
  KELO_RETURN_IF_ERROR(target.create(&allocator, source.i32Width, source.i32Height, source.u32PixelArrayFormat));
  return copyImage(source, *target);
}

// A mask in another format becomes an empty record, which later stages see as no mask. For the
// body this makes CapturedView fall back on the vision stage's mask.
VImage grayOf(const VImage& mask) { return mask.u32PixelArrayFormat == kPixelGray ? mask : VImage{}; }

}  // namespace

std::optional<VImageF> writePacket(const BokehContext& context, const FoundDepth& depth) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int DenseDepth::packToDepthBuffer()");
  // A copy: the caller's own record keeps its values, and only the returned one tells how much was
  // written.
  VImageF buffer = context.wishes.depthData;
  const uint32_t capacity = buffer.size[0];
  if (!buffer.data[0] || capacity < 1) {
    FENX_LOG(Debug, "depthBuffer not provided, skip pack");
    return {};
  }
  FENX_LOG(Debug, "depth package buffer %p size %u", static_cast<void*>(buffer.data[0]), capacity);
  DepthPacketMeta packet = packetOf(context, depth);
  uint32_t used = 0;
  Status status = Builder::pack(packet, {buffer.data[0], capacity}, used);
  // Only a lack of room is worth a second try, and only if there is a matte to leave out. The
  // second call packs from the start of the buffer again and sets used anew.
  if (status == kPacketFull && packet.matting.ppu8Plane[0]) {
    FENX_LOG(Warning, "bufferSize = %u is too small for the matte", capacity);  // the coarser mask of people will do
    packet.matting = {};
    status = Builder::pack(packet, {buffer.data[0], capacity}, used);
  }
  if (!status.ok()) {
    FENX_LOG(Error, "Builder::pack failed ret = %d, bufferSize = %u", fenxResultOf(status), capacity);
    return {};
  }
  // The packet is described as a picture of a single row. With 5000 bytes used, width and stride
  // are both 5000 and the height is 1; refocus takes the packet's length from that stride, not
  // from the buffer's capacity.
  buffer.format = 0;
  buffer.width = static_cast<int32_t>(used);
  buffer.height = 1;
  buffer.stride[0] = used;
  FENX_LOG(Debug, "packToDepthBuffer success, usedSize = %u / %u", used, capacity);
  dumpImageIfEnabled("depth_packed", buffer, context.settings.dumps);
  return buffer;
}

// Leaves the focus point to the caller and the boxes in the coordinates of the size the photo was
// taken in; setPlaces in refocus.cpp scales them and chooses the point. After a failure the
// records are partly filled.
Status readPacket(const DepthPacketMeta& packet, BokehContext& context, FoundDepth& depth) {
  // The lens is the usual one, whatever the photo was taken with.
  context.wishes = {.spotTemplet = {packet.brightSpotShape, packet.spotTemplet.data(),
                                    static_cast<int32_t>(packet.spotTemplet.size())},
                    .depthType = packet.depthType,
                    .bokehScene = packet.captureSceneType,
                    .bokehType = packet.bokehRenderType,
                    .isNight = packet.isNight != 0,
                    .spotThreshDay = packet.lightSpotThreshDay,
                    .spotThreshNight = packet.lightSpotThreshNight,
                    .intensity = packet.intensity,
                    .spotZoomRatio = packet.zoomRatio,
                    .isFront = packet.cameraIsFront != 0,
                    .noiseEnable = packet.noiseEnable,
                    .spanHaloOn = packet.spanHaloOn,
                    .bokehDofExpand = packet.bokehDofExpand,
                    .bokehDofRange = 5,
                    .bokehDofRatio = 0.2f,
                    .ratioConfidence = 0.9f,
                    .ratioExpandDefocus = 1.2f,
                    .gardientBG = 0.35f,
                    .gardientFG = 0.25f};
  context.photo.devRotation = packet.orientation;
  context.photo.uiZoom = packet.UIRatio;
  depth.type = packet.depthType;
  depth.focalLength = packet.focalDistance;
  depth.focalLengthFromMono = packet.focalLengthFromMono;
  depth.rectifyFB = packet.rectifyFB;

  // Rectangles and rolls get the same count, so that their indices keep matching.
  context.faceRects.assign({packet.face.rect, static_cast<size_t>(packet.face.faceNum)});
  context.faceRolls.assign({packet.face.roll, static_cast<size_t>(packet.face.faceNum)});
  // Pixels aren't copied here, so the packet's images must stay alive until the blur is done.
  context.people = {.body = grayOf(packet.mask), .matte = grayOf(packet.matting), .matteBox = packet.mattingRegion};
  // The size of the depth map becomes the size of the whole record. fitMask resizes masks to it,
  // so this has to precede any call of fitBody.
  depth.width = packet.depth.i32Width;
  depth.height = packet.depth.i32Height;

  context.spots.data.assign(packet.spotData.begin(), packet.spotData.end());
  // Without the flag the context's spot mask isn't touched, even if the packet holds an image for
  // it.
  if (packet.brightSpotMaskEnable)
    KELO_RETURN_IF_ERROR(copyMap(context.allocator, packet.spotMask, context.spots.mask));
  KELO_RETURN_IF_ERROR(copyMap(context.allocator, packet.depth, depth.denseDepth));
  return copyMap(context.allocator, packet.disp, depth.denseDisp);
}

}  // namespace kelo
