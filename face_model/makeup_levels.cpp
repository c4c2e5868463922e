#include "face_model/makeup_levels.h"

namespace kelo {
namespace {

// Passes each level with its word of the record: both of a pair have the same one, each on its side, and what a face
// has once leaves a word free on the right.
template <class Levels, class Record, class Pass>
void forEachLevel(Levels& levels, Record& record, const Pass& pass) {
  const auto passPair = [&](auto& pair, int32_t MakeupParam::*word) {
    pass(pair[0], record.left.*word);
    pass(pair[1], record.right.*word);
  };
  passPair(levels.brows, &MakeupParam::iEyebrow);
  passPair(levels.eyelines, &MakeupParam::iEyeline);
  passPair(levels.lashes, &MakeupParam::iEyelash);
  passPair(levels.eyeshadow, &MakeupParam::iEyeshadow);
  passPair(levels.eyelights, &MakeupParam::iEyelight);
  passPair(levels.irises, &MakeupParam::iIris);
  passPair(levels.glitter, &MakeupParam::iBling);
  passPair(levels.light, &MakeupParam::iLightFaceWhole3D);
  passPair(levels.lashes3D, &MakeupParam::iEyelash3D);
  passPair(levels.brightEyes, &MakeupParam::iEyeBrighten);
  pass(levels.blush, record.left.iBlush);
  pass(levels.contour, record.left.iFaceshadow);
  pass(levels.lipLight, record.left.iLightLip3D);
  pass(levels.artwork, record.left.iWarp3D);
  pass(levels.tintedLips, record.left.iLip);
  pass(levels.coveredLips, record.right.iLip);
  pass(levels.lipGlitter, record.right.iBlush);
  pass(levels.physicalLight[0], record.right.iFaceshadow);
  pass(levels.physicalLight[1], record.right.iWarp3D);
}

}  // namespace

MakeupLevels readLevels(const MakeupLevelRecord& record) {
  MakeupLevels levels;
  forEachLevel(levels, record, [](int32_t& level, int32_t word) { level = word; });
  return levels;
}

void writeLevels(const MakeupLevels& levels, MakeupLevelRecord& record) {
  forEachLevel(levels, record, [](int32_t level, int32_t& word) { word = level; });
}

}  // namespace kelo
