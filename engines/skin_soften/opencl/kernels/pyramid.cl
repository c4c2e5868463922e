// [1 2 1] x [1 2 1] / 16 around every other pixel.
kernel void pyramid_down_y(read_only image2d_t fine, write_only image2d_t coarse) {
  PIXEL_OF(coarse);
  int sum = 0;
  for (int y = -1; y <= 1; ++y)
    for (int x = -1; x <= 1; ++x) sum += (2 - abs(x)) * (2 - abs(y)) * at(fine, 2 * pixel + (int2)(x, y));
  write_imageui(coarse, pixel, sample(sum >> 4));
}

// The doubled plane: an odd pixel lies between two.
int expanded(read_only image2d_t coarse, int2 pixel) {
  const int2 first = pixel / 2, second = (pixel + 1) / 2;
  return (at(coarse, first) + at(coarse, (int2)(second.x, first.y)) + at(coarse, (int2)(first.x, second.y)) +
          at(coarse, second) + 2) >> 2;
}

// Takes over to a level what has changed on the next coarser one.
kernel void image_syn_f(read_only image2d_t before, read_only image2d_t after, read_write image2d_t fine) {
  PIXEL_OF(fine);
  const int change = expanded(after, pixel) - expanded(before, pixel);
  if (change != 0) write_imageui(fine, pixel, sample((int)read_imageui(fine, pixel).x + change));
}
