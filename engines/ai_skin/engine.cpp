/*
 * Takes the faces of one NV21 frame through a skin network and keeps the retouched pictures. The
 * calls move stage_ forward under mutex_: parameters, prepare, process, finish; process does the
 * work of prepare if that was left out. Loading, running and unloading are background tasks, and
 * each waits for the one before or starts after its end, so they don't meet in texture_. Apart
 * from that, usersMutex guards the count of those who hold an engine and the links to whoever
 * remembers it, and a release waits until the count is zero.
 */
#include "engines/ai_skin/engine.h"

#include <algorithm>
#include <atomic>
#include <chrono>

#include "engines/ai_skin/texture/model_config.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/shared_word.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/color/format_transfer.h"
#include "imagelib/threads/probe_section.h"
#include "imagelib/warp/rotate.h"

using namespace kelo;

namespace {

// Indexed by the turn that a face was given, so the order has to follow the values of RotateType:
// a clockwise turn is undone by an anticlockwise one, while none and the half turn undo
// themselves.
constexpr RotateType kBackTurns[] = {kRotateNone, kRotateAntiClockwise, kRotateClockwise, kRotateFlipVertical};

bool isQuarterTurn(RotateType turn) { return turn == kRotateClockwise || turn == kRotateAntiClockwise; }

Status turned(const VImage& source, RotateType turn, OwnedImage& target) {
  // A quarter turn swaps the sides: 640 x 480 needs a target of 480 x 640.
  int width = source.i32Width, height = source.i32Height;
  if (isQuarterTurn(turn)) std::swap(width, height);
  const Status status = target.create(nullptr, width, height, source.u32PixelArrayFormat);
  return status.ok() ? turnImage({}, source, *target, turn) : status;
}

Status converted(const VImage& source, uint32_t format, OwnedImage& target) {
  const Status status = target.create(nullptr, source.i32Width, source.i32Height, format);
  return status.ok() ? convertImage(source, *target) : status;
}

template <class Task>
Background<Status> inBackground(const char* name, Task task) {
  // The name is kept as a bare pointer, so it has to outlive the task; the callers pass literals.
  // guarded() makes a Status of an exception, which whoever calls get() then receives.
  return Background<Status>([name, task] {
    const ProbeSection section(name);
    return guarded(task);
  });
}

Status checkFrame(const VImage& frame) {
  // Two different failures: NV21 without pixels is kMissing, any other format is kInvalid and is
  // logged.
  if (frame.u32PixelArrayFormat == kPixelNV21) return hasPixels(frame) ? Status() : Cause::kMissing;
  aiSkinLog.error("not support imgSrc no NV21 , pimgSrc->u32PixelArrayFormat=%d !! \n",
                  static_cast<int>(frame.u32PixelArrayFormat));
  return Cause::kInvalid;
}

// Of all engines: who uses and remembers which.
std::mutex usersMutex;
// Shared by all engines, hence notify_all: a release that is woken for another engine's sake looks
// at its own count and sleeps on.
std::condition_variable userLeft;

}  // namespace

namespace kelo {

// The address of the parameter is good enough, since the other constructor reads it at once and
// doesn't keep it.
AISkinUse::AISkinUse(AISkinEngine* engine) : AISkinUse(&engine) {}

AISkinUse::AISkinUse(AISkinEngine** callersPointer) {
  // Reading the pointer and counting the user happen under one lock. Otherwise a release could
  // slip in between and delete an engine that is about to be used.
  const std::lock_guard lock(usersMutex);
  engine_ = callersPointer ? loadShared(*callersPointer) : nullptr;
  if (engine_) ++engine_->users_;
}

AISkinUse::~AISkinUse() {
  if (!engine_) return;
  const std::lock_guard lock(usersMutex);
  // Once the lock is free after the last user has left, the engine may be deleted, so nothing may
  // touch engine_ from here on.
  --engine_->users_;
  userLeft.notify_all();
}

void releaseAISkin(AISkinEngine** callersPointer) {
  std::unique_lock lock(usersMutex);
  // The pointer is cleared first, so that no new user gets in through it while the old ones
  // finish. Of two releases through the same pointer, the second finds null and returns.
  AISkinEngine* engine = exchangeShared<AISkinEngine*>(*callersPointer, nullptr);
  if (!engine) return;
  // Before the wait, because waiting gives up the lock and the memory could otherwise still reach
  // an engine that is going.
  if (engine->memory_) *engine->memory_ = nullptr;
  // A thread that still holds an AISkinUse of this engine must not come here: it would wait for
  // itself.
  userLeft.wait(lock, [&] { return engine->users_ == 0; });
  // The destructor may wait long for a network. Under the lock it would hold up the users of all
  // other engines.
  lock.unlock();
  aiSkinLog.progress("AISkin keloAISkinReleaseEngine  pAIModelHandle addr = %p", static_cast<void*>(engine->texture_));
  delete engine;
}

void AISkinMemory::remember(AISkinEngine** callersPointer) {
  const std::lock_guard lock(usersMutex);
  // The link runs both ways, so the old engine must forget this memory, or its release would later
  // clear a pointer that belongs to another engine.
  if (engine_) engine_->memory_ = nullptr;
  callersPointer_ = callersPointer;
  engine_ = callersPointer ? loadShared(*callersPointer) : nullptr;
  if (!engine_) return;
  // An engine is remembered in one place at a time: the newest memory takes it over and the former
  // one becomes empty.
  if (engine_->memory_) *engine_->memory_ = nullptr;
  engine_->memory_ = &engine_;
}

void AISkinMemory::release() {
  {
    const std::lock_guard lock(usersMutex);
    if (!engine_) return;
    // Cleared only if it still holds this engine; the client may have put the next photo's engine
    // there in the meantime, and that one has to stay.
    replaceShared<AISkinEngine*>(*callersPointer_, engine_, nullptr);
  }
  // Outside the block, since releaseAISkin() takes the same mutex. If somebody else releases the
  // engine in between, engine_ has been set to null and nothing is left to do.
  releaseAISkin(&engine_);
}

}  // namespace kelo

AISkinEngine::~AISkinEngine() {
  // The tasks use this object and must end before its members go. running_ comes first, because
  // its task takes the result out of loading_, which nobody else may look at meanwhile.
  for (Background<Status>* task : {&running_, &loading_})
    if (task->valid()) task->wait();
  if (texture_) keloAISkinTextureDestroy(&texture_);
}

Status AISkinEngine::open() {
  texture_ = keloAISkinTextureCreate();
  aiSkinLog.progress("AISkin pAIModelHandle addr = %p", static_cast<void*>(texture_));
  return texture_ ? Status() : Cause::kUnsupported;
}

bool AISkinEngine::isEnabled() {
  const std::lock_guard lock(mutex_);
  return enabled_;
}

Status AISkinEngine::setParam(const AISkinParam& param, std::vector<Face> faces) {
  const std::lock_guard lock(mutex_);
  // Later than kNew the loading task may be reading the directory and the chosen faces without a
  // lock, so they can't be changed any more.
  if (stage_ != Stage::kNew) return Cause::kWrongState;
  aiSkinLog.progress("pParam->bAISkinEnabled    = %d", param.bAISkinEnabled);
  aiSkinLog.progress("pParam->isNeedImageTrans  = %d", param.isNeedImageTrans);
  aiSkinLog.progress("pParam->bRotateEnabled    = %d", param.bRotateEnabled);
  aiSkinLog.progress("pParam->runTimeDeviceType = %d", param.runTimeDeviceType);
  // This depends on whether open() got a texture handle; the parameter's own switch is only logged
  // here.
  enabled_ = texture_ != nullptr;
  turnsFaces_ = param.bRotateEnabled != 0;
  convertsColors_ = param.isNeedImageTrans != 0;
  modelDirectory_ = param.pszModelPath[0] ? param.pszModelPath[0] : "";
  aiSkinLog.progress("AISkin pParam->pszModelPath[%d]    = %s", 0, modelDirectory_.c_str());
  faces_ = std::move(faces);
  return {};
}

// Runs in the background without mutex_. It may read works_ because the list keeps its length and
// places until the network has ended.
Status AISkinEngine::loadNetworks() const {
  KELO_TIME_STAGE(aiSkinLog, "AISkin keloAISkinTextureInit");
  aiSkinLog.progress("AISkin Version: %s", keloAISkinTextureGetVersion()->name);
  aiSkinLog.progress("AISkin KELO_AISKIN_KEY_MODLE_STORE_DIR = %s", modelDirectory_.c_str());
  int32_t result = keloAISkinTextureSetParam(texture_, KELO_AISKIN_KEY_MODLE_STORE_DIR, modelDirectory_.c_str());
  if (result != kOk) {
    aiSkinLog.error("model KELO_AISKIN_KEY_MODLE_STORE_DIR path error = %d, path = %s!\n", result,
                    modelDirectory_.c_str());
    return aiSkinLog.failure("VConfigAISkinModel", Status(Cause::kInvalid));
  }
  for (const FaceWork& work : works_) {
    const uint32_t on = 1;
    // The keys of the network sizes have to follow one another in the order of netIndex(). Two
    // faces of the same size just set the same key twice.
    keloAISkinTextureSetParam(texture_, KELO_AISKIN_KEY_MODEL256_ENABLE + netIndex(work.place.netSize), &on);
  }
  result = keloAISkinTextureInit(texture_);
  if (result == kOk) return {};
  aiSkinLog.error("keloAISkinTextureInit error status = %d!\n", result);
  return aiSkinLog.failure("VConfigAISkinModel", Status(Cause::kFailed));
}

// The caller holds mutex_, which process() has already locked when it comes here and can't lock
// twice. An early failure leaves the stage at kNew, so the call may be repeated.
Status AISkinEngine::prepareLocked(const VImage& frame) {
  if (!enabled_) return Cause::kNoPixels;
  if (stage_ != Stage::kNew) return Cause::kWrongState;
  KELO_TIME_STAGE(aiSkinLog, "AISkin __VPreprocess");
  KELO_RETURN_IF_ERROR(checkFrame(frame));
  if (faces_.empty()) return Cause::kInvalid;
  frameWidth_ = frame.i32Width, frameHeight_ = frame.i32Height;
  AISkinModelSizes sizes = {};
  if (const int32_t result = keloAISkinTextureGetModelSize(modelDirectory_.c_str(), &sizes); result != 0) {
    aiSkinLog.error("keloAISkinTextureGetModelSize error status = %d!\n", result);
    sizes.count = kNetSizes;  // whoever loads the networks will say what is wrong
    for (int i = 0; i < kNetSizes; ++i) sizes.sizes[i] = netSize(i);
  }
  works_.clear();
  for (const NetFace& place :
       chooseFaces(faces_, frame.i32Width, frame.i32Height, {sizes.sizes, static_cast<size_t>(sizes.count)}))
    works_.push_back({place, {}, {}});
  // Without a usable face nothing is loaded, but the stage still moves on and the call succeeds;
  // process() is the one that reports it.
  if (!works_.empty()) {
    loading_ = inBackground("_syncConfigAISkinModel", [this] { return loadNetworks(); });
    aiSkinLog.progress("AISkin enable aiskin model init async !!\n");
  }
  stage_ = Stage::kPrepared;
  return {};
}

Status AISkinEngine::prepare(const VImage& frame) {
  const std::lock_guard lock(mutex_);
  return prepareLocked(frame);
}

Status AISkinEngine::makeInput(const VImage& frame, FaceWork& work) const {
  KELO_TIME_STAGE(aiSkinLog, "AISkin __VProcFaceByAISkin1");
  const auto& [face, rect, turn, size] = work.place;
  if (!convertsColors_) return Cause::kUnsupported;  // the network takes nothing but BGR
  aiSkinLog.progress("AISkin imgCrop pimgSrc->ppu8Plane[0]=%p, W=%d, H=%d, Pitch=%d \n", frame.ppu8Plane[0],
                     frame.i32Width, frame.i32Height, frame.pi32Pitch[0]);
  aiSkinLog.progress("AISkin imgCrop imgCrop.ppu8Plane[0]=%p, rtL=%d, rtR=%d, rtT=%d, rtB=%d \n",
                     imagePart(frame, rect).ppu8Plane[0], rect.left, rect.right, rect.top, rect.bottom);
  OwnedImage small, upright;
  Status status = makeFacePicture(nullptr, frame, rect, size, size, small);
  // The turned picture is swapped into small, so the conversion below takes the same variable
  // whether there was a turn or not.
  if (status.ok() && turnsFaces_ && turn != kRotateNone) {
    status = turned(*small, turn, upright);
    std::swap(small, upright);
  }
  return status.ok() ? converted(*small, kPixelBGR, work.input) : status;
}

Status AISkinEngine::runNetwork() {
  AISkinImageList inputs = {static_cast<int32_t>(works_.size()), {}};
  // The list takes over the image headers while the pixels stay in works_, which must therefore
  // live until the network is done. The order matters too: output i is later taken for face i.
  std::ranges::transform(works_, inputs.imgs, [](const FaceWork& work) { return *work.input; });
  const int32_t result = keloAISkinTextureProcess(texture_, &inputs, &outputs_, nullptr);
  if (result == kOk) return {};
  aiSkinLog.error("_VAISkinProcess_ext error status = %d", result);
  return aiSkinLog.failure("_VAISkinProcess_ext", Status(Cause::kFailed));
}

Status AISkinEngine::process(const VImage& frame) {
  const std::lock_guard lock(mutex_);
  if (!enabled_) return Cause::kNoPixels;
  // A second photo before finish() spoils the first as well: both this call and the finish() to
  // come return kWrongState.
  if (stage_ == Stage::kProcessed) stage_ = Stage::kSpoilt;
  if (stage_ > Stage::kPrepared) return Cause::kWrongState;
  // Guarded, so that even an exception gets to the next two lines and a waiting finish() is woken.
  Status status = guarded([&] { return stage_ == Stage::kNew ? prepareLocked(frame) : checkFrame(frame); });
  stage_ = Stage::kProcessed;  // whatever became of it: nobody has to wait any longer
  started_.notify_all();
  if (status.ok() && works_.empty()) status = aiSkinLog.allocationFailure(0);  // what clients know unclear faces by
  // The rectangles were chosen for a frame of the prepared size and might lie outside another one.
  if (status.ok() && (frame.i32Width != frameWidth_ || frame.i32Height != frameHeight_)) status = Cause::kInvalid;
  // After a failure running_ stays empty, by which finish() knows that there is nothing to wait
  // for.
  for (size_t i = 0; i < works_.size() && status.ok(); ++i) status = makeInput(frame, works_[i]);
  KELO_RETURN_IF_ERROR(status);
  running_ = inBackground("_aiskinAddTask", [this] {
    // The loading is awaited here and not in the client's call, so the inputs are made while the
    // networks still load.
    const Status loaded = loading_.get();
    return loaded.ok() ? runNetwork() : loaded;
  });
  return {};
}

Status AISkinEngine::takeResult(const VImage& output, FaceWork& work) const {
  KELO_TIME_STAGE(aiSkinLog, "AISkin __VProcFaceByAISkin2");
  OwnedImage nv21, back;
  Status status = converted(output, kPixelNV21, nv21);
  // A face that went in turned clockwise comes back anticlockwise, so that the skin lies as the
  // frame does.
  const RotateType turn = kBackTurns[work.place.turn];
  if (status.ok() && turnsFaces_ && turn != kRotateNone) {
    status = turned(*nv21, turn, back);
    std::swap(nv21, back);
  }
  if (status.ok()) std::swap(work.skin, nv21);
  return status;
}

Status AISkinEngine::finish() {
  constexpr const char* kCall = "keloAISkinSyncState";
  aiSkinLog.progress("AISkin call %s", kCall);
  return runCall(kCall, [this] { return takeResults(); });
}

Status AISkinEngine::takeResults() {
  constexpr std::chrono::seconds kLongestWait(1);  // for a process() that is still to come
  std::unique_lock lock(mutex_);
  // No faces have been chosen, so no network is on its way and waiting would be in vain.
  if (!enabled_ || works_.empty()) return Cause::kNoPixels;
  // By this clock, since older phones can't wait by another.
  const auto end = std::chrono::system_clock::now() + kLongestWait;
  // The wait gives up mutex_, without which process() could not get in. After a timeout the stage
  // is still kPrepared, and the check below returns kWrongState.
  if (!started_.wait_until(lock, end, [this] { return stage_ >= Stage::kProcessed; }))
    aiSkinLog.error("keloAISkinSyncState Invalid Time !!! \n");
  // Turns away a spoilt engine, a second finish() and a process() that failed before it started
  // the network.
  if (stage_ != Stage::kProcessed || !running_.valid()) return Cause::kWrongState;
  stage_ = Stage::kFinished;
  const Status status = guarded([this] {
    aiSkinLog.progress("vthreadpool_sync_task AIProc  start !!! \n");
    const Status ended = running_.get();
    aiSkinLog.progress("vthreadpool_sync_task AIProc  end   !!! \n");
    KELO_RETURN_IF_ERROR(ended);
    // The outputs belong to the texture engine, so they are converted into pictures of our own
    // before the unloading starts.
    for (size_t i = 0; i < works_.size(); ++i) KELO_RETURN_IF_ERROR(takeResult(outputs_.imgs[i], works_[i]));
    return Status();
  });
  // One face that fails takes the others with it: results() is then empty rather than incomplete.
  if (!status.ok()) works_.clear();
  const Status unloading = guarded([this] {
    // running_ has given up its result and is free again. Kept there, the unloading is waited for
    // by the destructor and not by the client.
    running_ = inBackground("_AISkinUninitTask", [this] {
      keloAISkinTextureUninit(texture_);
      return Status();
    });
    return Status();
  });
  if (!unloading.ok()) aiSkinLog.failure("_AISkinUninitTask", unloading);  // the networks go with the engine
  return status;
}

std::vector<RetouchedFace> AISkinEngine::results() const {
  std::vector<RetouchedFace> results;
  // No lock is taken here, so this must not run beside the other calls, but after finish() has
  // returned.
  if (stage_ == Stage::kFinished)
    for (const FaceWork& work : works_) results.push_back({work.place.face, work.place.rect, *work.skin, true});
  return results;
}
