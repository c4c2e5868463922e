/*
 * Turns the bytes of a template file into a TemplateSet. ByteReader hands out the bytes from front
 * to back and refuses to go past their end. TemplateReader checks the header, then reads tag after
 * tag into the set's unfinished template until an end tag finishes it and the next one begins. The
 * order in the file matters: type and number of lights decide how the artwork and lists behind
 * them are read. readTemplates() collects everything in a set of its own and hands it over only
 * when all went well.
 */
#include "engines/face_makeup/templates/template_file.h"

#include <algorithm>
#include <cstring>

#include "engines/face_makeup/makeup_log.h"
#include "engines/face_makeup/templates/stored_picture.h"
#include "engines/face_makeup/templates/template_fields.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/image.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

constexpr Cause kDamaged = Cause::kFailed;

// Only a view of the bytes, which have to outlive it.
class ByteReader {
 public:
  explicit ByteReader(std::span<const uint8_t> bytes) : bytes_(bytes) {}

  // Compares before it moves on, so a refused take() leaves the position where it was. The count
  // has 64 bits so that sizes computed from the file don't wrap around.
  Status take(uint64_t count, std::span<const uint8_t>& taken) {
    if (count > bytes_.size()) return kDamaged;
    taken = bytes_.first(count);
    bytes_ = bytes_.subspan(count);
    return {};
  }
  template <class T>
  Status read(T* values, size_t count) {
    std::span<const uint8_t> taken;
    KELO_RETURN_IF_ERROR(take(count * sizeof(T), taken));
    // Copied rather than cast, since a value can start at any byte of the file. An empty list is
    // skipped because memcpy() mustn't get null pointers even for no bytes.
    if (count > 0) memcpy(values, taken.data(), taken.size());
    return {};
  }
  template <class T>
  Status read(T& value) {
    return read(&value, 1);
  }

 private:
  std::span<const uint8_t> bytes_;
};

// Depends on fields read so far, so the type has to stand before the artwork in the file.
PictureSize mostArtwork(const MakeupTemplate& templ) {
  const bool isOnMesh = templ.iType == kMakeup3DEyelash || templ.iType == kMakeup3DWarp;
  return isOnMesh ? PictureSize{720, 720} : canvasOf(templ);
}

class TemplateReader {
 public:
  TemplateReader(std::span<const uint8_t> file, TemplateSet& set) : file_(file), set_(set) {}

  Status read() {
    TemplateFileHeader header;
    KELO_RETURN_IF_ERROR(file_.read(header));
    if (header.kind != 0) {
      makeupLog.error("%s Fmd file format error!!!\n", kName);
      return kDamaged;
    }
    makeupLog.progress("%s Template version is: %.*s\n", kName, static_cast<int>(sizeof header.version),
                       header.version);
    begin();
    // Running out of bytes before a tag is a normal end, not damage. A template without an end tag
    // is then never finished and doesn't count.
    for (uint32_t tag = 0; templ_ && file_.read(tag).ok();) {  // up to where there is no room for more
      if (tag == kTagEnd) {
        // Has to come before begin(), which asks the set for its next unfinished template.
        set_.finish();
        begin();
      } else {
        KELO_RETURN_IF_ERROR(readField(tag));
      }
    }
    return {};
  }

 private:
  static constexpr char kName[] = "readTemplates";

  // These three are 1 unless the file says otherwise. templ_ becomes null when the set is full,
  // which ends the loop in read().
  void begin() {
    templ_ = set_.unfinished();
    if (templ_) templ_->iIsHeavyMakeUp = templ_->iTempLoopNum = templ_->iIs3DLight = 1;
  }

  // Tags that mean nothing have no value.
  Status readField(uint32_t tag) {
    switch (tag) {
      case kTagName:
        return allocate(templ_->pName, MAKEUP_MAX_PATH);
      case kTagPoints:
        return allocate(templ_->pPoints, 100);
      case kTagColor:
        return file_.read(templ_->uColor);
      case kTagOptionLevels:
        return readList(templ_->piOptLevel, MAKEUP_OPTION_LEVELS);
      case kTagArtwork:
      case kTagPngArtwork: {
        const auto [width, height] = mostArtwork(*templ_);
        return readImage(templ_->pTemplImg, width, height, tag == kTagPngArtwork);
      }
      case kTagColorTable:
        return readColorTable();
      case kTagTriangles:
        return readList(templ_->piTriangles, MAKEUP_MAX_TRIANGLES);
    }
    for (const auto& [known, field] : kNumberFields)
      if (tag == known) return readNumber(templ_->*field);
    for (const auto& [known, field] : kRealFields)
      if (tag == known) return file_.read(templ_->*field);
    for (const LightField& list : kLightFields)
      if (tag == list.tag) {
        // The room is for kMostLights and not for iLightNum, since a later tag may still raise the
        // number after the list has been read.
        KELO_RETURN_IF_ERROR(allocate(templ_->*list.field, kMostLights * list.perLight));
        // readNumber() has made sure that iLightNum is 0 to 2, so the cast can't turn a negative
        // number into a huge one.
        return file_.read(templ_->*list.field, static_cast<size_t>(templ_->iLightNum) * list.perLight);
      }
    for (const ListField& list : kListFields)
      if (tag == list.tag) return readList(templ_->*list.field, list.size);
    for (const TextureField& texture : kTextureFields)
      if (tag == texture.tag) return readImage(templ_->*texture.field, texture.mostWidth, texture.mostHeight, false);
    for (const auto& [known, field] : kSurroundingsFields)
      if (tag == known) return readSurroundings(templ_->*field);
    return {};
  }

  Status readNumber(int32_t& field) {
    KELO_RETURN_IF_ERROR(file_.read(field));
    // Checks both counts after every number, whichever it was, so that no code behind it meets a
    // count outside its list. 3 lights or -1 triangles end the reading here.
    const bool fits = 0 <= templ_->iLightNum && templ_->iLightNum <= kMostLights && 0 <= templ_->iTriNum &&
                      templ_->iTriNum <= MAKEUP_MAX_TRIANGLES;
    return fits ? Cause::kNone : kDamaged;
  }

  template <class T>
  Status readList(T*& field, size_t size) {
    KELO_RETURN_IF_ERROR(allocate(field, size));
    return file_.read(field, size);
  }

  Status readColorTable() {
    KELO_RETURN_IF_ERROR(file_.read(templ_->iLutEnable));
    // Without a 1 neither sizes nor entries follow.
    if (templ_->iLutEnable != 1) return {};
    uint64_t size = 3;
    for (int32_t& steps : templ_->iLutDim) {
      KELO_RETURN_IF_ERROR(file_.read(steps));
      // Checked before multiplying, which keeps the product small. Steps of 3, 4 and 5 give 3 * 3
      // * 4 * 5 = 180 bytes.
      if (steps < 1 || steps > 256) return kDamaged;
      size *= static_cast<uint64_t>(steps);
    }
    std::span<const uint8_t> entries;
    // Taken before allocating, so a size that the file can't back up costs no memory.
    KELO_RETURN_IF_ERROR(file_.take(size, entries));
    KELO_RETURN_IF_ERROR(allocate(templ_->pLut, size));
    std::ranges::copy(entries, templ_->pLut);
    return {};
  }

  // The format may use both numbers or just the first; snprintf() ignores the one left over.
  static Status damage(const char* format, int value, int expected = 0) {
    char text[64];
    snprintf(text, sizeof text, format, value, expected);
    makeupLog.error("%s image %s !!!\n", kName, text);
    return kDamaged;
  }

  Status readImage(VImage*& field, int mostWidth, int mostHeight, bool isPng) {
    StoredImageHeader stored;
    KELO_RETURN_IF_ERROR(file_.read(stored));
    const auto [width, height, stride, format] = stored;
    if (width < 1 || width > mostWidth) return damage("width = %d error (max = %d, min = 0)", width, mostWidth);
    if (height < 1 || height > mostHeight) return damage("height = %d error (max = %d, min = 0)", height, mostHeight);
    // Also keeps the copy below within a row of the image, which has 4 * width bytes.
    if (stride < width || stride > 4 * width) return damage("stride = %d error", stride);
    if (format != kPixelBGRA) return damage("format = %d error (format = %d)", format, kPixelBGRA);
    int32_t pngBytes = 0;
    if (isPng) KELO_RETURN_IF_ERROR(file_.read(pngBytes));
    std::span<const uint8_t> pixels;
    // A negative length becomes at least 2147483648 as an unsigned number, far more than a usual
    // file has left, so take() refuses it.
    KELO_RETURN_IF_ERROR(file_.take(isPng ? static_cast<uint32_t>(pngBytes) : uint64_t{1} * stride * height, pixels));

    KELO_RETURN_IF_ERROR(allocate(field, 1));
    KELO_RETURN_IF_ERROR(createImage(nullptr, field, width, height, kPixelBGRA));
    if (isPng) return readPng(pixels, *field);
    const Plane rows = plane(*field);
    // Copies stride bytes and clears the rest of the row. For 2 pixels and a stride of 6, bytes 6
    // and 7 become zero.
    for (int y = 0; y < height; ++y)
      std::fill(std::copy_n(pixels.data() + int64_t{y} * stride, stride, rows.row(y)), rows.row(y) + rows.width, 0);
    return {};
  }

  Status readSurroundings(MakeupFloatImage*& field) {
    // The file has the channels last, whereas MakeupFloatImage has them first.
    struct {
      int32_t width, height, channels;
    } stored;
    KELO_RETURN_IF_ERROR(file_.read(stored));
    const auto [width, height, channels] = stored;
    if (width < 1 || width > kMostSurroundingsWidth || height < 1 || height > kMostSurroundingsHeight || channels != 3)
      return kDamaged;
    KELO_RETURN_IF_ERROR(allocate(field, 1));
    *field = {channels, width, height, nullptr};
    return readList(field->pfData, size_t{3} * width * height);
  }

  ByteReader file_;
  TemplateSet& set_;
  // The template being read, owned by set_, or null when there is no room for another.
  MakeupTemplate* templ_ = nullptr;
};

}  // namespace

Status readTemplates(std::span<const uint8_t> file, TemplateSet& templates) {
  TemplateSet read;
  KELO_RETURN_IF_ERROR(read.create());
  constexpr StepLines kLines = {nullptr, "%s res=%d, timecost %8.3f ms\n"};
  KELO_RETURN_IF_ERROR(
      guarded([&] { return logged(kLines, "readTemplates", [&] { return TemplateReader(file, read).read(); }); }));
  // Replaces what the caller's set held before and doesn't add to it. Any failure returns earlier
  // and leaves that set alone.
  templates = std::move(read);
  return {};
}

Status readTemplateFile(const char* path, TemplateSet& templates) {
  if (!path) return Cause::kMissing;
  makeupLog.progress("%s: %s\n", __func__, path);
  // The file's vector is allocated inside the guard too, so running out of memory there ends in a
  // status like elsewhere.
  return guarded([&]() -> Status {
    std::vector<uint8_t> file;
    const Status status = readFile(path, file);
    if (!status.ok()) makeupLog.error("%s Failed to open .fmd file. Under path: %s !!!\n", __func__, path);
    return status.ok() ? readTemplates(file, templates) : status;
  });
}

}  // namespace kelo
