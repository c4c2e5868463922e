// The input's colours as the output has them.
void main() {
  vec4 texel = texture(picture, textureCoordinate);
  fragColor = vec4(written(colorOf(texel, textureCoordinate)).rgb, texel.a);
}
