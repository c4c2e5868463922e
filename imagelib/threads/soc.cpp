/*
 * Finds the chip from two text files and maps it to a range of CPU indices. detectSoc prefers the
 * Hardware line of the CPU description and falls back on the number in the second file; bigCores
 * then picks the range. getSocType and configuredCpus keep their first answers for later calls.
 */
#include "imagelib/threads/soc.h"

#include <unistd.h>

#include <algorithm>
#include <fstream>
#include <span>
#include <string>
#include <string_view>

namespace kelo {
namespace {

struct Chip {
  std::string_view prefix;
  SocType type;
};

constexpr Chip kQualcommChips[] = {{"SDM660", kSocSdm660}, {"SDM710", kSocSdm710}, {"SDM670", kSocSdm710},
                                   {"SM6150", kSocSm6150}, {"SDM636", kSocSdm636}, {"SDM439", kSocSdm439},
                                   {"SDM712", kSocSdm710}, {"SDM845", kSocSdm845}, {"SDM855", kSocSm8150},
                                   {"SM8150", kSocSm8150}};
// The order matters: match takes the first prefix that fits, so the bare MT has to come after the
// numbered ones.
constexpr Chip kMediaTekChips[] = {{"MT6762", kSocMt6762},
                                   {"MT6765", kSocMt6765},
                                   {"MT6771", kSocMt6771},
                                   {"MT6885", kSocMt6885},
                                   {"MT", kSocMtUnlisted}};
// The empty prefix fits every line and stands last, so an unknown number such as 1234 gives
// kSocUnlisted.
constexpr Chip kCpuTypes[] = {{"660", kSocSdm660}, {"710", kSocSdm710}, {"670", kSocSdm710}, {"6150", kSocSm6150},
                              {"636", kSocSdm636}, {"439", kSocSdm439}, {"712", kSocSdm710}, {"845", kSocSdm845},
                              {"855", kSocSm8150}, {"980", kSoc980},    {"665", kSocSdm660}, {"", kSocUnlisted}};

constexpr std::string_view kHardware = "Hardware";
constexpr std::string_view kQualcomm = "Qualcomm Technologies, Inc ";

SocType match(std::string_view name, std::span<const Chip> chips, SocType otherwise) {
  for (const Chip& chip : chips)
    if (name.starts_with(chip.prefix)) return chip.type;
  return otherwise;
}

SocType readCpuType(const char* path) {
  std::ifstream file(path);
  // Blank lines are skipped; a missing file, or one with nothing else, gives kSocUnrecognised.
  for (std::string line; std::getline(file, line);)
    if (!line.empty()) return match(line, kCpuTypes, kSocUnlisted);
  return kSocUnrecognised;
}

}  // namespace

SocType detectSoc(const char* cpuInfoPath, const char* cpuTypePath) {
  std::ifstream file(cpuInfoPath);
  if (!file) return kSocUnrecognised;
  const SocType byNumber = readCpuType(cpuTypePath);
  for (std::string line; std::getline(file, line);) {
    std::string_view name = line;
    if (!name.starts_with(kHardware)) continue;
    // Kernels put blanks or a tab before the colon.
    name.remove_prefix(std::min(name.find_first_not_of(" \t:", kHardware.size()), name.size()));
    // Nothing after the colon leaves an empty name, which fits no prefix in the table, so byNumber
    // is returned.
    if (!name.starts_with("Qualcomm")) return match(name, kMediaTekChips, byNumber);
    // "Qualcomm Technologies, Inc SDM712" becomes "SDM712". With another wording the name stays
    // whole, fits no chip and gives byNumber.
    if (name.starts_with(kQualcomm)) name.remove_prefix(kQualcomm.size());
    return match(name, kQualcommChips, byNumber);
  }
  return byNumber;
}

bool bigCores(SocType soc, int cpus, uint32_t* first, uint32_t* last) {
  *first = 0;
  *last = static_cast<uint32_t>(cpus - 1);
  // Six CPUs give 0 to 5 and true whatever the chip; the cases below are for eight.
  if (cpus != 8) return true;
  switch (soc) {
    // Each group moves one end of 0 to 7: here to 4 to 7, in the next to 6 and 7, in the last to 0
    // to 3.
    case kSocSdm660:
    case kSocSdm636:
    case kSocSdm845:
    case kSocSm8150:
    case kSocMt6771:
    case kSocMt6885:
      *first = 4;
      return true;
    case kSocSdm710:
    case kSocSm6150:
    case kSoc980:
      *first = 6;
      return true;
    case kSocSdm439:
    case kSocMt6762:
    case kSocMt6765:
      *last = 3;
      return true;
    default:
      return false;
  }
}

SocType getSocType() {
  static const SocType type = detectSoc("/proc/cpuinfo", "/sys/devices/soc1/cpu_type");
  return type;
}

int configuredCpus() {
  // This counts CPUs that are offline too, so switching some off doesn't change the number that
  // bigCores compares with eight.
  static const int cpus = static_cast<int>(sysconf(_SC_NPROCESSORS_CONF));
  return cpus;
}

bool getBigCoreRange(uint32_t* first, uint32_t* last) { return bigCores(getSocType(), configuredCpus(), first, last); }

}  // namespace kelo
