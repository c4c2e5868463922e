// The picture at a smaller size.
uniform sampler2D picture;
uniform vec2 pixel;  // of the small picture, whose whole size is 1

void main() {
  vec4 sum = vec4(0.0);
  for (int y = 0; y < 4; ++y)
    for (int x = 0; x < 4; ++x)
      sum += texture(picture, textureCoordinate + (vec2(x, y) / 4.0 - 0.375) * pixel);
  fragColor = sum / 16.0;
}
