// Which CPUs a thread may run on.
#pragma once

#include <cstdint>

namespace kelo {

constexpr int64_t kAffinityTooLong = 3;

// Bit i is set when the calling thread may run on CPU i, for the first 32 CPUs; 0 when the system doesn't say.
uint32_t ownCpuMask();
void pinThread(uint32_t cpuMask);

// Lets the calling thread run only on the CPUs whose byte isn't 0; more than 64 bytes are refused.
int64_t setThreadAffinity(const uint8_t* cpus, uint32_t count);

}  // namespace kelo
