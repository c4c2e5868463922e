/*
 * Collects a part's places breadth first, with the result as its own queue, and clears each place
 * when it is queued so that none comes twice.
 */
#include "standins/common/blob.h"

#include <cstddef>

namespace kelo::standins {

std::vector<int> takeBlob(std::vector<uint8_t>& mask, int width, int start) {
  std::vector<int> blob = {start};
  mask[start] = 0;
  for (std::size_t i = 0; i < blob.size(); ++i) {
    const int place = blob[i], x = place % width;
    // Without the tests of x, a step sideways from a row's end would land in the neighbouring row.
    for (const int next : {x > 0 ? place - 1 : -1, x < width - 1 ? place + 1 : -1, place - width, place + width}) {
      if (next < 0 || next >= static_cast<int>(mask.size()) || !mask[next]) continue;
      mask[next] = 0;
      blob.push_back(next);
    }
  }
  return blob;
}

}  // namespace kelo::standins
