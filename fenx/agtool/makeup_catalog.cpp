/*
 * Works out the file names of makeup templates from constant tables. A caller names a kind
 * together with either a short name, which has to be in that kind's list, or a style, whose number
 * findMakeupStyle gives. Both ways end in fileName, and an empty string stands for no template
 * throughout. Only names are built here, so nothing tells whether a file exists. Kinds and styles
 * index the tables unchecked: a kind has to be 0 to 13, and kNoMakeupStyle must be caught before
 * makeupStyleFile.
 */
#include "fenx/agtool/makeup_catalog.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <span>

#include "fenx/beauty/makeup_look.h"

namespace kelo {
namespace {

// The values index kKinds and kMakeupNames, so a new or moved kind needs the same change in both.
enum Kind {
  kLightLip3D,
  kLightFaceWhole3D,
  kBling,
  kIrisSticker,
  kEyelight,
  kFacialStereo,
  kEyelash,
  kLipBeauty,
  kEyelash3D,
  kEyeLine,
  kWarp3D,
  kBlush,
  kEyeshadow,
  kEyeBrow,
};

using Names = std::span<const std::string_view>;

// Short names go into file names as they stand. The lists are searched from end to end for an
// exact match, so their order has no effect.
constexpr std::string_view kIrisNames[] = {"qingxin", "paint", "mirror", "gangfeng", "fugu", "cute", "chun", "babi"};
constexpr std::string_view kEyelightNames[] = {"window", "twoPoints", "stars",      "spotLight",
                                               "ring",   "rainbow",   "peachHeart", "clusterStars"};
constexpr std::string_view kStereoNames[] = {"vigour",   "texture", "qingxin", "pink", "orange", "matte",
                                             "gangfeng", "fugu",    "europe",  "cute", "chun",   "babi"};
// Shared by eyelashes, eye lines and blush, so a name added here is accepted for all three.
constexpr std::string_view kCommonNames[] = {"xiaoqueban", "vigour", "texture", "qingxin", "purple",  "pink",
                                             "paint",      "orange", "mirror",  "matte",   "leizuan", "gangfeng",
                                             "fugu",       "europe", "cute",    "chun",    "babi"};
constexpr std::string_view kLipNames[] = {
    "xiaoqueban", "vigour",  "texture",  "qingxin", "purple", "pink", "paint", "orange", "mirror", "matte_old",
    "matte",      "leizuan", "gangfeng", "fugu",    "europe", "cute", "chun",  "babi",   "08",     "07"};
constexpr std::string_view kEyeshadowNames[] = {
    "xiaoqueban", "vigour",  "texture",  "qingxin", "purple_portrait", "purple", "pink", "paint", "orange", "mirror",
    "matte",      "leizuan", "gangfeng", "fugu",    "europe",          "cute",   "chun", "babi"};
constexpr std::string_view kBrowNames[] = {"xiaoqueban", "vigour", "texture", "qingxin", "purple",
                                           "pink",       "orange", "matte",   "leizuan", "gangfeng",
                                           "fugu",       "europe", "cute",    "chun",    "babi"};

struct KindInfo {
  std::string_view prefix;  // of its files; none for fixed kinds
  Names shortNames;
};
// Row n belongs to the kind with value n. A row left out at the end would still compile and turn
// its kind into a fixed one, since the missing prefix would be empty.
constexpr KindInfo kKinds[kMakeupKinds] = {{"", {}},
                                           {"", {}},
                                           {"", {}},
                                           {"iris", kIrisNames},
                                           {"eyelight", kEyelightNames},
                                           {"faceshadow", kStereoNames},
                                           {"eyelash", kCommonNames},
                                           {"lipcolor", kLipNames},
                                           {"", {}},
                                           {"eyeline", kCommonNames},
                                           {"", {}},
                                           {"blush", kCommonNames},
                                           {"eyeshadow", kEyeshadowNames},
                                           {"eyebrow", kBrowNames}};

// The position is the style's number: "luozhuang" is 0 and "huopo" is 7. Exceptions refer to
// styles by text, so a renamed style has to be renamed there too.
constexpr std::string_view kStyles[] = {"luozhuang", "native", "mitao", "qise", "keai", "tianla", "maoxi", "huopo"};

// Where a style borrows another one's file, or has none.
struct StyleException {
  std::string_view style;
  int kind;
  std::string_view prefix, name;
};
// An empty prefix means that the style has nothing for the kind. Otherwise prefix and name replace
// the usual ones: "keai" takes kelo_fmTemplate_lipcolor_qise.fmd for the lips.
constexpr StyleException kExceptions[] = {{"native", kIrisSticker, "", ""},
                                          {"qise", kIrisSticker, "", ""},
                                          {"keai", kLipBeauty, "lipcolor", "qise"},
                                          {"tianla", kEyeBrow, "eyebrow", "tianlao"},
                                          {"huopo", kFacialStereo, "faceshadow", "mitao"},
                                          {"huopo", kLipBeauty, "lipcolor", "mitao"},
                                          {"huopo", kBlush, "blush", "luozhuang"},
                                          {"huopo", kEyeshadow, "eyebrow", "huopo"}};

std::string fileName(std::string_view prefix, std::string_view name) {
  // Covers fixed kinds as well as exceptions without a file.
  if (prefix.empty()) return {};
  return "kelo_fmTemplate_" + std::string(prefix) + "_" + std::string(name) + ".fmd";
}

}  // namespace

const char* makeupKindName(int kind) { return kMakeupNames[kind]; }
bool isFixedMakeupKind(int kind) { return kKinds[kind].prefix.empty(); }

int findMakeupStyle(std::string_view name) {
  const auto found = std::ranges::find(kStyles, name);
  return found == std::end(kStyles) ? kNoMakeupStyle : static_cast<int>(found - std::begin(kStyles));
}

// For kBlush, "pink" gives kelo_fmTemplate_blush_pink.fmd, while the style name "native" gives
// nothing, as it isn't a short name. Fixed kinds have no short names and so never match.
std::string makeupFile(int kind, std::string_view shortName) {
  const KindInfo& info = kKinds[kind];
  const bool known = std::ranges::find(info.shortNames, shortName) != info.shortNames.end();
  return known ? fileName(info.prefix, shortName) : std::string();
}

std::string makeupStyleFile(int kind, int style) {
  if (isFixedMakeupKind(kind) || kind == kEyelight || kind == kEyeLine) return {};
  // Exceptions come before the usual pattern. For kBlush, style 2 has none and gives
  // kelo_fmTemplate_blush_mitao.fmd, but style 7 is "huopo" and gives
  // kelo_fmTemplate_blush_luozhuang.fmd.
  for (const StyleException& exception : kExceptions)
    if (exception.style == kStyles[style] && exception.kind == kind) return fileName(exception.prefix, exception.name);
  return fileName(kKinds[kind].prefix, kStyles[style]);
}

}  // namespace kelo
