// Two neighbouring samples of a reduced plane and the first one's share in 256ths.
int3 guidedTap(int position, int reduced, int size) {
  const float place = ((float)position + 0.5f) * ((float)reduced / (float)size) - 0.5f;
  const int left = (int)floor(place), first = clamp(left, 0, reduced - 1);
  const float share = left < 0 || left >= reduced - 1 ? 1.0f : (float)left - place + 1;
  return (int3)(first, min(first + 1, reduced - 1), (int)(share * 256));
}

int2 between(int2 first, int2 second, int share) { return (first * share + second * (256 - share) + 128) >> 8; }

// To a half or a quarter; results are rounded twice.
kernel void guide_reduce(read_only image2d_t plane, write_only image2d_t reduced) {
  PIXEL_OF(reduced);
  const int3 across = guidedTap(pixel.x, get_image_width(plane), get_image_width(reduced));
  const int3 down = guidedTap(pixel.y, get_image_height(plane), get_image_height(reduced));
  const int2 left = (int2)(at(plane, (int2)(across.x, down.x)), at(plane, (int2)(across.x, down.y)));
  const int2 right = (int2)(at(plane, (int2)(across.y, down.x)), at(plane, (int2)(across.y, down.y)));
  const int2 rows = between(left, right, across.z);
  write_imageui(reduced, pixel, sample((rows.x * down.z + rows.y * (256 - down.z) + 128) >> 8));
}

// To any other size; results are rounded down.
kernel void guide_resize(read_only image2d_t plane, write_only image2d_t reduced) {
  PIXEL_OF(reduced);
  const int3 across = centreTap(pixel.x, get_image_width(plane), get_image_width(reduced));
  const int3 down = centreTap(pixel.y, get_image_height(plane), get_image_height(reduced));
  const int2 left = (int2)(at(plane, (int2)(across.x, down.x)), at(plane, (int2)(across.x, down.y)));
  const int2 right = (int2)(at(plane, (int2)(across.y, down.x)), at(plane, (int2)(across.y, down.y)));
  const int2 rows = left * (256 - across.z) + right * across.z;
  write_imageui(reduced, pixel, sample((rows.x * (256 - down.z) + rows.y * down.z) >> 16));
}

// The edge sample is the mirror.
int mirrored(int position, int size) {
  if (size == 1) return 0;
  const int turned = abs(position) % (2 * size - 2);
  return min(turned, 2 * size - 2 - turned);
}

// In each window the result is a line through the plane's values, slope * value + offset: steep where they vary, flat
// where they don't. Slopes count 2048ths, offsets 8ths.
kernel void guide_gen_inter(read_only image2d_t reduced, write_only image2d_t lines, int radius, float variance) {
  PIXEL_OF(lines);
  const int2 size = get_image_dim(reduced);
  int sum = 0, squares = 0;
  for (int y = -radius; y <= radius; ++y)
    for (int x = -radius; x <= radius; ++x) {
      const int value = at(reduced, (int2)(mirrored(pixel.x + x, size.x), mirrored(pixel.y + y, size.y)));
      sum += value;
      squares += value * value;
    }
  const float count = (float)((2 * radius + 1) * (2 * radius + 1)), total = (float)sum;
  const float own = max((float)squares - total / count * total, 0.0f);
  const float slope = 2048 * own / max(count * variance + own, 1e-6f);
  write_imagei(lines, pixel, (int4)((int)slope, (int)((2048 - slope) * total / (256 * count)), 0, 0));
}

kernel void guide_process(read_write image2d_t plane, read_only image2d_t lines) {
  PIXEL_OF(plane);
  const int3 across = guidedTap(pixel.x, get_image_width(lines), get_image_width(plane));
  const int3 down = guidedTap(pixel.y, get_image_height(lines), get_image_height(plane));
  const int2 upper = between(read_imagei(lines, kEdgeGoesOn, (int2)(across.x, down.x)).xy,
                             read_imagei(lines, kEdgeGoesOn, (int2)(across.y, down.x)).xy, across.z);
  const int2 lower = between(read_imagei(lines, kEdgeGoesOn, (int2)(across.x, down.y)).xy,
                             read_imagei(lines, kEdgeGoesOn, (int2)(across.y, down.y)).xy, across.z);
  const int2 line = between(upper, lower, down.z);
  const int value = (int)read_imageui(plane, pixel).x;
  write_imageui(plane, pixel, sample((line.x * value + 256 * line.y + 1024) >> 11));
}
