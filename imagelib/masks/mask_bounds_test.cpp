/*
 * Checks the box of small masks written as text, with right and bottom exclusive: a lone 1 at
 * column 1, row 1 gives {1, 1, 2, 2}, and a mask with nothing set gives four zeros.
 */
#include "imagelib/masks/mask_bounds.h"

#include <gtest/gtest.h>

#include <tuple>

#include "imagelib/masks/testing/written_mask.h"

using namespace kelo;
using namespace kelo::testing;

namespace {

TEST(MaskBounds, HoldAllThatIsSetAndNoMore) {
  const struct {
    Text mask;
    VRECT box;
  } cases[] = {{{"...", "..."}, {0, 0, 0, 0}},
               {{"....", ".1..", "...."}, {1, 1, 2, 2}},
               {{"...2", "....", "1..."}, {0, 0, 4, 3}},
               {{"....", "..11", ".2.."}, {1, 1, 4, 3}}};
  for (const auto& [mask, expected] : cases) {
    const VRECT box = boundsOf(blockOf(mask).plane());
    EXPECT_EQ(std::tie(box.left, box.top, box.right, box.bottom),
              std::tie(expected.left, expected.top, expected.right, expected.bottom));
  }
}

}  // namespace
