// A point of a template, where the face has it.
in vec2 from;  // in the artwork
in vec2 to;    // in the picture, in pixels

out vec2 textureCoordinate;

void main() {
  textureCoordinate = from;
  gl_Position = positionOf(vec3(to, 0.0));
}
