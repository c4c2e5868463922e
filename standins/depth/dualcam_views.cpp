// Rectification by cropping and resizing: the cameras of this phone look straight ahead.
#include <algorithm>
#include <optional>
#include <span>
#include <string>

#include "imagelib/base/plane.h"
#include "phone/dualcam_depth.h"
#include "standins/calls/calls.h"
#include "standins/depth/maps.h"

using namespace kelo;
using namespace kelo::standins;

namespace {

constexpr float kMostPixels = 64;  // between the two pictures of what is nearest

// What is behind the keys of SetParam.
enum class Kind { kNothing, kFlag, kBox, kFirst, kSecond, kReference, kFrame, kZoom, kGyro, kOis, kMotion };
using enum Kind;
// The key is the index, so the order is the contract: key 3 is the first picture, key 4 the
// second, key 12 the reference. An entry put in the middle would shift all keys after it.
constexpr Kind kRectifyKeys[] = {kFlag, kBox, kFlag,   kFirst,     kSecond,  kFrame,   kFrame,   kZoom, kGyro,
                                 kOis,  kOis, kMotion, kReference, kNothing, kNothing, kNothing, kGyro};
// The same up to key 6, but without zoom, motion and reference: key 7 is the zoom above and gyro
// samples here.
constexpr Kind kInvRectifyKeys[] = {kFlag, kBox, kFlag, kFirst,   kSecond,  kFrame,   kFrame,
                                    kGyro, kOis, kOis,  kNothing, kNothing, kNothing, kGyro};

// The state behind a handle of either family, rectification or its inverse. SetParam fills the
// pictures, Process turns them into maps, and GetParam writes those out.
struct View : Living {
  View(const char* name, std::span<const Kind> keys) : name(name), keys(keys) {}

  const char* name;  // of its functions
  // Refers to one of the two tables above, which outlive every view.
  std::span<const Kind> keys;
  // Rectification uses the crops and the width of the photo, the inverse only the depth size.
  DualCamSize masterCrop = {}, slaveCrop = {}, photo = {}, depth = {};
  // Descriptors only: the caller's pixels have to stay until Process has read them.
  VImage first = {}, second = {}, reference = {};  // the pictures of both cameras, or disparity and confidence
  // Makes the next Process of the rectification take the reference instead of the pair.
  bool isMotion = false;
  // Empty until a Process has made them, which GetParam answers with kBadCall.
  std::optional<Map> firstMap, secondMap, referenceMap;
};

View& of(void* handle) { return *static_cast<View*>(handle); }

template <class T>
const T& as(const void* value) {
  return *static_cast<const T*>(value);
}

void* create(const char* name, std::span<const Kind> keys) {
  return noteCall("%sCreate", name) ? new View(name, keys) : nullptr;
}

int32_t init(void* handle, const DualCamRectifyInitParam& param) {
  View& view = of(handle);
  // Sizes are kept before the call is noted, so they are set even when it is made to fail.
  view.masterCrop = param.masterCrop;
  view.slaveCrop = param.slaveCrop;
  view.photo = param.masterImage;
  view.depth = param.depth;
  const bool works =
      noteCall("%sInit calibration %d \"%s\", master %dx%d, slave %dx%d, depth %dx%d, format %u", view.name,
               param.calibDataSize, param.calibPath.c_str(), param.masterImage.width, param.masterImage.height,
               param.slaveImage.width, param.slaveImage.height, param.depth.width, param.depth.height, param.format);
  return resultOf(works);
}

// Keeps the value of a key, and says what it is.
std::string take(View& view, Kind kind, const void* value) {
  // Stores the picture for Process and describes it for the note.
  const auto keep = [&](VImage& image) {
    image = as<VImage>(value);
    return describe(image);
  };
  // The kind alone decides which type the value is read as, so a wrong entry in the table of keys
  // would read the caller's memory as something else.
  switch (kind) {
    case kFlag:
      return std::to_string(as<uint8_t>(value));
    case kBox: {
      const auto& [left, top, right, bottom] = as<VRECT>(value);
      return std::to_string(left) + "," + std::to_string(top) + "," + std::to_string(right) + "," +
             std::to_string(bottom);
    }
    case kFirst:
      return keep(view.first);
    case kSecond:
      return keep(view.second);
    case kReference:
      return keep(view.reference);
    case kFrame:
      return "faces " + std::to_string(as<DualCamFrameInfo>(value).faces.faceNum);
    case kZoom:
      return std::to_string(as<float>(value));
    case kGyro:
      return std::to_string(as<std::vector<DualCamGyroSample>>(value).size());
    case kOis:
      return std::to_string(as<std::vector<DualCamOisSample>>(value).size());
    case kMotion:
      view.isMotion = as<uint32_t>(value) != 0;
      return std::to_string(view.isMotion);
    // The value is left untouched, as its type is not known.
    case kNothing:
      break;
  }
  return "unknown";
}

int32_t set(void* handle, uint32_t key, const void* value) {
  View& view = of(handle);
  // Keys past the end of the table count as kNothing, as key 17 does for the rectification with
  // its 17 entries.
  const std::string text = take(view, key < view.keys.size() ? view.keys[key] : kNothing, value);
  return resultOf(noteCall("%sSetParam %u: %s", view.name, key, text.c_str()));
}

int32_t write(const std::optional<Map>& map, void* image) {
  // Nothing is written to the caller's picture while the map is missing.
  if (!map) return kBadCall;
  writeMap(*map, *static_cast<VImage*>(image));
  return 0;
}

int32_t end(void* handle) { return resultOf(noteCall("%sUnInit", of(handle).name)); }

int32_t destroy(void* handle) {
  // Has to come before the delete, since the name is read from the view.
  const bool works = noteCall("%sDestroy", of(handle).name);
  delete &of(handle);
  return resultOf(works);
}

// The middle of a picture, or all of it where no size is known.
VImage cropped(const VImage& image, DualCamSize size) {
  // A size that is larger than the picture cannot be cut out of it, so the whole picture is taken
  // then too.
  if (size.width < 2 || size.height < 2 || size.width > image.i32Width || size.height > image.i32Height) return image;
  // The offsets are rounded down to even numbers, which keeps color planes of half the size in
  // step: cutting 3000 from 4006 columns starts at 502, not 503.
  return imagePart(image, (image.i32Width - size.width) / 2 & ~1, (image.i32Height - size.height) / 2 & ~1, size.width,
                   size.height);
}

// T must be exactly the type that the caller's pointer stands for, as nothing converts it. This is
// why the callers below spell out 0.0f and uint8_t{1}.
template <class T>
int32_t answer(void* out, T value) {
  *static_cast<T*>(out) = value;
  return 0;
}

}  // namespace

int32_t RUDADualCamGetDepthSize(int32_t width, int32_t height, int32_t* depthWidth, int32_t* depthHeight, int32_t) {
  if (!noteCall("RUDADualCamGetDepthSize %dx%d", width, height)) return kForcedFailure;
  if (width < 1 || height < 1) return kBadCall;
  measureDepth(width, height, *depthWidth, *depthHeight);
  return 0;
}

DualCamVersion keloDualCamCaptureRectifyVersion() { return {1, 0, 0}; }
void* keloDualCamCaptureRectifyCreate() { return create("keloDualCamCaptureRectify", kRectifyKeys); }
int32_t keloDualCamCaptureRectifyInit(void* handle, const DualCamRectifyInitParam* param) {
  return init(handle, *param);
}
int32_t keloDualCamCaptureRectifySetParam(void* handle, const void* value, uint32_t key) {
  return set(handle, key, value);
}

int32_t keloDualCamCaptureRectifyProcess(void* handle) {
  View& view = of(handle);
  if (!noteCall("%sProcess", view.name)) return kForcedFailure;
  // The pair is required in the motion pass too, because the master's size decides that of the
  // reference map.
  if (!hasPixels(view.first) || !hasPixels(view.second)) return kBadCall;
  const VImage master = cropped(view.first, view.masterCrop);
  int32_t width, height;
  // One size for all maps, measured from the cropped master, so that master, slave and reference
  // can be compared pixel by pixel.
  measureDepth(master.i32Width, master.i32Height, width, height);
  // A motion pass adds the reference map and leaves the pair of an earlier pass in place.
  if (view.isMotion) {
    view.referenceMap = mapOf(view.reference, width, height);
  } else {
    view.firstMap = mapOf(master, width, height);
    view.secondMap = mapOf(cropped(view.second, view.slaveCrop), width, height);
  }
  return 0;
}

int32_t keloDualCamCaptureRectifyGetParam(void* handle, void* value, uint32_t key) {
  View& view = of(handle);
  if (!noteCall("%sGetParam %u", view.name, key)) return kForcedFailure;
  // Holds for all keys, numbers included: an ordinary Process has to come first, as a motion pass
  // alone does not make this map.
  if (!view.firstMap) return kBadCall;
  // Follows from the photo's width given to Init: 4000 columns give 2800, and an FB of 14000
  // below.
  const double focalLength = 0.7 * view.photo.width;
  switch (key) {
    // Both kinds of master image are the same map, and so are both kinds of slave image.
    case kGetRectifiedMasterImage:
    case kGetRectifiedMasterKpImage:
      return write(view.firstMap, value);
    case kGetRectifiedSlaveImage:
    case kGetRectifiedSlaveKpImage:
      return write(view.secondMap, value);
    case kGetRectifiedReferenceImage:
      return write(view.referenceMap, value);
    case kGetFocalLength:
      return answer(value, focalLength);
    case kGetRectifiedFB:
      return answer(value, 5 * focalLength);
    case kGetRectifiedMinDisparity:
      return answer(value, 0.0f);
    case kGetRectifiedMaxDisparity:
      return answer(value, static_cast<float>(findingOr("max disparity", kMostPixels)));
    case kGetRectifiedOisIsMatched:
    case kGetRectifiedGyroIsMatched:
      return answer(value, uint8_t{1});
    default: {
      // Width, height and format of four pictures, which are all alike here.
      const int32_t sizes[] = {view.firstMap->width, view.firstMap->height, kPixelGray};
      return answer(value, static_cast<uint32_t>(sizes[key % 3]));
    }
  }
}

int32_t keloDualCamCaptureRectifyUnInit(void* handle) { return end(handle); }
int32_t keloDualCamCaptureRectifyDestory(void* handle) { return destroy(handle); }

void* keloDualCamCaptureInvRectifyCreate() { return create("keloDualCamCaptureInvRectify", kInvRectifyKeys); }
int32_t keloDualCamCaptureInvRectifyInit(void* handle, const DualCamRectifyInitParam* param) {
  return init(handle, *param);
}
int32_t keloDualCamCaptureInvRectifySetParam(void* handle, const void* value, uint32_t key) {
  return set(handle, key, value);
}

int32_t keloDualCamCaptureInvRectifyProcess(void* handle) {
  View& view = of(handle);
  if (!noteCall("%sProcess", view.name)) return kForcedFailure;
  if (!hasPixels(view.first) || !hasPixels(view.second)) return kBadCall;
  // Nothing is cropped here: disparity and confidence are resized whole to the depth size given to
  // Init.
  view.firstMap = mapOf(view.first, view.depth.width, view.depth.height);
  view.secondMap = mapOf(view.second, view.depth.width, view.depth.height);
  return 0;
}

int32_t keloDualCamCaptureInvRectifyGetParam(void* handle, void* value, uint32_t key) {
  View& view = of(handle);
  if (!noteCall("%sGetParam %u", view.name, key)) return kForcedFailure;
  // Every key but that of the disparity gets the confidence. Before a Process both are missing,
  // and write refuses.
  return write(key == kGetInvRectifyOutputDisp ? view.firstMap : view.secondMap, value);
}

int32_t keloDualCamCaptureInvRectifyUnInit(void* handle) { return end(handle); }
int32_t keloDualCamCaptureInvRectifyDestroy(void* handle) { return destroy(handle); }
