/*
 * Puts a Fenx handle behind four C-style calls that are driven by a configuration file and JSON
 * text. Init reads the file, creates and initialises the inner handle from it, and hands out an
 * object that owns both the settings and that handle. Each process call builds new parameters from
 * the image slots, the stored settings and the JSON for the inner handle. Uninit ends the object's
 * life, so the handle can't be used after it. Past the argument checks, init, process and the
 * schema reader run inside guarded, whose status becomes the result code.
 */
#include "kelo/fenx_agtool.h"

#include <algorithm>
#include <cstring>
#include <memory>

#include "fenx/agtool/agtool_config.h"
#include "fenx/agtool/agtool_json_parser.h"
#include "fenx/agtool/json_schema.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "imagelib/base/exception_guard.h"
#include "phone/oqe.h"

namespace kelo {
namespace {

constexpr int64_t kLongestConfig = 16384;
constexpr size_t kLongestJson = 65536;
constexpr int32_t kLongestSchema = 1048576;

// Success is a byte count of at least 1, so failures are negated to stay apart from it.
constexpr int32_t kSchemaBadSize = -kFenxBadArgument;
constexpr int32_t kSchemaBufferTooSmall = -kFenxFileTooLarge;
constexpr int32_t kSchemaMissing = -kFenxFileNotOpened;

struct AGToolImpl {
  AGToolSettings settings;
  void* inner = nullptr;
  // An init that fails after keloFenxCreate gives the inner handle back through this destructor.
  ~AGToolImpl() {
    if (inner) keloFenxDestroy(inner);
  }
};

// The pointer leads into text, so the string has to outlive it unchanged.
const char* orNull(const std::string& text) { return text.empty() ? nullptr : text.c_str(); }

Status readSettings(const char* path, AGToolSettings& settings) {
  const int64_t size = oqe::FileOps::size(path);
  // The size is clamped before the allocation, since it can be negative or huge: -1 gives 0 bytes
  // and 20000 gives 16384. The check below refuses both before anything is read, so a longer file
  // is refused and not cut short.
  std::string text(static_cast<size_t>(std::clamp<int64_t>(size, 0, kLongestConfig)), '\0');
  if (size < 0 || size > kLongestConfig || oqe::FileOps::read(path, text.data(), size) != 0) {
    FENX_LOG(Error, "AGToolInit: cannot read confPath=%s", path);
    return kFileNotOpened;
  }
  const auto parsed = parseAGToolConfig(text);
  if (!parsed) {
    FENX_LOG(Error, "AGToolInit: no <{gtr,depth,bokeh,aiRefine}ConfPath/makeupBaseDir> in %s", path);
    return Cause::kInvalid;
  }
  settings = *parsed;
  FENX_LOG(Info, "AGToolInit: confPath=%s -> gtr='%s' depth='%s' bokeh='%s' aiRefine='%s' makeupBaseDir='%s'", path,
           settings.gtrConfPath.c_str(), settings.depthConfPath.c_str(), settings.bokehConfPath.c_str(),
           settings.aiRefineConfPath.c_str(), settings.makeupBaseDir.c_str());
  const auto& [min, mid, max, sup] = settings.faceTiers;
  FENX_LOG(Info, "AGToolInit: faceTypeConfig Min{%d,%d,%d} Mid{%d,%d,%d} Max{%d,%d,%d} Sup{%d,%d,%d}", min.minSize,
           min.minWid, min.minHei, mid.minSize, mid.minWid, mid.minHei, max.minSize, max.minWid, max.minHei,
           sup.minSize, sup.minWid, sup.minHei);
  return {};
}

Status init(AGToolImpl& tool, const AGToolConfig& config) {
  // Has to come first, because the paths in param point into tool.settings.
  KELO_RETURN_IF_ERROR(readSettings(config.confPath, tool.settings));
  KeloFenxCreateParam param = {};
  param.memAllocator = config.memAllocator;
  param.gtrConfPath = orNull(tool.settings.gtrConfPath);
  param.depthConfPath = orNull(tool.settings.depthConfPath);
  param.bokehConfPath = orNull(tool.settings.bokehConfPath);
  param.aiRefineConfPath = orNull(tool.settings.aiRefineConfPath);
  param.dumpPath = config.dumpPath;
  param.dumpPrefix = config.dumpPrefix;
  param.cpuMask = config.cpuMask;
  param.logLevel = config.logLevel;
  param.bokehMode = config.usage;
  param.ability = config.ability;
  param.reserved = config.reserved;
  // Stored in tool at once, so that a failing keloFenxInit still leaves the handle to the
  // destructor.
  tool.inner = keloFenxCreate(&param);
  if (!tool.inner) {
    FENX_LOG(Error, "AGToolInit: keloFenxCreate failed");
    return Cause::kFailed;
  }
  const KeloFenxInitParam initParam = {};
  const int32_t result = keloFenxInit(tool.inner, &initParam);
  if (result != kFenxOk)
    FENX_LOG(Error, "AGToolInit: keloFenxInit failed ret=%d", result);
  else
    FENX_LOG(Info, "AGToolInit OK handle=%p inner=%p ability=0x%x usage=%d", static_cast<void*>(&tool), tool.inner,
             config.ability, config.usage);
  return Status::ofLibrary(result);
}

// Both sides have to be at least 1, so a zeroed slot counts as absent, and so does one of 300x0.
bool slotPresent(const VImageF& image) { return image.width >= 1 && image.height >= 1; }

Status process(const AGToolImpl& tool, const VImageF* images, std::string_view json) {
  KeloFenxProcParam param = {};
  param.srcImg = images[kAGToolIn];
  param.dstImg = images[kAGToolOut];
  // Both companion slots are read on each call, so the caller's array has to include them even
  // when they are empty.
  const bool hasIn = slotPresent(images[kAGToolCompanionIn]), hasOut = slotPresent(images[kAGToolCompanionOut]);
  if (hasIn) param.companionIn = images[kAGToolCompanionIn];
  if (hasOut) param.companionOut = images[kAGToolCompanionOut];
  if (hasIn || hasOut)
    param.companionType = param.srcImg.colorSpace == kFenxColorSpaceHDR ? kFenxCompanionSDR : kFenxCompanionPair;

  AGToolParamBlock block;
  block.makeupBaseDir = tool.settings.makeupBaseDir;
  block.faceTiers = tool.settings.faceTiers;
  parseAndApply(json, param, block);
  // param.bokehParams stays null until parseAndApply sets it, so the depth slot can't be taken
  // over earlier. Without bokeh settings it is ignored.
  if (param.bokehParams && slotPresent(images[kAGToolDepth])) block.bokeh.depthData = images[kAGToolDepth];

  const int32_t result = keloFenxProcess(tool.inner, &param);
  if (result != kFenxOk) FENX_LOG(Error, "AGToolProcess: keloFenxProcess failed ret=%d", result);
  return Status::ofLibrary(result);
}

}  // namespace

// A null buffer asks for the size needed, whatever size says. A file of 8 bytes needs 9 with the
// NUL: a buffer of 8 gets kSchemaBufferTooSmall, one of 9 gets the text and the result 9.
int32_t readJsonSchema(const char* path, char* buffer, int32_t size) {
  const int64_t length = oqe::FileOps::size(path);
  if (length < 0) {
    FENX_LOG(Error, "AGToolGetJsonSchema: fopen(%s) failed", path);
    return kSchemaMissing;
  }
  // The limit also keeps length + 1 within int32_t.
  if (length > kLongestSchema) {
    FENX_LOG(Error, "AGToolGetJsonSchema: implausible size %ld for %s", static_cast<long>(length), path);
    return kSchemaMissing;
  }
  const auto needed = static_cast<int32_t>(length + 1);
  if (!buffer) return needed;
  if (size < 1) {
    FENX_LOG(Error, "AGToolGetJsonSchema: invalid bufSize=%d", size);
    return kSchemaBadSize;
  }
  if (size < needed) {
    FENX_LOG(Error, "AGToolGetJsonSchema: bufSize=%d < required=%d", size, needed);
    return kSchemaBufferTooSmall;
  }
  if (oqe::FileOps::read(path, buffer, length) != 0) return kSchemaMissing;
  buffer[length] = '\0';
  FENX_LOG(Info, "AGToolGetJsonSchema OK %s -> %d bytes (incl. NUL)", path, needed);
  return needed;
}

}  // namespace kelo

using namespace kelo;

// *outHandle is cleared before cfg is looked at and set only once init has succeeded, so a failure
// leaves null there.
int32_t keloFenxAGToolInit(void** outHandle, const AGToolConfig* cfg) {
  FENX_CHECK_OR_RETURN(outHandle != nullptr, kFenxBadArgument);
  *outHandle = nullptr;
  FENX_CHECK_OR_RETURN(cfg != nullptr, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(cfg->confPath != nullptr, kFenxBadArgument);
  const auto create = [&] {
    auto tool = std::make_unique<AGToolImpl>();
    const Status status = init(*tool, *cfg);
    if (status.ok()) *outHandle = tool.release();
    return status;
  };
  return fenxResultOf(guarded(create, logException));
}

int32_t keloFenxAGToolProcess(void* handle, const VImageF* images, const char* json) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxBadArgument);
  FENX_CHECK_OR_RETURN(images != nullptr, kFenxBadArgument);
  const VImageF &inImg = images[kAGToolIn], &outImg = images[kAGToolOut];
  FENX_CHECK_OR_RETURN(slotPresent(inImg), kFenxBadArgument);
  FENX_CHECK_OR_RETURN(slotPresent(outImg), kFenxBadArgument);
  // Counts to one past the limit at most, which is enough to tell 65536 bytes, still accepted,
  // from 65537. Null counts as empty text.
  const size_t length = json ? strnlen(json, kLongestJson + 1) : 0;
  if (length > kLongestJson) {
    FENX_LOG(Error, "AGToolProcess: jsonParams too long (>%zu bytes)", kLongestJson);
    return kFenxBadArgument;
  }
  const auto run = [&] { return process(*static_cast<AGToolImpl*>(handle), images, {json ? json : "", length}); };
  return fenxResultOf(guarded(run, logException));
}

int32_t keloFenxAGToolUninit(void* handle) {
  FENX_CHECK_OR_RETURN(handle != nullptr, kFenxBadArgument);
  // Takes ownership, so the object and its inner handle are gone afterwards even when
  // keloFenxUninit reports an error. The destructor calls keloFenxDestroy after it.
  const std::unique_ptr<AGToolImpl> tool(static_cast<AGToolImpl*>(handle));
  const int32_t result = keloFenxUninit(tool->inner);
  if (result != kFenxOk) FENX_LOG(Warning, "AGToolUninit: keloFenxUninit ret=%d", result);
  FENX_LOG(Info, "AGToolUninit OK handle=%p", handle);
  return result;
}

int32_t keloFenxAGToolGetJsonSchema(char* buffer, int32_t size) {
  int32_t result = 0;
  const auto read = [&]() -> Status {
    // guarded hands back a Status alone, so the byte count leaves through result.
    result = readJsonSchema(KELO_TOOL_SCHEMA, buffer, size);
    return {};
  };
  const Status status = guarded(read, logException);
  return status.ok() ? result : -fenxResultOf(status);
}
