// What callers wish for a face.
#include <algorithm>

#include "engines/face_shape/engine.h"
#include "engines/face_shape/face_shape_log.h"
#include "imagelib/base/result.h"

using namespace kelo;

namespace {

// Pairs a caller's field with the engine's level, so that one loop in setLevels can convert them.
struct Wish {
  FaceShapeLevel FaceShapeParam::*asked;
  float ShapeLevels::*level;
  bool goesBothWays = false;
};
using P = FaceShapeParam;
using L = ShapeLevels;
// A level without an entry here keeps the default of ShapeLevels, whatever a caller asks. The flag
// marks levels that may be negative.
constexpr Wish kWishes[] = {
    {&P::faceCut, &L::faceCut},
    {&P::faceThin, &L::faceThin},
    {&P::eyeBig, &L::eyeBig},
    {&P::eyeDist, &L::eyeDist, true},
    {&P::noseThin, &L::noseThin},
    {&P::noseLong, &L::noseLong, true},
    {&P::mouthShape, &L::mouthShape, true},
    {&P::chinLong, &L::chinLong, true},
    {&P::foreHead, &L::foreHead, true},
    {&P::noseHigh, &L::noseHigh},
    {&P::bigSmallFace, &L::bigSmallFace},
    {&P::wholeFaceThin, &L::wholeFaceThin},
    {&P::distortCorrect, &L::distortCorrect},
    {&P::shortFace, &L::shortFace},
    {&P::cheekbones, &L::cheekbones},
    {&P::philtrum, &L::philtrum, true},
    {&P::symmetric, &L::symmetric},
    {&P::smallHead, &L::smallHead},
    {&P::higherCalva, &L::higherCalva},
};

// A level that isn't enabled counts as 0, whatever its number. A negative one becomes 0 too,
// unless the wish goes both ways; then it may go down to -OFS_MAX_LEVEL.
float levelOf(const FaceShapeLevel& asked, bool goesBothWays) {
  if (!asked.bEnabled) return 0;
  return static_cast<float>(std::clamp<int32_t>(asked.iLevel, goesBothWays ? -OFS_MAX_LEVEL : 0, OFS_MAX_LEVEL));
}

// Anything below 1 means the usual number: 0 gives 20, while 1 gives 2 and 500 gives 150.
int fadeFramesOf(int asked) {
  constexpr int kUsual = 20, kFewest = 2, kMost = 150;
  return asked < 1 ? kUsual : std::clamp(asked, kFewest, kMost);
}

// Prints the numbers as they were asked, before clamping and even where they aren't enabled. The
// arguments follow the order of the format, not that of kWishes: philtrum comes before cheekbones
// here.
void log(const FaceShapeParam& p, bool isVideo, int face) {
  shapeLog.progress(
      "OFS_Vdo=%d,OFS_FI=%d,OFS_EBL=%d,OFS_FCL=%d,OFS_NTL=%d,OFS_NLL=%d,OFS_MSL=%d,OFS_CLL=%d,OFS_FTL=%d,OFS_EDL=%d,"
      "OFS_FHL=%d,OFS_NHL=%d,OFS_BSFL=%d,OFS_WFTL=%d,OFS_DCL=%d,OFS_SFL=%d,OFS_PL=%d,OFS_CL=%d,OFS_SL=%d,OFS_SHL=%d,"
      "OFS_BDE=%d,OFS_HCL=%d,OFS_SFN=%d\n",
      isVideo, face, p.eyeBig.iLevel, p.faceCut.iLevel, p.noseThin.iLevel, p.noseLong.iLevel, p.mouthShape.iLevel,
      p.chinLong.iLevel, p.faceThin.iLevel, p.eyeDist.iLevel, p.foreHead.iLevel, p.noseHigh.iLevel,
      p.bigSmallFace.iLevel, p.wholeFaceThin.iLevel, p.distortCorrect.iLevel, p.shortFace.iLevel, p.philtrum.iLevel,
      p.cheekbones.iLevel, p.symmetric.iLevel, p.smallHead.iLevel, p.bBackgroundCorrect, p.higherCalva.iLevel,
      p.iFadeFrames);
}

}  // namespace

// Replaces all earlier wishes for the face instead of merging with them. The index isn't checked
// here, so callers have to keep it in range.
void FaceShapeEngine::setLevels(const FaceShapeParam& param, int32_t face) {
  ShapeSettings::OneFace wished = {.fadeFrames = fadeFramesOf(param.iFadeFrames),
                                   .straightBackground = param.bBackgroundCorrect != 0};
  for (const Wish& wish : kWishes) wished.levels.*wish.level = levelOf(param.*wish.asked, wish.goesBothWays);
  // Has to follow the loop, which would set it again.
  if (isVideo) wished.levels.higherCalva = 0;

  // Below 0 stands for all faces, including those that no frame has shown yet.
  if (face < 0)
    settings.faces.fill(wished);
  else
    settings.faces[face] = wished;
  if (logsFrame()) log(param, isVideo, face);
}

// A face out of range gets the same answer as a missing pointer. Only -1 and the indices below
// OFS_MAX_FACES reach setLevels.
int64_t OFS_SetParam(FaceShapeEngine* engine, const FaceShapeParam* param, int32_t face) {
  if (!engine || !param || face < -1 || face >= OFS_MAX_FACES) return kNullArgument;
  engine->setLevels(*param, face);
  return kOk;
}
