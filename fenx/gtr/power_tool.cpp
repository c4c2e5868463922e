/*
 * Translates a caller's settings for one face into the library's entry. toolEntry first picks the
 * network for detail by scene and type, then derives the network for the face from it, so hdNet
 * must be set before faceNet. Choices out of range become kNone or 0, while levels and ratios pass
 * unchanged.
 */
#include "fenx/gtr/power_tool.h"

#include <cstring>
#include <iterator>

namespace kelo {
namespace {

constexpr int32_t kNone = -1;

// The network for fine detail, by scene and by the wanted type (0 to 3).
constexpr int32_t kHdNets[][4] = {{1, 1, 2, 2}, {3, 4, 4, 4}, {5, 6, 6, 6}, {7, 8, 8, 8}, {0, 0, 0, 0}, {1, 1, 2, 2}};
constexpr int32_t kAnyTypeScene = 5;  // takes types beyond 3 for the strongest

// Scene 4 with type 2 gives 0, and scene 9 gives kNone. Type -1 has to be caught first, or in
// kAnyTypeScene it would count as the strongest and give 2.
int32_t hdNet(int32_t scene, int32_t type) {
  if (scene < 0 || scene >= std::ssize(kHdNets) || type == kNone) return kNone;
  if (type >= 0 && type <= 3) return kHdNets[scene][type];
  return scene == kAnyTypeScene ? 2 : kNone;
}

// The network for the face goes with that for detail; without one, the caller's own choice holds.
int32_t faceNet(int32_t hdNet, int32_t type) {
  // Needs an entry for each number in kHdNets, which run from 0 to 8. Detail network 3, for
  // example, brings face network 0, whatever type the caller asked for.
  constexpr int32_t kByHdNet[] = {3, 1, 3, 0, 2, 0, 2, 0, 2};
  if (hdNet != kNone) return kByHdNet[hdNet];
  return type >= 0 && type <= 3 ? type : kNone;
}

template <class From, size_t kCount>
void copyWords(const From& from, int32_t (&to)[kCount]) {
  // The bytes are copied as they lie, so a struct that gains or loses a field must stop the build.
  static_assert(sizeof from == sizeof to);
  memcpy(to, &from, sizeof to);
}

}  // namespace

PowerToolEntry toolEntry(const KeloFenxGtrParam& param) {
  const auto& face = param.faceNetParam;
  PowerToolEntry entry = {};
  entry.bodyNet = param.bodyNetParam.bodyNetType >= 0 && param.bodyNetParam.bodyNetType <= 3 ? 0 : kNone;
  copyWords(param.bodyNetParam.bodyNetOutRatios, entry.bodyNetOutRatios);
  copyWords(param.bodyNetParam.bodydetailRatios, entry.bodydetailRatios);
  entry.hdNet = hdNet(param.hdNetParam.scene, param.hdNetParam.hdNetType);
  copyWords(param.hdNetParam.hdNetOutRatios, entry.hdNetOutRatios);
  copyWords(param.hdNetParam.blendRatios, entry.blendRatios);
  entry.faceNet = faceNet(entry.hdNet, face.faceNetType);
  entry.skinSoften = face.skinSoften;
  entry.depouch = face.depouch;
  entry.deblemish = face.deblemish;
  entry.moleRemoval = face.moleRemoval;
  copyWords(face.ratios, entry.faceRatios);
  copyWords(param.reserved, entry.reserved75);
  entry.moleNet = param.moleNetParam.moleNetType == 0;
  entry.score = param.moleNetParam.score;
  entry.c0 = param.moleNetParam.c0;
  entry.c1 = param.moleNetParam.c1;
  entry.colorFix = param.colorFix >= 1 && param.colorFix <= 3 ? param.colorFix : 0;
  copyWords(param.detailFusionRatios, entry.detailFusionRatios);
  copyWords(param.sharpenWeights, entry.sharpenWeights);
  return entry;
}

}  // namespace kelo
