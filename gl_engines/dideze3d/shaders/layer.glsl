// What every layer of makeup knows: the picture below it, and where there is skin.
uniform sampler2D below;
uniform vec2 corner;  // of the picture's part that is painted on, in pixels
uniform vec2 firstPixel;  // of what was copied below this face: its middle
uniform vec2 lastPixel;
uniform vec2 pictureSize;
uniform sampler2D skin;
uniform float skinValue;  // 0 or 1

// The picture's channels as colours, and back.
#if defined(YVU)
vec3 colorOf(vec3 channels) { return rgbOf(channels.rbg); }
vec3 channelsOf(vec3 color) { return yuvOf(color).rbg; }
#elif defined(YUV)
vec3 colorOf(vec3 channels) { return rgbOf(channels); }
vec3 channelsOf(vec3 color) { return yuvOf(color); }
#else
vec3 colorOf(vec3 channels) { return channels; }
vec3 channelsOf(vec3 color) { return color; }
#endif

vec4 texelBelow() { return texelFetch(below, ivec2(gl_FragCoord.xy), 0); }

// Of what lies below, when it is shrunk to squares of 2 or 4 pixels and smoothly enlarged again.
vec3 colorInSquares(float size) {
  vec2 at = (corner + gl_FragCoord.xy) / size - 0.5, square = floor(at), part = at - square;
  int taps = int(size) / 2;  // a side; each is the mean of 2 x 2 pixels
  vec3 sum = vec3(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 next = vec2(i & 1, i >> 1), weight = mix(1.0 - part, part, next);
    for (int tap = 0; tap < taps * taps; ++tap) {
      vec2 inside = vec2(tap % taps, tap / taps) * 2.0 + 1.0;
      vec2 place = clamp((square + next) * size + inside - corner, firstPixel, lastPixel);
      sum += weight.x * weight.y * texture(below, place / vec2(textureSize(below, 0))).rgb;
    }
  }
  return colorOf(sum / float(taps * taps));
}

float skinShare() { return 1.0 - abs(skinValue - texture(skin, (corner + gl_FragCoord.xy) / pictureSize).r); }

// The picture keeps its alpha, which says where lips are painted.
void paint(vec4 texel, vec3 color) { fragColor = vec4(channelsOf(clamp(color, 0.0, 1.0)), texel.a); }
