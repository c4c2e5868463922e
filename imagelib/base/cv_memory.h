// Memory of the computer-vision base: from the phone's memory manager, or guarded heap blocks where there is none.
#pragma once

#include <cstdint>
#include <memory>
#include <source_location>

namespace kelo {

// The manager may be null. The tag and the line name the owner of a block in the memory manager's records.
void* cvAllocate(void* manager, int64_t size, const char* tag,
                 std::source_location at = std::source_location::current());
void cvRelease(void* manager, void* block);

struct CvMemoryRelease {
  void* manager = nullptr;
  void operator()(void* block) const { cvRelease(manager, block); }
};

// An uninitialised array that goes back to where it came from; null when there is no memory left.
template <class T>
using CvBuffer = std::unique_ptr<T[], CvMemoryRelease>;

template <class T>
CvBuffer<T> cvBuffer(void* manager, int64_t count, const char* tag,
                     std::source_location at = std::source_location::current()) {
  return {static_cast<T*>(cvAllocate(manager, count * int64_t{sizeof(T)}, tag, at)), CvMemoryRelease{manager}};
}

}  // namespace kelo
