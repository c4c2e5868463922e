// A vertex of a head in the picture.
in vec3 position;
in vec3 normal;
in vec2 onFace;

out vec2 textureCoordinate;  // in the face's template
out vec3 outwards;  // as the viewer sees it: to the right, up and towards him
out vec3 place;     // the same way, in halves of a face's width

void main() {
  const vec3 kUp = vec3(1.0, -1.0, -1.0);
  textureCoordinate = onFace;
  outwards = normal * vec3(0.1, 0.1, 1.0) * rotation * kUp;  // as the face's broad planes, without its small forms
  place = position * rotation * kUp / 70.5;
  gl_Position = positionOf(inPicture(position));
}
