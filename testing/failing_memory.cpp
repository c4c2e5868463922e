#include "testing/failing_memory.h"

#include <dlfcn.h>
#include <unwind.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>
#include <string>

#include "kelo/api.h"
#include "standins/log/log_sink.h"

// Where the program's own code begins and ends; the linker knows.
extern "C" const char __executable_start, etext;

namespace {

constexpr int64_t kNever = -1;
std::atomic<int64_t> allocationsLeft = kNever;  // before the one that fails
std::atomic<bool> failed = false;

bool failsNow() {
  if (allocationsLeft.load(std::memory_order_relaxed) == kNever) return false;
  const bool fails = allocationsLeft.fetch_sub(1) == 0;
  if (fails) failed = true;
  return fails;
}

bool isInProgram(uintptr_t code) {
  return code >= reinterpret_cast<uintptr_t>(&__executable_start) && code < reinterpret_cast<uintptr_t>(&etext);
}

// Whether it is the library of C++, on behalf of the program.
bool isLibraryForUs(const void* caller) {
#ifdef __aarch64__
  return false;  // an emulator takes minutes to look at so many stacks
#endif
  struct Library {
    const void* base = nullptr;
    bool isLeft = false, isOurs = false;
  } library;
  Dl_info info;
  if (!dladdr(caller, &info) || (!std::strstr(info.dli_fname, "libstdc++") && !std::strstr(info.dli_fname, "libc++")))
    return false;
  library.base = info.dli_fbase;
  const auto look = [](_Unwind_Context* frame, void* argument) {
    auto& library = *static_cast<Library*>(argument);
    const uintptr_t code = _Unwind_GetIP(frame);
    Dl_info info;
    const bool isLibrary = dladdr(reinterpret_cast<void*>(code), &info) && info.dli_fbase == library.base;
    if (isLibrary) library.isLeft = true;
    if (isLibrary || !library.isLeft) return _URC_NO_REASON;
    library.isOurs = isInProgram(code);
    return _URC_END_OF_STACK;
  };
  _Unwind_Backtrace(look, &library);
  return library.isOurs;
}

bool isOurs(const void* caller) {
  if (isInProgram(reinterpret_cast<uintptr_t>(caller))) return true;
  return allocationsLeft.load(std::memory_order_relaxed) != kNever && isLibraryForUs(caller);
}

}  // namespace

// The linker turns the program's calls of malloc and calloc into these. It wants to see them from shared libraries too.
extern "C" {
void* __real_malloc(size_t size);
void* __real_calloc(size_t count, size_t size);
KELO_EXPORT void* __wrap_malloc(size_t size) { return failsNow() ? nullptr : __real_malloc(size); }
KELO_EXPORT void* __wrap_calloc(size_t count, size_t size) { return failsNow() ? nullptr : __real_calloc(count, size); }
}

namespace {

void* allocate(size_t size, const void* caller) {
  return isOurs(caller) && failsNow() ? nullptr : __real_malloc(size ? size : 1);
}

void* allocateOrThrow(size_t size, const void* caller) {
  if (void* memory = allocate(size, caller)) return memory;
  throw std::bad_alloc();
}

}  // namespace

void* operator new(size_t size) { return allocateOrThrow(size, __builtin_return_address(0)); }
void* operator new[](size_t size) { return allocateOrThrow(size, __builtin_return_address(0)); }
void* operator new(size_t size, const std::nothrow_t&) noexcept { return allocate(size, __builtin_return_address(0)); }
void* operator new[](size_t size, const std::nothrow_t&) noexcept {
  return allocate(size, __builtin_return_address(0));
}
void* operator new(size_t size, std::align_val_t alignment) {
  void* memory = nullptr;
  if ((isOurs(__builtin_return_address(0)) && failsNow()) ||
      posix_memalign(&memory, std::max(static_cast<size_t>(alignment), sizeof(void*)), size ? size : 1))
    throw std::bad_alloc();
  return memory;
}
void operator delete(void* memory, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory, size_t, std::align_val_t) noexcept { std::free(memory); }
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete[](void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }
void operator delete[](void* memory, size_t) noexcept { std::free(memory); }
void operator delete(void* memory, const std::nothrow_t&) noexcept { std::free(memory); }
void operator delete[](void* memory, const std::nothrow_t&) noexcept { std::free(memory); }

namespace kelo::testing {

FailingMemory::FailingMemory(int step) : step_(step), allocation_(-step) {
  // A captured line would need memory itself.
  setLogSink([](void*, int, const char*, const char*) {}, nullptr);
  failed = true;
}

FailingMemory::~FailingMemory() { setLogSink(nullptr, nullptr); }

bool FailingMemory::nextRound() {
  trace_.reset();
  if (!failed.exchange(false)) return false;
  allocation_ += step_;
  trace_.emplace(__FILE__, __LINE__, "allocation " + std::to_string(allocation_) + " fails");
  return true;
}

bool FailingMemory::hasFailed() const { return failed; }

FailingMemory::Armed::Armed(int allocation) { allocationsLeft = allocation; }
void FailingMemory::Armed::disarm() const { allocationsLeft = kNever; }

}  // namespace kelo::testing
