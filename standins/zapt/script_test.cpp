// What the library answers when a script tells it what to see.
#include <gtest/gtest.h>

#include <chrono>
#include <thread>

#include "standins/zapt/caller.h"
#include "standins/zapt/script_file.h"
#include "testing/log_capture.h"
#include "testing/new_image.h"

namespace kelo::zapt {
namespace {

using testing::Portrait;

// A script's answers don't depend on pixels.
OwnedImage blank(int width, int height) {
  OwnedImage picture = testing::newImage(width, height, kPixelGray);
  return picture;
}

TEST(ZaptScript, GivesTheFacesAndOutlinesOfADrawnPortrait) {
  // The second face's 20 is its roll, which the last check expects to come back through the
  // script's pose line.
  Portrait portrait(640, 480, {{{200, 240}, 120}, {{440, 240}, 100, 20}});
  const ScriptFile script(scriptOf(portrait));
  Caller caller;
  caller.show(*portrait.rgb);
  const std::vector<VRECT> faces = caller.boxes(kZAPTObjectFace);
  ASSERT_EQ(faces.size(), 2u);
  const ZAPTOutlines* outlines = caller.outlines(faces);
  const VOUTLINES drawn = portrait.outlines();
  for (int face = 0; face < 2; ++face) {
    SCOPED_TRACE(face);
    EXPECT_EQ(faces[face].left, portrait.faces().pRects[face].left);
    const ZAPTOutline& outline = outlines->objPtses[face];
    ASSERT_EQ(outline.pointNum, 103);
    EXPECT_EQ(outline.confidenceNum, 10);
    // The drawn coordinates lie flat, x and y in turn, face after face: point 4 of face 1 has its
    // x at 2 * (103 + 4) = 214.
    for (int i = 0; i < 103; ++i) EXPECT_EQ(outline.points[i].x, drawn.pptOutlines[2 * (face * 103 + i)]) << i;
  }
  EXPECT_EQ(caller.poses(faces)->objPoses[1].roll, 20);
}

TEST(ZaptScript, MasksLieWhereThePersonWouldBe) {
  const ScriptFile script("face 300 300 500 500");
  const OwnedImage picture = blank(800, 1000);
  Caller caller;
  caller.show(*picture);
  const auto at = [](const VImageF& mask, int x, int y) {
    // A mask may differ in size from the 800 by 1000 picture, so the place is scaled: y 420 is row
    // 210 in a mask 500 high. The division has to come before the stride, or the result wouldn't
    // be the start of a row.
    return mask.data[0][y * mask.height / 1000 * mask.stride[0] + x * mask.width / 800];
  };
  struct Part {
    const char* name;
    int x, y;
    int skin, hair, body;
  };
  // The body mask is 255 away from the person and 0 on them, as the corner and the other three
  // places show. The hair's place lies above the face's box, which starts at 300.
  for (const Part& part : {Part{"cheek", 400, 420, 255, 0, 0}, Part{"hair", 400, 230, 0, 255, 0},
                           Part{"chest", 400, 800, 0, 0, 0}, Part{"corner", 10, 10, 0, 0, 255}}) {
    SCOPED_TRACE(part.name);
    EXPECT_EQ(at(caller.portraitMask(kZAPTPortraitSkin)->mask, part.x, part.y), part.skin);
    EXPECT_EQ(at(caller.portraitMask(kZAPTPortraitHair)->mask, part.x, part.y), part.hair);
    EXPECT_EQ(at(caller.portraitMask(kZAPTPortraitBody)->mask, part.x, part.y), part.body);
  }
}

TEST(ZaptScript, DisturbsAnswers) {
  const std::string face = "face 100 100 200 200\n";
  ScriptFile script(face);
  const OwnedImage picture = blank(400, 400);
  Caller caller;
  caller.show(*picture);
  const std::vector<VRECT> faces = caller.boxes(kZAPTObjectFace);

  // Each write replaces the whole text, so the face is repeated and the disturbance before it
  // ends.
  script.write(face + "invalid detection");
  EXPECT_FALSE(caller.detect()->isValid);
  script.write(face + "invalid outline 0");
  EXPECT_TRUE(caller.outlines(faces)->isValid);
  EXPECT_FALSE(caller.outlines(faces)->objPtses[0].isValid);
  // The script has a single face, so the count comes from the statement and not from the scene.
  script.write(face + "count pose 31");
  EXPECT_EQ(caller.poses(faces)->objNum, 31);
  script.write(face + "fail portrait");
  EXPECT_EQ(caller.portraitMask(kZAPTPortraitBody), nullptr);
  // Hair has a key of its own, so the body mask from the same portrait call is still there, unlike
  // after "fail portrait".
  script.write(face + "missing hair");
  EXPECT_EQ(caller.portraitMask(kZAPTPortraitHair), nullptr);
  EXPECT_NE(caller.portraitMask(kZAPTPortraitBody), nullptr);
  script.write(face + "delay detection 50");
  // Only a lower bound is checked, as a busy machine may take longer, and a steady clock can't be
  // set back meanwhile.
  const auto start = std::chrono::steady_clock::now();
  EXPECT_NE(caller.detect(), nullptr);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(50));
}

TEST(ZaptScript, NamesTheLineThatItDoesNotUnderstand) {
  ScriptFile script("");
  const OwnedImage picture = blank(64, 64);
  Caller caller;
  caller.show(*picture);
  // In turn: an unknown statement, a box without its bottom, a pose before any face, and an
  // unknown answer. The third fails because write() has dropped the face line before it.
  for (const char* line : {"smile 1", "face 1 2 3", "pose 1 2 3", "fail eyes"}) {
    script.write(line);
    // Made anew for each line, so the count of 1 covers a single call of detect().
    testing::LogCapture log;
    EXPECT_EQ(caller.detect(), nullptr);
    EXPECT_EQ(log.count(line), 1) << line;
  }
}

TEST(ZaptScript, SessionsServeThreadsOfTheirOwn) {
  // Set before the threads start and removed after they are joined, since changing the environment
  // while other threads read it is a race.
  const ScriptFile script("face 20 20 60 60");
  const OwnedImage picture = blank(100, 100);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i) {
    threads.emplace_back([&] {
      Caller caller;
      caller.show(*picture);
      EXPECT_EQ(caller.boxes(kZAPTObjectFace).size(), 1u);
      EXPECT_NE(caller.portraitMask(kZAPTPortraitSkin), nullptr);
    });
  }
  // The threads use picture by reference, so they have to end before it goes; destroying a thread
  // that is still joinable would end the program.
  for (std::thread& thread : threads) thread.join();
}

}  // namespace
}  // namespace kelo::zapt
