uniform sampler2D picture;
uniform sampler2D faces;  // smooth: their colours, and how much lighter or darker they are to be
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0), face = texture(faces, textureCoordinate);
  float share = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  float most = max(face.r, max(face.g, face.b)), least = min(face.r, min(face.g, face.b));
  vec3 room;  // that of a face's smooth colours, so that its pores keep their contrast
  if (face.a > 0.0)  // bright places get the least light, and skin hardly pales
    room = min(min(1.0 - mix(face.rgb, vec3(most), 0.8), 0.45), 2.0 * (1.0 - color.rgb));
  else  // shade is warm on skin, without a colour on a grey picture, and would be dirt on what is burnt out
    room = (1.0 + (most - least) / max(most, 0.01) * vec3(-0.4, 0.12, 0.45)) * (1.0 - smoothstep(0.82, 0.97, least));
  // Deep shade and dark hair stay as they are.
  color.rgb += smoothstep(0.04, 0.36, lumaOf(color.rgb)) * share * face.a * color.rgb * room;
  fragColor = color;
}
