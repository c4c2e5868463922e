/*
 * Translates between the system's CPU sets and plain masks or byte lists. The 0 in the calls
 * stands for the calling thread, so a thread has to pin itself.
 */
#include "imagelib/threads/affinity.h"

#include <sched.h>

#include <algorithm>

#include "imagelib/base/result.h"
#include "kelo/thread_pool.h"

namespace kelo {

uint32_t ownCpuMask() {
  cpu_set_t cpus;
  CPU_ZERO(&cpus);
  uint32_t mask = 0;
  if (sched_getaffinity(0, sizeof cpus, &cpus) == 0)
    for (int i = 0; i < 32; ++i) mask |= uint32_t{CPU_ISSET(i, &cpus) != 0} << i;
  return mask;
}

void pinThread(uint32_t cpuMask) {
  cpu_set_t cpus;
  CPU_ZERO(&cpus);
  for (int i = 0; i < 32; ++i)
    if (cpuMask >> i & 1) CPU_SET(i, &cpus);
  sched_setaffinity(0, sizeof cpus, &cpus);
}

int64_t setThreadAffinity(const uint8_t* allowed, uint32_t count) {
  // The length is checked before the pointer, so 65 with a null list still gives kAffinityTooLong.
  if (count > 64) return kAffinityTooLong;
  if (!allowed) return kOk;
  cpu_set_t cpus;
  CPU_ZERO(&cpus);
  for (uint32_t i = 0; i < count; ++i)
    if (allowed[i]) CPU_SET(i, &cpus);
  sched_setaffinity(0, sizeof cpus, &cpus);  // an empty set is refused, and nothing changes
  return kOk;
}

}  // namespace kelo

uint32_t vthreadpool_get_num_cpus() {
  cpu_set_t cpus;
  CPU_ZERO(&cpus);
  sched_getaffinity(0, sizeof cpus, &cpus);
  // A failed query leaves the set empty, which counts as 1 CPU.
  return static_cast<uint32_t>(std::max(CPU_COUNT(&cpus), 1));
}
