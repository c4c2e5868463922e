#include "phone/kelo_bokeh.h"

#include <algorithm>
#include <cstring>
#include <exception>
#include <map>
#include <string>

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

struct Blur : standins::Living {
  std::map<uint32_t, int32_t> numbers;  // values of keys
  std::map<uint32_t, VImage> images;    // by input
  bokeh::Scene scene;
  bokeh::BrightSpots found;
  bool prepared = false;
};

VImage imageOf(const BokehImage& record) {
  VImage image = {.u32PixelArrayFormat = record.format, .i32Width = record.width, .i32Height = record.height};
  for (int i = 0; i < 4; ++i) {
    image.ppu8Plane[i] = record.planes[i].data;
    image.pi32Pitch[i] = static_cast<int32_t>(record.planes[i].stride);
  }
  return image;
}

template <class T>
T valueOf(const void* value) {
  T copy;
  std::memcpy(&copy, value, sizeof copy);
  return copy;
}

// Notes the value in words and keeps it where it counts.
bool take(Blur& blur, uint32_t key, const void* value) {
  switch (key) {
    case VBOKEH_KEY_DUMP_PATH:
    case VBOKEH_KEY_DUMP_PREFIX:
    case VBOKEH_KEY_CONFIGPATH:
      return noteCall("VBokehSetParam 0x%x: %s", key, static_cast<const char*>(value));
    case VBOKEH_KEY_SPOT_DETECT_SCALE:
    case VBOKEH_KEY_RATIO_CONFIDENCE:
    case VBOKEH_KEY_RATIO_EXPAND_DEFOCUS:
    case VBOKEH_KEY_GRADIENT_BG:
    case VBOKEH_KEY_GRADIENT_FG:
    case VBOKEH_KEY_DOF_RATIO:
      return noteCall("VBokehSetParam 0x%x: %g", key, static_cast<double>(valueOf<float>(value)));
    case VBOKEH_KEY_IS_XDR_GAINMAP:
    case VBOKEH_KEY_BOKEH_NETINIT_ASYNC:
      return noteCall("VBokehSetParam 0x%x: %d", key, valueOf<uint8_t>(value));
    case VBOKEH_KEY_MEM_POOL:
      return noteCall("VBokehSetParam 0x%x: %s", key, valueOf<void*>(value) ? "pool" : "heap");
    case VBOKEH_KEY_FOCUS_POINT:
      blur.scene.focusX = static_cast<const int32_t*>(value)[0];
      blur.scene.focusY = static_cast<const int32_t*>(value)[1];
      return noteCall("VBokehSetParam 0x%x: %d %d", key, blur.scene.focusX, blur.scene.focusY);
    case VBOKEH_KEY_MATTINGBOX: {
      const auto box = valueOf<VRECT>(value);
      return noteCall("VBokehSetParam 0x%x: %d %d %d %d", key, box.left, box.top, box.right, box.bottom);
    }
    case VBOKEH_KEY_FACE_INFO: {
      const auto faces = valueOf<KeloFenxFaces>(value);
      if (faces.faceNum < 1) return noteCall("VBokehSetParam 0x%x: no faces", key);
      const int32_t* first = faces.faceRect;
      return noteCall("VBokehSetParam 0x%x: %d faces from %d %d %d %d", key, faces.faceNum, first[0], first[1],
                      first[2], first[3]);
    }
    case VBOKEH_KEY_DATA_BrightSpot: {
      const auto data = valueOf<KeloFenxBufferData>(value);
      blur.scene.spots.resize(std::max(data.size, 0) / sizeof(BrightSpot));
      if (!blur.scene.spots.empty())
        std::memcpy(blur.scene.spots.data(), data.data, blur.scene.spots.size() * sizeof(BrightSpot));
      return noteCall("VBokehSetParam 0x%x: %d bytes", key, data.size);
    }
    case VBOKEH_KEY_DATA_BokehShapeTemplate:
      return noteCall("VBokehSetParam 0x%x: %d bytes", key, valueOf<KeloFenxBufferData>(value).size);
    default:
      blur.numbers[key] = valueOf<int32_t>(value);
      return noteCall("VBokehSetParam 0x%x: %d", key, blur.numbers[key]);
  }
}

int32_t findSpots(Blur& blur, int threshold) {
  const VImage &frame = blur.images[VBOKEH_KEY_INPUT_FRAME_INPUT],
               &search = blur.images[VBOKEH_KEY_INPUT_DATA_SpotSearch];
  if (!hasPixels(search) || !search.ppu8Plane[0]) return kBadImage;
  blur.found = bokeh::findBrightSpots(search, threshold, frame.i32Width, frame.i32Height);
  return 0;
}

// No exception leaves the library.
template <class Action>
int32_t run(Action&& action) {
  try {
    return action();
  } catch (const std::exception&) {
    return kFailed;
  }
}

}  // namespace

void* VBokehCreate() { return noteCall("VBokehCreate") ? new Blur : nullptr; }

int32_t VBokehSetParam(void* handle, uint32_t key, const void* value) {
  return take(*static_cast<Blur*>(handle), key, value) ? 0 : kForcedFailure;
}

int32_t VBokehSetInputData(void* handle, const BokehImage* image, uint32_t input) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehSetInputData 0x%x: %dx%d format %u", input, image->width, image->height, image->format))
    return kForcedFailure;
  blur.images[input] = imageOf(*image);
  blur.prepared = blur.prepared && input != VBOKEH_KEY_INPUT_DATA_DepthMask;
  return 0;
}

int32_t VBokehDetectHighSpot(void* handle) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehDetectHighSpot")) return kForcedFailure;
  return run([&] { return findSpots(blur, blur.numbers[VBOKEH_KEY_SPOT_THRESH_DAY]); });
}

int32_t VBokehDetectHighSpot_16Bit(void* handle, int32_t width, int32_t height) {
  auto& blur = *static_cast<Blur*>(handle);
  if (!noteCall("VBokehDetectHighSpot_16Bit %dx%d", width, height)) return kForcedFailure;
  return run([&] { return findSpots(blur, blur.numbers[VBOKEH_KEY_SPOT_THRESH_DAY]); });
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
  bokeh::Scene& scene = blur.scene;
  scene.frame = blur.images[VBOKEH_KEY_INPUT_FRAME_INPUT];
  scene.depth = blur.images[VBOKEH_KEY_INPUT_DATA_DepthMask];
  scene.personMask = blur.images[VBOKEH_KEY_INPUT_DATA_SegMask];
  scene.intensity = blur.numbers[VBOKEH_KEY_MAX_BLUR_RADIUS];
  scene.sharpRange = blur.numbers[VBOKEH_KEY_DOF_RANGE];
  scene.grain = blur.numbers[VBOKEH_KEY_NOISE_ENABLE] != 0;
  const VImage out = imageOf(*output);
  if (!bokeh::isServed(out) || out.ppu8Plane[0] == scene.frame.ppu8Plane[0] ||
      out.u32PixelArrayFormat != scene.frame.u32PixelArrayFormat || out.i32Width != scene.frame.i32Width ||
      out.i32Height != scene.frame.i32Height)
    return kBadImage;
  return run([&] {
    const FrameThreads threads;
    bokeh::render(scene, out, threads);
    return 0;
  });
}

int32_t VBokehGetInnerParam(void* handle, uint32_t key, void* value) {
  auto& found = static_cast<Blur*>(handle)->found;
  if (!noteCall("VBokehGetInnerParam 0x%x", key)) return kForcedFailure;
  if (key == VBOKEH_KEY_OUTPUT_DATA_BrightSpot) {
    const auto size = static_cast<int32_t>(found.spots.size() * sizeof(BrightSpot));
    *static_cast<KeloFenxBufferData*>(value) = {reinterpret_cast<const uint8_t*>(found.spots.data()), size};
    return 0;
  }
  VImage image = {.u32PixelArrayFormat = kPixelGray, .i32Width = found.width, .i32Height = found.height};
  image.ppu8Plane[0] = found.mask.data();
  image.pi32Pitch[0] = found.width;
  *static_cast<BokehBrightImage*>(value) = {image, !found.spots.empty()};
  return 0;
}

int32_t VBokehDestroy(void* handle) {
  (void)noteCall("VBokehDestroy");
  delete static_cast<Blur*>(handle);
  return 0;
}

int32_t VBokehSetDebugLevel(void*, int32_t) { return 0; }
int32_t VBokehAbort(void*) { return 0; }

const VVersion2* VBokehGetVersion() {
  static constexpr VVersion2 kVersion = {{1, 0, 0, 0}, "kelo_bokeh stand-in", ""};
  return &kVersion;
}
