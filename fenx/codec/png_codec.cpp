/*
 * Packs gray rows into a PNG file in memory and unpacks them again through libpng, which Library
 * opens for the length of one call. Data passes through two callbacks: append adds what libpng
 * writes to a vector, take serves what it reads from an Input. Errors go through fail, which jumps
 * back to the setjmp of writeFile, readHeader or readRows; these return false, and the two public
 * functions, which hold the libpng objects, release them.
 */
#include "fenx/codec/png_codec.h"

#include <png.h>

#include <algorithm>
#include <csetjmp>
#include <cstdlib>
#include <cstring>
#include <utility>

#include "fenx/base/log.h"
#include "fenx/base/runtime_library.h"
#include "fenx/base/scope_trace.h"
#include "imagelib/base/picture_file.h"

namespace kelo {
namespace {

struct PngSymbol : RuntimeLibrary {
  using RuntimeLibrary::RuntimeLibrary;
  KELO_SYMBOL(png_create_write_struct);
  KELO_SYMBOL(png_create_info_struct);
  KELO_SYMBOL(png_destroy_write_struct);
  KELO_SYMBOL(png_set_compression_level);
  KELO_SYMBOL(png_set_filter);
  KELO_SYMBOL(png_set_IHDR);
  KELO_SYMBOL(png_set_write_fn);
  KELO_SYMBOL(png_write_info);
  KELO_SYMBOL(png_write_row);
  KELO_SYMBOL(png_write_end);
  KELO_SYMBOL(png_get_io_ptr);
  KELO_SYMBOL(png_create_read_struct);
  KELO_SYMBOL(png_destroy_read_struct);
  KELO_SYMBOL(png_set_longjmp_fn);
  KELO_SYMBOL(png_set_read_fn);
  KELO_SYMBOL(png_set_keep_unknown_chunks);
  KELO_SYMBOL(png_read_info);
  KELO_SYMBOL(png_get_IHDR);
  KELO_SYMBOL(png_get_rowbytes);
  KELO_SYMBOL(png_read_row);
  KELO_SYMBOL(png_error);
  KELO_SYMBOL(png_longjmp);
};

// libpng calls back without saying which of our tables it belongs to.
thread_local const PngSymbol* currentTable = nullptr;

// Points currentTable at its symbols for its lifetime and then restores the former table, so uses
// on one thread must nest. As that pointer leads into the object, copying is ruled out.
class Library {
 public:
  Library() : symbols_("libpng.so"), previous_(std::exchange(currentTable, &symbols_)) {}
  ~Library() { currentTable = previous_; }
  Library(const Library&) = delete;
  Library& operator=(const Library&) = delete;

  bool isUsable() const {
    if (isComplete(symbols_)) return true;
    FENX_LOG(Error, "libpng.so not loaded");
    return false;
  }
  const PngSymbol* operator->() const { return &symbols_; }

 private:
  const PngSymbol symbols_;
  const PngSymbol* const previous_;
};

// libpng requires that its error handler doesn't return. The jump makes the setjmp armed last
// return 1 and runs no destructors in the frames it leaves.
[[noreturn]] void fail(png_structp png, png_const_charp why) {
  FENX_LOG(Error, "libpng: %s", why);
  currentTable->png_longjmp(png, 1);
  std::abort();  // which it doesn't reach
}

void warn(png_structp, png_const_charp why) { FENX_LOG(Debug, "libpng: %s", why); }

void append(png_structp png, png_bytep bytes, size_t length) {
  // The error is raised after the catch block: an exception must not pass through libpng's C
  // frames, and a jump out of the handler would leave the exception unreleased.
  bool isWritten = true;
  try {
    auto& file = *static_cast<std::vector<uint8_t>*>(currentTable->png_get_io_ptr(png));
    file.insert(file.end(), bytes, bytes + length);
  } catch (const std::exception&) {
    isWritten = false;
  }
  if (!isWritten) currentTable->png_error(png, "out of memory");
}

struct Input {
  std::span<const uint8_t> file;
  size_t position;
};

// The signature of stored files may have been altered.
void take(png_structp png, png_bytep bytes, size_t length) {
  auto& input = *static_cast<Input*>(currentTable->png_get_io_ptr(png));
  // The position can't pass the size, so the difference doesn't wrap: with 4 bytes left of 100, a
  // request for 8 fails here.
  if (length > input.file.size() - input.position) currentTable->png_error(png, "pngReaderCallback failed");
  // Decided byte by byte, so that a read that begins within the signature and ends behind it gets
  // both parts right.
  for (size_t i = 0; i < length; ++i, ++input.position)
    bytes[i] = input.position < kPngSignature.size() ? kPngSignature[input.position] : input.file[input.position];
}

// An error in libpng jumps back into the functions below, so that they own nothing that has to be released.

bool writeFile(const Library& library, png_structp png, png_infop info, const ConstPlane& gray,
               std::vector<uint8_t>& file) {
  constexpr int kCompressionLevel = 3;
  // Gives 0 at first and 1 when fail jumps here. writeFile, readHeader and readRows each arm their
  // own, as a jump into a function that has returned is undefined.
  if (setjmp(*library->png_set_longjmp_fn(png, longjmp, sizeof(jmp_buf)))) return false;
  library->png_set_write_fn(png, &file, append, nullptr);
  library->png_set_compression_level(png, kCompressionLevel);
  library->png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_SUB);
  library->png_set_IHDR(png, info, static_cast<uint32_t>(gray.width), static_cast<uint32_t>(gray.height), 8,
                        PNG_COLOR_TYPE_GRAY, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  library->png_write_info(png, info);
  for (int y = 0; y < gray.height; ++y) library->png_write_row(png, gray.row(y));
  library->png_write_end(png, nullptr);
  return true;
}

bool readHeader(const Library& library, png_structp png, png_infop info, Input& input) {
  if (setjmp(*library->png_set_longjmp_fn(png, longjmp, sizeof(jmp_buf)))) return false;
  library->png_set_read_fn(png, &input, take);
  // Notes beside the picture may unpack to any size, and take as long.
  library->png_set_keep_unknown_chunks(png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
  // Stops at the first pixel data, so that the caller can check the format before rows are
  // unpacked.
  library->png_read_info(png, info);
  return true;
}

// The row buffer comes from the caller, since a vector made here could leak when an error jumps.
bool readRows(const Library& library, png_structp png, std::span<uint8_t> row, const Plane& gray) {
  if (setjmp(*library->png_set_longjmp_fn(png, longjmp, sizeof(jmp_buf)))) return false;
  for (int y = 0; y < gray.height; ++y) {
    // libpng writes a full row of the file, which may be wider than the plane: of 120 bytes, a
    // plane of 100 gets the first 100.
    library->png_read_row(png, row.data(), nullptr);
    std::memcpy(gray.row(y), row.data(), std::min(row.size(), static_cast<size_t>(gray.width)));
  }
  return true;
}

}  // namespace

Status pngEncodingToMemory(const ConstPlane& gray, std::vector<uint8_t>& file) {
  const fenx::ScopeTrace trace(fenx::kTraceKey, "pngEncodingToMemory");
  // Stays empty after a refused call; when libpng fails midway, it may hold part of a file.
  file.clear();
  if (!gray.data || gray.width < 1 || gray.height < 1) {
    FENX_LOG(Error, "invalid parameter");
    return Cause::kInvalid;
  }
  const Library library;
  if (!library.isUsable()) return Cause::kFailed;

  png_structp png = library->png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, warn);
  if (!png) {
    FENX_LOG(Error, "png_create_write_struct failed");
    return Cause::kFailed;
  }
  png_infop info = library->png_create_info_struct(png);
  if (!info) FENX_LOG(Error, "png_create_info_struct failed");
  const bool isWritten = info && writeFile(library, png, info, gray, file);
  // Runs after a failure as well, with info null if it couldn't be made.
  library->png_destroy_write_struct(&png, &info);
  return isWritten ? Status() : Cause::kFailed;
}

Status pngDecodingFromMemory(std::span<const uint8_t> file, const Plane& gray) {
  if (file.size() < kPngSignature.size() || !gray.data) {
    FENX_LOG(Error, "invalid parameter");
    return Cause::kInvalid;
  }
  const Library library;
  if (!library.isUsable()) return Cause::kFailed;

  // Releases libpng's objects on each return below. Declared after library, it is destroyed first,
  // while the symbols can still be called. png has to stand before info, which is made from it.
  struct Decoder {
    const Library& library;
    png_structp png = library->png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, fail, warn);
    png_infop info = png ? library->png_create_info_struct(png) : nullptr;
    ~Decoder() {
      if (png) library->png_destroy_read_struct(&png, &info, nullptr);
    }
  } const decoder = {library};
  Input input = {file, 0};
  if (!decoder.info) {
    FENX_LOG(Error, "%s failed", decoder.png ? "png_create_info_struct" : "png_create_read_struct");
    return Cause::kFailed;
  }
  if (!readHeader(library, decoder.png, decoder.info, input)) return Cause::kFailed;

  uint32_t width = 0, height = 0;
  int depth = 0, colors = 0, interlacing = 0;
  library->png_get_IHDR(decoder.png, decoder.info, &width, &height, &depth, &colors, &interlacing, nullptr, nullptr);
  // With this format a row is exactly width bytes and one pass yields the picture, on which
  // readRows relies.
  if (colors != PNG_COLOR_TYPE_GRAY || depth != 8 || interlacing != PNG_INTERLACE_NONE) {
    FENX_LOG(Error, "unsupported format");
    return Cause::kUnsupported;
  }
  std::vector<uint8_t> row(library->png_get_rowbytes(decoder.png, decoder.info));
  // Of 1200 rows in the file, a plane of 1000 gets the first 1000; the others stay unread.
  const int rows = std::min(static_cast<int>(height), gray.height);
  return readRows(library, decoder.png, row, gray.rows(0, rows)) ? Status() : Cause::kFailed;
}

}  // namespace kelo
