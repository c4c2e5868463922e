// Carries an edit that was made on a reduced NV21 image to the full-size frame, which keeps its detail.
#pragma once

#include "imagelib/base/shared_word.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "kelo/blend.h"

namespace kelo {

// destination = source + enlarged(after) - enlarged(before). Row `lowRow` of the reduced images is the source's first.
// The mode is VImgResize's. The destination may be the source.
Status rebuild(void* pool, Threads threads, const VImage& source, const VImage& before, const VImage& after, int lowRow,
               uint32_t mode, const VImage& destination);

// The word of one strip, if any. It is set when the strip ends, whatever became of it: its neighbours may wait for it.
class StripWord {
 public:
  explicit StripWord(const VSTRIPSYNC* sync) : sync_(sync) {}
  StripWord(const StripWord&) = delete;
  StripWord& operator=(const StripWord&) = delete;
  ~StripWord() {
    if (sync_ && isValid()) storeShared(sync_->pi64Done[sync_->i64Index], int64_t{1});
  }

  bool isValid() const { return !sync_ || (sync_->i64Index >= 0 && sync_->i64Index < sync_->i64Count); }

 private:
  const VSTRIPSYNC* sync_;
};

}  // namespace kelo
