// [1 2 1] x [1 2 1] / 16 around every other pixel.
kernel void pyramid_down_y(read_only image2d_t fine, write_only image2d_t coarse) {
  PIXEL_OF(coarse);
  int sum = 0;
  for (int y = -1; y <= 1; ++y)
    for (int x = -1; x <= 1; ++x) sum += (2 - abs(x)) * (2 - abs(y)) * at(fine, 2 * pixel + (int2)(x, y));
  write_imageui(coarse, pixel, sample(sum >> 4));
}

// The doubled plane: an odd pixel lies between two. Of so many columns, the last one goes on.
int expanded(read_only image2d_t coarse, int2 pixel, int columns) {
  const int2 first = pixel / 2, second = (int2)(min(pixel.x + 1, columns - 1) / 2, (pixel.y + 1) / 2);
  return (at(coarse, first) + at(coarse, (int2)(second.x, first.y)) + at(coarse, (int2)(first.x, second.y)) +
          at(coarse, second) + 2) >> 2;
}

// Takes over to so many columns of a level what has changed on the next coarser one.
kernel void image_syn_f(read_only image2d_t before, read_only image2d_t after, read_write image2d_t fine, int columns) {
  PIXEL_OF(fine);
  if (pixel.x >= columns) return;
  const int change = expanded(after, pixel, columns) - expanded(before, pixel, columns);
  if (change != 0) write_imageui(fine, pixel, sample((int)read_imageui(fine, pixel).x + change));
}

// Changes a level's own detail, what it has beyond the next coarser one, in a part that starts at `corner`. It is
// sharpened by a table for bright details and one for dark ones, except where it is protected; then dark details fade,
// by so many percent where a mask is 255.
kernel void pyramid_syn_y(read_write image2d_t fine, read_only image2d_t coarse, int2 corner, int2 size,
                          read_only image2d_t sharpenedBright, read_only image2d_t sharpenedDark,
                          read_only image2d_t isProtected, read_only image2d_t blackHeads, int fading) {
  const int2 pixel = (int2)(get_global_id(0), get_global_id(1));
  if (pixel.x >= size.x || pixel.y >= size.y) return;
  const int line = expanded(coarse, corner + pixel, get_image_width(fine));
  int detail = (int)read_imageui(fine, corner + pixel).x - line;
  const int2 entry = (int2)(abs(detail), 0);
  const int sharpened = (int)(detail > 0 ? read_imagef(sharpenedBright, kEdgeGoesOn, entry).x
                                         : read_imagef(sharpenedDark, kEdgeGoesOn, entry).x);
  detail = clamp(line + detail + (sharpened - detail) * (255 - at(isProtected, pixel)) / 255, 0, 255) - line;
  if (detail < 0) detail = detail * (25500 - fading * at(blackHeads, pixel)) / 25500;
  write_imageui(fine, corner + pixel, sample(line + detail));
}
