uniform sampler2D picture;
uniform sampler2D change;
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0);
  float share = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  float more = share * texture(change, textureCoordinate).r, luma = lumaOf(color.rgb);
  // Light pales towards white, shade makes skin a little warmer. Deep shade and dark hair stay as they are.
  vec3 room = 1.0 - mix(vec3(luma), color.rgb, more > 0.0 ? 1.0 : 0.6);
  color.rgb += smoothstep(0.04, 0.36, luma) * more * color.rgb * room;
  fragColor = color;
}
