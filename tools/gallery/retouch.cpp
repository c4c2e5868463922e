#include "tools/gallery/retouch.h"

namespace kelo {

void retouch(testing::Portrait& portrait, const FaceBeautyParam& param, VImage& picture) {
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  const VImage person = VBlk2Img(portrait.person.get());
  FaceBeautyEngine* engine = nullptr;
  OZKFB_CreateEngine(&engine, 0);
  OZKFB_SetParam(engine, &param);
  OZKFB_PreProcess(engine, &picture, &faces, &outlines, &option, &person);
  OZKFB_Process(engine, &picture, &picture);
  OZKFB_ReleaseEngine(engine);
}

}  // namespace kelo
