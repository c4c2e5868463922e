/*
 * Runs the whole feature on one painted portrait, once without a pool and once with four threads,
 * and requires both planes to be equal to the last sample, so the result can't depend on the order
 * in which parallel items finish.
 */
#include <gtest/gtest.h>

#include "engines/face_beauty/despot/despot_feature.h"
#include "engines/face_beauty/testing/frame.h"
#include "testing/skin_marks.h"

namespace kelo {
namespace {

TEST(DespotThreads, giveTheSamePictureHoweverMany) {
  testing::Portrait portrait(450, 500);
  testing::MarkPainter(portrait).paint(testing::blemishes());
  testing::TestFrame alone(portrait), together(portrait);
  vthreadpool_handle* pool = vthreadpool_create(4, 0, "despot_test", 0);
  together.threads = pool;
  for (testing::TestFrame* frame : {&alone, &together}) {
    frame->settings.faces.fill({.bEnableDespot = 1, .iDespotLevel = 100});
    EXPECT_TRUE(frame->run(kDespotFeature).ok());
  }
  vthreadpool_destroy(pool);
  // Two untouched pictures would be equal as well, so the luma must have changed.
  EXPECT_FALSE(testing::samePixels(plane(*alone.image), plane(*alone.before)));
  for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*alone.image, i), plane(*together.image, i)));
}

}  // namespace
}  // namespace kelo
