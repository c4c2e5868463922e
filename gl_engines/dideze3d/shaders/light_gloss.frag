// Blinn and Phong's highlight, and grains that glitter as the head turns.
uniform vec4 lightDirection;
uniform vec4 shine;
uniform float shininess;
uniform float glitter;
uniform vec2 glitterScale;
uniform vec2 glitterDepth;
uniform sampler2D glitterColors;

float random(vec3 cell) { return fract(sin(dot(cell, vec3(12.99, 78.23, 37.72))) * 4375.85); }

// Smooth between random corners, from -1 to 1.
float noise(vec3 at) {
  vec3 cell = floor(at), inside = fract(at);
  vec3 part = inside * inside * (3.0 - 2.0 * inside);
  float sum = 0.0;
  for (int i = 0; i < 8; ++i) {
    vec3 corner = vec3(i & 1, i >> 1 & 1, i >> 2);
    vec3 weight = mix(1.0 - part, part, corner);
    sum += weight.x * weight.y * weight.z * random(cell + corner);
  }
  return 2.0 * sum - 1.0;
}

float grains(vec3 viewer, float scale, float depth, float least, float most) {
  vec3 at = 10.0 * scale * place;
  return smoothstep(least, most, 2.0 * noise(at + depth * viewer) * noise(at));
}

void main() {
  vec3 reflected = texture(material, partCoordinate).bgr;
  vec4 texel = texelBelow();
  float share = shareOf(texel);
  if (share <= 0.0 || max(max(reflected.r, reflected.g), reflected.b) <= 0.0) discard;
  vec3 skinColor = colorOf(texel.rgb);
  vec3 normal = normalHere();
  vec3 viewer = normalize(kViewer - place);
  vec3 between = normalize(viewer - normalize(lightDirection.xyz));
  vec3 light = pow(max(dot(normal, between), 0.0), shininess) * shine.rgb * reflected;
  vec3 lit = skinColor + (isOnLipstick ? light : 2.8 * light * sheenOf(skinColor));
  if (glitter > 0.01) {
    vec3 color = texture(glitterColors, reflect(-viewer, normal).xy * 0.5 + 0.5).bgr;
    float sparks = 2.5 * grains(viewer, glitterScale.x, glitterDepth.x, 0.2, 0.8) +
                   5.0 * grains(viewer, glitterScale.y, glitterDepth.y, 0.3, 0.7);
    float shown = smoothstep(0.1, 0.4, lumaOf(skinColor));  // lashes lie above it, and shadows hide it
    lit = screen(min(lit, 1.0), min(shown * light * glitter * sparks * color, 1.0));
  }
  paint(texel, mix(skinColor, lit, share));
}
