// Lets task pools of the phone's computer-vision library fail to start. For one file of a test program.
#pragma once

#include <dlfcn.h>

#include "phone/ozk_cv.h"

namespace kelo::testing {

inline bool threadsFail = false;

}  // namespace kelo::testing

extern "C" void* ozkMultithreadInit(void* reserved, int32_t threads) {
  if (kelo::testing::threadsFail) return nullptr;
  return reinterpret_cast<decltype(&ozkMultithreadInit)>(dlsym(RTLD_NEXT, "ozkMultithreadInit"))(reserved, threads);
}
