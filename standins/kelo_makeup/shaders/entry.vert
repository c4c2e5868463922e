// A point of a template, where the face has it.
layout(location = 0) in vec2 from;  // in the artwork
layout(location = 1) in vec2 to;    // in the picture, in pixels

uniform vec2 pictureSize;

out vec2 textureCoordinate;

void main() {
  textureCoordinate = from;
  gl_Position = vec4(2.0 * to / pictureSize - 1.0, -1.0, 1.0);
}
