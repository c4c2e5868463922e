// Merges and rebuilt edits make the same picture on any threads, also in place.
#include <gtest/gtest.h>

#include "imagelib/blend/template_merge.h"
#include "testing/guarded_image.h"

namespace kelo {
namespace {

using testing::GuardedImage;

TEST(TemplateMergeOnThreads, makesTheSamePicture) {
  std::mt19937 random(1);
  GuardedImage frame(kPixelNV21, 76, 118), templ(kPixelBGRA, 35, 50);
  frame.fillRandom(random);
  templ.fillRandom(random);
  vthreadpool_handle* const pool = vthreadpool_create(3, 0, "test", 0);
  // Factor 1 merges straight onto the frame, 2 goes through the rebuild for any factor and 4
  // through the fourfold one, so the three take different ways through the code.
  for (const uint32_t mode : {kMergeAlpha, kMergeAlphaInHsv, kMergeLightTint, kMergeColorBurn, kMergeFacialDark})
    for (const int64_t factor : {1, 2, 4}) {
      SCOPED_TRACE(::testing::Message() << "mode " << mode << ", factor " << factor);
      GuardedImage alone(kPixelNV21, 76, 118), together(kPixelNV21, 76, 118);
      // With factor 1 the merge doesn't copy the source, so the output has to hold the frame
      // beforehand.
      copyPlanes(*frame, *alone);
      copyPlanes(*frame, *together);
      const TemplateMerge merge = {mode, 80, 2, factor};
      ASSERT_TRUE(mergeTemplate(nullptr, {}, *frame, *templ, {2, 3}, merge, *alone).ok());
      // Here the source is the destination too, so the threads read the picture that they write.
      ASSERT_TRUE(mergeTemplate(nullptr, pool, *together, *templ, {2, 3}, merge, *together).ok());
      for (int i = 0; i < 2; ++i) EXPECT_TRUE(testing::samePixels(plane(*alone, i), plane(*together, i)));
      // Merges that change nothing would pass the comparison above, so the luma must differ from
      // the frame.
      EXPECT_FALSE(testing::samePixels(plane(*frame), plane(*alone)));
      EXPECT_TRUE(together.intact());
    }
  vthreadpool_destroy(pool);
}

}  // namespace
}  // namespace kelo
