// Simplex noise: space is cut into tetrahedra, and each of their corners pulls the value its own way as far as it
// reaches. From -1 to 1.

vec4 scrambled(vec4 x) { return mod((34.0 * x + 1.0) * x, 289.0); }

// Evenly spread over an octahedron, then of one length.
vec3 pullAt(float corner) {
  const float kSide = 7.0;
  float cell = mod(corner, kSide * kSide), column = floor((cell + 0.5) / kSide), row = cell - kSide * column;
  vec2 at = (vec2(column, row) * 2.0 + 0.5) / kSide - 1.0;
  float up = 1.0 - abs(at.x) - abs(at.y);
  vec2 side = vec2(at.x < 0.0 ? -1.0 : 1.0, at.y < 0.0 ? -1.0 : 1.0);
  vec3 pull = vec3(up < 0.0 ? at - side : at, up);
  return pull * (1.79284291400159 - 0.85373472095314 * dot(pull, pull));
}

float noise(vec3 at) {
  vec3 cell = floor(at + dot(at, vec3(1.0 / 3.0)));
  vec3 first = at - cell + dot(cell, vec3(1.0 / 6.0));
  // The way through the cell's corners goes along the longest side first.
  vec3 isLonger = step(first.yzx, first.xyz), isShorter = 1.0 - isLonger;
  vec3 second = min(isLonger, isShorter.zxy), third = max(isLonger, isShorter.zxy);
  vec3 ways[4] = vec3[](first, first - second + 1.0 / 6.0, first - third + 1.0 / 3.0, first - 0.5);
  cell = mod(cell, 289.0);
  vec4 corners = scrambled(cell.z + vec4(0.0, second.z, third.z, 1.0));
  corners = scrambled(corners + cell.y + vec4(0.0, second.y, third.y, 1.0));
  corners = scrambled(corners + cell.x + vec4(0.0, second.x, third.x, 1.0));
  float sum = 0.0;
  for (int i = 0; i < 4; ++i) {
    float reach = max(0.6 - dot(ways[i], ways[i]), 0.0);
    sum += reach * reach * reach * reach * dot(pullAt(corners[i]), ways[i]);
  }
  return 42.0 * sum;
}
