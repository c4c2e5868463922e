uniform sampler2D picture;
uniform sampler2D change;
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0);
  float share = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  // Deep shade and dark hair stay as they are.
  float lit = smoothstep(0.04, 0.36, lumaOf(color.rgb));
  color.rgb += lit * share * texture(change, textureCoordinate).r * color.rgb * (1.0 - color.rgb);
  fragColor = color;
}
