// A frame on the graphics processor, with a GL context of its own that is current for as long as the frame is there.
#pragma once

#include <optional>

#include "fenx/base/image_buffer.h"
#include "gl_engines/framework/gl_context.h"
#include "gl_engines/framework/offscreen_context.h"
#include "gl_engines/framework/picture_colors.h"
#include "imagelib/base/symbol_library.h"
#include "phone/ozk_mem_share.h"

namespace kelo {

// The library is of use only as a whole.
struct MemShareSymbol : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(ozkMemShareCreate);
  KELO_SYMBOL(ozkMemShareSetData);
  KELO_SYMBOL(ozkMemShareGetData);
  KELO_SYMBOL(ozkMemShareGetTextureID);
  KELO_SYMBOL(ozkMemShareGetFramebufferID);
  KELO_SYMBOL(ozkMemShareDestroy);
  KELO_SYMBOL(ozkMemShareLockData);
  KELO_SYMBOL(ozkMemShareUnlockData);
  KELO_SYMBOL(ozkMemShareGetBufferFD);
  KELO_SYMBOL(ozkMemShareGetVersion);
};

class FrameTexture {
 public:
  explicit FrameTexture(oqe::MemAlloctor& allocator) : allocator_(allocator) {}

  // Of an NV21 or P010 frame, whose pixels may have changed since the last time.
  Status load(const VImage& frame);
  // Back into the frame. What nobody has changed keeps its values. The frame stays as it is where this fails.
  Status store(const VImage& frame);

  // The frame in colours, RGBA, with 16-bit floats for 10-bit frames.
  const Framebuffer& picture() const { return framebuffers_[current_]; }
  // One of the same size and kind, for whoever can't draw in place; once it is drawn, it becomes the frame.
  const Framebuffer& next() const { return framebuffers_[1 - current_]; }
  void takeNext() { current_ = 1 - current_; }
  // Makes the next one a copy of the frame, for whoever may spoil it. Errors from before don't count.
  Status copyToNext() const;
  // What went wrong on the graphics processor until now is logged, and hinders nobody who works there next.
  void forgetErrors() const { (void)gl_->status("paint"); }
  // Whether its colours are floats.
  bool hasFloats() const { return hasFloats_; }

 private:
  Status start(const VImage& frame);
  // Through a buffer that the processors share, which is faster where a phone has it.
  Status share(const VImage& frame);
  Status RGBA2OutputType(const TextureView& buffer);
  // Through the driver.
  Status copy(const VImage& frame);
  // The program that draws the way back, with all it needs. Null, with a log line, when it doesn't compile.
  GLProgram* useOut(const PictureColors& target);

  oqe::MemAlloctor& allocator_;
  MemShareSymbol memShare_;
  std::optional<OffscreenContext> offscreen_;
  std::optional<GLContext> gl_;
  Texture luma_, chroma_;  // as they came
  Framebuffer framebuffers_[2];
  int current_ = 0;
  bool hasFloats_ = false;
  GLProgram* in_ = nullptr;
  Status started_ = Cause::kFailed;  // only once: a second start would mix the names of two GL contexts
};

}  // namespace kelo
