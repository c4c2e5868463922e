// A point of a face that moves in the picture.
in vec2 from;
in vec2 to;

uniform vec2 pictureSize;

out vec2 shift;

void main() {
  shift = from - to;
  gl_Position = vec4(2.0 * (to + 0.5) / pictureSize - 1.0, 0.0, 1.0);
}
