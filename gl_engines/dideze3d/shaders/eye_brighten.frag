in float covered;  // 1 in the eye, 0 where the effect ends

uniform float level;
uniform float detail;  // size of what becomes clearer, in pixels

float lumaAt(vec2 offset) {
  return lumaOf(colorOf(texture(below, (gl_FragCoord.xy + offset) / vec2(textureSize(below, 0))).rgb));
}

float meanAround(float radius) {
  float sum = 0.0;
  for (int i = 0; i < 8; ++i) {
    float angle = float(i) * 0.785398;
    sum += lumaAt(radius * vec2(cos(angle), sin(angle)));
  }
  return sum / 8.0;
}

// Large differences grow more than those that may be noise.
float gain(float difference, float middle) { return 1.0 / (1.0 + exp(-0.06 * (255.0 * difference - middle))); }

float brighter(float luma) {
  const float kCurve[9] = float[](0.0, 36.0, 70.0, 104.0, 137.0, 171.0, 204.0, 234.0, 255.0);
  float at = 8.0 * luma;
  int knot = min(int(at), 7);
  return mix(kCurve[knot], kCurve[knot + 1], at - float(knot)) / 255.0;
}

void main() {
  float share = level * smoothstep(0.0, 1.0, covered);
  if (share <= 0.0) discard;
  vec4 texel = texelBelow();
  vec3 color = colorOf(texel.rgb);
  float luma = lumaOf(color), near = meanAround(detail), far = meanAround(2.0 * detail);
  float fine = luma - near, coarse = near - far;
  float detailed = (fine > 0.0 ? gain(fine, 20.0) * fine : 0.0) + (coarse < 0.0 ? 0.5 : 2.0 * gain(coarse, 2.0)) * coarse;
  const float kMost = 0.04;  // wet lids would glow
  float sharp = luma + min(detailed, kMost);
  paint(texel, color + share * (brighter(clamp(sharp, 0.0, 1.0)) - luma));
}
