// A frame as it came: luma, and a pair of chroma values for 2 x 2 pixels. TEN_BITS: P010, else NV21.
#if defined(TEN_BITS)
uniform usampler2D luma;
uniform usampler2D chroma;
#else
uniform sampler2D luma;
uniform sampler2D chroma;
#endif

ivec2 pairAt(ivec2 pixel) { return min(pixel / 2, textureSize(chroma, 0) - 1); }

vec3 frameColor(ivec2 pixel) {
#if defined(TEN_BITS)
  const float kWhite = 1023.0, kMiddle = 512.0;
  uvec2 pair = texelFetch(chroma, pairAt(pixel), 0).rg >> 6;
  float y = float(texelFetch(luma, pixel, 0).r >> 6) / kWhite;
  vec2 uv = (vec2(pair) - kMiddle) / kWhite + kNoChroma;
  return rgbOf(vec3(y, uv));
#else
  return rgbOf(vec3(texelFetch(luma, pixel, 0).r, texelFetch(chroma, pairAt(pixel), 0).gr));
#endif
}
