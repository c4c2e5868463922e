uniform sampler2D picture;
uniform sampler2D change;
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0);
  float share = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  float more = share * texture(change, textureCoordinate).r, luma = lumaOf(color.rgb);
  float most = max(color.r, max(color.g, color.b)), least = min(color.r, min(color.g, color.b));
  vec3 room;
  if (more > 0.0)  // bright places get the least light, and skin hardly pales
    room = (1.0 - mix(color.rgb, vec3(most), 0.65)) * inversesqrt(max(luma, 0.01));
  else  // shade is warm on skin, and without a colour on a grey picture
    room = 1.0 + (most - least) / max(most, 0.01) * vec3(-0.45, 0.2, 0.3);
  // Deep shade and dark hair stay as they are.
  color.rgb += smoothstep(0.04, 0.36, luma) * more * color.rgb * room;
  fragColor = color;
}
