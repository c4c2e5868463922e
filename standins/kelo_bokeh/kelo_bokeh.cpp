/*
 * Serves the VBokeh calls on a handle that is a Blur. Settings and images are gathered first, by
 * key and by input, as pointers into the caller's memory; VBokehPreprocess checks the frame and
 * the depth map, and only then does VBokehProcess build a scene and render it. Finding bright
 * spots is a separate path whose result stays in the Blur until it is asked for. Each of the main
 * calls is noted through noteCall, whose answer can make it fail.
 */
#include "phone/kelo_bokeh.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <map>
#include <memory>
#include <sstream>
#include <string>

#include "imagelib/base/point.h"
#include "imagelib/threads/frame_threads.h"
#include "standins/calls/calls.h"
#include "standins/kelo_bokeh/frame.h"
#include "standins/kelo_bokeh/render.h"

using namespace kelo;
using bokeh::BrightSpot;
using standins::kForcedFailure;
using standins::noteCall;

namespace {

constexpr int32_t kBadImage = 3, kNotReady = 6, kFailed = 2;

// Stays the caller's, and is read there whenever it is needed.
struct Value {
  // Nothing checks the type: T has to be what the caller passed for this key.
  template <class T>
  const T& as() const {
    return *static_cast<const T*>(place);
  }

  const void* place = nullptr;
  // VBokehDestroy compares this with the words made then, to notice values that changed in
  // between.
  std::string words = {};  // what it was when it came
};

struct Blur : standins::Living {
  // Zeros where the caller hasn't said.
  template <class T>
  T get(uint32_t key) const {
    // Reads through the caller's pointer at this moment, so a change made after VBokehSetParam
    // counts.
    const auto value = values.find(key);
    return value == values.end() ? T() : value->second.as<T>();
  }

  std::map<uint32_t, Value> values;   // by key
  std::map<uint32_t, VImage> images;  // by input
  bokeh::BrightSpots found;
  bool prepared = false;
};

// Copies the description but not the pixels: the planes still belong to the caller and have to
// last as long as the image is used.
VImage imageOf(const BokehImage& record) {
  VImage image = {.u32PixelArrayFormat = record.format, .i32Width = record.width, .i32Height = record.height};
  for (int i = 0; i < 4; ++i) {
    image.ppu8Plane[i] = record.planes[i].data;
    image.pi32Pitch[i] = static_cast<int32_t>(record.planes[i].stride);
  }
  return image;
}

template <class... Parts>
std::string textOf(const Parts&... parts) {
  std::ostringstream text;
  (text << ... << parts);
  return text.str();
}

// The key decides how the memory is read. A key whose value is not an int32_t needs a case of its
// own, or the default reads it as one.
std::string wordsOf(uint32_t key, const Value& value) {
  switch (key) {
    case VBOKEH_KEY_DUMP_PATH:
    case VBOKEH_KEY_DUMP_PREFIX:
    case VBOKEH_KEY_CONFIGPATH:
      // For these keys the pointer is the text itself, not the address of a pointer to it.
      return static_cast<const char*>(value.place);
    case VBOKEH_KEY_SPOT_DETECT_SCALE:
    case VBOKEH_KEY_RATIO_CONFIDENCE:
    case VBOKEH_KEY_RATIO_EXPAND_DEFOCUS:
    case VBOKEH_KEY_GRADIENT_BG:
    case VBOKEH_KEY_GRADIENT_FG:
    case VBOKEH_KEY_DOF_RATIO:
      return textOf(value.as<float>());
    case VBOKEH_KEY_IS_XDR_GAINMAP:
    case VBOKEH_KEY_BOKEH_NETINIT_ASYNC:
      // Widened to int, since a stream would write a uint8_t as a character.
      return textOf(int{value.as<uint8_t>()});
    case VBOKEH_KEY_MEM_POOL:
      return value.as<void*>() ? "pool" : "heap";
    case VBOKEH_KEY_FOCUS_POINT:
      return textOf(value.as<Pixel>().x, ' ', value.as<Pixel>().y);
    case VBOKEH_KEY_MATTINGBOX: {
      const auto& box = value.as<VRECT>();
      return textOf(box.left, ' ', box.top, ' ', box.right, ' ', box.bottom);
    }
    case VBOKEH_KEY_FACE_INFO: {
      const auto& faces = value.as<KeloFenxFaces>();
      if (faces.faceNum < 1) return "no faces";
      const int32_t* first = faces.faceRect;
      return textOf(faces.faceNum, " faces from ", first[0], ' ', first[1], ' ', first[2], ' ', first[3]);
    }
    case VBOKEH_KEY_DATA_BrightSpot:
    case VBOKEH_KEY_DATA_BokehShapeTemplate:
      // Only the size goes into the words, so VBokehDestroy compares that and not the bytes.
      return textOf(value.as<KeloFenxBufferData>().size, " bytes");
    default:
      return textOf(value.as<int32_t>());
  }
}

int32_t findSpots(Blur& blur) {
  // An input that wasn't set gets a new entry here, which the check below turns away. Adding the
  // second leaves the first reference valid, as a map doesn't move its entries.
  const VImage &frame = blur.images[VBOKEH_KEY_INPUT_FRAME_INPUT],
               &search = blur.images[VBOKEH_KEY_INPUT_DATA_SpotSearch];
  if (!hasPixels(search) || !search.ppu8Plane[0]) return kBadImage;
  const auto threshold = blur.get<int32_t>(VBOKEH_KEY_SPOT_THRESH_DAY);
  blur.found = bokeh::findBrightSpots(search, threshold, frame.i32Width, frame.i32Height);
  return 0;
}

// No exception leaves the library.
template <class Action>
int32_t run(Action&& action) {
  // Turns a std::exception, such as one for lack of memory, into kFailed for callers that only
  // know result codes.
  try {
    return action();
  } catch (const std::exception&) {
    return kFailed;
  }
}

}  // namespace

// The caller owns the handle and gives it back through VBokehDestroy.
void* VBokehCreate() { return noteCall("VBokehCreate") ? new Blur : nullptr; }

int32_t VBokehSetParam(void* handle, uint32_t key, const void* value) {
  // The caller's memory has to stay valid until VBokehDestroy, which reads it once more. Setting a
  // key again replaces both pointer and words.
  Value& kept = static_cast<Blur*>(handle)->values[key] = {value};
  kept.words = wordsOf(key, kept);
  return standins::resultOf(noteCall("VBokehSetParam 0x%x: %s", key, kept.words.c_str()));
}

int32_t VBokehSetInputData(void* handle, const BokehImage* image, uint32_t input) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehSetInputData 0x%x: %dx%d format %u", input, image->width, image->height, image->format))
    return kForcedFailure;
  blur.images[input] = imageOf(*image);
  // A new depth map calls for VBokehPreprocess again; other inputs leave the state as it is.
  blur.prepared = blur.prepared && input != VBOKEH_KEY_INPUT_DATA_DepthMask;
  return 0;
}

int32_t VBokehDetectHighSpot(void* handle) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehDetectHighSpot")) return kForcedFailure;
  return run([&] { return findSpots(blur); });
}

int32_t VBokehDetectHighSpot_16Bit(void* handle, int32_t width, int32_t height) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehDetectHighSpot_16Bit %dx%d", width, height)) return kForcedFailure;
  // Searches just as the other call does; width and height only go into the note.
  return run([&] { return findSpots(blur); });
}

int32_t VBokehPreprocess(void* handle) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehPreprocess")) return kForcedFailure;
  if (!bokeh::isServed(blur.images[VBOKEH_KEY_INPUT_FRAME_INPUT])) return kBadImage;
  const VImage& depth = blur.images[VBOKEH_KEY_INPUT_DATA_DepthMask];
  if (!hasPixels(depth) || !depth.ppu8Plane[0]) return kBadImage;
  blur.prepared = true;
  return 0;
}

int32_t VBokehProcess(void* handle, const BokehImage* output) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehProcess %dx%d format %u", output->width, output->height, output->format)) {
    std::memset(output->planes[0].data, 0, output->planes[0].stride);  // it had begun
    return kForcedFailure;
  }
  if (!blur.prepared) return kNotReady;
  // Settings that were never made come out as 0: the focus is then at 0, 0 and grain is off.
  const auto focus = blur.get<Pixel>(VBOKEH_KEY_FOCUS_POINT);
  bokeh::Scene scene = {.frame = blur.images[VBOKEH_KEY_INPUT_FRAME_INPUT],
                        .depth = blur.images[VBOKEH_KEY_INPUT_DATA_DepthMask],
                        .personMask = blur.images[VBOKEH_KEY_INPUT_DATA_SegMask],
                        .focusX = focus.x,
                        .focusY = focus.y,
                        .intensity = blur.get<int32_t>(VBOKEH_KEY_MAX_BLUR_RADIUS),
                        .sharpRange = blur.get<int32_t>(VBOKEH_KEY_DOF_RANGE),
                        .grain = blur.get<int32_t>(VBOKEH_KEY_NOISE_ENABLE) != 0};
  const VImage out = imageOf(*output);
  // The output has to be another buffer than the frame, with the same format and size, because
  // develop() reads both with one sample type and the same row numbers.
  if (!bokeh::isServed(out) || out.ppu8Plane[0] == scene.frame.ppu8Plane[0] ||
      out.u32PixelArrayFormat != scene.frame.u32PixelArrayFormat || out.i32Width != scene.frame.i32Width ||
      out.i32Height != scene.frame.i32Height)
    return kBadImage;
  return run([&] {
    const auto spots = blur.get<KeloFenxBufferData>(VBOKEH_KEY_DATA_BrightSpot);
    // The size is in bytes. A negative one counts as no spots, and an incomplete record at the end
    // is dropped.
    scene.spots.resize(std::max(spots.size, 0) / sizeof(BrightSpot));
    // Copied, so the caller's bytes needn't be aligned for BrightSpot; skipped when empty, as the
    // pointer may then be null.
    if (!scene.spots.empty()) std::memcpy(scene.spots.data(), spots.data, scene.spots.size() * sizeof(BrightSpot));
    const FrameThreads threads;
    bokeh::render(scene, out, threads);
    return 0;
  });
}

int32_t VBokehGetInnerParam(void* handle, uint32_t key, void* value) {
  // What is handed out below points into this result, so it is valid until the next search
  // replaces it or the handle is destroyed.
  auto& found = static_cast<Blur*>(handle)->found;
  if (!noteCall("VBokehGetInnerParam 0x%x", key)) return kForcedFailure;
  if (key == VBOKEH_KEY_OUTPUT_DATA_BrightSpot) {
    const auto size = static_cast<int32_t>(found.spots.size() * sizeof(BrightSpot));
    *static_cast<KeloFenxBufferData*>(value) = {reinterpret_cast<const uint8_t*>(found.spots.data()), size};
    return 0;
  }
  // Any other key gets the mask, as a gray image whose rows lie without gaps, and whether there
  // are spots at all.
  VImage image = {.u32PixelArrayFormat = kPixelGray, .i32Width = found.width, .i32Height = found.height};
  image.ppu8Plane[0] = found.mask.data();
  image.pi32Pitch[0] = found.width;
  *static_cast<BokehBrightImage*>(value) = {image, !found.spots.empty()};
  return 0;
}

int32_t VBokehDestroy(void* handle) {
  // Deletes the Blur on return, after its values have been compared.
  const std::unique_ptr<const Blur> blur(static_cast<Blur*>(handle));
  // A phone's may still read all of them now.
  for (const auto& [key, value] : blur->values)
    if (wordsOf(key, value) != value.words) (void)noteCall("VBokehDestroy: 0x%x has changed", key);
  (void)noteCall("VBokehDestroy");
  return 0;
}

int32_t VBokehSetDebugLevel(void*, int32_t) { return 0; }
int32_t VBokehAbort(void*) { return 0; }

const VVersion2* VBokehGetVersion() {
  // Static, so the pointer stays valid after the call and without any handle.
  static constexpr VVersion2 kVersion = {{1, 0, 0, 0}, "kelo_bokeh stand-in", ""};
  return &kVersion;
}
