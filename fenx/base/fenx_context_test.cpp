/*
 * Checks the life of the face buffers: absent at first, kept by a second acquire, gone after
 * release.
 */
#include "fenx/base/fenx_context.h"

#include <gtest/gtest.h>

namespace kelo {
namespace {

TEST(FenxContext, facesStayUntilTheirBuffersAreReleased) {
  FenxContext context(nullptr);
  EXPECT_EQ(context.vision, nullptr);
  ASSERT_TRUE(context.acquireFaceBuffers().ok());
  EXPECT_EQ(context.vision->faces.count, 0);
  context.vision->faces.add({.id = 5});
  // A second acquire must not construct anew, or face 5 would be lost.
  ASSERT_TRUE(context.acquireFaceBuffers().ok());
  EXPECT_EQ(context.vision->faces[0].id, 5);
  context.releaseFaceBuffers();
  EXPECT_EQ(context.vision, nullptr);
}

}  // namespace
}  // namespace kelo
