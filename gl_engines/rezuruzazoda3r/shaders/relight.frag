uniform sampler2D picture;
uniform sampler2D faces;  // smooth: their colours, and how much lighter or darker they are to be
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

// How much of itself a colour gains in full light: bright skin the least, and none pales much.
vec3 gainOf(vec3 color) {
  float most = max(color.r, max(color.g, color.b));
  return min(1.0 - mix(color, vec3(most), 0.8), 0.45);
}

// How much of itself it loses in full shade, which is warm on skin but grey on a grey picture. What is burnt out would
// look dirty.
vec3 lossOf(vec3 color) {
  float most = max(color.r, max(color.g, color.b)), least = min(color.r, min(color.g, color.b));
  float warmth = min(3.0 * (most - least) / max(most, 0.01), 0.5);
  return (1.0 + warmth * vec3(-0.4, 0.12, 0.45)) * (1.0 - smoothstep(0.82, 0.97, least));
}

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0), face = texture(faces, textureCoordinate);
  float share = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  // The smooth colours decide, so that pores keep their contrast.
  vec3 room = face.a > 0.0 ? min(gainOf(face.rgb), 2.0 * (1.0 - color.rgb)) : lossOf(face.rgb);
  // Deep shade and dark hair stay as they are.
  color.rgb += smoothstep(0.04, 0.36, lumaOf(color.rgb)) * share * face.a * color.rgb * room;
  fragColor = color;
}
