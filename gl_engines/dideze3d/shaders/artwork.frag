in float facing;

uniform sampler2D artwork;  // with blue in place of red
uniform int merge;          // a MakeupMergeType
uniform float level;
uniform bool isOnSkin;      // else it stands out from it
uniform sampler2D region;   // of the skin

// The mean of what lies below this pixel, so that fine strokes stay whole on small faces.
vec4 artworkHere() {
  vec2 alongX = dFdx(textureCoordinate), alongY = dFdy(textureCoordinate);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 16; ++i) {
    vec2 at = (vec2(i & 3, i >> 2) - 1.5) / 4.0;
    vec4 drawn = texture(artwork, textureCoordinate + at.x * alongX + at.y * alongY).bgra;
    sum += vec4(drawn.rgb * drawn.a, drawn.a);
  }
  return vec4(sum.rgb / max(sum.a, 1e-5), sum.a / 16.0);
}

void main() {
  vec4 drawn = artworkHere();
  float share = level * drawn.a;
  // Hair and what turns away from the viewer stay bare.
  if (isOnSkin)
    share *= skinShare() * smoothstep(0.25, 0.65, facing) * texture(region, textureCoordinate).r;
  if (share <= 0.0) discard;
  vec4 texel = texelBelow();
  vec3 color = colorOf(texel.rgb);
  paint(texel, mix(color, merged(merge, color, drawn.rgb), share));
}
