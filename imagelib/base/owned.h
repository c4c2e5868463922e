// Owners of images, blocks and buffers of pool memory: nothing is released by hand on an error path.
#pragma once

#include <cstdint>
#include <utility>

#include "imagelib/base/image.h"
#include "imagelib/base/memory_pool.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/result.h"

namespace kelo {

// A record with its memory, released with the pool that it came from.
template <class Record, auto kCreate, auto kRelease>
class Owned {
 public:
  Owned() = default;
  Owned(Owned&& other) noexcept : pool_(other.pool_), record_(std::exchange(other.record_, {})) {}
  Owned& operator=(Owned&& other) noexcept {
    std::swap(pool_, other.pool_);
    std::swap(record_, other.record_);
    return *this;
  }
  ~Owned() { release(); }

  // Lets go of what it held before. An image takes (pool, width, height, format), a block (pool, width, height).
  template <class... Size>
  Status create(void* pool, Size... size) {
    release();
    pool_ = pool;
    const Status status = kCreate(pool, &record_, size...);
    if (!status.ok()) release();
    return status;
  }

  void release() { kRelease(pool_, &record_); }

  // The empty record, for a function that creates it with memory from this pool.
  Record* receive(void* pool) {
    release();
    pool_ = pool;
    return &record_;
  }

  Record* get() { return &record_; }
  const Record* get() const { return &record_; }
  Record& operator*() { return record_; }
  const Record& operator*() const { return record_; }
  Record* operator->() { return &record_; }
  const Record* operator->() const { return &record_; }

 private:
  void* pool_ = nullptr;
  Record record_ = {};
};

using OwnedImage = Owned<VImage, createImage, VImgRelease>;
using OwnedBlock = Owned<VBLK, createBlock, VBlkRelease>;
using OwnedBlockF32 = Owned<VVAR, createFloatBlock, VVarRelease>;

// An uninitialised array of pool memory; false when there is none left.
template <class T>
class OwnedBuffer {
 public:
  OwnedBuffer() = default;
  OwnedBuffer(void* pool, int64_t count, const char* tag)
      : pool_(pool), data_(static_cast<T*>(poolAlloc(pool, count * int64_t{sizeof(T)}, tag))) {}
  OwnedBuffer(OwnedBuffer&& other) noexcept : pool_(other.pool_), data_(std::exchange(other.data_, nullptr)) {}
  OwnedBuffer& operator=(OwnedBuffer&& other) noexcept {
    std::swap(pool_, other.pool_);
    std::swap(data_, other.data_);
    return *this;
  }
  ~OwnedBuffer() {
    if (data_) poolFree(pool_, data_);
  }

  explicit operator bool() const { return data_ != nullptr; }
  T* get() const { return data_; }
  T& operator[](int64_t index) const { return data_[index]; }

 private:
  void* pool_ = nullptr;
  T* data_ = nullptr;
};

}  // namespace kelo
