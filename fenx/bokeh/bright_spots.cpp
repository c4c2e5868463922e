/*
 * Searches a photo for bright lights in one library session and leaves the spots and their mask in
 * the context. Settings go first, then the pictures, then the detection, and results are fetched
 * only after that. Results stay the library's, so both are copied out before the session ends with
 * findBrightSpots. A picture that is refused or a detection that fails ends the search, while a
 * library that offers no mask leaves the spots without one.
 */
#include "fenx/bokeh/bright_spots.h"

#include <algorithm>
#include <cstring>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

void sendSettings(BokehSession& session, const BokehContext& context) {
  const KeloFenxBokehParams& wishes = context.wishes;
  const DumpPlace dumps = dumpPlace();
  BOKEH_SET(session, VBOKEH_KEY_DUMP_PATH, dumps.folder);
  BOKEH_SET(session, VBOKEH_KEY_DUMP_PREFIX, dumps.prefix);
  BOKEH_SET(session, VBOKEH_KEY_FRAME_TYPE, int32_t{1});
  BOKEH_SET(session, VBOKEH_KEY_IMG_ORIENT, context.photo.devRotation);
  BOKEH_SET(session, VBOKEH_KEY_SPOT_SCENE, wishes.spotScene);
  BOKEH_SET(session, VBOKEH_KEY_SPOT_THRESH_DAY, wishes.spotThreshDay);
  BOKEH_SET(session, VBOKEH_KEY_SPOT_THRESH_NIGHT, wishes.spotThreshNight);
  BOKEH_SET(session, VBOKEH_KEY_SPOT_SHAPE, wishes.spotTemplet.spotShape);
  BOKEH_SET(session, VBOKEH_KEY_NICE_MODE, wishes.niceMode);
  // A lux index of zero or less is held back, so the library keeps its own value for it.
  if (const auto luxIndex = saturate<int32_t>(context.photo.luxIndex); luxIndex > 0)
    BOKEH_SET(session, VBOKEH_KEY_LUX_INDEX, luxIndex);
  BOKEH_SET(session, VBOKEH_KEY_SPOT_DETECT_SCALE, wishes.spotZoomRatio);
  BOKEH_SET(session, VBOKEH_KEY_DEPTHBOKEH_TYPE, int32_t{wishes.bokehType == 1});
}

// A pair of cameras takes its main picture before the photo; the caller may narrow the search there.
VImage pictureToSearch(const BokehContext& context, int32_t depthType) {
  const StereoCapture& stereo = context.stereo;
  if (!needsPair(depthType) || !stereo) return context.originalImage();
  if (!stereo.param.roiEnable) return *stereo.mainImage;
  const auto [left, top, right, bottom] = stereo.param.roiRect;  // the last two are inside
  const VImage& whole = *stereo.mainImage;
  // Starts are rounded down to even numbers, so that formats with one colour sample for two by two
  // pixels are not cut through a sample. In a picture of 4000x3000 a roiRect of {101, 51, 300,
  // 200} gives columns 100 to 300 and rows 50 to 200, a part of 201x151.
  const int firstColumn = std::clamp(left, 0, whole.i32Width) & ~1, firstRow = std::clamp(top, 0, whole.i32Height) & ~1;
  const int lastColumn = std::min(right, whole.i32Width - 1), lastRow = std::min(bottom, whole.i32Height - 1);
  // A rectangle that is empty or lies outside, such as one with left and right beyond a width of
  // 4000 (first 4000, last 3999), means a search of the whole picture.
  if (lastColumn < firstColumn || lastRow < firstRow) return whole;
  return imagePart(whole, firstColumn, firstRow, lastColumn - firstColumn + 1, lastRow - firstRow + 1);
}

Status detect(BokehSession& session, const BokehContext& context, int32_t depthType) {
  const auto setInput = [&](BokehInput input, const VImage& image) {
    return session.setInput(input, image, "VBokehSetInputData", "faild, ret =");
  };
  KELO_RETURN_IF_ERROR(setInput(VBOKEH_KEY_INPUT_FRAME_INPUT, context.originalImage()));
  if (!context.wishes.detectSpotInRGB) {
    KELO_RETURN_IF_ERROR(setInput(VBOKEH_KEY_INPUT_DATA_SpotSearch, pictureToSearch(context, depthType)));
    return session.detectSpots();
  }
  constexpr int kLowestOf10Bits = 500;
  // A lower value, say 250, is only logged; the search still runs with it.
  if (context.wishes.spotThreshDay < kLowestOf10Bits)
    FENX_LOG(Error, "spotThreshDay !!! = %d", context.wishes.spotThreshDay);
  const VImageF& picture = context.wishes.spotDetectImage;
  KELO_RETURN_IF_ERROR(setInput(VBOKEH_KEY_INPUT_DATA_SpotSearch, VImageF2VImage(picture)));
  return session.detectSpots16Bit(2 * picture.width, 2 * picture.height);
}

Status copyMask(BokehSession& session, BokehContext& context) {
  BokehBrightImage found = {};
  const char* name = "VBokehGetInnerParam(VBOKEH_KEY_OUTPUT_DATA_BrightImage)";
  // Having no mask counts as success, for the spots are of use without it.
  if (!session.get(VBOKEH_KEY_OUTPUT_DATA_BrightImage, name, found).ok() || !found.isValid) return {};
  const VImage& source = found.image;
  ImageBuffer& mask = context.spots.mask;
  Status status = mask.create(&context.allocator, source.i32Width, source.i32Height, source.u32PixelArrayFormat);
  if (status.ok()) status = copyImage(source, *mask);
  if (status.ok()) return {};
  // A mask that was created but could not be filled must not stay in the context.
  mask.release();
  FENX_LOG(Error, "SpotMask.data = nullptr");
  return status;
}

}  // namespace

Status findBrightSpots(const BokehLibrary& library, int32_t depthType, BokehContext& context) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int BrightSpot::detect(BokehContext &, BokehSymbol *)");
  if (const VVersion2* version = library.VBokehGetVersion()) FENX_LOG(Debug, "VBokeh version: %s", version->name);
  BokehSession session(library);
  if (!session) return Cause::kFailed;
  sendSettings(session, context);
  KELO_RETURN_IF_ERROR(detect(session, context, depthType));
  KeloFenxBufferData data = {};
  KELO_RETURN_IF_ERROR(session.get(VBOKEH_KEY_OUTPUT_DATA_BrightSpot, "VBokehGetInnerParam", data));
  if (data.data && data.size > 0) context.spots.data.assign(data.data, data.data + data.size);
  // The status is held until the end, so that the spot data is dumped even where copying the mask
  // failed.
  const Status copied = copyMask(session, context);
  FENX_LOG(Debug, "spotMaskEnable %d", static_cast<bool>(context.spots.mask));
  dumpSpots(context);
  return copied;
}

void dumpSpots(const BokehContext& context) {
  const auto& [data, mask] = context.spots;
  dumpImageIfEnabled("spot_mask", *mask, context.settings.dumps && mask);
  dumpDataIfEnabled("spot_data", data.data(), std::ssize(data), context.settings.dumps && !data.empty());
}

}  // namespace kelo
