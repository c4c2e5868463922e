// The input's colours as the output has them.
#if !defined(SAMPLER)
#define SAMPLER sampler2D
#endif
uniform highp SAMPLER picture;

void main() {
  vec4 texel = texture(picture, textureCoordinate);
  fragColor = vec4(OUTPUT_OF(INPUT_OF(texel.rgb)), texel.a);
}
