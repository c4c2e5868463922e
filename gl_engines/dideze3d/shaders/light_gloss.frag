// Blinn and Phong's highlight, and grains that glitter as the head turns.
uniform vec4 lightDirection;
uniform vec4 shine;
uniform float shininess;
uniform float glitter;
uniform vec2 glitterScale;
uniform vec2 glitterDepth;
uniform sampler2D glitterColors;

float grains(vec3 viewer, float scale, float depth, float least, float most) {
  vec3 at = 10.0 * scale * place;
  return smoothstep(least, most, noise(at + depth * viewer) * noise(at));
}

void main() {
  vec3 reflected = texture(material, partCoordinate).bgr;
  vec4 texel = texelBelow();
  float share = shareOf(texel);
  if (share <= 0.0 || max(max(reflected.r, reflected.g), reflected.b) <= 0.0) discard;
  vec3 skinColor = colorOf(texel.rgb), normal = normalize(normalHere());
  vec3 viewer = normalize(kViewer - place), between = normalize(viewer - normalize(lightDirection.xyz));
  const float kAlmostNone = 1e-30;  // 0 has no 0th power
  vec3 light = pow(max(dot(normal, between), kAlmostNone), shininess) * shine.rgb * reflected;
  vec3 lit = skinColor + light;
  if (glitter > 0.01) {  // which takes the place of the plain highlight
    vec3 color = texture(glitterColors, reflect(-viewer, normal).xy * 0.5 + 0.5).bgr;
    float sparks = 2.5 * grains(viewer, glitterScale.x, glitterDepth.x, 0.2, 0.8) +
                   5.0 * grains(viewer, glitterScale.y, glitterDepth.y, 0.3, 0.7);
    lit = screen(skinColor, light * glitter * sparks * color);
  }
  paint(texel, mix(skinColor, lit, share));
}
