// Which system-on-chip this is, and which of its CPUs are the big ones.
#pragma once

#include <cstdint>

namespace kelo {

enum SocType : uint32_t {
  kSocUnrecognised = 0,
  kSocUnlisted = 1,
  kSocSdm660 = 2,
  kSocSdm710 = 3,
  kSocSm6150 = 4,
  kSocSdm636 = 5,
  kSocSdm439 = 6,
  kSocSdm845 = 7,
  kSocSm8150 = 8,
  kSocMtUnlisted = 128,
  kSocMt6762 = 129,
  kSocMt6765 = 130,
  kSocMt6771 = 131,
  kSocMt6885 = 132,
  kSoc980 = 257,
};

// Read once in the life of the process.
SocType getSocType();

// False when an eight-CPU device isn't known; first and last then span all CPUs, as they do on other devices.
bool getBigCoreRange(uint32_t* first, uint32_t* last);

int configuredCpus();

// Reads the kernel's CPU description, and where that names no chip the file with the chip's number.
SocType detectSoc(const char* cpuInfoPath, const char* cpuTypePath);
bool bigCores(SocType soc, int cpus, uint32_t* first, uint32_t* last);

}  // namespace kelo
