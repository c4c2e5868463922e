// Non-local means: a block of pixels becomes the weighted mean of the blocks around it, each weighted by how alike its
// neighbourhood is. One work-group makes one block.

enum { kPatch = 8, kMostItems = 64, kRings = 3 };

int differenceOf(read_only image2d_t plane, int2 patch, int2 step) {
  int difference = 0;
  for (int y = 0; y < kPatch; ++y)
    for (int x = 0; x < kPatch; ++x)
      difference += abs(at(plane, patch + (int2)(x, y)) - at(plane, patch + (int2)(x, y) + step));
  return difference;
}

// The displacements of the directed search: all neighbours, then three beyond the best one of the ring before.
int2 outward(int2 best, int ring, int index) {
  if (ring == 0) return (int2)(index % 3 - 1, index / 3 - 1);
  const int right = best.x <= 0 ? -1 : 1, down = best.y <= 0 ? -1 : 1;
  if (abs(best.x) == abs(best.y)) return best + (int2)(index != 1 ? right : 0, index != 2 ? down : 0);
  return best + (abs(best.y) == ring ? (int2)(index - 1, down) : (int2)(right, index - 1));
}

// `corner` is the first block's place in the plane. A negative radius asks for the directed search. `filtered` is the share
// of the result where the weight is 255, in 256ths.
kernel void nl_filter(read_only image2d_t plane, int2 corner, read_only image2d_t weights, write_only image2d_t result,
                      int radius, int distanceScale, int filtered) {
  local int differences[kMostItems];
  const int size = get_local_size(0), items = size * size, item = get_local_id(1) * size + get_local_id(0);
  const int2 pixel = (int2)(get_global_id(0), get_global_id(1));
  const int2 block = pixel - (int2)(get_local_id(0), get_local_id(1));
  const int side = 2 * radius + 1, steps = side * side, weight = at(weights, block);
  const int rounds = weight == 0 ? 0 : radius < 0 ? kRings : (steps + items - 1) / items;

  int sum = 0, total = 0;
  int2 best = (int2)(0, 0);
  for (int round = 0; round < rounds; ++round) {
    const int count = radius < 0 ? (round == 0 ? 9 : 3) : min(items, steps - round * items);
    const int2 from = best;
#define STEP(i)                                    \
  (radius < 0 ? outward(from, round, i)           \
               : (int2)((round * items + (i)) % side - radius, (round * items + (i)) / side - radius))
    if (item < count)
      differences[item] = differenceOf(plane, corner + block - (kPatch - size) / 2, STEP(item));
    barrier(CLK_LOCAL_MEM_FENCE);
    int least = items * 255;
    for (int i = 0; i < count; ++i) {
      const int2 step = STEP(i);
      const int difference = differences[i], scaled = difference * distanceScale >> 8;
      const int alike = scaled < 256 ? (int)(64 * exp((float)-scaled / 64) + 0.5f) : 0;
      sum += alike * at(plane, corner + pixel + step);
      total += alike;
      if ((step.x != 0 || step.y != 0) && difference < least) least = difference, best = step;
    }
    barrier(CLK_LOCAL_MEM_FENCE);
  }
  if (pixel.x >= get_image_width(result) || pixel.y >= get_image_height(result)) return;
  const int value = at(plane, corner + pixel), kept = 256 - weight * filtered / 255;
  // The processor's quotients that should be whole come out one lower.
  const int mean = total ? max(sum - 1, 0) / total : value;
  write_imageui(result, pixel, sample(total ? (kept * value + (256 - kept) * mean + 128) >> 8 : value));
}
