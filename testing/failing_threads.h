// Lets task pools of the phone's computer-vision library fail to start or to take tasks. For one file of a program.
#pragma once

#include <dlfcn.h>

#include <atomic>
#include <new>

#include "phone/ozk_cv.h"

namespace kelo::testing {

inline bool threadsFail = false;
inline std::atomic<int> tasksTaken = INT32_MAX;  // before the pool has no memory for more

}  // namespace kelo::testing

extern "C" void* ozkMultithreadInit(void* reserved, int32_t threads) {
  if (kelo::testing::threadsFail) return nullptr;
  return reinterpret_cast<decltype(&ozkMultithreadInit)>(dlsym(RTLD_NEXT, "ozkMultithreadInit"))(reserved, threads);
}

extern "C" int32_t ozkJoinTask(void* handle, ozkTaskFunction* function, void* argument) {
  if (kelo::testing::tasksTaken-- <= 0) throw std::bad_alloc();
  return reinterpret_cast<decltype(&ozkJoinTask)>(dlsym(RTLD_NEXT, "ozkJoinTask"))(handle, function, argument);
}
