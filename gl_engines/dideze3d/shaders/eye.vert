// A point of an eye.
in vec2 position;
in float share;

out float covered;

void main() {
  covered = share;
  gl_Position = positionOf(vec3(position + 0.5, 0.0));
}
