// What the blur of one photo knows: its caller's wishes, the people and lights in it, and how far everything is.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "fenx/base/fenx_context.h"
#include "fenx/base/image_buffer.h"
#include "imagelib/base/list.h"
#include "kelo/fenx.h"

namespace kelo {

// Where depth comes from.
enum DepthType : int32_t {
  kDepthStereo = 0,    // two cameras, matched block by block
  kDepthAIStereo = 1,  // two cameras and a network
  kDepthSingle = 2,    // a network that sees one picture
  kDepthAIStereoDisparity = 3,
  kDepthSingleAlias = 4,
  kDepthSPE = 5,
  kDepthMono = 6,  // a small network on one picture, which also stands in where a pair of cameras fails
};

// Of cameras, whose pictures come before the photo.
constexpr bool needsPair(int32_t depthType) {
  return depthType == kDepthStereo || depthType == kDepthAIStereo || depthType == kDepthAIStereoDisparity;
}

// Settled with the handle.
struct BokehSettings {
  std::string bokehConfPath;
  std::string depthConfPath;
  std::string aiRefineConfPath;
  int32_t logLevel = 0;
  bool dumps = false;
};

// The pictures of both cameras, copied, since the photo that they belong to comes later.
struct StereoCapture {
  ImageBuffer mainImage;
  ImageBuffer auxImage;
  std::vector<uint8_t> calibration;
  std::string binocularConfPath;
  KeloFenxSparseDepthParam param = {};  // all else that the caller said of them; what it points to stands above

  explicit operator bool() const { return static_cast<bool>(mainImage); }
};

// Bright lights, which become discs.
struct BrightSpots {
  std::vector<uint8_t> data;  // in the blur library's own words
  ImageBuffer mask;
};

// The people of the photo as the phone's libraries take them: body masks are 0 on people, that of hair is 255 on it.
// All but the matte have the size of the depth map, once that is settled. Without pixels where nobody looked.
struct PeopleMasks {
  VImage body = {};
  VImage hair = {};
  VImage bodyGray = {};
  VImage matte = {};    // 255 on people, fine enough for single hairs
  VRECT matteBox = {};  // what it covers, in pixels of the photo
};

struct DualCamLibrary;

// Boxes come from outside, and their sides may be far apart.
constexpr Pixel middleOf(const VRECT& box) {
  return {static_cast<int32_t>((int64_t{box.left} + box.right) / 2),
          static_cast<int32_t>((int64_t{box.top} + box.bottom) / 2)};
}

struct BokehContext {
  // The photo in 8 bits, as retouched and as it came: an HDR photo brings such a picture.
  VImage inputImage() const { return VImageF2VImage(inputRecord()); }
  VImage originalImage() const { return hasSDR() ? VImageF2VImage(photo.companionIn) : fenx.sourceImage; }
  // The first in the caller's own record.
  const VImageF& inputRecord() const { return hasSDR() ? photo.companionIn : photo.srcImg; }
  bool hasSDR() const { return photo.companionType == kFenxCompanionSDR; }
  // A second frame, which is to be blurred like the first.
  bool hasCompanion() const {
    return photo.companionType == kFenxCompanionPair && photo.companionIn.data[0] && photo.companionOut.data[0];
  }
  // 0 for wide-angle photos, else the lens in steps: 1, 2, 4 or 5.
  int32_t zoomLevel() const;
  // As the phone's libraries take them.
  KeloFenxBufferData spotData() const {
    if (wishes.spotData.data && wishes.spotData.size > 0) return wishes.spotData;
    return {spots.data.data(), static_cast<int32_t>(spots.data.size())};
  }
  KeloFenxFaces faces() const { return {&faceRects.items[0].left, faceRects.count, faceRolls.begin()}; }

  oqe::MemAlloctor& allocator;
  const FenxContext& fenx;
  std::shared_ptr<const DualCamLibrary>& dualCamLibrary;  // the handle's, once a photo has needed it
  BokehSettings settings;

  KeloFenxProcParam photo = {};     // in place: srcImg and dstImg are one image
  KeloFenxBokehParams wishes = {};  // the caller's, or those stored with a photo that is focused anew
  StereoCapture stereo;

  List<VRECT, kMaxFaces> faceRects;  // where the photo has them now
  List<int32_t, kMaxFaces> faceRolls;

  PeopleMasks people;
  std::array<ImageBuffer, 3> resizedMasks;  // behind those of people, where the vision stage's have another size

  BrightSpots spots;
};

// What the sources of depth find out about a photo.
struct FoundDepth {
  int32_t type = kDepthStereo;    // becomes kDepthMono where a pair of cameras fails
  int32_t width = 0, height = 0;  // of the maps
  // Sparse, in the main camera's view. Disparities are 16-bit and larger where it is nearer.
  ImageBuffer sparseDisp;
  ImageBuffer sparseConf;
  // Dense. Depth is 8-bit and smaller where it is nearer.
  ImageBuffer denseDepth;
  ImageBuffer denseDisp;
  double rectifyFB = 0;  // focal length times the distance between the cameras
  int32_t focalLength = 0;
  int32_t focalLengthFromMono = 0;
  Pixel focusPoint = {};  // of the photo
};

// The photo's faces, box and focus point for libraries that see BokehContext::inputImage: an HDR photo's companion may
// have another size.
struct SeenPlaces {
  SeenPlaces() = default;
  SeenPlaces(const BokehContext& context, Pixel focus);
  KeloFenxFaces faces() const { return {&faceRects.items[0].left, faceRects.count, faceRolls.begin()}; }

  List<VRECT, kMaxFaces> faceRects;
  List<int32_t, kMaxFaces> faceRolls;
  Pixel focusPoint = {};
  VRECT matteBox = {};
};

}  // namespace kelo
