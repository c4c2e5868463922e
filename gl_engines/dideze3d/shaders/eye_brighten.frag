in float covered;  // 1 in the eye, 0 where the effect ends

uniform float level;

// Large differences grow more than those that may be noise.
float gain(float difference, float middle) { return 1.0 / (1.0 + exp(-0.06 * (255.0 * difference - middle))); }

float brighter(float luma) {
  const float kCurve[17] = float[](0.0, 18.0, 36.0, 53.0, 70.0, 87.0, 104.0, 120.0, 137.0, 154.0, 171.0, 188.0, 204.0,
                                   220.0, 234.0, 246.0, 255.0);
  float at = luma * 255.0 / 16.0;
  int knot = min(int(at), 15);
  return min(mix(kCurve[knot], kCurve[knot + 1], at - float(knot)) / 255.0, 1.0);
}

void main() {
  float share = level * smoothstep(0.0, 1.0, covered);
  if (share <= 0.0) discard;
  vec4 texel = texelBelow();
  vec3 color = colorOf(texel.rgb);
  float luma = lumaOf(color), near = lumaOf(colorInSquares(2.0)), far = lumaOf(colorInSquares(4.0));
  float fine = luma - near, coarse = near - far;
  float detail = (fine > 0.0 ? gain(fine, 20.0) * fine : 0.0) + (coarse < 0.0 ? 0.5 : 2.0 * gain(coarse, 2.0)) * coarse;
  // In small eyes, whites and wet lids differ from what lies beside them by so much that they would burn out.
  detail = min(detail, 0.5 * (1.0 - luma));
  paint(texel, color + share * (brighter(clamp(luma + detail, 0.0, 1.0)) - luma));
}
