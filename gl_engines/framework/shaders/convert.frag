// The picture's colours as the target has them.
void main() {
  vec4 texel = texture(picture, textureCoordinate);
  fragColor = vec4(written(colorOf(texel, textureCoordinate)).rgb, texel.a);
}
