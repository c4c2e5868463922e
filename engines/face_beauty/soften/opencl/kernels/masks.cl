// Two neighbouring samples of a plane and the second one's share in 256ths. The centres of both sizes lie on each other.
int3 centreTap(int position, int planeSize, int size) {
  const float place = (float)planeSize / (float)size * ((float)clamp(position, 0, size - 1) + 0.5f) - 0.5f;
  const int first = min((int)max(place, 0.0f), planeSize - 1);
  const int second = place < 0 ? 0 : min(first + 1, planeSize - 1);
  return (int3)(first, second, (int)(fabs(place - (float)first) * 256));
}

int mixed(int first, int second, int share) { return (first * (256 - share) + second * share + 128) >> 8; }

// The weights of a part that starts at `corner` of a frame, from a mask of the whole frame.
kernel void image_scale_f(read_only image2d_t mask, write_only image2d_t weights, int2 corner, int2 frame) {
  PIXEL_OF(weights);
  const int3 across = centreTap(corner.x + pixel.x, get_image_width(mask), frame.x);
  const int3 down = centreTap(corner.y + pixel.y, get_image_height(mask), frame.y);
  const int upper = mixed(at(mask, (int2)(across.x, down.x)), at(mask, (int2)(across.y, down.x)), across.z);
  const int lower = mixed(at(mask, (int2)(across.x, down.y)), at(mask, (int2)(across.y, down.y)), across.z);
  write_imageui(weights, pixel, sample(mixed(upper, lower, down.z)));
}

// Lays a changed copy over the part of a level that starts at `corner`, as far as the weights say.
kernel void mask_blend(read_only image2d_t changed, read_only image2d_t weights, read_write image2d_t level,
                       int2 corner) {
  PIXEL_OF(changed);
  const int weight = at(weights, pixel);
  if (weight == 0) return;
  const int before = (int)read_imageui(level, corner + pixel).x;
  write_imageui(level, corner + pixel, sample(((255 - weight) * before + weight * at(changed, pixel) + 127) / 255));
}

// Box means in two steps. Windows are clipped at the borders.
kernel void box_sum(read_only image2d_t plane, write_only image2d_t sums, int radius) {
  PIXEL_OF(sums);
  const int end = min(pixel.x + radius + 1, get_image_width(plane));
  uint sum = 0;
  for (int x = max(pixel.x - radius, 0); x < end; ++x) sum += at(plane, (int2)(x, pixel.y));
  write_imageui(sums, pixel, (uint4)(sum));
}

kernel void box_mean(read_only image2d_t sums, write_only image2d_t means, int radius) {
  PIXEL_OF(means);
  const int2 size = get_image_dim(sums);
  const int2 first = max(pixel - radius, 0), end = min(pixel + radius + 1, size);
  uint sum = 0;
  for (int y = first.y; y < end.y; ++y) sum += read_imageui(sums, kEdgeGoesOn, (int2)(pixel.x, y)).x;
  const uint area = (end.x - first.x) * (end.y - first.y);
  write_imageui(means, pixel, sample((sum + area / 2) / area));
}
