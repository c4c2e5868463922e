/*
 * Runs the face-beauty engine on a portrait. beautyEngineFor creates the engine and shows it the
 * faces, outlines and person mask; retouch then sets the levels and processes the picture in
 * place.
 */
#include "tools/gallery/retouch.h"

#include "tools/check.h"

namespace kelo {

OwnedBeautyEngine beautyEngineFor(testing::Portrait& portrait) {
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  const VImage person = VBlk2Img(portrait.person.get());
  FaceBeautyEngine* engine = nullptr;
  check(OZKFB_CreateEngine(&engine, 0), "the engine's creation");
  // Owned before the look, so that a failed check releases the engine.
  OwnedBeautyEngine owned(engine, OZKFB_ReleaseEngine);
  check(OZKFB_PreProcess(engine, portrait.rgb.get(), &faces, &outlines, &option, &person), "the look at the faces");
  return owned;
}

void retouch(testing::Portrait& portrait, const FaceBeautyParam& param, VImage& picture) {
  const OwnedBeautyEngine engine = beautyEngineFor(portrait);
  OZKFB_SetParam(engine.get(), &param);
  check(OZKFB_Process(engine.get(), &picture, &picture), "the retouch");
}

}  // namespace kelo
