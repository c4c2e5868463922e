/*
 * Blurs a stored photo anew from the packet that was saved with it. refocus decodes the packet,
 * fills the context and the depth record from it, and adds the caller's intensity and focus point.
 * The packet describes the photo as it was taken, so CapturedView turns the shown picture into
 * that orientation before the blur and turns the result back afterwards. Places are scaled in
 * between, once the context holds the turned photo.
 */
#include "fenx/bokeh/refocus.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/bokeh/background_blur.h"
#include "fenx/bokeh/bright_spots.h"
#include "fenx/bokeh/people_masks.h"
#include "fenx/bokeh/photo_packet.h"
#include "fenx/bokeh/picture_geometry.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

void dumpImages(const DepthPacketMeta& packet, bool enabled) {
  const struct {
    const char* name;
    const VImage& image;
  } images[] = {{"refocus_mask", packet.mask},
                {"refocus_disp", packet.disp},
                {"refocus_depth", packet.depth},
                {"refocus_matting", packet.matting},
                {"refocus_rectifyMaster", packet.rectifyMaster},
                {"refocus_rectifySlave", packet.rectifySlave},
                {"refocus_spotMask", packet.spotMask}};
  // A packet may lack some of these images, and those without pixels aren't dumped.
  for (const auto& [name, image] : images) dumpImageIfEnabled(name, image, enabled && image.ppu8Plane[0]);
}

void logMaps(const BokehContext& context, const FoundDepth& depth) {
  const auto& [data, mask] = context.spots;
  FENX_LOG(Debug, "spotMask:%s", imageToString(VImage2VImageF(*mask)).c_str());
  FENX_LOG(Debug, "depth:%s", imageToString(VImage2VImageF(*depth.denseDepth)).c_str());
  FENX_LOG(Debug, "aiRefineOutDisp:%s", imageToString(VImage2VImageF(*depth.denseDisp)).c_str());
  FENX_LOG(Debug, "spotData:%p size:%zu", static_cast<const void*>(data.data()), data.size());
}

// The photo, its companion and its people as they lay when it was taken: a gallery may have turned it since.
class CapturedView {
 public:
  // Copies the photo record as it is shown. It has to be built before enter() changes the context,
  // because leave() finds the caller's output pictures in that copy.
  CapturedView(const Turn& turn, const FoundDepth& depth, BokehContext& context)
      : turn_(turn), depth_(depth), context_(context), shown_(context.photo) {}

  // Puts them into the context.
  Status enter() {
    // Comes before the check for a turn, as the mask may be missing from a packet whose photo was
    // never turned.
    if (!context_.people.body.ppu8Plane[0]) KELO_RETURN_IF_ERROR(findPeople());
    if (turn_.isNone()) return {};
    KeloFenxProcParam& photo = context_.photo;
    KELO_RETURN_IF_ERROR(turned(VImageF2VImage(shown_.srcImg), photo_));
    // Input and output are the same turned copy, so the blur works in place and the shown source
    // stays as it is. Without a turn the context keeps the caller's own pictures and leave() has
    // nothing to do.
    photo.srcImg = photo.dstImg = VImage2VImageF(*photo_);
    if (!context_.hasCompanion()) return {};
    KELO_RETURN_IF_ERROR(turned(VImageF2VImage(shown_.companionIn), companion_));
    photo.companionIn = photo.companionOut = VImage2VImageF(*companion_);
    return {};
  }
  // Shows what has become of them.
  Status leave() {
    if (turn_.isNone()) return {};
    // The result goes from the turned copy into the output that the caller gave, which still has
    // the shown orientation.
    KELO_RETURN_IF_ERROR(turnPicture(*photo_, turn_.back(), VImageF2VImage(shown_.dstImg)));
    return context_.hasCompanion() ? turnPicture(*companion_, turn_.back(), VImageF2VImage(shown_.companionOut))
                                   : Status();
  }

 private:
  // Where the packet lacks them, the vision stage has seen them in the photo as it is shown.
  Status findPeople() {
    const Vision* vision = context_.fenx.vision;
    if (!vision || !vision->masks[kSegBody].pixels.ppu8Plane[0]) return {};
    KELO_RETURN_IF_ERROR(turned(vision->masks[kSegBody].pixels, people_));
    // Resizes to the depth map, so readPacket must have set its size. A mask that already fits
    // stays in people_, and the context then points into this view, which therefore has to outlive
    // the blur.
    return fitBody(context_, depth_, *people_);
  }

  Status turned(const VImage& picture, ImageBuffer& result) {
    const bool exchanged = turn_.quarter != 0;
    // A quarter turn exchanges the sides. turnPicture refuses a target of any other size.
    KELO_RETURN_IF_ERROR(result.create(&context_.allocator, exchanged ? picture.i32Height : picture.i32Width,
                                       exchanged ? picture.i32Width : picture.i32Height, picture.u32PixelArrayFormat));
    return turnPicture(picture, turn_, *result);
  }

  const Turn turn_;
  const FoundDepth& depth_;
  BokehContext& context_;
  const KeloFenxProcParam shown_;
  // The context refers to these pixels after enter(), so its photo mustn't be used once the view
  // is gone.
  ImageBuffer photo_, companion_, people_;
};

// Right and bottom are clamped from the new left and top on, so the result is never inside out. A
// box from -20 to -5 in an area from 0 to 100 becomes the empty 0 to 0.
VRECT clipped(const VRECT& box, const VRECT& area) {
  const int32_t left = std::clamp(box.left, area.left, area.right);
  const int32_t top = std::clamp(box.top, area.top, area.bottom);
  return {left, top, std::clamp(box.right, left, area.right), std::clamp(box.bottom, top, area.bottom)};
}

// The packet's places are those of the size that the photo was taken in. Without a wish it stays sharp where it was,
// seen by a longer lens when it has been enlarged.
void setPlaces(const DepthPacketMeta& packet, const std::optional<Pixel>& wanted, BokehContext& context,
               FoundDepth& depth) {
  // The photo as enter() left it, in the captured orientation that the packet's places refer to.
  // Called earlier, this would scale by the sides of the shown picture.
  const VImageF& photo = context.photo.srcImg;
  const int32_t width = packet.originImageWidth, height = packet.originImageHeight;
  const Rescale scale(width, height, photo.width, photo.height);
  context.people.matteBox = clipped(scale(context.people.matteBox), {0, 0, photo.width, photo.height});
  // A face may reach over the edge, but not further than a photo is large.
  const VRECT around = {-photo.width, -photo.height, 2 * photo.width, 2 * photo.height};
  for (VRECT& rect : context.faceRects) rect = clipped(scale(rect), around);
  const Pixel stored = scale(packet.focusPoint);
  depth.focusPoint =
      wanted.value_or(Pixel{std::clamp(stored.x, 0, photo.width - 1), std::clamp(stored.y, 0, photo.height - 1)});
  // The length stays as stored when the caller chose a point, or unless both sides have grown.
  if (wanted || photo.width <= width || photo.height <= height) return;
  int32_t& length = depth.type == kDepthMono ? depth.focalLengthFromMono : depth.focalLength;
  // A photo taken 2000 wide and now 4000 wide, both sides enlarged, turns a length of 3000 into
  // 6000.
  length = saturate<int32_t>(static_cast<float>(length) * static_cast<float>(photo.width) / static_cast<float>(width));
}

// The first packets say neither how large their photo was nor where it was sharp.
DepthPacketMeta withSize(DepthPacketMeta packet, const VImageF& photo) {
  // One missing side is enough to replace both, since the scale needs the two together. A photo of
  // 4000 x 3000 then gets the focus 2000, 1500, used only if the caller wishes no other.
  if (packet.originImageWidth > 0 && packet.originImageHeight > 0) return packet;
  packet.originImageWidth = photo.width;
  packet.originImageHeight = photo.height;
  packet.focusPoint = {photo.width / 2, photo.height / 2};
  return packet;
}

Status open(const VImageF& stored, Reader& reader) {
  // The stride holds the packet's length in bytes, as writePacket leaves it.
  FENX_CHECK_OR_RETURN(stored.data[0] && stored.stride[0] > 0, Cause::kInvalid);
  if (const Status status = reader.parse({stored.data[0], stored.stride[0]}); !status.ok()) {
    FENX_LOG(Error, "reader.parse failed ret=%d", fenxResultOf(status));
    return status;
  }
  const Status status = reader.decodeAll();
  if (!status.ok()) FENX_LOG(Error, "reader.decodeAll failed ret=%d", fenxResultOf(status));
  return status;
}

}  // namespace

// The order of steps is fixed: readPacket needs the decoded packet, the view needs the depth map's
// size, setPlaces needs the turned photo, and the blur needs all of them. An error ends the work
// before leave(), so a turned photo's result isn't shown then.
Status refocus(const BokehLibrary& library, BokehContext& context) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int BokehAlgo::processRefocus(KeloFenxProcParam *)");
  // A copy, because readPacket replaces the context's wishes, and both the intensity and the focus
  // point are needed after that.
  const KeloFenxBokehParams wishes = context.wishes;
  // Lives until the function returns, as the context refers to images of the packet without owning
  // them.
  Reader reader(&context.allocator);
  KELO_RETURN_IF_ERROR(open(wishes.depthData, reader));
  const DepthPacketMeta packet = withSize(reader.meta(), context.photo.srcImg);
  FENX_LOG(Debug, "depth data %p format %u, mask data %p format %u", static_cast<void*>(packet.depth.ppu8Plane[0]),
           packet.depth.u32PixelArrayFormat, static_cast<void*>(packet.mask.ppu8Plane[0]),
           packet.mask.u32PixelArrayFormat);
  dumpImages(packet, context.settings.dumps);
  FoundDepth depth;
  KELO_RETURN_IF_ERROR(readPacket(packet, context, depth));
  logMaps(context, depth);
  dumpSpots(context);
  // Of the blur's settings only the strength is the caller's to change here; the others stay as
  // readPacket set them.
  context.wishes.intensity = wishes.intensity;

  const Turn turn = Turn::ofGallery(packet.galleryRotateFlag, packet.galleryFlipFlag);
  const VImageF shown = context.photo.srcImg;
  std::optional<Pixel> wanted;
  // A coordinate below 1 or beyond the shown photo counts as no wish. The place is turned like the
  // picture: with a quarter against the clock, 100, 200 in a photo of 4000 x 3000 becomes 200,
  // 3899.
  if (const auto [x, y] = std::pair(wishes.focusPtX, wishes.focusPtY);
      x >= 1 && y >= 1 && x < shown.width && y < shown.height)
    wanted = turn({x, y}, shown.width, shown.height);
  CapturedView view(turn, depth, context);
  KELO_RETURN_IF_ERROR(view.enter());
  setPlaces(packet, wanted, context, depth);
  KELO_RETURN_IF_ERROR(blurBackground(library, context, depth));
  return view.leave();
}

}  // namespace kelo
