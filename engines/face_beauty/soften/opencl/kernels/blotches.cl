// How far values lie from 0, as a share of the largest; and values of that magnitude with their own sign.
kernel void deblock_ab_pre(read_only image2d_t values, write_only image2d_t magnitudes, float largest) {
  PIXEL_OF(magnitudes);
  write_imagef(magnitudes, pixel, (float4)(fabs(floatAt(values, pixel)) / largest));
}

kernel void deblock_ab_post(read_write image2d_t values, read_only image2d_t magnitudes, float largest) {
  PIXEL_OF(values);
  write_imagef(values, pixel,
               (float4)(copysign(floatAt(magnitudes, pixel) * largest, read_imagef(values, pixel).x)));
}

// A colour's distance from white, in which lightness counts half; and colours at that distance in their own direction.
float distanceFromWhite(float l, float a, float b) { return sqrt(a * a + b * b + 0.5f * (100 - l) * (100 - l)); }

kernel void deblock_lab_pre(read_only image2d_t l, read_only image2d_t a, read_only image2d_t b,
                            write_only image2d_t distances, float farthest) {
  PIXEL_OF(distances);
  const float distance = distanceFromWhite(floatAt(l, pixel), floatAt(a, pixel), floatAt(b, pixel));
  write_imagef(distances, pixel, (float4)(distance / farthest));
}

kernel void deblock_lab_post(read_write image2d_t l, read_write image2d_t a, read_write image2d_t b,
                             read_only image2d_t distances, float farthest) {
  PIXEL_OF(l);
  const float3 lab = (float3)(read_imagef(l, pixel).x, read_imagef(a, pixel).x, read_imagef(b, pixel).x);
  const float before = distanceFromWhite(lab.x, lab.y, lab.z) / farthest;
  if (before <= 0) return;
  const float factor = floatAt(distances, pixel) / before;
  write_imagef(l, pixel, (float4)(100 - (100 - lab.x) * factor));
  write_imagef(a, pixel, (float4)(lab.y * factor));
  write_imagef(b, pixel, (float4)(lab.z * factor));
}

// The guided filter of such planes.

float4 interpolated(read_only image2d_t plane, int2 pixel, int2 size) {
  const int2 own = get_image_dim(plane);
  const float2 place = clamp((convert_float2(pixel) + 0.5f) * (convert_float2(own) / convert_float2(size)) - 0.5f,
                             (float2)(0), convert_float2(own - 1));
  const int2 first = convert_int2(place);
  const float2 share = place - convert_float2(first);
  const float4 upper = mix(read_imagef(plane, kEdgeGoesOn, first),
                           read_imagef(plane, kEdgeGoesOn, first + (int2)(1, 0)), share.x);
  const float4 lower = mix(read_imagef(plane, kEdgeGoesOn, first + (int2)(0, 1)),
                           read_imagef(plane, kEdgeGoesOn, first + (int2)(1, 1)), share.x);
  return mix(upper, lower, share.y);
}

kernel void float_reduce(read_only image2d_t plane, write_only image2d_t reduced) {
  PIXEL_OF(reduced);
  write_imagef(reduced, pixel, interpolated(plane, pixel, get_image_dim(reduced)));
}

// The edge itself is the mirror, except in the smallest window.
int mirroredTwice(int position, int size) {
  const int turned = (position % (2 * size) + 2 * size) % (2 * size);
  return min(turned, 2 * size - 1 - turned);
}

kernel void float_lines(read_only image2d_t reduced, write_only image2d_t lines, int radius, float eps) {
  PIXEL_OF(lines);
  const int2 size = get_image_dim(reduced);
  float sum = 0, squares = 0;
  for (int y = pixel.y - radius; y <= pixel.y + radius; ++y)
    for (int x = pixel.x - radius; x <= pixel.x + radius; ++x) {
      const int2 inside = radius == 1 ? (int2)(mirrored(x, size.x), mirrored(y, size.y))
                                      : (int2)(mirroredTwice(x, size.x), mirroredTwice(y, size.y));
      const float value = floatAt(reduced, inside);
      sum += value;
      squares += value * value;
    }
  const float area = (float)((2 * radius + 1) * (2 * radius + 1)), mean = sum / area;
  const float variance = max(squares / area - mean * mean, 0.0f);
  const float slope = variance + eps > 0 ? variance / (variance + eps) : 0;
  write_imagef(lines, pixel, (float4)(slope, mean * (1 - slope), 0, 0));
}

kernel void float_guided(read_write image2d_t plane, read_only image2d_t lines, read_only image2d_t weights) {
  PIXEL_OF(plane);
  const float4 line = interpolated(lines, pixel, get_image_dim(plane));
  const float value = read_imagef(plane, pixel).x, filtered = line.x * value + line.y;
  write_imagef(plane, pixel, (float4)(value + (filtered - value) * (float)at(weights, pixel) / 255));
}
