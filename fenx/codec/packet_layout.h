// The bytes of a depth packet. Numbers are little-endian, as on all processors that we run on.
//
// Since version 7 a packet has a header, a table of sections and the data that these name; what a section holds is said
// by its key. Older ones have each value at a place of its own.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <span>

#include "fenx/codec/depth_packet.h"

namespace kelo {

using Bytes = std::span<const uint8_t>;

inline constexpr std::array<char, 3> kPacketMagic = {'O', 'Q', 'E'};
inline constexpr uint8_t kPacketVersion = 7;

struct PacketHeader {
  std::array<char, 3> magic;
  uint8_t version;
  uint32_t usedSize;
  uint32_t capacity;
  uint32_t sectionCount;
  uint32_t maxSections;
  uint32_t tableOffset;
};
KELO_LAYOUT(sizeof(PacketHeader) == 24);

enum class SectionType : uint32_t { kVTBytes = 1, kVTU32, kVTF32, kVTF64 };

struct PacketSection {
  uint32_t key;
  uint32_t present;
  SectionType valueType;
  std::array<uint32_t, 2> value;  // of bytes: their number
  uint32_t reserved;
  uint32_t dataOffset;  // of bytes
};
KELO_LAYOUT(sizeof(PacketSection) == 28);

inline constexpr int kMaxSections = 85;

struct PacketHead {
  PacketHeader header;
  std::array<PacketSection, kMaxSections> table;
};
KELO_LAYOUT(sizeof(PacketHead) == 2404);

// A number's section and, where old packets have it too, its place in their block of settings.
template <class Number>
struct PacketNumber {
  uint32_t key;
  const char* name;
  Number DepthPacketMeta::*field;
  uint32_t oldOffset = 0;
  uint8_t sinceVersion = 0;
};

// In the record's order. Those from this key on were added later: in a packet's table they follow the focus point.
inline constexpr uint32_t kFirstLaterInteger = 77;
inline constexpr PacketNumber<int32_t> kPacketIntegers[] = {
    {2, "sdkMajor", &DepthPacketMeta::sdkMajor, 140},
    {3, "sdkMinor", &DepthPacketMeta::sdkMinor, 144},
    {4, "sdkBuild", &DepthPacketMeta::sdkBuild, 148},
    {43, "depthType", &DepthPacketMeta::depthType, 88, 4},
    {35, "orientation", &DepthPacketMeta::orientation, 60},
    {36, "isNight", &DepthPacketMeta::isNight, 64},
    {40, "cameraIsFront", &DepthPacketMeta::cameraIsFront, 12},
    {41, "sensorDirection", &DepthPacketMeta::sensorDirection, 80},
    {42, "antiShakeMode", &DepthPacketMeta::antiShakeMode, 84},
    {55, "intensity", &DepthPacketMeta::intensity, 96},
    {57, "spanHaloOn", &DepthPacketMeta::spanHaloOn, 104},
    {58, "noiseEnable", &DepthPacketMeta::noiseEnable, 260},
    {59, "fusionMattingFlag", &DepthPacketMeta::fusionMattingFlag, 272},
    {45, "depthRefineType", &DepthPacketMeta::depthRefineType, 172},
    {39, "brightSpotShape", &DepthPacketMeta::brightSpotShape, 76},
    {37, "lightSpotThreshDay", &DepthPacketMeta::lightSpotThreshDay, 68},
    {38, "lightSpotThreshNight", &DepthPacketMeta::lightSpotThreshNight, 72},
    {44, "lensFlag", &DepthPacketMeta::lensFlag, 92},
    {49, "bokehRenderType", &DepthPacketMeta::bokehRenderType},
    {65, "bokehDofExpand", &DepthPacketMeta::bokehDofExpand},
    {77, "bokehDofRange", &DepthPacketMeta::bokehDofRange},
    {78, "bokehDofExpandVal", &DepthPacketMeta::bokehDofExpandVal},
    {53, "brightSpotMaskEnable", &DepthPacketMeta::brightSpotMaskEnable, 184},
    {66, "captureSceneType", &DepthPacketMeta::captureSceneType},
    {50, "galleryFlipFlag", &DepthPacketMeta::galleryFlipFlag},
    {51, "galleryRotateFlag", &DepthPacketMeta::galleryRotateFlag},
    {52, "needRotateAngle", &DepthPacketMeta::needRotateAngle, 108},
    {54, "useCompress", &DepthPacketMeta::useCompress, 112},
    {34, "focalDistance", &DepthPacketMeta::focalDistance, 4},
    {75, "focalLengthFromMono", &DepthPacketMeta::focalLengthFromMono},
    {30, "originImageWidth", &DepthPacketMeta::originImageWidth, 44},
    {31, "originImageHeight", &DepthPacketMeta::originImageHeight, 48},
};

inline constexpr PacketNumber<float> kPacketFloats[] = {
    {46, "UIRatio", &DepthPacketMeta::UIRatio, 176},
    {47, "sensorRatio", &DepthPacketMeta::sensorRatio, 180},
    {56, "zoomRatio", &DepthPacketMeta::zoomRatio, 100},
    {76, "rectifyFB", &DepthPacketMeta::rectifyFB},
    {79, "bokehDofRatio", &DepthPacketMeta::bokehDofRatio},
    {80, "bokehDofHistThred", &DepthPacketMeta::bokehDofHistThred},
    {81, "ratioConfidence", &DepthPacketMeta::ratioConfidence},
    {82, "ratioExpandDefocus", &DepthPacketMeta::ratioExpandDefocus},
    {83, "gardientBG", &DepthPacketMeta::gardientBG},
    {84, "gardientFG", &DepthPacketMeta::gardientFG},
};

// An image has a key for its width, and those after it for its height, its format and its pixels.
struct PacketImage {
  uint32_t widthKey;
  const char* name;
  VImage DepthPacketMeta::*field;

  uint32_t heightKey() const { return widthKey + 1; }
  uint32_t formatKey() const { return widthKey + 2; }
  uint32_t pixelsKey(int strip = 0) const { return widthKey + 3 + static_cast<uint32_t>(strip); }
};

// The spot mask's pixels lie in four strips, with a key each.
inline constexpr PacketImage kPacketImageKeys[kPacketImages] = {
    {5, "mask", &DepthPacketMeta::mask},
    {9, "disp", &DepthPacketMeta::disp},
    {13, "depth", &DepthPacketMeta::depth},
    {61, "matting", &DepthPacketMeta::matting},
    {67, "rectifyMaster", &DepthPacketMeta::rectifyMaster},
    {71, "rectifySlave", &DepthPacketMeta::rectifySlave},
    {17, "spotMask", &DepthPacketMeta::spotMask},
};
inline constexpr int kMaskImage = 0, kDepthImage = 2, kMattingImage = 3, kSpotImage = 6;
inline constexpr int kSpotStrips = 4;

enum PacketKey : uint32_t {
  kKeySpotTemplet = 25,
  kKeySpotData = 26,
  kKeyFaceNum = 27,
  kKeyFaceRolls = 28,
  kKeyFaceRects = 29,
  kKeyFocusX = 32,
  kKeyFocusY = 33,
  kKeyAfFocusRect = 48,
  kKeyMattingRegion = 60,
};

// Of a row of the image's first plane.
int64_t packetRowBytes(const VImage& image);

// Where one strip of several begins; the last takes the rows that are left.
constexpr int firstRowOfStrip(int strip, int strips, int height) {
  return strip == strips ? height : strip * (height / strips);
}

using StoredImages = std::array<StoredImage, kPacketImages>;

// Each fills the record, whose images get their sizes, and says where the pixels lie.
Status parseSections(Bytes packet, DepthPacketMeta& meta, StoredImages& images);
Status parseOldPacket(Bytes packet, DepthPacketMeta& meta, StoredImages& images);

}  // namespace kelo
