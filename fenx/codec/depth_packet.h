// Depth packets travel with a photo and hold all that is needed to focus it anew: depth, masks, bright spots, faces and
// the settings of its capture.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "fenx/base/image_buffer.h"
#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

inline constexpr Status kPacketFull = Status::ofLibrary(9);      // the buffer is too small
inline constexpr Status kPacketDamaged = Status::ofLibrary(16);  // cut off, or with sizes that can't be

// Owns nothing. Of images, only the first plane counts.
struct DepthPacketMeta {
  uint8_t version = 0;  // of a packet that was read
  int32_t sdkMajor = 0;
  int32_t sdkMinor = 0;
  int32_t sdkBuild = 0;
  int32_t depthType = 0;
  int32_t orientation = 0;
  int32_t isNight = 0;
  int32_t cameraIsFront = 0;
  int32_t sensorDirection = 0;
  int32_t antiShakeMode = 0;
  int32_t intensity = 0;
  int32_t spanHaloOn = 0;
  int32_t noiseEnable = 0;
  int32_t fusionMattingFlag = 0;
  int32_t depthRefineType = 0;
  int32_t brightSpotShape = 0;
  int32_t lightSpotThreshDay = 0;
  int32_t lightSpotThreshNight = 0;
  int32_t lensFlag = 0;
  int32_t bokehRenderType = 0;
  int32_t bokehDofExpand = 0;
  int32_t bokehDofRange = 5;
  int32_t bokehDofExpandVal = 0;
  int32_t brightSpotMaskEnable = 0;
  int32_t captureSceneType = 0;
  int32_t galleryFlipFlag = -1;  // how the gallery has mirrored the photo since: -1 not, else an angle
  int32_t galleryRotateFlag = 0;
  int32_t needRotateAngle = 0;
  int32_t useCompress = 1;  // images as PNG files
  int32_t focalDistance = 0;
  int32_t focalLengthFromMono = 0;
  int32_t originImageWidth = 0;
  int32_t originImageHeight = 0;
  float UIRatio = 0;
  float sensorRatio = 0;
  float zoomRatio = 1;
  float rectifyFB = 0;
  float bokehDofRatio = 0.2f;
  float bokehDofHistThred = 0;
  float ratioConfidence = 0.9f;
  float ratioExpandDefocus = 1.2f;
  float gardientBG = 0.35f;
  float gardientFG = 0.25f;
  Pixel focusPoint = {};
  VRECT afFocusRect = {};
  VRECT mattingRegion = {};
  VImage mask = {};
  VImage disp = {};
  VImage depth = {};
  VImage matting = {};
  VImage rectifyMaster = {};
  VImage rectifySlave = {};
  VImage spotMask = {};
  std::span<const uint8_t> spotTemplet;
  std::span<const uint8_t> spotData;
  struct {
    int32_t faceNum = 0;  // at most 30
    VRECT rect[30] = {};
    int32_t roll[30] = {};
  } face;
};

// `label` says who has it.
void logPacket(const DepthPacketMeta& meta, const char* label);

class Builder {
 public:
  // Writes the packet into the buffer and says how long it is. kInvalid for a buffer that can't hold any packet,
  // kPacketFull for one that is too small for this one.
  static Status pack(const DepthPacketMeta& meta, std::span<uint8_t> buffer, uint32_t& usedSize);
};

// How an image lies in a packet: in one piece, or in strips from top to bottom.
struct StoredImage {
  enum class Form : uint32_t { kRaw, kJpeg, kPng };

  Form form = Form::kRaw;
  List<std::span<const uint8_t>, 4> strips;
};

inline constexpr int kPacketImages = 7;

// Takes packets of all versions. Whatever they hold is checked: they come from stored photos.
class Reader {
 public:
  explicit Reader(oqe::MemAlloctor* allocator) : allocator_(allocator) {}

  // All but the images' pixels. The packet outlives the reader, whose record points into it. kInvalid when it is none,
  // kUnsupported when it is too new, kPacketDamaged.
  Status parse(std::span<const uint8_t> packet);
  // Gives the images of the record their pixels. One that the packet lacks stays empty, and so does all from the first
  // one on that can't be read.
  Status decodeAll();
  const DepthPacketMeta& meta() const { return meta_; }

 private:
  Status decode(const StoredImage& stored, int64_t& bytesLeft, ImageBuffer& pixels, VImage& image) const;

  oqe::MemAlloctor* allocator_;
  DepthPacketMeta meta_;
  std::array<StoredImage, kPacketImages> stored_;
  std::array<ImageBuffer, kPacketImages> pixels_;
};

}  // namespace kelo
