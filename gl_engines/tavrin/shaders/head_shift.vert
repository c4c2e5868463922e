// A vertex of a head where it is to be, and how far it was moved there, in pixels.
in vec3 before;
in vec3 after;

out vec2 shift;

void main() {
  vec3 from = inPicture(before), to = inPicture(after);
  shift = from.xy - to.xy;
  gl_Position = positionOf(to);
}
