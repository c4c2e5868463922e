// The exported steps of 8-bit pyramids: on ranges of a block, on gray images, and whole pyramids.
#include <algorithm>
#include <cstdlib>

#include "imagelib/base/result.h"
#include "imagelib/filters/pyramid.h"
#include "kelo/filters.h"
#include "phone/ozk_cv.h"

using namespace kelo;

namespace {

constexpr int64_t kTooSmall = 4, kNoPyramid = 5;
constexpr int kPlainGain = 256;

// Views memory that the caller keeps. Sizes are narrowed to int, so they have to fit. A pitch of 0
// will do for a plane of a single row, as no second row is ever addressed.
template <class T>
PlaneOf<T> block(T* data, int64_t pitch, int64_t width, int64_t height) {
  return {data, static_cast<int>(width), static_cast<int>(height), pitch};
}

// A gray image of 1 / 2^index of the source's size, rounded up.
bool createLevel(VImage& level, const VImage& source, int index) {
  // Adding 2^index - 1 before the shift rounds up: a width of 5 gives 5, 3 and 2 at indexes 0, 1
  // and 2.
  const int round = (1 << index) - 1;
  level = {kPixelGray, (source.i32Width + round) >> index, (source.i32Height + round) >> index};
  // Rows are padded to a multiple of four bytes, so a width of 5 has a pitch of 8.
  level.pi32Pitch[0] = (level.i32Width + 3) / 4 * 4;
  level.ppu8Plane[0] = static_cast<uint8_t*>(std::malloc(static_cast<size_t>(level.pi32Pitch[0]) * level.i32Height));
  return level.ppu8Plane[0] != nullptr;
}

// Gives either all levels or nullptr with nothing left allocated. The array and each level's
// samples are separate blocks from the C allocator, which whoever takes the pyramid has to free
// one by one, samples first. The samples aren't initialized.
VImage* createPyramid(const VImage& source, int count) {
  auto* levels = static_cast<VImage*>(std::calloc(count, sizeof(VImage)));
  if (!levels) return nullptr;
  for (int i = 0; i < count; ++i) {
    if (createLevel(levels[i], source, i)) continue;
    // Level i has no samples when it fails, so only those before it are released.
    for (int made = 0; made < i; ++made) std::free(levels[made].ppu8Plane[0]);
    std::free(levels);
    return nullptr;
  }
  return levels;
}

}  // namespace

// The ranges count rows and columns of the destination, and `destination` points at its sample (0,
// 0) even when only a part is written. Calls for separate ranges can therefore share the same
// pointers. An empty range writes nothing and still gives kOk.
int64_t VReduceBlock_U8(void*, const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth, int64_t sourceHeight,
                        int64_t x0, int64_t x1, int64_t y0, int64_t y1, uint8_t* destination,
                        int64_t destinationPitch) {
  const ConstPlane from = block(source, sourcePitch, sourceWidth, sourceHeight);
  for (int64_t y = y0; y < y1; ++y)
    reduceRow(from, static_cast<int>(y), static_cast<int>(x0), static_cast<int>(x1),
              destination + y * destinationPitch + x0);
  return kOk;
}

// Here the ranges lie in the finer destination, while the source is the whole coarse plane, so
// that samples next to the range can be reached.
int64_t VExpandBlock_U8(void*, uint8_t* destination, int64_t destinationPitch, int64_t x0, int64_t x1, int64_t y0,
                        int64_t y1, const uint8_t* source, int64_t sourcePitch, int64_t sourceWidth,
                        int64_t sourceHeight) {
  const ConstPlane coarse = block(source, sourcePitch, sourceWidth, sourceHeight);
  for (int64_t y = y0; y < y1; ++y)
    expandRow(coarse, static_cast<int>(y), static_cast<int>(x0), static_cast<int>(x1),
              destination + y * destinationPitch + x0);
  return kOk;
}

// Leaves in `detail` the source less the expanded coarse plane. Source and detail share one pitch
// and may be the same memory.
int64_t VAnalysisBlock_U8(void*, const uint8_t* source, uint8_t* detail, int64_t pitch, int64_t x0, int64_t x1,
                          int64_t y0, int64_t y1, const uint8_t* coarse, int64_t coarsePitch, int64_t coarseWidth,
                          int64_t coarseHeight) {
  const ConstPlane from = block(coarse, coarsePitch, coarseWidth, coarseHeight);
  for (int64_t y = y0; y < y1; ++y) {
    uint8_t* row = detail + y * pitch;
    // The subtraction works in place, so the source has to be in the detail row first. std::copy
    // needs a range that isn't reversed, hence the test of x0 against x1.
    if (detail != source && x0 < x1) std::copy(source + y * pitch + x0, source + y * pitch + x1, row + x0);
    // This takes the row from its column 0, whereas reduceRow and expandRow above get a pointer to
    // column x0.
    subtractExpansion(from, static_cast<int>(y), static_cast<int>(x0), static_cast<int>(x1), row);
  }
  return kOk;
}

// The inverse step to VAnalysisBlock_U8: copies the detail, then adds the same expansion in place.
// Detail and destination have pitches of their own, but when they're the same memory the pitches
// must agree too, as the copy is skipped.
int64_t VSynthesisBlock_U8(void*, uint8_t* destination, int64_t destinationPitch, const uint8_t* detail,
                           int64_t detailPitch, int64_t x0, int64_t x1, int64_t y0, int64_t y1, const uint8_t* coarse,
                           int64_t coarsePitch, int64_t coarseWidth, int64_t coarseHeight) {
  const ConstPlane from = block(coarse, coarsePitch, coarseWidth, coarseHeight);
  for (int64_t y = y0; y < y1; ++y) {
    uint8_t* row = destination + y * destinationPitch;
    if (detail != destination && x0 < x1)
      std::copy(detail + y * detailPitch + x0, detail + y * detailPitch + x1, row + x0);
    addExpansion(from, static_cast<int>(y), static_cast<int>(x0), static_cast<int>(x1), row);
  }
  return kOk;
}

void VPyAnalysisBlk_U8(const VImage* source, VImage* detail, VImage* reduced) {
  // The size comes from `detail`; the source gives only its samples and pitch, and must be at
  // least that large.
  const ConstPlane from = {source->ppu8Plane[0], detail->i32Width, detail->i32Height, source->pi32Pitch[0]};
  analyse(from, plane(*detail), plane(*reduced), kPlainGain, Expansion::kOneStep);
}

int32_t VPySynthesisBlk_U8(const VImage* detail, VRECT, const VImage* reduced, VImage* output) {
  const Plane band = plane(*detail);
  // The output's own width and height aren't read. It needs room for the size of `detail`.
  synthesise(band, plane(*reduced), {output->ppu8Plane[0], band.width, band.height, output->pi32Pitch[0]});
  return kOk;
}

// Uses the caller's levels if *pyramid is set, which then must be `count` images with samples of
// fitting sizes. Otherwise it allocates them, and the caller owns them afterwards. Too low a count
// and a lack of memory give the same result.
int32_t VBuildGaussPyramid_U8(const VImage* source, VImage** pyramid, int32_t count) {
  if (!source || count < 2) return kNoPyramid;
  if (!*pyramid) *pyramid = createPyramid(*source, count);
  if (!*pyramid) return kNoPyramid;
  VImage* levels = *pyramid;
  VPyAnalysisBlk_U8(source, &levels[0], &levels[1]);
  // Level i is source and detail at once: the reduced image that the step before left there is
  // replaced by its detail. With a count of 4, levels 0 to 2 end up as detail and level 3 as the
  // coarsest image. A count of 2 needs no pass here.
  for (int i = 1; i < count - 1; ++i) VPyAnalysisBlk_U8(&levels[i], &levels[i], &levels[i + 1]);
  return kOk;
}

int64_t VPyrLaplacian_process(const VImage* source, VImage* detail, VImage* coarser, int64_t gain) {
  if (!source || !detail || !coarser || !source->ppu8Plane[0] || !detail->ppu8Plane[0] || !coarser->ppu8Plane[0])
    return kNullArgument;
  // Pointers are tested first, as the sizes are read from the images. The source's own size isn't
  // compared; the detail's size is used for both.
  if (detail->i32Width < 2 || detail->i32Height < 2 || coarser->i32Width < 1 || coarser->i32Height < 1)
    return kTooSmall;
  const ConstPlane from = {source->ppu8Plane[0], detail->i32Width, detail->i32Height, source->pi32Pitch[0]};
  analyse(from, plane(*detail), plane(*coarser), static_cast<int>(gain), Expansion::kTwoSteps);
  return kOk;
}

// Unlike VBuildGaussPyramid_U8 this never allocates: *levels must already be an array of `count`
// images. Each later step reads what the one before wrote to its level, so the first failure ends
// the loop, and levels finished by then stay changed.
int64_t VPyrLaplacian(const VImage* source, int64_t, int64_t, VImage** levels, int32_t count, int64_t gain) {
  if (!source || count < 2) return kNoPyramid;
  if (!levels || !*levels) return kTooSmall;
  VImage* level = *levels;
  int64_t result = VPyrLaplacian_process(source, &level[0], &level[1], gain);
  for (int i = 1; i < count - 1 && result == kOk; ++i)
    result = VPyrLaplacian_process(&level[i], &level[i], &level[i + 1], gain);
  return result;
}

int64_t VPyr_toplineProcess_neon(const uint8_t* source, int64_t gain, uint8_t* coarser, uint8_t* detail,
                                 int64_t sourcePitch, int64_t width, int64_t, int64_t, int64_t coarserWidth) {
  if (!source || !coarser || !detail) return kNullArgument;
  // Two source rows go in, one row of detail and one coarser row come out. Only the source needs a
  // real pitch.
  analyse(block(source, sourcePitch, width, 2), block(detail, 0, width, 1), block(coarser, 0, coarserWidth, 1),
          static_cast<int>(gain), Expansion::kTwoSteps);
  return kOk;
}

int64_t VPyr_bottomlineProcess_neon(const uint8_t* source, int64_t gain, uint8_t* coarser, uint8_t* detail,
                                    int64_t sourcePitch, int64_t width, int64_t, int64_t, int64_t coarserWidth) {
  if (!source || !coarser || !detail) return kNullArgument;
  // The row worked on is the second one at `source`, passed as a plane of its own and therefore as
  // row 0. Only detailRow runs here, not the whole of `analyse` as for the top line.
  detailRow(block(source + sourcePitch, 0, width, 1), block(detail, 0, width, 1), block(coarser, 0, coarserWidth, 1), 0,
            static_cast<int>(gain), Expansion::kTwoSteps);
  return kOk;
}

// The same chain as VPyrLaplacian, for levels given as an array of blocks.
int64_t SkinSoften_ozkPyrLaplacian_Neon(const VBLK* source, VBLK* levels, int32_t count, int64_t gain) {
  if (!source || count < 2) return kNoPyramid;
  if (!levels) return kTooSmall;
  VImage fine = VBlk2Img(source);
  for (int i = 0; i < count - 1; ++i) {
    VImage detail = VBlk2Img(&levels[i]), coarser = VBlk2Img(&levels[i + 1]);
    // Only the first step reads the source; each later one takes its own level, filled by the step
    // before, as source and detail.
    if (const int64_t result = VPyrLaplacian_process(i ? &detail : &fine, &detail, &coarser, gain); result != kOk)
      return result;
  }
  return kOk;
}

// Wraps the three blocks as images and passes `unused` and `size` on as they are; the result is
// that of ozkSynthesisBlockExp.
int64_t SkinSoften_ozkSynthesisBlock_Neon(const VBLK* detail, int64_t unused, int64_t size, const VBLK* coarser,
                                          VBLK* output) {
  const VImage band = VBlk2Img(detail), low = VBlk2Img(coarser);
  VImage out = VBlk2Img(output);
  return ozkSynthesisBlockExp(&band, unused, size, &low, &out);
}
