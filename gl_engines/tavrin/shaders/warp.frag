in vec2 place;

uniform vec2 pictureSize;  // in whose pixels places are; the picture's texture may have another size
uniform sampler2D shifts;  // how far each place moves besides
uniform float sharpness;

#if defined(BILINEAR)
vec3 colorAt(vec2 where) { return smoothAt(where); }
#else
// Catmull and Rom's cubics through the four pixels around a place.
vec4 weights(float at) {
  float square = at * at, cube = square * at;
  return 0.5 * vec4(-cube + 2.0 * square - at, 3.0 * cube - 5.0 * square + 2.0, -3.0 * cube + 4.0 * square + at,
                    cube - square);
}

vec3 colorAt(vec2 where) {
  vec2 corner = floor(where - 0.5);
  vec4 across = weights(where.x - 0.5 - corner.x), down = weights(where.y - 0.5 - corner.y);
  vec3 sum = vec3(0.0);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 4; ++x) sum += across[x] * down[y] * pixelAt(ivec2(corner) + ivec2(x - 1, y - 1));
  return sum;
}
#endif

vec3 meanAround(vec2 where) {
  return 0.25 * (smoothAt(where + vec2(-1.0, -1.0)) + smoothAt(where + vec2(1.0, -1.0)) +
                 smoothAt(where + vec2(-1.0, 1.0)) + smoothAt(where + vec2(1.0, 1.0)));
}

void main() {
  vec2 size = sizeOfPicture();
  vec2 where = (place + texture(shifts, place / pictureSize).xy) * (size / pictureSize);
  vec2 moved = abs(where - gl_FragCoord.xy);
  vec3 color;
  // What stays where it is keeps its colours exactly.
  if (max(moved.x, moved.y) < 0.02) {
    color = pixelAt(ivec2(gl_FragCoord.xy));
  } else {
    color = colorAt(where);
    color += sharpness * min(max(moved.x, moved.y), 1.0) * (color - meanAround(where));
  }
  fragColor = written(withDetails(color, where / size));
}
