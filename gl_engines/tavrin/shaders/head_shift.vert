// A vertex of a head where it is to be, and how far it was moved there, in pixels.
in vec3 before;
in vec3 after;

uniform mat4 projection;  // its rows
uniform mat3 imageTransform;
uniform vec2 pictureSize;

out vec2 shift;

vec3 inPicture(vec3 vertex) {
  vec3 seen = (vec4(vertex, 1.0) * projection).xyz;
  return vec3((vec3(seen.xy / seen.z, 1.0) * imageTransform).xy, seen.z);
}

void main() {
  vec3 from = inPicture(before), to = inPicture(after);
  shift = from.xy - to.xy;
  gl_Position = vec4(2.0 * to.xy / pictureSize - 1.0, to.z * 0.0001 - 1.0, 1.0);
}
