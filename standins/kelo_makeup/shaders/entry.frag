uniform sampler2D below;    // what the picture shows around the template
uniform vec2 corner;        // where that starts, in pixels
uniform sampler2D artwork;  // with blue in place of red
uniform int mode;
uniform float level;
uniform bool hasTable;
uniform sampler2D table;  // of colours, with blue in place of red

// Nodes are 16 values apart: red from left to right, green downwards, and a table below the other for each blue.
vec3 inTable(vec3 color) {
  const float kNodes = 17.0;
  vec3 at = color * 255.0 / 16.0;
  float blue = floor(at.b);
  vec2 lower = vec2(at.r, at.g + kNodes * blue) + 0.5, size = vec2(kNodes, kNodes * kNodes);
  return mix(texture(table, lower / size), texture(table, (lower + vec2(0.0, kNodes)) / size), at.b - blue).bgr;
}

// New colours with the picture's own fine detail.
vec3 recolored(vec3 color, vec2 at) {
  vec3 coarse = vec3(0.0);
  for (int i = 0; i < 4; ++i)
    coarse += 0.25 * texture(below, (at + vec2(2 * (i & 1), i & 2)) / vec2(textureSize(below, 0))).rgb;
  return color + inTable(coarse) - coarse;
}

void main() {
  vec4 drawn = texture(artwork, textureCoordinate).bgra;
  vec2 at = floor(gl_FragCoord.xy - corner);
  vec4 texel = texelFetch(below, ivec2(at), 0);
  float covered = hasTable ? min(drawn.a, drawn.b) : drawn.a;
  if (covered <= 0.0) discard;
  vec3 color = hasTable ? recolored(texel.rgb, at) : merged(mode, texel.rgb, drawn.rgb);
  fragColor = vec4(clamp(mix(texel.rgb, color, level * covered), 0.0, 1.0), texel.a - covered);
}
