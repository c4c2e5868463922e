/*
 * Turns makeup templates into the bytes of a template file. A writer begins its buffer with the
 * file header, then appends the records of one template after another, and finally gives the
 * buffer away. A record is a tag with raw values behind it, copied as they lie in memory. Lists
 * carry no length of their own, so a reader has to know it from the tag or from a number that came
 * earlier.
 */
#include "engines/face_makeup/samples/template_writer.h"

#include <png.h>

#include <stdexcept>

#include "engines/face_makeup/templates/template_fields.h"
#include "imagelib/base/plane.h"

namespace kelo {

std::vector<uint8_t> pngOf(const VImage& image) {
  png_image header = {.version = PNG_IMAGE_VERSION,
                      .width = static_cast<png_uint_32>(image.i32Width),
                      .height = static_cast<png_uint_32>(image.i32Height),
                      .format = PNG_FORMAT_BGRA};
  // The macro gives an upper bound for the compressed size, so one call is enough. The size goes
  // in as the room there is and comes back as the bytes used, to which the vector is then cut.
  std::vector<uint8_t> file(PNG_IMAGE_PNG_SIZE_MAX(header));
  png_alloc_size_t size = file.size();
  if (!png_image_write_to_memory(&header, file.data(), &size, 0, image.ppu8Plane[0], image.pi32Pitch[0], nullptr))
    throw std::runtime_error(header.message);
  file.resize(size);
  return file;
}

namespace {

class TemplateWriter {
 public:
  explicit TemplateWriter(ArtworkCoding coding) : coding_(coding) {
    add(TemplateFileHeader{.kind = 0, .version = "kelo_fmTemplate 1.0"});
  }

  // For a template, this overload wins over the generic one below, which would write the struct's
  // own memory, pointers included. A null pointer leaves its record out.
  void add(const MakeupTemplate& templ) {
    // Numbers come first: the type decides how large the artwork may be, the lights how long their lists are.
    for (const auto& [tag, field] : kNumberFields) add(tag, templ.*field);
    for (const auto& [tag, field] : kRealFields) add(tag, templ.*field);
    add(uint32_t{kTagColor}, templ.uColor);
    if (templ.piOptLevel) addList(kTagOptionLevels, templ.piOptLevel, MAKEUP_OPTION_LEVELS);
    if (templ.iLutEnable == 1) {
      add(uint32_t{kTagColorTable}, templ.iLutEnable, templ.iLutDim);
      addBytes(templ.pLut, size_t{3} * templ.iLutDim[0] * templ.iLutDim[1] * templ.iLutDim[2]);
    }
    for (const LightField& list : kLightFields)
      if (templ.*list.field) addList(list.tag, templ.*list.field, list.perLight * static_cast<size_t>(templ.iLightNum));
    for (const ListField& list : kListFields)
      if (templ.*list.field) addList(list.tag, templ.*list.field, list.size);
    if (templ.piTriangles) addList(kTagTriangles, templ.piTriangles, MAKEUP_MAX_TRIANGLES);
    if (templ.pTemplImg) addImage(coding_ == ArtworkCoding::kPng ? kTagPngArtwork : kTagArtwork, *templ.pTemplImg);
    for (const TextureField& texture : kTextureFields)
      if (templ.*texture.field) addImage(texture.tag, *(templ.*texture.field));
    for (const auto& [tag, field] : kSurroundingsFields)
      if (const MakeupFloatImage* image = templ.*field) {
        // The size precedes the values, because their number follows from it.
        add(tag, image->iWidth, image->iHeight, image->iChannels);
        addBytes(image->pfData, size_t{3} * image->iWidth * image->iHeight * sizeof(float));
      }
    // Closes one template, so that the next can follow directly; the file header is written just
    // once.
    add(uint32_t{kTagEnd});
  }

  // Only for a writer that is given up, as the buffer is moved out of it.
  std::vector<uint8_t> file() && { return std::move(file_); }

 private:
  void addBytes(const void* data, size_t size) {
    const auto* bytes = static_cast<const uint8_t*>(data);
    file_.insert(file_.end(), bytes, bytes + size);
  }
  // The type of an argument decides how many bytes it takes in the file. That is why single tags
  // are spelled out as uint32_t.
  template <class... Value>
  void add(const Value&... values) {
    (addBytes(&values, sizeof values), ...);
  }
  template <class T>
  void addList(uint32_t tag, const T* values, size_t count) {
    add(tag);
    addBytes(values, count * sizeof(T));
  }

  void addImage(uint32_t tag, const VImage& image) {
    const Plane pixels = plane(image);
    add(tag, StoredImageHeader{image.i32Width, image.i32Height, pixels.width, kPixelBGRA});
    // Compressed data needs its length in front, while that of raw rows follows from the header.
    // Textures have other tags and stay raw, whichever coding was chosen.
    if (tag == kTagPngArtwork) {
      const std::vector<uint8_t> png = pngOf(image);
      add(static_cast<int32_t>(png.size()));
      addBytes(png.data(), png.size());
    } else {
      // Row by row, so that padding between the rows of the image stays out of the file.
      for (int y = 0; y < pixels.height; ++y) addBytes(pixels.row(y), static_cast<size_t>(pixels.width));
    }
  }

  const ArtworkCoding coding_;
  std::vector<uint8_t> file_;
};

}  // namespace

std::vector<uint8_t> writeTemplates(std::span<const MakeupTemplate> templates, ArtworkCoding coding) {
  TemplateWriter writer(coding);
  for (const MakeupTemplate& templ : templates) writer.add(templ);
  return std::move(writer).file();
}

}  // namespace kelo
