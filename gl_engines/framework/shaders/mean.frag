// The mean of a line of pixels. Along both directions in turn, that of a square.
uniform sampler2D picture;
uniform vec2 stride;  // from one of them to the next
uniform int reach;    // on each side

void main() {
  vec4 sum = texture(picture, textureCoordinate);
  for (int i = 1; i <= reach; ++i)
    sum += texture(picture, textureCoordinate + float(i) * stride) + texture(picture, textureCoordinate - float(i) * stride);
  fragColor = sum / float(2 * reach + 1);
}
