/*
 * Retouches square face pictures with the networks of a model directory, behind a handle that
 * callers create, set up, initialise, use and destroy in that order. Setting parameters just notes
 * the directory and the sizes wanted; initialising reads the description and loads the networks;
 * processing sends each picture to the network of its width. The handle owns the networks and the
 * pixels of the results. It has no lock, so calls on one handle must not overlap.
 */
#include <algorithm>
#include <array>
#include <charconv>
#include <cstring>
#include <new>
#include <utility>

#include "engines/ai_skin/texture/network.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/property.h"
#include "imagelib/base/raw_dump.h"
#include "imagelib/base/result.h"
#include "kelo/ai_skin_texture.h"
#include "phone/zorp.h"

using namespace kelo;

namespace {

constexpr int32_t kNotLoaded = 1, kRefused = 2, kNetworkFailed = 5;
constexpr const char* kRequiredVersion = "1.0.10";

// Compares numbers between dots; a missing one counts as 0.
bool isAtLeast(std::string_view version, std::string_view required) {
  // Compares as numbers, so 1.0.9 is older than 1.0.10, and 1.1 is newer. The required version
  // sets the number of rounds: further parts of the other one don't matter.
  while (!required.empty()) {
    const auto next = [](std::string_view& text) {
      int number = 0;
      std::from_chars(text.data(), text.data() + text.size(), number);
      const size_t dot = text.find('.');
      text = dot == std::string_view::npos ? std::string_view() : text.substr(dot + 1);
      return number;
    };
    const int has = next(version), needs = next(required);
    if (has != needs) return has > needs;
  }
  return true;
}

// BGR without gaps between the rows, whose length may be left out.
bool isNetPicture(const VImage& image) {
  const int pitch = image.pi32Pitch[0];
  // The size check also protects an index: retouch() looks up its network by netIndex(), which is
  // -1 for other sizes.
  return image.ppu8Plane[0] && image.u32PixelArrayFormat == kPixelBGR && image.i32Width == image.i32Height &&
         netIndex(image.i32Width) >= 0 && (pitch == 0 || pitch == 3 * image.i32Width);
}

void dump(const VImage& picture, const std::string& base) {
  const std::string path = dumpRaw(picture, base);
  if (!path.empty()) textureLog.progress("_imgSaveRawToFile = %s\n", path.c_str());
}

// The operation's own code, or another one when it was cut short.
template <class Operation>
int32_t codeOf(int32_t cutShort, Operation&& operation) {
  // Stands when `operation` throws, for then the assignment below isn't completed.
  int32_t code = cutShort;
  (void)guarded([&] {
    code = operation();
    return Status();
  });
  return code;
}

}  // namespace

struct AISkinTextureHandle {
  std::string modelDirectory = "/vendor/camera3rd/ozk";
  // By netIndex(), and off at first. With none switched on, initialising can succeed without a
  // network, and processing a picture then fails.
  std::array<bool, kNetSizes> enabled = {};
  std::string dumpBase;  // empty when dumps are off

  bool initialised = false;
  bool needsOtherRuntime = false;
  std::array<std::unique_ptr<SkinNetwork>, kNetSizes> networks;
  // One for each place in the image list; the memory is kept for the next call.
  std::array<std::vector<uint8_t>, AISKIN_MAX_FACES> results;

  int32_t load();
  int32_t retouch(const VImage& picture, int index, VImage& result);
};

int32_t AISkinTextureHandle::load() {
  const std::optional<ModelConfig> config = readModelConfig(modelDirectory);
  if (!config) {
    textureLog.error("AISkin model configure parse has some error!\n");
    return kRefused;
  }
  needsOtherRuntime = config->needsOtherRuntime;
  for (int i = 0; i < kNetSizes; ++i) {
    // A size that is wanted but not described is passed over without an error; it comes to light
    // when a picture of that size arrives.
    if (!enabled[i] || !config->nets[i]) continue;
    networks[i] = SkinNetwork::load(*config->nets[i], netSize(i), config->device, config->power);
    if (networks[i]) continue;
    textureLog.error(
        "AISkin Init OutOfMemory or                 Some NPU-related errors for model%d or Model file not found "
        "[%s]!\n",
        netSize(i), config->nets[i]->path.c_str());
    return kNotLoaded;
  }
  return kOk;
}

int32_t AISkinTextureHandle::retouch(const VImage& picture, int index, VImage& result) {
  SkinNetwork* network = networks[netIndex(picture.i32Width)].get();
  if (!network || needsOtherRuntime) {
    textureLog.error(network ? "ForwardProc_brisal handle or pdata error\n" : "[ERROR] input parameter error!\n");
    return kNetworkFailed;
  }
  std::vector<uint8_t>& pixels = results[index];
  pixels.resize(static_cast<size_t>(3) * picture.i32Width * picture.i32Height);
  if (!network->run(picture.ppu8Plane[0], pixels.data()).ok()) return kNetworkFailed;
  // Takes over size and format, but not the pitch, which may be 0 in the input. The pixels belong
  // to the handle: they last until the same place is processed again, or the handle is
  // uninitialised or destroyed.
  result = picture;
  result.ppu8Plane[0] = pixels.data();
  result.pi32Pitch[0] = 3 * picture.i32Width;
  if (dumpBase.empty()) return kOk;
  dump(picture, dumpBase + "_" + std::to_string(index) + "_in");
  dump(network->rawOutput(), dumpBase + "_0_zorpout");
  dump(result, dumpBase + "_" + std::to_string(index) + "_outSoftenDespty");
  return kOk;
}

const FBVersionInfo* keloAISkinTextureGetVersion() {
  static constexpr FBVersionInfo kVersion = {1,
                                             0,
                                             30701,
                                             0,
                                             "KELO_AISKINTEXTURE_OQE: V1.0.30701",
                                             "KELO_AISKINTEXTURE_OQE: Compiled on Aug  2 2023 @ 17:55:52"};
  return &kVersion;
}

int32_t keloAISkinTextureGetModelSize(const char* modelDir, AISkinModelSizes* sizes) {
  if (!modelDir || !sizes) return -1;
  sizes->count = 0;
  return codeOf(-1, [=] {
    const std::optional<std::vector<int>> found = readModelSizes(modelDir);
    if (!found) return -1;
    sizes->count = static_cast<int32_t>(found->size());
    std::ranges::copy(*found, sizes->sizes);
    return 0;
  });
}

AISkinTextureHandle* keloAISkinTextureCreate() {
  const char* version = zorpGetVersion();
  if (!version || !isAtLeast(version, kRequiredVersion)) {
    textureLog.error(
        "AISkin Required minimum ZORP version is %s, and currently sysetm's ZORP version is %s, Please update "
        "zorp library to new version!\n",
        kRequiredVersion, version ? version : "unknown");
    return nullptr;
  }
  // Declared outside the guarded part: if that is cut short after the handle was made, the handle
  // is deleted on return.
  std::unique_ptr<AISkinTextureHandle> handle;
  const Status status = guarded([&] {
    handle = std::make_unique<AISkinTextureHandle>();
    if (intProperty("camera.ozk.aiskin.in.dump", 0) != 1) return Status();
    handle->dumpBase = newDumpBase("/data/misc/camera/AI_SKIN");
    textureLog.progress("%s = %s\n", "vgetBasePath", handle->dumpBase.c_str());
    return Status();
  });
  return status.ok() ? handle.release() : nullptr;
}

int32_t keloAISkinTextureSetParam(AISkinTextureHandle* handle, int32_t id, const void* value) {
  constexpr size_t kShortest = 5, kLongest = 1023;
  if (!handle || !value) return kRefused;
  if (id == KELO_AISKIN_KEY_MODLE_STORE_DIR) {
    const auto* text = static_cast<const char*>(value);
    // Looks at 1024 characters at most, so a longer text isn't walked to its end; 1024 is already
    // too long.
    const size_t length = strnlen(text, kLongest + 1);
    if (length < kShortest || length > kLongest) return kRefused;
    return codeOf(kRefused, [=] {
      handle->modelDirectory = text;
      return kOk;
    });
  } else if (id >= KELO_AISKIN_KEY_MODEL256_ENABLE && id <= KELO_AISKIN_KEY_MODEL1024_ENABLE) {
    // The ids of the sizes follow one another, so the distance from the first is the index. A
    // change after initialising loads nothing until the handle is uninitialised and initialised
    // again.
    const uint32_t enabled = *static_cast<const uint32_t*>(value);
    if (enabled > 1) return kRefused;
    handle->enabled[id - KELO_AISKIN_KEY_MODEL256_ENABLE] = enabled == 1;
  }
  // Ids of neither kind are ignored, and answered as if they had been taken.
  return kOk;
}

int32_t keloAISkinTextureInit(AISkinTextureHandle* handle) {
  if (!handle) return kRefused;
  if (handle->initialised) return kOk;
  // Tells an exception in load() from its own codes; the caller gets kNotLoaded for it.
  constexpr int32_t kNoMemory = -1;
  int32_t result = codeOf(kNoMemory, [=] { return handle->load(); });
  handle->initialised = result == kOk;
  if (handle->initialised) return result;
  if (result == kNoMemory) {
    textureLog.error("AISkin Init OutOfMemory!\n");
    result = kNotLoaded;
  }
  textureLog.error("AISkin Init Faild!\n");
  // Drops the networks that were loaded before the one that failed, so another try starts from
  // none.
  handle->networks = {};
  return result;
}

int32_t keloAISkinTextureProcess(AISkinTextureHandle* handle, const AISkinImageList* inputImgList,
                                 AISkinImageList* imgAISkinList, AISkinImageList* imgDespotList) {
  const auto refuse = [](const char* why) {
    textureLog.error("[ERROR] %s!\n", why);
    return kRefused;
  };
  if (!handle || !inputImgList) return refuse("input handle or images list pointer is null");
  const int count = inputImgList->imgsNum;
  // The count has to be checked first, for all_of() reads as many pictures as it says.
  if (count < 0 || count > AISKIN_MAX_FACES ||
      !std::all_of(inputImgList->imgs, inputImgList->imgs + count, isNetPicture))
    return refuse("input images list parameter error");
  if (!handle->initialised) return refuse("The aiskin handle has not been initialized");
  if (!imgAISkinList) return refuse("input result images list pointrt must be null");
  *imgAISkinList = {};
  if (imgDespotList) *imgDespotList = {};
  // Says how many were asked for, even if one fails: the pictures before it are filled then, and
  // those after it stay empty.
  imgAISkinList->imgsNum = count;
  for (int i = 0; i < count; ++i) {
    const auto retouch = [&] { return handle->retouch(inputImgList->imgs[i], i, imgAISkinList->imgs[i]); };
    if (const int32_t result = codeOf(kNetworkFailed, retouch); result != kOk) return result;
  }
  return kOk;
}

int32_t keloAISkinTextureUninit(AISkinTextureHandle* handle) {
  if (!handle) return kRefused;
  // A size whose network was loaded is also switched off, so the caller has to enable it again
  // before the next start.
  for (int i = 0; i < kNetSizes; ++i)
    if (std::exchange(handle->networks[i], nullptr)) handle->enabled[i] = false;
  handle->results = {};
  handle->initialised = false;
  return kOk;
}

int32_t keloAISkinTextureDestroy(AISkinTextureHandle** handleRef) {
  if (!handleRef || !*handleRef) return kRefused;
  // The caller's pointer is null before the deletion, so a second call with it is refused.
  delete std::exchange(*handleRef, nullptr);
  return kOk;
}
