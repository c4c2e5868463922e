// The picture's colours at a smaller size.
uniform vec2 pixel;  // of the small picture, whose whole size is 1

void main() {
  vec3 sum = vec3(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 at = textureCoordinate + (vec2(i & 1, i >> 1) / 2.0 - 0.25) * pixel;
    sum += AS_RGB(smoothAt(at * sizeOfPicture()));
  }
  fragColor = vec4(sum / 4.0, 1.0);
}
