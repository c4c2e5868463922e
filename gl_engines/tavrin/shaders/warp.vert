in vec2 from;
in vec2 to;

uniform vec2 pictureSize;

out vec2 place;  // in the picture, in pixels

void main() {
  // Points name pixels, whose middles lie half a pixel further. At the picture's edge, all of the pixel counts.
  vec2 edge = 0.5 * (step(pictureSize - 1.25, to) - step(to, vec2(0.25)));
  place = from + 0.5 + edge;
  gl_Position = vec4(2.0 * (to + 0.5 + edge) / pictureSize - 1.0, 0.0, 1.0);
}
