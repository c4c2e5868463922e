// A vertex of a head in the picture.
in vec3 position;
in vec3 normal;
in vec2 onFace;

out vec2 textureCoordinate;  // in the face's template
out vec3 outwards;  // as the camera sees it: to the right, down and away

void main() {
  vec3 place = inPicture(position);
  textureCoordinate = onFace;
  outwards = normal * rotation;
  gl_Position = positionOf(place);
}
