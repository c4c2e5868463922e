/*
 * Makes, frees, copies and views blocks: records of a pointer, a pitch and a size whose memory
 * comes from a pool. The exported functions pick the record's data field, the bytes per element
 * and the slack, and leave the work to a few shared templates. Those answer with a status, which
 * is turned into the number that callers get. The float and integer variants share one record
 * type, which doesn't say what it holds, so the caller has to stay with the functions of one
 * element type.
 */
#include "imagelib/base/image.h"
#include "imagelib/base/log.h"
#include "imagelib/base/memory_pool.h"
#include "imagelib/base/plane.h"
#include "kelo/image.h"

namespace kelo {
namespace {

constexpr int64_t kSlack = 128;  // vector code may read this far past the last row of an 8-bit block

// Rounds up to a multiple of four elements: 5 gives 8, and 0 stays 0.
constexpr int64_t paddedPitch(int64_t width) { return (width + 3) / 4 * 4; }

// A record that already holds data is refused, so that a buffer can't be lost by creating twice; the caller's pointer
// is cleared all the same, as callers rely on.
template <class Block>
Status create(void* pool, Block* block, auto Block::*data, int64_t width, int64_t height, int64_t pitch,
              int64_t elementBytes, int64_t slack, const char* tag) {
  if (!block) return Cause::kMissing;
  const bool taken = block->*data != nullptr;
  // Filled in before anything can fail, so that a failed call still leaves pitch and size in the
  // record, next to a null pointer.
  block->i32Pitch = static_cast<int32_t>(pitch);
  block->i32Width = static_cast<int32_t>(width);
  block->i32Height = static_cast<int32_t>(height);

  const bool inRange = width >= 0 && height >= 0 && width <= INT32_MAX && height <= INT32_MAX && pitch <= INT32_MAX;
  // The pitch counts elements, not bytes. A block of 5 x 3 has pitch 8 and takes 8 * 3 + 128 = 152
  // bytes with 8-bit elements, but 8 * 3 * 4 = 96 as floats. A size out of range asks for 0 bytes,
  // which ends like a failed allocation.
  const int64_t bytes = inRange ? pitch * height * elementBytes + slack : 0;
  using Data = std::remove_reference_t<decltype(block->*data)>;
  // A record that was taken gets null without asking the pool, and the next line reports that as
  // an allocation failure too.
  block->*data = taken ? nullptr : static_cast<Data>(poolAlloc(pool, bytes, tag));
  return block->*data ? Status() : imageLog.allocationFailure(bytes);
}

// Clears the whole record after freeing, so that releasing it again finds null and does nothing.
template <class Block>
Status releaseBlock(void* pool, Block* block, auto Block::*data) {
  if (!block) return Cause::kMissing;
  if (block->*data) poolFree(pool, block->*data);
  *block = {};
  return {};
}

// Sizes must be equal, or nothing is copied. Pitches aren't compared, as each plane brings its
// own.
template <class T>
Status copyBlock(const PlaneOf<T>& from, const PlaneOf<T>& to) {
  if (from.width != to.width || from.height != to.height) return Cause::kInvalid;
  copyPlane(from, to);
  return {};
}

// The record has no element type, so T comes from the exported function that was called.
template <class T>
Status copyVar(const VVAR* source, const VVAR* destination) {
  if (!source || !destination) return Cause::kMissing;
  return copyBlock(planeOf<T>(*source), planeOf<T>(*destination));
}

}  // namespace

// Only 8-bit blocks get the slack. It also means that an empty one still has a buffer, unlike an
// empty block of floats.
Status createBlock(void* pool, VBLK* block, int64_t width, int64_t height) {
  return create(pool, block, &VBLK::pu8Data, width, height, paddedPitch(width), 1, kSlack, "VBlkCreate");
}

Status createFloatBlock(void* pool, VVAR* block, int64_t width, int64_t height) {
  return create(pool, block, &VVAR::pData, width, height, paddedPitch(width), 4, 0, "VBlkCreate_f32");
}

}  // namespace kelo

using namespace kelo;

int64_t VBlkCreate(void* pool, VBLK* block, int64_t width, int64_t height) {
  return resultOf(createBlock(pool, block, width, height));
}

// Takes the caller's pitch as it is, with neither rounding nor slack: 3 rows of pitch 10 get 30
// bytes.
int64_t VBlkCreateWithStride(void* pool, VBLK* block, int32_t width, int32_t height, int32_t pitch) {
  return resultOf(create(pool, block, &VBLK::pu8Data, width, height, pitch, 1, 0, "VBlkCreateWithStride"));
}

int64_t VBlkCreate_i16(void* pool, VVAR* block, int64_t width, int64_t height) {
  return resultOf(create(pool, block, &VVAR::pData, width, height, paddedPitch(width), 2, 0, "VBlkCreate_i16"));
}

int64_t VBlkCreate_i32(void* pool, VVAR* block, int64_t width, int64_t height) {
  return resultOf(create(pool, block, &VVAR::pData, width, height, paddedPitch(width), 4, 0, "VBlkCreate_i32"));
}

int64_t VBlkCreate_f32(void* pool, VVAR* block, int64_t width, int64_t height) {
  return resultOf(createFloatBlock(pool, block, width, height));
}

// Reserves four bytes for each element, whatever the caller will put there.
int64_t VVarCreate(void* pool, VVAR* block, int64_t width, int64_t height) {
  return resultOf(create(pool, block, &VVAR::pData, width, height, paddedPitch(width), 4, 0, "VVarCreate"));
}

int64_t VBlkRelease(void* pool, VBLK* block) { return resultOf(releaseBlock(pool, block, &VBLK::pu8Data)); }
int64_t VVarRelease(void* pool, VVAR* block) { return resultOf(releaseBlock(pool, block, &VVAR::pData)); }
// Freeing needs only the pointer, so all element types share one release.
int64_t VBlkRelease_i16(void* pool, VVAR* block) { return VVarRelease(pool, block); }
int64_t VBlkRelease_i32(void* pool, VVAR* block) { return VVarRelease(pool, block); }
int64_t VBlkRelease_f32(void* pool, VVAR* block) { return VVarRelease(pool, block); }

int64_t VBlkCopy(const VBLK* source, VBLK* destination) {
  // Checked here already, because making the planes reads both records.
  if (!source || !destination) return kNullArgument;
  return resultOf(copyBlock(plane(*source), plane(*destination)));
}

int64_t VBlkCopy_i16(const VVAR* source, VVAR* destination) { return resultOf(copyVar<int16_t>(source, destination)); }
int64_t VBlkCopy_i32(const VVAR* source, VVAR* destination) { return resultOf(copyVar<int32_t>(source, destination)); }
int64_t VBlkCopy_f32(const VVAR* source, VVAR* destination) { return resultOf(copyVar<float>(source, destination)); }

// A view as a grey image: it shares the block's pixels and must not be used after the block is
// released. The block itself can't be null.
VImage VBlk2Img(const VBLK* block) {
  VImage image = {};
  image.u32PixelArrayFormat = kPixelGray;
  image.i32Width = block->i32Width;
  image.i32Height = block->i32Height;
  image.ppu8Plane[0] = block->pu8Data;
  image.pi32Pitch[0] = block->i32Pitch;
  return image;
}

// A view of a part, with right and bottom excluded. Left 2, top 1, right 6 and bottom 4 in a block
// of pitch 8 give 4 x 3 pixels from byte 10 on. The caller keeps the rectangle inside the block
// and never releases the view, whose pointer isn't the one that the pool gave.
VBLK VBlkValid(const VBLK* block, const VRECT* rect) {
  return {plane(*block).row(rect->top) + rect->left, block->i32Pitch, rect->right - rect->left,
          rect->bottom - rect->top};
}
