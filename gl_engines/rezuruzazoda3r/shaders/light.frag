// How much lighter (above 0) or darker each place of a face is to be.
in vec3 outwards;

uniform sampler2D marks;  // where light and shadow belong on a face
uniform float light;
uniform float shadow;

const vec3 kToLight = vec3(0.0, -0.37, -0.93);  // in front of the head, and a little above

void main() {
  vec2 mark = texture(marks, textureCoordinate).rg;
  float facing = dot(normalize(outwards), kToLight);
  facing = facing > 0.0 ? facing : 0.0;  // also where nobody knows
  fragColor = vec4(light * mark.r * facing * facing - shadow * mark.g, 0.0, 0.0, 1.0);
}
