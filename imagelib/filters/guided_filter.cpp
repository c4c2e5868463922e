/*
 * Checks the images given to the guided filters and picks the way to filter them. The exported
 * functions reject null images, then filterImages compares formats and sizes, derives a
 * GuidedSetup from the guide's size and hands planes to a callback that chooses by mode, or to
 * filterByColor when the two images don't both count as gray. filterGuided and fitMatte do the
 * same for planes inside the library. The entry points differ in the precision they pass on.
 */
#include "imagelib/filters/guided_filter.h"

#include "imagelib/base/cv_log.h"
#include "imagelib/filters/guided/methods.h"
#include "kelo/filters.h"

namespace kelo {
namespace {

// Callers of the two families rely on different roundings.
struct Precisions {
  // Which of the two applies depends on the guide: a plane of luma or the colours.
  GuidedPrecision luma, color;
};
// Fraction bits trade exactness for range: a slope of 16 bits reaches just under 16 with 11 of
// them, just under 32 with 10 and just under 8 with 12. kMatte rounds down at every step, so its
// results come out slightly darker.
constexpr Precisions kSkin = {{11, 11, true}, {10, 11, true}};
constexpr Precisions kMatte = {{12, 12, false}, {10, 12, false}};

// In these formats plane 0 holds one byte of luma or gray per pixel, so it can serve as a plane by
// itself.
bool hasLuma(const VImage& image) {
  const uint32_t format = image.u32PixelArrayFormat;
  return format == kPixelI420 || format == kPixelGray || format == kPixelNV12 || format == kPixelNV21;
}
bool isColor(const VImage& image) {
  const uint32_t format = image.u32PixelArrayFormat;
  return format == kPixelBGR || format == kPixelRGB || format == kPixelBGRA || format == kPixelRGBA ||
         format == kPixelARGB;
}

}  // namespace

Status filterGuided(Threads threads, const ConstPlane& source, const Plane& output, const GuidedFilter& filter) {
  const std::optional<GuidedSetup> setup = GuidedSetup::of(source.width, source.height, filter);
  return setup ? filterBySelf(threads, source, output, *setup) : cvFailure(Cause::kInvalid);
}

// The setup takes its size from the picture alone, not from the matte or the output.
Status fitMatte(Threads threads, const VImage& picture, const ConstPlane& matte, const Plane& output,
                const GuidedFilter& filter) {
  if (!hasLuma(picture) && !isColor(picture)) return Cause::kUnsupported;
  const std::optional<GuidedSetup> setup = GuidedSetup::of(picture.i32Width, picture.i32Height, filter);
  if (!setup) return cvFailure(Cause::kInvalid);
  return isColor(picture) ? filterByColor(threads, picture, matte, output, *setup, kMatte.color)
                          : filterByLuma(threads, plane(picture), matte, output, *setup, kMatte.luma);
}

}  // namespace kelo

using namespace kelo;

namespace {

// The first plane of an image that may be larger than the guide.
Plane lumaUnder(const ozkImage& guide, const ozkImage& image) {
  // Larger images are thus cut to their top left part, while each keeps its own pitch.
  return {image.ppu8Plane[0], guide.i32Width, guide.i32Height, image.pi32Pitch[0]};
}

// filterGray(guide, input, output, setup) works where both images have luma, else the guide's colours do.
template <class FilterGray>
int32_t filterImages(const ozkImage& guide, const ozkImage& input, const ozkImage& output, const GuidedFilter& filter,
                     bool haveLuma, const GuidedPrecision& ofColors, FilterGray&& filterGray) {
  // Colours can guide an input of luma, but a gray guide can't filter a colour input.
  if (!haveLuma && (!isColor(guide) || !hasLuma(input))) return kCvUnsupported;
  // Larger images are accepted, smaller ones aren't. This has to come before lumaUnder, which
  // gives every plane the guide's size.
  for (const ozkImage* image : {&guide, &input, &output})
    if (!image->ppu8Plane[0] || image->i32Width < guide.i32Width || image->i32Height < guide.i32Height)
      return cvResultOf(cvFailure(Cause::kInvalid));
  const std::optional<GuidedSetup> setup = GuidedSetup::of(guide.i32Width, guide.i32Height, filter);
  if (!setup) return cvResultOf(cvFailure(Cause::kInvalid));
  const Plane from = lumaUnder(guide, input), to = lumaUnder(guide, output);
  return cvResultOf(haveLuma ? filterGray(lumaUnder(guide, guide), from, to, *setup)
                             : filterByColor({}, guide, from, to, *setup, ofColors));
}

}  // namespace

// Mode 2 lets a gray input guide itself, so a gray guide contributes just its size and format.
int32_t VGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                      float eps) {
  return vozkGuidedfilter(guide, input, output, radius, factor, 2, eps);
}

int32_t vozkGuidedfilter(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                         int32_t mode, float eps) {
  if (!guide || !input || !output) return cvResultOf(cvFailure(Cause::kInvalid));
  // Some callers mark their gray planes as floats.
  const auto isGray = [](const ozkImage& image) { return hasLuma(image) || image.u32PixelArrayFormat == kPixelF32; };
  // The mode matters when both images count as gray; a colour guide goes to filterByColor whatever
  // the mode. An input marked as floats passes beside a gray guide but not beside a colour one.
  return filterImages(*guide, *input, *output, {radius, factor, eps}, isGray(*guide) && isGray(*input), kSkin.color,
                      [mode](const Plane& luma, const Plane& from, const Plane& to, const GuidedSetup& setup) {
                        if (mode == 2) return filterBySelf({}, from, to, setup);
                        if (mode == 1) return filterByLumaExactly({}, luma, from, to, setup);
                        return filterByLuma({}, luma, from, to, setup, kSkin.luma);
                      });
}

int32_t guideFilter_neon(const ozkImage* guide, const ozkImage* input, ozkImage* output, int32_t radius, int32_t factor,
                         int32_t mode, float eps) {
  if (!guide || !input || !output) return cvResultOf(cvFailure(Cause::kInvalid));
  return filterImages(*guide, *input, *output, {radius, factor, eps}, hasLuma(*guide) && hasLuma(*input), kMatte.color,
                      [mode](const Plane& luma, const Plane& from, const Plane& to, const GuidedSetup& setup) {
                        // Mode 2 has no meaning of its own here: every mode but 0 takes the exact
                        // way, with the guide's luma.
                        return mode == 0 ? filterByLuma({}, luma, from, to, setup, kMatte.luma)
                                         : filterByLumaExactly({}, luma, from, to, setup);
                      });
}
