/*
 * Puts one frame's input and result into files that share a base name: the picture if it is NV21,
 * the outlines, the entries handed out, the wishes with the templates, and the masks of lips.
 * MakeupDumps::follow() decides whether a frame is written and calls one helper per file. The
 * helpers write bare 32-bit values and rows of pixels without names or separators, so the order of
 * the calls is the format. The result is read from the engine's handedOut, which therefore has to
 * be up to date before follow() is called.
 */
#include "engines/face_makeup/dumps.h"

#include <sys/stat.h>

#include "engines/face_makeup/engine.h"
#include "engines/face_makeup/makeup_log.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"

namespace kelo {
namespace {

constexpr char kFolder[] = "/tmp";

// Writes the values one by one in the order of the arguments.
template <class... Value>
void write(DumpFile& file, Value... values) {
  // A bool or a 64-bit value would shift everything behind it for the reader, so callers widen
  // their flags to int32_t first.
  static_assert(((sizeof(Value) == sizeof(int32_t)) && ...));
  (file.write(&values, 1), ...);
}

// The rows with the gaps after them.
void writePixels(DumpFile& file, const VImage& image) {
  // An image without pixels still has its format and size written by the caller.
  if (!image.ppu8Plane[0]) return;
  const Plane pixels = plane(image);
  // Zeros stand in for whatever memory holds behind a row, so a reader can step by the pitch: 200
  // bytes with a pitch of 208 are followed by 8 zeros. The pitch must not be less than the width.
  const std::vector<uint8_t> gap(static_cast<size_t>(pixels.pitch - pixels.width));
  for (int y = 0; y < pixels.height; ++y) {
    file.write(pixels.row(y), pixels.width);
    file.write(gap.data(), static_cast<int64_t>(gap.size()));
  }
}

void writeArtwork(DumpFile& file, const VImage& image) {
  write(file, image.u32PixelArrayFormat, image.pi32Pitch[0], image.i32Width, image.i32Height);
  writePixels(file, image);
}

void dumpEntries(const MakeupDeformOutput& output, const std::string& path) {
  DumpFile file = newDumpFile(makeupLog, "_SaveDeformInfoToFile", path);
  write(file, output.iFaceNum, output.iEntryNum);
  for (const MakeupDeformEntry& entry : std::span(output.pEntries, static_cast<size_t>(output.iEntryNum))) {
    write(file, entry.iType, entry.iEnable, entry.uColor, entry.iTriNum);
    // Three corners per triangle, so 2 triangles take 6 indices. Each count precedes its list, as
    // the lists have no end mark.
    file.write(entry.piTriIdx, int64_t{3} * entry.iTriNum);
    write(file, entry.iPtNum);
    file.write(entry.pDstPts, entry.iPtNum);
    file.write(entry.pSrcPts, entry.iPtNum);
    write(file, entry.iLevel, entry.iMergeType, entry.iTemplChanged);
    file.write(entry.piOptLevel, MAKEUP_OPTION_LEVELS);
    write(file, entry.iSide);
    writeArtwork(file, *entry.pTemplImg);
  }
}

// Always thirteen values, the reserved ones included, in an order fixed here and not by the
// struct.
void writeLevels(DumpFile& file, const MakeupParam& levels) {
  write(file, levels.iBlush, levels.iEyebrow, levels.iEyelash, levels.iEyelight, levels.iEyeline, levels.iEyeshadow,
        levels.iFaceshadow, levels.iReserved[0], levels.iReserved[1], levels.iIris, levels.iLip, levels.iReserved[2],
        levels.iBling);
}

void dumpWishes(std::span<const MakeupParam> before, std::span<const MakeupParam> now,
                std::span<const StoredTemplate> templates, const std::string& path) {
  DumpFile file = newDumpFile(makeupLog, "_SaveInputInfoToFile", path);
  write(file, static_cast<int32_t>(templates.size()));
  // Each face has its old levels and then its new ones. The number of faces isn't written, and
  // both spans must be equally long.
  for (size_t i = 0; i < now.size(); ++i) {
    writeLevels(file, before[i]);
    writeLevels(file, now[i]);
  }
  for (const StoredTemplate& templ : templates) {
    write(file, int32_t{templ.enabled}, templ.color, templ.mergeType, templ.type, int32_t{templ.isLarge});
    writeArtwork(file, *templ.artwork);
  }
}

void dumpLips(std::span<const MakeupLipSegRecord> lips, const std::string& path) {
  DumpFile file = newDumpFile(makeupLog, "_SaveSegInfoToFile", path);
  for (const auto& [mask, box, status] : lips) {
    write(file, status, box.top, box.bottom, box.left, box.right, mask.u32PixelArrayFormat, mask.pi32Pitch[0],
          mask.i32Width, mask.i32Height);
    writePixels(file, mask);
  }
}

}  // namespace

void MakeupDumps::follow(MakeupEngine& engine, const VImage& image, const VOUTLINES& outlines) noexcept {
  constexpr char kProperty[] = "camera.ozk.fb.in.dumpMakeup";
  (void)guarded([&]() -> Status {
    // Before any return, so that a frame that isn't written still counts as the one before. With
    // level 40 in one frame and 70 in the next, the second dump shows both.
    const auto before = std::exchange(lastWishes_, engine.wishes);
    // An empty property leaves the mode as it was, while a value other than 1 or 2 turns the dumps
    // off.
    if (!textProperty(kProperty).empty()) {
      const int wanted = intProperty(kProperty, kOff);
      mode_ = wanted == kVideo || wanted == kPhotos ? static_cast<Mode>(wanted) : kOff;
    }
    if (mode_ != (engine.isVideo ? kVideo : kPhotos)) return {};

    // The result doesn't matter, as the folder usually exists already.
    mkdir(kFolder, 0700);
    // The counter goes up only for video frames that are written, so their names have no holes.
    const std::string base =
        engine.isVideo ? std::string(kFolder) + "/Frame" + std::to_string(++videoFrames_) : newSecondsDumpBase(kFolder);
    if (image.u32PixelArrayFormat == kPixelNV21)
      makeupLog.progress("_SaveImgRawToFile = %s\n", dumpRaw(image, base + "_ImgIn").c_str());
    const MakeupDeformOutput output = engine.handedOut.output();
    // The picture is out by now, so a frame on which nothing is worn leaves that file alone.
    if (output.iEntryNum < 1) return {};
    newDumpFile(makeupLog, "_SaveOutlineInfo", base + "_Outline.txt").write(outlines);
    dumpEntries(output, base + "_DeformInfo.txt");
    dumpWishes(before, engine.wishes, engine.wardrobe.templates(), base + "_InputInfo.txt");
    dumpLips({output.pLips, KELOFM_MAX_FACES}, base + "_SegInfo.txt");
    return {};
  });
}

}  // namespace kelo
