// How much lighter and how much darker each place of a face is to be, how bright its skin is, and that it is a face.
in vec3 outwards;

uniform sampler2D marks;  // where light and shadow belong on a face
uniform float light;
uniform float shadow;
uniform float skin;

const vec3 kToLight = vec3(0.0, -0.45, -0.89);  // in front of the head, and above

void main() {
  vec2 mark = texture(marks, textureCoordinate).rg;
  vec3 away = normalize(outwards);
  float facing = dot(away, kToLight), seen = -away.z;
  facing = facing > 0.0 ? facing : 0.0;  // also where nobody knows
  seen = seen > 0.0 ? seen : 0.0;
  // Foreheads often go on where a head that leans back ends.
  float lighter = light * mark.r * facing * facing * smoothstep(0.3, 0.95, seen);
  // Open eyes show the back of the head.
  float darker = seen > 0.0 ? shadow * mark.g * (1.0 - 0.6 * facing) : 0.0;
  fragColor = vec4(lighter, darker, skin, 1.0);
}
