// How a head lies in the picture. A vertex of it there: in pixels, and how far away.
uniform mat4 projection;  // its rows
uniform mat3 imageTransform;
uniform mat3 rotation;  // its rows: to the viewer's right, down and away from him
uniform vec2 pictureSize;

vec3 inPicture(vec3 vertex) {
  vec3 seen = (vec4(vertex, 1.0) * projection).xyz;
  return vec3((vec3(seen.xy / seen.z, 1.0) * imageTransform).xy, seen.z);
}

// Nearer ones hide those behind them.
vec4 positionOf(vec3 placeInPicture) {
  return vec4(2.0 * placeInPicture.xy / pictureSize - 1.0, placeInPicture.z * 0.0001 - 1.0, 1.0);
}
