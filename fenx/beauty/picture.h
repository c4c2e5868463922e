// A frame on its way through the beauty modules: the only place that copies or converts it for them.
#pragma once

#include <optional>

#include "fenx/base/image_buffer.h"
#include "fenx/base/image_operations.h"
#include "fenx/beauty/frame_texture.h"
#include "imagelib/base/status.h"
#include "kelo/fenx.h"

namespace kelo {

// Whoever asks for the frame may change it, and the next one gets it as it is by then. It has two sides: the pixels
// here and, once modules work there, a texture of the graphics processor. The side that was asked for last is the valid
// one; the other is brought up to date only when somebody asks for it.
class Picture {
 public:
  // The allocator is for what has no place in the frame itself.
  Picture(const VImage& frame, oqe::MemAlloctor& allocator, SwapUV* swapUV = ImgOpsCpu_swapUV);
  ~Picture();
  Picture(const Picture&) = delete;
  Picture& operator=(const Picture&) = delete;

  int width() const { return frame_.i32Width; }
  int height() const { return frame_.i32Height; }
  // NV21, whatever the frame is. kUnsupported where it has no colours, or more than can be given back.
  Status pixels(VImage& nv21);
  // The same for whoever can use all bits of a P010 frame, which comes as it is.
  Status allBits(VImage& image);
  // On the graphics processor, in a GL context that is current from now on until the picture goes. A frame that nobody
  // wants there never goes there.
  Status texture(FrameTexture*& texture);

  // The frame gets its changes in its own format. It does so in the end anyway, but then nobody hears of a failure,
  // which leaves it without what was painted on the graphics processor since it was last read back.
  Status finish();

 private:
  Status convert();
  const VImage& loaded() const { return frame_.u32PixelArrayFormat == kPixelP010 ? frame_ : nv21_; }
  Status unload();

  VImage frame_;
  oqe::MemAlloctor& allocator_;
  SwapUV* const swapUV_;
  ImageBuffer converted_;  // of the planes that can't stay in the frame
  VImage nv21_ = {};       // without planes until somebody asks
  std::optional<FrameTexture> texture_;
  bool isTextureValid_ = false;  // and the pixels aren't
};

}  // namespace kelo
