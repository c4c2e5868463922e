// A vertex of a head that wears makeup.
in vec3 position;
in vec2 onFace;
in vec2 onPart;
in vec3 normal;

uniform float behind;  // how much farther away it counts as

out vec2 textureCoordinate;  // on the sheet for the whole face
out vec2 partCoordinate;     // on that for a part of it
out vec3 place;              // to the viewer's right, up and towards him, in halves of a face's width
out float facing;            // the viewer: 1 ahead, 0 from the side

void main() {
  textureCoordinate = onFace;
  partCoordinate = onPart;
  place = position * rotation * vec3(1.0, -1.0, -1.0) / 70.5;
  facing = -normalize(normal * rotation).z;
  vec3 seen = inPicture(position);
  gl_Position = positionOf(vec3(seen.xy, seen.z + behind));
}
