/*
 * Drives the skin engine through its client calls, with a network runtime whose steps can be made
 * to fail or to dawdle, and checks the choice of faces on plain numbers. A Photo makes and sets up
 * an engine; a test then calls NetInit, Process and SyncState on it and reads results(). Pictures
 * are judged by their mean difference of luma from the frame. What failZorpAt() and delayZorpAt()
 * set lies outside the Photo, so a test has to take it back before other engines run.
 */
#include <gtest/gtest.h>

#include <thread>

#include "engines/ai_skin/engine.h"
#include "engines/ai_skin/test_models.h"
#include "kelo/resize.h"
#include "standins/zorp/zorp_control.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::Portrait;
using testing::TestModels;

// An engine that has its parameters and is ready for NetInit or Process. The second face is given
// an angle of 90, so the turning there and back is tested along with the upright face. The
// destructor releases the engine at whatever point the test has left it.
struct Photo {
  explicit Photo(const char* modelPath)
      : portrait(1200, 700, {{{350, 350}, 300}, {{880, 350}, 220, 90}}), frame(portrait.nv21()) {
    // EXPECT rather than ASSERT, since gtest's ASSERT macros return from the function and can't be
    // used in a constructor.
    EXPECT_EQ(keloAISkinCreateEngine(&engine), 0);
    const VFACES faces = portrait.faces();
    const VOUTLINES outlines = portrait.outlines();
    const AISkinParam param = {1, 1, 1, {modelPath}, 0};
    EXPECT_EQ(keloAISkinSetParam(&faces, &outlines, nullptr, frame.get(), &param, engine), 0);
  }
  ~Photo() { keloAISkinReleaseEngine(&engine); }

  Portrait portrait;
  testing::GuardedImage frame;
  AISkinEngine* engine = nullptr;
};

// The mean difference of luma between a face and the frame at the same size.
double differenceTo(const VImage& frame, const RetouchedFace& face) {
  const VImage part = imagePart(frame, face.rect.left, face.rect.top, face.rect.right - face.rect.left,
                                face.rect.bottom - face.rect.top);
  // The skin is a square as large as the network's input, so the frame's part is brought to that
  // size before pixels are compared one to one.
  const int size = face.skin->i32Width;
  OwnedImage small;
  EXPECT_TRUE(small.create(nullptr, size, size, kPixelNV21).ok());
  EXPECT_EQ(VImgResize(nullptr, &part, small.get(), kResizeBilinear), 0);
  double sum = 0;
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) sum += std::abs(plane(*face.skin).row(y)[x] - plane(*small).row(y)[x]);
  return sum / (size * size);
}

// The limit is 1 level of luma and not 0, because the picture is still scaled, turned and
// converted to BGR and back, which rounds.
TEST(AISkin, aNetworkThatChangesNothingGivesTheFacesBack) {
  const TestModels models(0);
  Photo photo(models.path());
  ASSERT_EQ(keloAISkinNetInit(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinSyncState(photo.engine), 0);
  const std::vector<RetouchedFace> faces = photo.engine->results();
  ASSERT_EQ(faces.size(), 2u);
  for (const RetouchedFace& face : faces) EXPECT_LT(differenceTo(*photo.frame, face), 1) << face.face;
}

TEST(AISkin, smoothsTheSkinOfEachFace) {
  const TestModels models;
  // Without NetInit: Process then chooses the faces and starts the loading itself.
  Photo photo(models.path());
  ASSERT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinSyncState(photo.engine), 0);
  for (const RetouchedFace& face : photo.engine->results()) EXPECT_GT(differenceTo(*photo.frame, face), 1);
}

TEST(AISkin, failuresAreReported) {
  const TestModels models;
  Photo failing(models.path());
  // Process merely starts the network, so it still returns 0. The failure comes out at SyncState,
  // which waits for the task.
  failZorpAt("zorpSessionRun");
  EXPECT_EQ(keloAISkinProcess(failing.frame.get(), failing.engine), 0);
  EXPECT_NE(keloAISkinSyncState(failing.engine), 0);
  EXPECT_TRUE(failing.engine->results().empty());
  failZorpAt(nullptr);

  Photo lost("/does/not/exist");
  EXPECT_NE(keloAISkinProcess(lost.frame.get(), lost.engine), 0);
  EXPECT_NE(keloAISkinSyncState(lost.engine), 0);

  Photo twice(models.path());
  EXPECT_EQ(keloAISkinProcess(twice.frame.get(), twice.engine), 0);
  EXPECT_NE(keloAISkinProcess(twice.frame.get(), twice.engine), 0);
  EXPECT_EQ(keloAISkinSyncState(twice.engine), 0);

  const AISkinParam off = {};
  AISkinEngine* engine = nullptr;
  ASSERT_EQ(keloAISkinCreateEngine(&engine), 0);
  const VFACES faces = twice.portrait.faces();
  EXPECT_EQ(keloAISkinSetParam(&faces, nullptr, nullptr, twice.frame.get(), &off, engine), -5);
  EXPECT_EQ(keloAISkinProcess(twice.frame.get(), engine), -5);
  EXPECT_EQ(keloAISkinSyncState(engine), -5);
  // An engine that refused its parameters still has to be released, and the release sets the
  // caller's pointer to null.
  EXPECT_EQ(keloAISkinReleaseEngine(&engine), 0);
  EXPECT_EQ(engine, nullptr);
}

TEST(AISkin, nobodyIsReleasedWhileItRuns) {
  const TestModels models;
  const int before = livingZorpObjects();
  for (const char* slow : {"zorpNetLoadModelFromPath", "zorpSessionWarmup", "zorpSessionRun", "zorpNetDestroy"}) {
    delayZorpAt(slow, 20);
    // The number of calls made before the Photo goes: 0 none, 1 NetInit, 2 Process as well. The
    // release then falls into a loading or a running network, which the delay of 20 keeps busy.
    for (int released = 0; released < 3; ++released) {
      Photo photo(models.path());
      EXPECT_EQ(released > 0 ? keloAISkinNetInit(photo.frame.get(), photo.engine) : 0, 0);
      EXPECT_EQ(released > 1 ? keloAISkinProcess(photo.frame.get(), photo.engine) : 0, 0);
    }
    delayZorpAt(slow, 0);
  }
  EXPECT_EQ(livingZorpObjects(), before);
}

TEST(AISkin, theSoftenMayWaitBeforeTheClientHasBegun) {
  const TestModels models;
  Photo photo(models.path());
  std::thread client([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  });
  EXPECT_EQ(keloAISkinSyncState(photo.engine), 0);
  client.join();
}

TEST(ChooseFaces, findsTheirPlaceAndTheirNetwork) {
  Face face;
  face.box = {500, 500, 800, 900};
  constexpr int kSizes[] = {1024, 512};
  const std::vector<NetFace> chosen = chooseFaces({&face, 1}, 2000, 2000, kSizes);
  ASSERT_EQ(chosen.size(), 1u);
  // The part is 1020 - 380 = 640 pixels wide, yet the network of 512 is taken rather than the one
  // of 1024.
  EXPECT_EQ(chosen[0].rect.left, 380);
  EXPECT_EQ(chosen[0].rect.right, 1020);
  EXPECT_EQ(chosen[0].netSize, 512);

  // The borders between the turns: 44 stays upright and 45 turns, while -45 still stays upright. A
  // roll of -90 is the same as 270 and gets the same turn as 250.
  const std::pair<float, RotateType> rolls[] = {{44, kRotateNone},           {45, kRotateClockwise},
                                                {-45, kRotateNone},          {200, kRotateFlipVertical},
                                                {250, kRotateAntiClockwise}, {-90, kRotateAntiClockwise}};
  for (const auto& [roll, turn] : rolls) {
    face.pose[0] = roll;
    EXPECT_EQ(chooseFaces({&face, 1}, 2000, 2000, kSizes)[0].turn, turn) << roll;
  }
  face.box = {0, 0, 1900, 1900};  // no network is larger than 768
  EXPECT_EQ(chooseFaces({&face, 1}, 2000, 2000, kSizes)[0].netSize, 512);
  // With 126 in place of 300 between the first and third numbers, the face is left out altogether
  // instead of being given some network.
  face.box = {500, 500, 626, 900};
  EXPECT_TRUE(chooseFaces({&face, 1}, 2000, 2000, kSizes).empty());
}

}  // namespace
}  // namespace kelo
