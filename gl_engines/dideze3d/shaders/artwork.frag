uniform sampler2D artwork;  // with blue in place of red
uniform int merge;          // a MakeupMergeType
uniform float level;
uniform bool isOnSkin;      // else it stands out from it
uniform sampler2D region;   // of the skin

void main() {
  vec4 drawn = texture(artwork, textureCoordinate).bgra;
  float share = level * drawn.a;
  if (isOnSkin) share *= skinShare() * texture(region, textureCoordinate).r;
  if (share <= 0.0) discard;
  vec4 texel = texelBelow();
  vec3 color = colorOf(texel.rgb);
  paint(texel, mix(color, merged(merge, color, drawn.rgb), share));
}
