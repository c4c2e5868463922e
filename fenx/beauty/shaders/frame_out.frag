// The planes of the frame, one below the other, four bytes to a pixel. What is as it came keeps its bytes.
// YUV_BUFFER: the target is a frame itself, and takes luma, V and U of each pixel.
uniform sampler2D picture;
uniform float tolerance;  // how far a colour may lie from itself after its way through a texture
uniform int top;          // the first row that is drawn

ivec2 inFrame(ivec2 pixel) { return min(pixel, textureSize(luma, 0) - 1); }

bool isChanged(ivec2 pixel) {
  vec3 change = abs(texelFetch(picture, pixel, 0).rgb - frameColor(pixel));
  return max(max(change.r, change.g), change.b) > tolerance;
}

// Of its 2 x 2 pixels.
bool isPairChanged(ivec2 corner) {
  return isChanged(corner) || isChanged(inFrame(corner + ivec2(1, 0))) || isChanged(inFrame(corner + ivec2(0, 1))) ||
         isChanged(inFrame(corner + ivec2(1, 1)));
}

vec2 meanChroma(ivec2 corner) {
  vec3 sum = texelFetch(picture, corner, 0).rgb + texelFetch(picture, inFrame(corner + ivec2(1, 0)), 0).rgb +
             texelFetch(picture, inFrame(corner + ivec2(0, 1)), 0).rgb +
             texelFetch(picture, inFrame(corner + ivec2(1, 1)), 0).rgb;
  return yuvOf(0.25 * sum).yz;
}

#if defined(TEN_BITS)

const float kWhite = 1023.0;

vec2 bytesOf(uint word) { return vec2(word & 255u, word >> 8) / 255.0; }

uint wordOf(float value) { return uint(clamp(value * kWhite + 0.5, 0.0, kWhite)) << 6; }

uint lumaAt(ivec2 pixel) {
  pixel = inFrame(pixel);
  return isChanged(pixel) ? wordOf(lumaOf(texelFetch(picture, pixel, 0).rgb)) : texelFetch(luma, pixel, 0).r;
}

vec4 lumaBytes(ivec2 texel) {
  ivec2 pixel = ivec2(2 * texel.x, texel.y);
  return vec4(bytesOf(lumaAt(pixel)), bytesOf(lumaAt(pixel + ivec2(1, 0))));
}

uvec2 chromaAt(ivec2 pair) {
  ivec2 corner = inFrame(2 * pair);
  if (!isPairChanged(corner)) return texelFetch(chroma, pairAt(corner), 0).rg;
  vec2 uv = meanChroma(corner) + 512.0 / kWhite - kNoChroma;
  return uvec2(wordOf(uv.x), wordOf(uv.y));
}

vec4 chromaBytes(ivec2 texel) {
  uvec2 pair = chromaAt(texel);
  return vec4(bytesOf(pair.r), bytesOf(pair.g));
}

vec3 yvuAt(ivec2 pixel) { return vec3(uvec3(lumaAt(pixel), chromaAt(pixel / 2).gr) >> 6) / kWhite; }

#else

float lumaAt(ivec2 pixel) {
  pixel = inFrame(pixel);
  return isChanged(pixel) ? lumaOf(texelFetch(picture, pixel, 0).rgb) : texelFetch(luma, pixel, 0).r;
}

vec4 lumaBytes(ivec2 texel) {
  ivec2 pixel = ivec2(4 * texel.x, texel.y);
  return vec4(lumaAt(pixel), lumaAt(pixel + ivec2(1, 0)), lumaAt(pixel + ivec2(2, 0)), lumaAt(pixel + ivec2(3, 0)));
}

vec2 chromaAt(ivec2 pair) {
  ivec2 corner = inFrame(2 * pair);
  return isPairChanged(corner) ? meanChroma(corner).yx : texelFetch(chroma, pairAt(corner), 0).rg;
}

vec4 chromaBytes(ivec2 texel) {
  ivec2 pair = ivec2(2 * texel.x, texel.y);
  return vec4(chromaAt(pair), chromaAt(pair + ivec2(1, 0)));
}

vec3 yvuAt(ivec2 pixel) { return vec3(lumaAt(pixel), chromaAt(pixel / 2)); }

#endif

#if defined(YUV_BUFFER)
void main() { fragColor = vec4(yvuAt(ivec2(gl_FragCoord.xy)), 1.0); }
#else
void main() {
  ivec2 texel = ivec2(gl_FragCoord.xy) + ivec2(0, top);
  int rows = textureSize(luma, 0).y;
  fragColor = texel.y < rows ? lumaBytes(texel) : chromaBytes(texel - ivec2(0, rows));
}
#endif
