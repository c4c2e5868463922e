in vec2 place;

uniform sampler2D picture;
uniform sampler2D shifts;  // how far each place moves besides
uniform float sharpness;

// Catmull and Rom's cubics through the four pixels around a place.
vec4 weights(float at) {
  float square = at * at, cube = square * at;
  return 0.5 * vec4(-cube + 2.0 * square - at, 3.0 * cube - 5.0 * square + 2.0, -3.0 * cube + 4.0 * square + at,
                    cube - square);
}

vec3 colorAt(vec2 where) {
  vec2 corner = floor(where - 0.5);
  vec4 across = weights(where.x - 0.5 - corner.x), down = weights(where.y - 0.5 - corner.y);
  ivec2 last = textureSize(picture, 0) - 1;
  vec3 sum = vec3(0.0);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 4; ++x)
      sum += across[x] * down[y] *
             texelFetch(picture, clamp(ivec2(corner) + ivec2(x - 1, y - 1), ivec2(0), last), 0).rgb;
  return sum;
}

vec3 meanAround(vec2 where) {
  vec2 size = vec2(textureSize(picture, 0));
  return 0.25 * (texture(picture, (where + vec2(-1.0, -1.0)) / size) + texture(picture, (where + vec2(1.0, -1.0)) / size) +
                 texture(picture, (where + vec2(-1.0, 1.0)) / size) + texture(picture, (where + vec2(1.0, 1.0)) / size)).rgb;
}

void main() {
  vec2 size = vec2(textureSize(picture, 0));
  vec2 where = place + texture(shifts, place / size).xy;
  vec2 moved = abs(where - gl_FragCoord.xy);
  // What stays where it is keeps its colours exactly.
  if (max(moved.x, moved.y) < 0.02) {
    fragColor = texelFetch(picture, ivec2(gl_FragCoord.xy), 0);
    return;
  }
  vec3 color = colorAt(where);
  color += sharpness * min(max(moved.x, moved.y), 1.0) * (color - meanAround(where));
  fragColor = vec4(clamp(color, 0.0, 1.0), 1.0);
}
