// How much lighter (above 0) or darker each place of a face is to be, and its colour as it is.
in vec2 pictureCoordinate;
in vec3 outwards;

uniform sampler2D marks;  // where light and shadow belong on a face
uniform sampler2D picture;
uniform float light;
uniform float shadow;
uniform float skin;  // how bright it is

const vec3 kToLight = vec3(0.0, -0.45, -0.89);  // in front of the head, and above

void main() {
  vec2 mark = texture(marks, textureCoordinate).rg;
  vec3 away = normalize(outwards);
  float facing = dot(away, kToLight), seen = -away.z;
  facing = facing > 0.0 ? facing : 0.0;  // also where nobody knows
  seen = seen > 0.0 ? seen : 0.0;
  // More light would make a flash's reflections shine.
  vec3 color = texture(picture, pictureCoordinate).rgb;
  float shine = smoothstep(1.15, 1.7, lumaOf(color) / skin);
  float lighter = light * mark.r * facing * facing * (1.0 - 0.8 * shine);
  // Where a cheek ends before the background, outlines are least exact.
  float darker = shadow * mark.g * (1.25 - facing) * smoothstep(0.0, 0.5, seen);
  fragColor = vec4(color, lighter - darker);
}
