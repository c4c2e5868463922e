// What a lamp beside the camera adds to each place of a face, and how much darker it is to be.
in vec3 outwards;
in vec3 place;

uniform sampler2D marks;  // where light and shade belong on a face
uniform float light;
uniform float shadow;

const vec3 kToLamp = vec3(0.0, -0.0995, 0.995);
const vec3 kViewer = vec3(0.0, 0.0, 3.0);

// Of the angle between two directions. Rounding may lift their product above 1.
float cosineOf(vec3 a, vec3 b) { return clamp(dot(a, b), 0.0, 1.0); }

// Cook and Torrance's light from white, half rough skin, with a little from all sides.
float lightOn(vec3 normal) {
  const float kPi = 3.14159265, kRoughness = 0.5, kMetallic = 0.1, kMirrored = mix(0.04, 1.0, kMetallic);
  vec3 viewer = normalize(kViewer - place), between = normalize(viewer + kToLamp);
  float toLamp = cosineOf(normal, kToLamp), toViewer = cosineOf(normal, viewer);
  float toBetween = cosineOf(normal, between), apart = cosineOf(between, viewer);
  const float kAlpha = kRoughness * kRoughness, kSquare = kAlpha * kAlpha;
  float spread = toBetween * toBetween * (kSquare - 1.0) + 1.0;
  float shine = kSquare / max(kPi * spread * spread, 0.001);
  const float kHidden = (kRoughness + 1.0) * (kRoughness + 1.0) / 8.0;
  float seen = toViewer / mix(toViewer, 1.0, kHidden) * toLamp / mix(toLamp, 1.0, kHidden);
  float edge = kMirrored + (1.0 - kMirrored) * pow(1.0 - apart, 5.0);
  float mirrored = shine * seen * edge / max(4.0 * toViewer * toLamp, 0.001);
  return 0.03 + ((1.0 - edge) * (1.0 - kMetallic) / kPi + mirrored) * toLamp * toLamp;
}

void main() {
  fragColor = vec4(0.0);
  vec3 normal = normalize(outwards);
  if (!(normal.z > 0.0)) return;  // open eyes show the back of the head; also where nobody knows
  vec2 mark = texture(marks, textureCoordinate).rg;
  fragColor = vec4(light * mark.r * vec2(1.0, lightOn(normal)), shadow * mark.g, 1.0);
}
