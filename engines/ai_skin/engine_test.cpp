/*
 * Tests the skin engine through its client calls and, for the questions of ownership, through
 * AISkinUse and AISkinMemory directly. Photo brings an engine to the point where its networks can
 * load, and callUpTo() takes it on by a chosen number of calls. Around that the tests let the
 * runtime fail, slow down or run out of memory, release engines from another thread, and compare
 * the living runtime objects before and after. Delays and failures are set outside the Photo and
 * are taken back by the test that set them.
 */
#include "engines/ai_skin/engine.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <csignal>
#include <filesystem>
#include <thread>

#include "engines/ai_skin/testing/models.h"
#include "imagelib/outline/outline_record.h"
#include "kelo/resize.h"
#include "standins/zorp/zorp_control.h"
#include "testing/failing_memory.h"
#include "testing/log_capture.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

using testing::GuardedImage;
using testing::Portrait;
using testing::TestModels;

// Two people, one of them lying.
Portrait& people() {
  // Made on the first call and shared by the tests after that. The second face is given an angle
  // of 90 and so needs turning.
  static Portrait portrait(840, 480, {{{240, 240}, 200}, {{620, 240}, 150, 90}});
  return portrait;
}

// Each Photo has a frame of its own, so a test may alter its size or format without spoiling the
// shared portrait for others.
struct Photo {
  explicit Photo(const char* modelPath) : frame(people().nv21()) {
    EXPECT_EQ(keloAISkinCreateEngine(&engine), 0);
    const VFACES faces = people().faces();
    const VOUTLINES outlines = people().outlines();
    const AISkinParam param = {1, 1, 1, {modelPath}, 0};
    EXPECT_EQ(keloAISkinSetParam(&faces, &outlines, nullptr, frame.get(), &param, engine), 0);
  }
  ~Photo() { keloAISkinReleaseEngine(&engine); }

  // As far as a client comes: only created, its networks loading, its faces on their way, or all done.
  void callUpTo(int stage) {
    // A call beyond the wanted stage counts as 0 and passes. Stage 2, for example, makes the first
    // two calls and leaves the network running.
    EXPECT_EQ(stage > 0 ? keloAISkinNetInit(frame.get(), engine) : 0, 0);
    EXPECT_EQ(stage > 1 ? keloAISkinProcess(frame.get(), engine) : 0, 0);
    EXPECT_EQ(stage > 2 ? keloAISkinSyncState(engine) : 0, 0);
  }

  testing::GuardedImage frame;
  AISkinEngine* engine = nullptr;
};
constexpr int kStages = 4;

// The mean difference of luma between a face and the frame at the same size.
double differenceTo(const VImage& frame, const RetouchedFace& face) {
  // Just the face's rectangle, whose right and bottom are exclusive, so that the sides are plain
  // differences.
  const VImage part = imagePart(frame, face.rect.left, face.rect.top, face.rect.right - face.rect.left,
                                face.rect.bottom - face.rect.top);
  // The skin is as large as its network's input and square, while the part has the size it has in
  // the frame; hence the resize before the comparison.
  const int size = face.skin.i32Width;
  OwnedImage small;
  EXPECT_TRUE(small.create(nullptr, size, size, kPixelNV21).ok());
  EXPECT_EQ(VImgResize(nullptr, &part, small.get(), kResizeBilinear), 0);
  double sum = 0;
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) sum += std::abs(plane(face.skin).row(y)[x] - plane(*small).row(y)[x]);
  // In levels of luma per pixel, whatever the size of the network.
  return sum / (size * size);
}

TEST(AISkin, aNetworkThatChangesNothingGivesTheFacesBack) {
  const TestModels models(0);
  Photo photo(models.path());
  ASSERT_EQ(keloAISkinNetInit(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinSyncState(photo.engine), 0);
  const std::vector<RetouchedFace> faces = photo.engine->results();
  ASSERT_EQ(faces.size(), 2u);
  // Scaling and the way through BGR and back round a little, so a faithful copy is one that stays
  // below 1 on average.
  for (const RetouchedFace& face : faces) EXPECT_LT(differenceTo(*photo.frame, face), 1) << face.face;
}

TEST(AISkin, smoothsTheSkinOfEachFace) {
  const TestModels models;
  Photo photo(models.path());
  // NetInit is left out on purpose: Process has to prepare the engine by itself.
  ASSERT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  ASSERT_EQ(keloAISkinSyncState(photo.engine), 0);
  for (const RetouchedFace& face : photo.engine->results()) EXPECT_GT(differenceTo(*photo.frame, face), 1);
}

TEST(AISkin, failuresAreReported) {
  const TestModels models;
  Photo failing(models.path());
  failZorpAt("zorpSessionRun");
  // The network runs in the background, so its failure can't be seen yet; SyncState gets it from
  // the task and drops the faces.
  EXPECT_EQ(keloAISkinProcess(failing.frame.get(), failing.engine), 0);
  EXPECT_NE(keloAISkinSyncState(failing.engine), 0);
  EXPECT_TRUE(failing.engine->results().empty());
  failZorpAt(nullptr);

  // When the sizes of the models can't be read, the engine goes on as if it had all of them. That
  // is why Process succeeds and the loading task's error turns up at SyncState.
  Photo lost("/does/not/exist");
  EXPECT_EQ(keloAISkinProcess(lost.frame.get(), lost.engine), 0);
  EXPECT_EQ(keloAISkinSyncState(lost.engine), 2) << "its models are read beside the client's work";

  Photo twice(models.path());
  EXPECT_EQ(keloAISkinProcess(twice.frame.get(), twice.engine), 0);
  EXPECT_NE(keloAISkinProcess(twice.frame.get(), twice.engine), 0);
  EXPECT_NE(keloAISkinSyncState(twice.engine), 0) << "the first photo's faces aren't the second one's";
  EXPECT_TRUE(twice.engine->results().empty());

  Photo other(models.path());
  EXPECT_EQ(keloAISkinNetInit(other.frame.get(), other.engine), 0);
  // The header now says 400 where the faces were chosen on a width of 840. Process refuses before
  // it starts a network, so SyncState has nothing to wait for.
  other.frame->i32Width = 400;
  EXPECT_EQ(keloAISkinProcess(other.frame.get(), other.engine), 2) << "not the frame whose faces were chosen";
  EXPECT_NE(keloAISkinSyncState(other.engine), 0);

  Photo swapped(models.path());
  // Refused by its format alone, although the pixels are there, and logged once.
  swapped.frame->u32PixelArrayFormat = kPixelNV12;
  const testing::LogCapture log;
  EXPECT_EQ(keloAISkinProcess(swapped.frame.get(), swapped.engine), 2);
  EXPECT_EQ(log.count("not support imgSrc no NV21"), 1);

  const AISkinParam off = {};
  AISkinEngine* engine = nullptr;
  ASSERT_EQ(keloAISkinCreateEngine(&engine), 0);
  const VFACES faces = people().faces();
  EXPECT_EQ(keloAISkinSetParam(&faces, nullptr, nullptr, twice.frame.get(), &off, engine), -5);
  EXPECT_EQ(keloAISkinProcess(twice.frame.get(), engine), -5);
  EXPECT_EQ(keloAISkinSyncState(engine), -5);
  // An engine that took no parameters still has to be released, which sets the pointer to null.
  EXPECT_EQ(keloAISkinReleaseEngine(&engine), 0);
  EXPECT_EQ(engine, nullptr);
}

TEST(AISkin, aLackOfMemoryIsReported) {
  const TestModels models;
  GuardedImage frame = people().nv21();
  const VFACES faces = people().faces();
  const VOUTLINES outlines = people().outlines();
  const AISkinParam param = {1, 1, 1, {models.path()}, 0};
  const int before = livingZorpObjects();
  for (testing::FailingMemory memory; memory.nextRound();) {
    AISkinEngine* engine = nullptr;
    const std::array results = memory.during([&] {  // by a client that goes on whatever it is told
      // A braced list is evaluated from left to right, so the calls run in the client's order, and
      // the later ones see the engine that the first one made, or null.
      return std::array{
          keloAISkinCreateEngine(&engine), keloAISkinSetParam(&faces, &outlines, nullptr, frame.get(), &param, engine),
          keloAISkinNetInit(frame.get(), engine), keloAISkinProcess(frame.get(), engine), keloAISkinSyncState(engine)};
    });
    const bool isDone = std::ranges::all_of(results, [](int64_t result) { return result == kOk; });
    // A call may fail only in a round in which memory did run out.
    EXPECT_TRUE(isDone || memory.hasFailed());
    // The last call alone decides: if SyncState succeeded both faces are there, otherwise none.
    EXPECT_EQ(engine ? engine->results().size() : 0, results.back() == kOk ? 2 : 0);
    keloAISkinReleaseEngine(&engine);
  }
  EXPECT_EQ(livingZorpObjects(), before);
}

TEST(AISkin, nobodyIsReleasedWhileItRuns) {
  const TestModels models(0);
  const int before = livingZorpObjects();
  for (const char* slow : {"zorpNetLoadModelFromPath", "zorpNetCreateSession", "zorpSessionWarmup", "zorpTensorUpload",
                           "zorpSessionRun", "zorpTensorDownload", "zorpSessionCooldown", "zorpNetDestroy"}) {
    SCOPED_TRACE(slow);
    delayZorpAt(slow, 20);
    // The Photo is a temporary and goes at the end of the statement, so its release follows right
    // on the last call and meets the step that is being slowed down.
    for (int stage = 0; stage < kStages; ++stage) Photo(models.path()).callUpTo(stage);

    // The release comes at different moments of the other thread's work: perhaps before it has
    // taken its use, or in the middle of loading or running.
    for (const int delay : {0, 10, 30, 60}) {
      Photo photo(models.path());
      std::thread soften([&] {
        // Taken by the address of the pointer, so that reading and counting are one step. If the
        // release was faster, the use is empty and the thread leaves. Otherwise the release waits
        // until the thread has also compared the pictures, which belong to the engine.
        const AISkinUse engine(&photo.engine);
        if (!engine) return;
        EXPECT_TRUE(engine->process(*photo.frame).ok());
        EXPECT_TRUE(engine->finish().ok());
        for (const RetouchedFace& face : engine->results()) EXPECT_LT(differenceTo(*photo.frame, face), 1);
      });
      std::this_thread::sleep_for(std::chrono::milliseconds(delay));
      EXPECT_EQ(keloAISkinReleaseEngine(&photo.engine), 0);
      EXPECT_EQ(photo.engine, nullptr);
      soften.join();
    }
    delayZorpAt(slow, 0);
  }
  EXPECT_EQ(livingZorpObjects(), before);
}

// The page of the client's pointer can't be written at first, so that the client is always faster than the release.
TEST(AISkin, theNextPhotosEngineStaysWhenTheLastOneGoes) {
  constexpr size_t kBytes = sizeof(AISkinEngine*);
  constexpr int kWritable = PROT_READ | PROT_WRITE;
  // Both are static because a signal handler is a plain function: its lambda can't capture
  // anything.
  static AISkinEngine* next = nullptr;
  static auto* const clients =
      static_cast<AISkinEngine**>(mmap(nullptr, kBytes, kWritable, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0));
  // mmap reports failure by MAP_FAILED, which is not null.
  ASSERT_NE(clients, MAP_FAILED);
  ASSERT_EQ(keloAISkinCreateEngine(clients), 0);
  ASSERT_EQ(keloAISkinCreateEngine(&next), 0);
  AISkinMemory memory;
  memory.remember(clients);
  // Protection works by whole pages, so a few bytes are enough to lock the page that holds the
  // pointer.
  mprotect(clients, kBytes, PROT_READ);
  // The release's first write to the pointer lands here. The handler opens the page and puts the
  // next engine in; then the interrupted instruction runs again and finds an engine that isn't the
  // remembered one.
  const auto before = signal(SIGSEGV, [](int) {
    mprotect(clients, kBytes, kWritable);
    *clients = next;
  });
  memory.release();
  // Put back at once, so that a real crash later on isn't swallowed.
  signal(SIGSEGV, before);
  EXPECT_EQ(*clients, next);
  // The memory released the first engine alone, so the next one is still the test's to release.
  keloAISkinReleaseEngine(&next);
  munmap(clients, kBytes);
}

TEST(AISkin, manyEnginesLeaveNothing) {
  const auto threads = [] {
    // On Linux this directory has one entry for each thread of the process.
    return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
  };
  const TestModels models(0);
  const int objectsBefore = livingZorpObjects();
  const auto threadsBefore = threads();
  // 80 engines, 20 for each of the four stages. One thread left behind by each would go far beyond
  // the 10 that are allowed below.
  for (int i = 0; i < 80; ++i) Photo(models.path()).callUpTo(i % kStages);
  EXPECT_EQ(livingZorpObjects(), objectsBefore);
  EXPECT_LT(threads(), threadsBefore + 10) << "those that have ended may take a moment to go";
}

TEST(AISkin, photosWithoutAClearFaceHaveCodesOfTheirOwn) {
  const TestModels models;
  GuardedImage frame = people().nv21();
  const VFACES boxes = people().faces();
  VOUTLINES outlines = people().outlines();
  // Sized by the number of faces before the loop changes it. With every confidence at 0.6 no face
  // counts as clear.
  std::vector<float> doubts(outlines.iFacesNum * outlines.iConfidNum, 0.6f);
  outlines.pOutConfidence = doubts.data();
  const AISkinParam param = {1, 1, 1, {models.path()}, 0};
  // The number of faces, then the codes of NetInit and Process. Two unclear faces are found out
  // only once they are chosen from, so NetInit passes and Process returns -2. No face at all is
  // invalid from the start and gives 2 both times.
  for (const auto& [faces, prepared, processed] : {std::array{2, 0, -2}, {0, 2, 2}})
    for (const bool isEarly : {false, true}) {
      AISkinEngine* engine = nullptr;
      ASSERT_EQ(keloAISkinCreateEngine(&engine), 0);
      outlines.iFacesNum = faces;
      ASSERT_EQ(keloAISkinSetParam(&boxes, &outlines, nullptr, frame.get(), &param, engine), 0);
      // Without the early call the expected code is compared with itself, and Process does the
      // preparing.
      EXPECT_EQ(isEarly ? keloAISkinNetInit(frame.get(), engine) : prepared, prepared);
      EXPECT_EQ(keloAISkinProcess(frame.get(), engine), processed);
      EXPECT_EQ(keloAISkinSyncState(engine), -5);
      keloAISkinReleaseEngine(&engine);
    }
}

// As long as its networks are on their way. Nobody waits for a client that has not begun.
TEST(AISkin, theSoftenWaitsForTheClient) {
  const TestModels models;
  Photo photo(models.path());
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(keloAISkinSyncState(photo.engine), -5);
  // Half the second that a finish() with faces on their way may wait, so a wait at this point
  // would show.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(500));
  EXPECT_EQ(keloAISkinNetInit(photo.frame.get(), photo.engine), 0);
  std::thread client([&] {
    // Gives SyncState time to be waiting first. The 50 ms are well within its limit of one second.
    std::this_thread::sleep_for(std::chrono::milliseconds(50));
    EXPECT_EQ(keloAISkinProcess(photo.frame.get(), photo.engine), 0);
  });
  EXPECT_EQ(keloAISkinSyncState(photo.engine), 0);
  client.join();
}

}  // namespace
}  // namespace kelo
