// Full-range colours as in JFIF.
float3 rgbOf(float y, float u, float v) {
  return (float3)(y + 1.402f * (v - 128), y - 0.34413f * (u - 128) - 0.71414f * (v - 128), y + 1.772f * (u - 128));
}

uint4 rounded(float value) { return (uint4)((uint)clamp(value + 0.5f, 0.0f, 255.0f)); }

uint4 lumaOf(float3 rgb) { return rounded(0.114f * rgb.z + 0.587f * rgb.y + 0.299f * rgb.x); }
uint4 blueOf(float3 rgb) { return rounded(0.5f * rgb.z - 0.16875f * rgb.x - 0.33126f * rgb.y + 128); }
uint4 redOf(float3 rgb) { return rounded(0.5f * rgb.x - 0.41869f * rgb.y - 0.08131f * rgb.z + 128); }

float floatAt(read_only image2d_t plane, int2 pixel) { return read_imagef(plane, kEdgeGoesOn, pixel).x; }

// What lies between whole levels stays on top.
float withoutFlare(read_only image2d_t curve, float value) {
  const float level = floor(clamp(value + 0.5f, 0.0f, 255.0f));
  return floatAt(curve, (int2)((int)level, 0)) + value - level;
}

kernel void pro_flare(read_write image2d_t y, read_write image2d_t u, read_write image2d_t v, read_only image2d_t red,
                      read_only image2d_t green, read_only image2d_t blue) {
  PIXEL_OF(y);
  const float3 veiled =
      rgbOf(read_imageui(y, pixel).x, (float)read_imageui(u, pixel).x, (float)read_imageui(v, pixel).x);
  const float3 rgb = (float3)(withoutFlare(red, veiled.x), withoutFlare(green, veiled.y), withoutFlare(blue, veiled.z));
  write_imageui(y, pixel, lumaOf(rgb));
  write_imageui(u, pixel, blueOf(rgb));
  write_imageui(v, pixel, redOf(rgb));
}

// The main processor reads the curves of the conversion from tables, in these steps.
constant float kChannelWhite = 255 * 32, kRatioWhite = 32768, kLightWhite = 27853;

float lightOf(int channel) {
  const float share = (float)clamp(channel, 0, 300 * 32) / kChannelWhite;
  return share <= 0.04045f ? share / 12.92f : pow((share + 0.055f) / 1.055f, 2.4f);
}

float perceivedOf(float ratio) {
  const float step = floor(clamp(ratio * kRatioWhite + 0.5f, 0.0f, 1.8f * kRatioWhite)) / kRatioWhite;
  return step > 0.008856f ? cbrt(step) : 7.787f * step + 16.0f / 116;
}

float channelOf(float light) {
  const float step = floor(clamp(light * kLightWhite + 0.5f, 0.0f, 32767.0f)) / kLightWhite;
  return 255 * (step <= 0.0031308f ? 12.92f * step : 1.055f * pow(step, 1 / 2.4f) - 0.055f);
}

int chromaOffset(int factor, int chroma) { return factor * (chroma - 128) * 64 >> 15; }

kernel void color_yuv2lab(read_only image2d_t imageY, read_only image2d_t imageU, read_only image2d_t imageV,
                          write_only image2d_t l, write_only image2d_t a, write_only image2d_t b) {
  PIXEL_OF(l);
  const int y = at(imageY, pixel) * 32, u = at(imageU, pixel), v = at(imageV, pixel);
  const float red = lightOf(y + chromaOffset(22970, v)), blue = lightOf(y + chromaOffset(29032, u)),
              green = lightOf(y + chromaOffset(-5638, u) + chromaOffset(-11700, v));
  const float fx = perceivedOf((0.4866f * red + 0.2657f * green + 0.1982f * blue) * 1.0520778f),
              fy = perceivedOf(0.229f * red + 0.6917f * green + 0.0793f * blue),
              fz = perceivedOf((0.0451f * green + 1.0439f * blue) * 0.9182736f);
  write_imagef(l, pixel, (float4)(clamp(116 * fy - 16, 0.0f, 100.0f)));
  write_imagef(a, pixel, (float4)(500 * (fx - fy)));
  write_imagef(b, pixel, (float4)(200 * (fy - fz)));
}

float shareOf(float perceived, float dark) {
  const float cube = perceived * perceived * perceived;
  return cube > 0.008856f ? cube : dark / 903.3f;
}

kernel void color_lab2yuv(read_only image2d_t imageL, read_only image2d_t imageA, read_only image2d_t imageB,
                          write_only image2d_t y, write_only image2d_t u, write_only image2d_t v) {
  PIXEL_OF(y);
  const float l = floatAt(imageL, pixel), a = floatAt(imageA, pixel), b = floatAt(imageB, pixel);
  const float fy = (l + 16) / 116;
  const float x = 0.9505f * shareOf(fy + a / 500, l + 0.232f * a), light = shareOf(fy, l),
              z = 1.089f * shareOf(fy - b / 200, l - 0.58f * b);
  const float3 rgb = (float3)(channelOf(2.4935f * x - 0.9314f * light - 0.4027f * z),
                              channelOf(-0.8295f * x + 1.7627f * light + 0.0236f * z),
                              channelOf(0.0358f * x - 0.0762f * light + 0.9569f * z));
  write_imageui(y, pixel, lumaOf(rgb));
  write_imageui(u, pixel, blueOf(rgb));
  write_imageui(v, pixel, redOf(rgb));
}

// A plane changes as much as its copy in another colour model did.
kernel void color_change(read_only image2d_t before, read_only image2d_t after, read_write image2d_t plane) {
  PIXEL_OF(plane);
  write_imageui(plane, pixel,
                sample((int)read_imageui(plane, pixel).x + at(after, pixel) - at(before, pixel)));
}
