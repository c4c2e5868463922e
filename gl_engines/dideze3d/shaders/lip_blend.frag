// Where lips are painted, the picture's alpha is low.
void main() {
  vec4 texel = texelBelow();
  paint(texel, mix(colorOf(texel.rgb), colorInSquares(2.0), 1.0 - texel.a));
}
