#include "engines/ai_skin/engine.h"

#include <algorithm>
#include <chrono>

#include "imagelib/warp/rotate.h"
#include "kelo/color.h"
#include "kelo/resize.h"

using namespace kelo;

namespace {

constexpr RotateType kBackTurns[] = {kRotateNone, kRotateAntiClockwise, kRotateClockwise, kRotateFlipVertical};

bool isQuarterTurn(RotateType turn) { return turn == kRotateClockwise || turn == kRotateAntiClockwise; }

Status turned(const VImage& source, RotateType turn, OwnedImage& target) {
  int width = source.i32Width, height = source.i32Height;
  if (isQuarterTurn(turn)) std::swap(width, height);
  const Status status = target.create(nullptr, width, height, source.u32PixelArrayFormat);
  return status.ok() ? turnImage({}, source, *target, turn) : status;
}

Status converted(const VImage& source, uint32_t format, OwnedImage& target) {
  const Status status = target.create(nullptr, source.i32Width, source.i32Height, format);
  return status.ok() ? statusOf(VImgFmtTransfer(&source, target.get())) : status;
}

}  // namespace

AISkinEngine::~AISkinEngine() {
  const std::lock_guard lock(mutex_);
  for (std::future<Status>* task : {&running_, &loading_})
    if (task->valid()) task->wait();
  if (texture_) keloAISkinTextureDestroy(&texture_);
}

Status AISkinEngine::open() {
  texture_ = keloAISkinTextureCreate();
  return texture_ ? Status() : Cause::kUnsupported;
}

Status AISkinEngine::setParam(const AISkinParam& param, std::vector<Face> faces) {
  const std::lock_guard lock(mutex_);
  if (isPrepared_) return Cause::kWrongState;
  enabled_ = true;
  turnsFaces_ = param.bRotateEnabled != 0;
  convertsColors_ = param.isNeedImageTrans != 0;
  modelDirectory_ = param.pszModelPath[0] ? param.pszModelPath[0] : "";
  faces_ = std::move(faces);
  return {};
}

Status AISkinEngine::loadNetworks() const {
  bool isSet = keloAISkinTextureSetParam(texture_, KELO_AISKIN_KEY_MODLE_STORE_DIR, modelDirectory_.c_str()) == kOk;
  for (const FaceWork& work : works_) {
    const uint32_t on = 1;
    const int id = KELO_AISKIN_KEY_MODEL256_ENABLE + work.place.netSize / 256 - 1;
    isSet = isSet && keloAISkinTextureSetParam(texture_, id, &on) == kOk;
  }
  if (!isSet || keloAISkinTextureInit(texture_) != kOk)
    return aiSkinLog.failure("VConfigAISkinModel", Status(Cause::kFailed));
  return {};
}

Status AISkinEngine::prepareLocked(const VImage& frame) {
  if (!enabled_ || !texture_) return Cause::kNoPixels;
  if (isPrepared_) return Cause::kWrongState;
  isPrepared_ = true;
  AISkinModelSizes sizes = {};
  if (keloAISkinTextureGetModelSize(modelDirectory_.c_str(), &sizes) != 0) return Cause::kInvalid;
  for (const NetFace& place :
       chooseFaces(faces_, frame.i32Width, frame.i32Height, {sizes.sizes, static_cast<size_t>(sizes.count)}))
    works_.push_back({place, {}, {}});
  if (works_.empty()) return Cause::kNoPixels;
  loading_ = std::async(std::launch::async, [this] { return loadNetworks(); });
  return {};
}

Status AISkinEngine::prepare(const VImage& frame) {
  const std::lock_guard lock(mutex_);
  return prepareLocked(frame);
}

Status AISkinEngine::makeInput(const VImage& frame, FaceWork& work) const {
  const auto& [face, rect, turn, size] = work.place;
  const int width = rect.right - rect.left, height = rect.bottom - rect.top;
  const VImage crop = imagePart(frame, rect.left, rect.top, width, height);
  OwnedImage small, upright;
  Status status = small.create(nullptr, size, size, kPixelNV21);
  if (status.ok()) status = statusOf(VImgResize(nullptr, &crop, small.get(), kResizeBilinear));
  if (!status.ok()) return status;
  if (!convertsColors_) return Cause::kUnsupported;  // the network takes nothing but BGR
  if (turnsFaces_ && turn != kRotateNone) {
    status = turned(*small, turn, upright);
    std::swap(small, upright);
  }
  return status.ok() ? converted(*small, kPixelBGR, work.input) : status;
}

Status AISkinEngine::runNetwork() {
  AISkinImageList inputs = {static_cast<int32_t>(works_.size()), {}};
  std::ranges::transform(works_, inputs.imgs, [](const FaceWork& work) { return *work.input; });
  if (keloAISkinTextureProcess(texture_, &inputs, &outputs_, nullptr) != kOk)
    return aiSkinLog.failure("_VAISkinProcess_ext", Status(Cause::kFailed));
  return {};
}

Status AISkinEngine::process(const VImage& frame) {
  const std::lock_guard lock(mutex_);
  if (isProcessed_) return Cause::kWrongState;
  Status status = isPrepared_ ? Status() : prepareLocked(frame);
  if (status.ok() && works_.empty()) status = Cause::kNoPixels;
  isProcessed_ = true;
  if (status.ok())
    status = parallelFor({}, static_cast<int>(works_.size()), [&](int i) { return makeInput(frame, works_[i]); });
  if (status.ok())
    running_ = std::async(std::launch::async, [this] {
      const Status loaded = loading_.get();
      return loaded.ok() ? runNetwork() : loaded;
    });
  started_.notify_all();
  return status;
}

Status AISkinEngine::takeResult(const VImage& output, FaceWork& work) const {
  OwnedImage nv21, back;
  Status status = converted(output, kPixelNV21, nv21);
  const RotateType turn = kBackTurns[work.place.turn];
  if (status.ok() && turnsFaces_ && turn != kRotateNone) {
    status = turned(*nv21, turn, back);
    std::swap(nv21, back);
  }
  if (status.ok()) std::swap(work.skin, nv21);
  return status;
}

Status AISkinEngine::finish() {
  constexpr std::chrono::seconds kLongestWait(1);  // for a process that is still to come
  std::unique_lock lock(mutex_);
  if (!enabled_) return Cause::kNoPixels;
  started_.wait_for(lock, kLongestWait, [this] { return isProcessed_; });
  if (isFinished_ || !running_.valid()) return Cause::kWrongState;
  Status status = running_.get();
  for (size_t i = 0; i < works_.size() && status.ok(); ++i) status = takeResult(outputs_.imgs[i], works_[i]);
  isFinished_ = status.ok();
  keloAISkinTextureUninit(texture_);
  return status;
}

std::vector<RetouchedFace> AISkinEngine::results() const {
  std::vector<RetouchedFace> results;
  if (isFinished_)
    for (const FaceWork& work : works_) results.push_back({work.place.face, work.place.rect, work.skin.get()});
  return results;
}
