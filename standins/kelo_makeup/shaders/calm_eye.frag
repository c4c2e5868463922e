// Takes away what an iris mirrors already, before a catch light is painted on it.
uniform sampler2D below;
uniform vec2 corner;
uniform float level;
uniform vec2 lids[12];
uniform vec2 pupil;
uniform float radius;  // of the iris

bool isBetweenLids(vec2 at) {
  bool isInside = false;
  for (int i = 0; i < 12; ++i) {
    vec2 a = lids[i], b = lids[(i + 1) % 12];
    if ((a.y > at.y) != (b.y > at.y) && at.x < a.x + (b.x - a.x) * (at.y - a.y) / (b.y - a.y)) isInside = !isInside;
  }
  return isInside;
}

float lumaAt(vec2 at) { return lumaOf(texture(below, (at - corner) / vec2(textureSize(below, 0))).rgb); }

float irisLuma() {
  float sum = 0.0, count = 0.001;
  for (int i = 0; i < 24; ++i) {
    float angle = 0.785398 * float(i), distance = radius * (0.25 + 0.25 * float(i / 8));
    vec2 at = pupil + distance * vec2(cos(angle), sin(angle));
    if (!isBetweenLids(at)) continue;
    sum += lumaAt(at);
    count += 1.0;
  }
  return sum / count;
}

void main() {
  vec2 at = gl_FragCoord.xy;
  if (distance(at, pupil) > 0.8 * radius || !isBetweenLids(at)) discard;
  vec4 texel = texelFetch(below, ivec2(at - corner), 0);
  float luma = lumaOf(texel.rgb), usual = irisLuma(), excess = luma - 1.5 * usual;
  float share = level * smoothstep(0.0, 0.1, excess) * (0.5 + 0.2 * excess);
  fragColor = vec4(clamp(texel.rgb + share * (usual - luma), 0.0, 1.0), texel.a);
}
