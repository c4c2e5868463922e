// The skin that the network retouched, fused into the photo and softened no more than it needs.
#include "kelo/ai_skin.h"
#include "engines/ai_skin/testing/models.h"
#include "imagelib/base/result.h"
#include "tools/check.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/retouch.h"

namespace kelo {
namespace {

constexpr int kSmoothing = 60;  // of the test network, which leaves no pores of small faces at 100

void showAISkin(testing::Portrait& portrait, VImage& picture) {
  const testing::TestModels models(kSmoothing);
  const VFACES faces = portrait.faces();
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  testing::GuardedImage frame = portrait.nv21();
  const AISkinParam skinParam = {1, 1, 1, {models.path()}, 0};
  AISkinEngine* aiSkin = nullptr;
  check(keloAISkinCreateEngine(&aiSkin), "the network's creation");
  check(keloAISkinSetParam(&faces, &outlines, nullptr, frame.get(), &skinParam, aiSkin), "the network's look at faces");
  const int64_t result = keloAISkinProcess(frame.get(), aiSkin);
  if (result != kOutOfMemory) check(result, "the network");  // which says so when all faces are too small for it

  const FaceBeautyParam param = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 50};
  const OwnedBeautyEngine engine = beautyEngineFor(portrait);
  OZKFB_SetParam(engine.get(), &param);
  check(OZKFB_SetAISkinParam(engine.get(), &aiSkin), "the network's skin");  // from now on the engine's
  check(OZKFB_Process(engine.get(), &picture, &picture), "the retouch");
}

const GalleryRow kAISkin("ai_skin", kResult, showAISkin);

}  // namespace
}  // namespace kelo
