// Skin of the AI-skin network and of the retouch library, on the road that callers take.
#include <gtest/gtest.h>

#include <functional>

#include "engines/ai_skin/testing/models.h"
#include "engines/face_beauty/engine.h"
#include "standins/zorp/zorp_control.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;
using testing::TestModels;

// Also the distance in measure(), which thereby compares neighbouring blotches.
constexpr int kBlotch = 5;  // pixels

// Two people, one of them lying, with blotches on their skin.
struct Photo {
  // The fixed seed gives the same blotches in each run.
  Photo() : portrait(1000, 620, {{{300, 310}, 260}, {{740, 310}, 200, 90}}), frame(portrait.nv21()) {
    std::mt19937 random(1);
    for (int y = 0; y < frame->i32Height; y += kBlotch)
      for (int x = 0; x < frame->i32Width; x += kBlotch) {
        // From -6 to 6, one change for the whole cell.
        const int change = static_cast<int>(random() % 13) - 6;
        // Only the height is cut to the image. The width has to be a multiple of kBlotch, as 1000
        // is, or the last cell would reach past its row.
        const Plane cell = plane(*frame).part(x, y, kBlotch, std::min(kBlotch, frame->i32Height - y));
        for (int row = 0; row < cell.height; ++row)
          for (int column = 0; column < kBlotch; ++column)
            cell.row(row)[column] = static_cast<uint8_t>(std::clamp(cell.row(row)[column] + change, 0, 255));
      }
    // Comes after the painting, which needs the full width.
    frame->i32Width -= 1;  // odd, as a caller may have it
  }
  Portrait portrait;
  GuardedImage frame;
};

// Built on first use and then shared by the tests, so they have to work on copies and leave its
// pixels alone.
Photo& photo() {
  static Photo photo;
  return photo;
}

struct Patch {
  double luma = 0, unevenness = 0, chroma[2] = {};
};

// Of a cheek.
Patch measure(const VImage& image, int face) {
  const VOUTLINES outlines = photo().portrait.outlines();
  // The points are pairs of x and y, face after face: with N points each, the second face starts
  // at 2 * N.
  const int32_t* points = outlines.pptOutlines + 2 * face * outlines.iOutlineNumOneFace;
  const auto at = [&](int point, int axis) { return points[2 * point + axis]; };
  // The middle between two outline points, with a square of 24 by 24 pixels around it.
  const int x = (at(4, 0) + at(66, 0)) / 2, y = (at(4, 1) + at(66, 1)) / 2, reach = 12;
  Patch patch;
  double count = 0;
  for (int row = y - reach; row < y + reach; ++row)
    for (int column = x - reach; column < x + reach; ++column) {
      const uint8_t* luma = plane(image).row(row) + column;
      patch.luma += luma[0], ++count;
      // A second difference: even shading such as 100, 110, 120 gives 0, while a blotch 6 brighter
      // than both neighbours gives 12.
      patch.unevenness += std::abs(luma[-kBlotch] - 2 * luma[0] + luma[kBlotch]);  // without the face's own shading
      // NV21 holds one pair of chroma samples for 2 by 2 pixels. Columns 300 and 301 both read the
      // pair that starts at byte 300.
      for (int i = 0; i < 2; ++i) patch.chroma[i] += plane(image, 1).row(row / 2)[column / 2 * 2 + i];
    }
  patch.luma /= count;
  for (double& chroma : patch.chroma) chroma /= count;
  patch.unevenness /= count;
  return patch;
}

// Takes a copy of the photo along the whole road of a caller, from creating the engine to its
// release, with the same image as input and output. giveSkin runs after the parameters are set and
// before OZKFB_PreProcess, the place where a caller hands over finished skin.
GuardedImage retouched(const std::function<void(FaceBeautyEngine*)>& giveSkin, int faceCount = 2) {
  Portrait& portrait = photo().portrait;
  GuardedImage image = portrait.nv21();
  // The fresh image still has the even width; it takes the photo's odd one so that both agree for
  // the copy.
  image->i32Width = photo().frame->i32Width;
  copyPlanes(*photo().frame, *image);
  VFACES faces = portrait.faces();
  VOUTLINES outlines = portrait.outlines();
  faces.iFaceNum = outlines.iFacesNum = faceCount;
  const FaceBeautyParam param = {.bEnableSkinSoften = 1, .iSkinSoftLevel = 30};
  const FBPreProcessOption option = {.bUsingSkinSegment = 1};
  const VImage person = VBlk2Img(portrait.person.get());
  FaceBeautyEngine* engine = nullptr;
  EXPECT_EQ(OZKFB_CreateEngine(&engine, 0), 0);
  EXPECT_EQ(OZKFB_SetParam(engine, &param), 0);
  giveSkin(engine);
  EXPECT_EQ(OZKFB_PreProcess(engine, image.get(), &faces, &outlines, &option, &person), 0);
  EXPECT_EQ(OZKFB_Process(engine, image.get(), image.get()), 0);
  EXPECT_EQ(OZKFB_ReleaseEngine(engine), 0);
  EXPECT_TRUE(image.intact());
  return image;
}

// The caller has to release the returned engine or give it to a FaceBeautyEngine. The outcome of
// keloAISkinProcess is not checked, because one test starts the network with models that are
// damaged or do not exist.
AISkinEngine* startNetwork(const char* models) {
  AISkinEngine* engine = nullptr;
  const VFACES faces = photo().portrait.faces();
  const VOUTLINES outlines = photo().portrait.outlines();
  const AISkinParam param = {1, 1, 1, {models}, 0};
  EXPECT_EQ(keloAISkinCreateEngine(&engine), 0);
  EXPECT_EQ(keloAISkinSetParam(&faces, &outlines, nullptr, photo().frame.get(), &param, engine), 0);
  keloAISkinProcess(photo().frame.get(), engine);
  return engine;
}

// The face engine gets the address of the local pointer and sets it to null when it releases the
// network. The pointer therefore has to outlive OZKFB_Process, which it does, as retouched() runs
// that before it returns.
GuardedImage retouchedByNetwork(const char* models, int faceCount = 2) {
  AISkinEngine* aiSkin = startNetwork(models);
  GuardedImage image =
      retouched([&](FaceBeautyEngine* engine) { EXPECT_EQ(OZKFB_SetAISkinParam(engine, &aiSkin), 0); }, faceCount);
  EXPECT_EQ(aiSkin, nullptr) << "the engine goes with its photo";
  return image;
}

// Looks at the upright and the lying face. An unevenness of 5 has to fall below 3, while light and
// colour may hardly move, so a plain blur passes only if it causes no shift.
void expectCalmSkinOfTheSameColour(const VImage& image) {
  for (int face = 0; face < 2; ++face) {
    SCOPED_TRACE(face);
    const Patch before = measure(*photo().frame, face), after = measure(image, face);
    EXPECT_LT(after.unevenness, 0.6 * before.unevenness);
    EXPECT_NEAR(after.luma, before.luma, 1);
    for (int i = 0; i < 2; ++i) EXPECT_NEAR(after.chroma[i], before.chroma[i], 1.5);
  }
}

TEST(RetouchedSkin, ofTheNetworkIsCalmAndKeepsItsColour) {
  const TestModels models;
  expectCalmSkinOfTheSameColour(*retouchedByNetwork(models.path()));
}

TEST(RetouchedSkin, ofTheRetouchLibraryTakesTheSameRoad) {
  const TestModels models;
  AISkinEngine* network = startNetwork(models.path());
  // Has to come before results() is read, so that the network's work is in them.
  EXPECT_EQ(keloAISkinSyncState(network), 0);
  FBGtrParam param = {.bEnable = 1};
  // nFace serves as the index and is raised in the last statement, so the rectangle, the skin and
  // the number of a face share one place in the three arrays.
  for (const RetouchedFace& face : network->results()) {
    param.rtFaces[param.nFace] = face.rect;
    param.imgGtr[param.nFace] = face.skin;
    param.sortID[param.nFace++] = face.face;
  }
  expectCalmSkinOfTheSameColour(
      *retouched([&](FaceBeautyEngine* engine) { EXPECT_EQ(OZKFB_SetGTRParam(engine, &param), 0); }));
  // On this road the network stays with the test. It is released after the retouching because
  // param carries the skins from its results.
  keloAISkinReleaseEngine(&network);
}

// If the network has nothing to give, the result has to equal, pixel for pixel, that of an engine
// which was never given a network.
TEST(RetouchedSkin, withoutAnyThePhotoIsSoftenedAsEver) {
  GuardedImage softened = retouched([](FaceBeautyEngine*) {});
  const TestModels damaged;
  damaged.write("skin512.model", "zorp model 2\n");
  damaged.write("skin256.model", "");
  for (const char* models : {damaged.path(), "/does/not/exist", ""})
    EXPECT_TRUE(testing::samePixels(plane(*retouchedByNetwork(models)), plane(*softened))) << models;
}

// Each round prepares a photo, has it refused four times and then starts the next one. The network
// has to survive the refusals for another try, but must be gone, with its objects, once the next
// photo has been prepared.
TEST(RetouchedSkin, ofARefusedPhotoWaitsForASecondTryAndNeverReachesTheNext) {
  const TestModels models;
  const int before = livingZorpObjects();
  GuardedImage frame = photo().portrait.nv21();
  // Each is refused for a reason of its own. noPixels and grey fail in checkImages; smaller passes
  // there, since input and output are the same image, so its failure has to come from a feature.
  VImage noPixels = *frame, smaller = *frame, grey = *frame;
  noPixels.ppu8Plane[0] = nullptr;
  smaller.i32Width -= 2;
  grey.u32PixelArrayFormat = kPixelGray;
  FaceBeautyEngine engine;
  const auto prepare = [&] {
    const VFACES faces = photo().portrait.faces();
    const VOUTLINES outlines = photo().portrait.outlines();
    EXPECT_EQ(OZKFB_PreProcess(&engine, frame.get(), &faces, &outlines, nullptr, nullptr), 0);
  };
  AISkinEngine* aiSkin = startNetwork(models.path());
  // The engine is told the address once. Later rounds only change what aiSkin points to, and the
  // engine has to notice.
  ASSERT_EQ(OZKFB_SetAISkinParam(&engine, &aiSkin), 0);
  for (const bool callerReleases : {false, true})
    for (const bool hasNext : {false, true}) {
      SCOPED_TRACE(::testing::Message() << callerReleases << hasNext);
      // Each round ends with aiSkin at null, so the later ones start a new network.
      if (!aiSkin) aiSkin = startNetwork(models.path());
      prepare();
      for (VImage* refused : {static_cast<VImage*>(nullptr), &noPixels, &smaller, &grey}) {
        EXPECT_NE(OZKFB_Process(&engine, refused, refused), 0);
        EXPECT_NE(aiSkin, nullptr);
      }
      if (callerReleases) keloAISkinReleaseEngine(&aiSkin);
      // Without callerReleases, the new pointer replaces the old one while that network still
      // lives. Nobody but the engine can then release it, and it has to do so without touching the
      // new one.
      AISkinEngine* const next = hasNext ? startNetwork(models.path()) : nullptr;
      if (hasNext) aiSkin = next;
      prepare();
      // Null if there is no next network, else the new one, untouched: preparing a photo removes
      // only the network of the photo before.
      EXPECT_EQ(aiSkin, next);
      EXPECT_EQ(OZKFB_Process(&engine, frame.get(), frame.get()), 0);
      EXPECT_EQ(aiSkin, nullptr);
      // The count from before the first network shows that a round leaves nothing behind, not even
      // a network whose pointer was overwritten.
      EXPECT_EQ(livingZorpObjects(), before);
    }
}

// Both engines hold the address of the same pointer and both are refused. The next photo of the
// first engine must leave the network alone, as the last one may still try again; a release by
// both would free it twice.
TEST(RetouchedSkin, ofARefusedPhotoIsOnlyReleasedByWhoTriedLast) {
  AISkinEngine* aiSkin = nullptr;
  ASSERT_EQ(keloAISkinCreateEngine(&aiSkin), 0);
  FaceBeautyEngine first, last;
  for (FaceBeautyEngine* engine : {&first, &last}) {
    ASSERT_EQ(OZKFB_SetAISkinParam(engine, &aiSkin), 0);
    EXPECT_NE(OZKFB_Process(engine, nullptr, nullptr), 0);
  }
  const auto prepareNext = [](FaceBeautyEngine& engine) {
    // The call fails for its null image, but it forgets the old photo before that check, so it
    // counts as the start of the next one.
    EXPECT_NE(OZKFB_PreProcess(&engine, nullptr, nullptr, nullptr, nullptr, nullptr), 0);
  };
  prepareNext(first);
  EXPECT_NE(aiSkin, nullptr);
  prepareNext(last);
  EXPECT_EQ(aiSkin, nullptr);
}

// With no faces the photo has to come back unchanged, while retouchedByNetwork() checks that the
// network was released all the same.
TEST(RetouchedSkin, itsEngineGoesWithAPhotoWithoutFacesToo) {
  const TestModels models;
  EXPECT_TRUE(testing::samePixels(plane(*retouchedByNetwork(models.path(), 0)), plane(*photo().frame)));
}

}  // namespace
}  // namespace kelo
