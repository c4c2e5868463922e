#pragma once

#include <condition_variable>
#include <mutex>
#include <string>

#include "engines/ai_skin/ai_skin_log.h"
#include "engines/ai_skin/net_faces.h"
#include "engines/ai_skin/retouched_face.h"
#include "imagelib/base/owned.h"
#include "imagelib/threads/background.h"
#include "kelo/ai_skin.h"
#include "kelo/ai_skin_texture.h"

namespace kelo {

// Whoever works with an engine holds one of these: until it is gone, nobody else releases the engine.
class AISkinUse {
 public:
  explicit AISkinUse(AISkinEngine* engine);           // may be null
  explicit AISkinUse(AISkinEngine** callersPointer);  // the same; a release clears what it points to
  ~AISkinUse();
  AISkinUse(const AISkinUse&) = delete;
  AISkinUse& operator=(const AISkinUse&) = delete;

  explicit operator bool() const { return engine_ != nullptr; }
  AISkinEngine* operator->() const { return engine_; }

 private:
  AISkinEngine* engine_;
};

// Waits for those who use it.
void releaseAISkin(AISkinEngine** callersPointer);

// Remembers an engine that its caller may release, or replace by another, at any time.
class AISkinMemory {
 public:
  AISkinMemory() = default;
  ~AISkinMemory() { remember(nullptr); }
  AISkinMemory(const AISkinMemory&) = delete;
  AISkinMemory& operator=(const AISkinMemory&) = delete;

  void remember(AISkinEngine** callersPointer);  // instead of the one before; may be null
  void release();                                // that engine and no other, unless it is gone

 private:
  AISkinEngine** callersPointer_ = nullptr;
  AISkinEngine* engine_ = nullptr;  // null once it is released
};

}  // namespace kelo

// The network lives on a thread of its own, one task after another.
struct AISkinEngine {
  AISkinEngine() = default;
  ~AISkinEngine();

  // kUnsupported when the phone's network runtime is missing or too old.
  kelo::Status open();
  bool isEnabled();
  kelo::Status setParam(const AISkinParam& param, std::vector<kelo::Face> faces);

  // Chooses the faces and starts to load their networks.
  kelo::Status prepare(const VImage& frame);
  // Makes what the network sees and starts it.
  kelo::Status process(const VImage& frame);
  // Waits for the network and brings its skin back into the shape of the frame.
  kelo::Status finish();

  // Empty until it has finished well. The pictures stay the engine's.
  std::vector<kelo::RetouchedFace> results() const;

 private:
  friend class kelo::AISkinMemory;
  friend class kelo::AISkinUse;
  friend void kelo::releaseAISkin(AISkinEngine**);

  // Spoilt by a second photo, into which the first one's faces must not get.
  enum class Stage { kNew, kPrepared, kProcessed, kFinished, kSpoilt };

  struct FaceWork {
    kelo::NetFace place;
    kelo::OwnedImage input;  // what the network sees: BGR and upright
    kelo::OwnedImage skin;   // what it made of that: NV21, lying as the frame does
  };

  kelo::Status prepareLocked(const VImage& frame);
  kelo::Status loadNetworks() const;
  kelo::Status runNetwork();
  kelo::Status makeInput(const VImage& frame, FaceWork& work) const;
  kelo::Status takeResult(const VImage& output, FaceWork& work) const;
  kelo::Status takeResults();

  int users_ = 0;
  AISkinEngine** memory_ = nullptr;  // where somebody remembers this engine

  std::mutex mutex_;                 // one call at a time
  std::condition_variable started_;  // process() has had its turn
  std::string modelDirectory_;
  bool enabled_ = false, turnsFaces_ = false, convertsColors_ = false;
  std::vector<kelo::Face> faces_;
  std::vector<FaceWork> works_;
  int frameWidth_ = 0, frameHeight_ = 0;
  Stage stage_ = Stage::kNew;

  AISkinTextureHandle* texture_ = nullptr;
  AISkinImageList outputs_ = {};  // the texture engine's
  kelo::Background<kelo::Status> loading_, running_;
};
