// The skin that the network retouched, fused into the photo and softened no more than it needs.
#include "kelo/ai_skin.h"
#include "engines/ai_skin/testing/models.h"
#include "tools/gallery/gallery.h"

namespace kelo {
namespace {

constexpr int kSmoothing = 60;  // of the test network, which leaves no pores of small faces at 100

void showAISkin(testing::Portrait& portrait, VImage& picture) {
  const testing::TestModels models(kSmoothing);
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  testing::GuardedImage frame = portrait.nv21();
  const AISkinParam skinParam = {1, 1, 1, {models.path()}, 0};
  AISkinEngine* aiSkin = nullptr;
  keloAISkinCreateEngine(&aiSkin);
  keloAISkinSetParam(&faces, &outlines, nullptr, frame.get(), &skinParam, aiSkin);
  keloAISkinProcess(frame.get(), aiSkin);

  const FaceBeautyParam param = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 50};
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  const VImage person = VBlk2Img(portrait.person.get());
  FaceBeautyEngine* engine = nullptr;
  OZKFB_CreateEngine(&engine, 0);
  OZKFB_SetParam(engine, &param);
  OZKFB_SetAISkinParam(engine, &aiSkin);
  OZKFB_PreProcess(engine, &picture, &faces, &outlines, &option, &person);
  OZKFB_Process(engine, &picture, &picture);
  OZKFB_ReleaseEngine(engine);
}

const GalleryRow kAISkin("ai_skin", kResult, showAISkin);

}  // namespace
}  // namespace kelo
