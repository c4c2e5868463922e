// A material under lights and in its surroundings: a rough layer that mirrors, and what it lets through.
uniform int lights;
uniform vec4 lightDirections[2];  // towards them
uniform vec4 lightColors[2];
uniform vec4 baseColor;
uniform float materialLevel;
uniform float metallic;
uniform float roughness;
uniform float reflectance;
uniform float bumpLevel;
uniform sampler2D bumps;
uniform float surroundingsLevel;
uniform sampler2D surroundings;  // all around, the sky in the last rows
uniform sampler2D irradiance;    // what falls on a place that looks there
uniform sampler2D mirroredFromAllSides;  // by how much the place faces the viewer: if he looks along it, and on white

const float kPi = 3.14159265;

// Bumps are drawn on the part's sheet, along whose sides they lean.
vec3 withBumps(vec3 normal) {
  if (bumpLevel <= 0.0) return normal;
  vec3 alongX = dFdx(place), alongY = dFdy(place);
  vec2 sheetX = dFdx(partCoordinate), sheetY = dFdy(partCoordinate);
  vec3 across = cross(alongY, normal), down = cross(normal, alongX);
  vec3 right = across * sheetX.x + down * sheetY.x, below = across * sheetX.y + down * sheetY.y;
  float size = inversesqrt(max(max(dot(right, right), dot(below, below)), 1e-20));
  vec3 bump = directionIn(texture(bumps, partCoordinate));
  return normalize(mix(normal, mat3(right * size, below * size, normal) * bump, bumpLevel));
}

vec2 inSurroundings(vec3 direction) {
  const vec2 kTurn = vec2(65.0 / 360.0, -15.0 / 180.0);
  float around = atan(direction.x, -direction.z) / (2.0 * kPi) - 0.25;
  float down = 1.0 - acos(clamp(direction.y, -1.0, 1.0)) / kPi;
  return vec2(fract(around + kTurn.x), down + kTurn.y);
}

// `lostInside` gives back what a rough layer throws to and fro.
vec3 fromLight(int i, vec3 normal, vec3 viewer, vec3 through, vec3 mirrored, vec3 lostInside) {
  float alpha = roughness * roughness;
  vec3 light = normalize(lightDirections[i].xyz), between = normalize(viewer + light);
  float toLight = clamp(dot(normal, light), 0.0, 1.0), toViewer = abs(dot(normal, viewer)) + 1e-5;
  float toBetween = clamp(dot(normal, between), 0.0, 1.0), apart = clamp(dot(light, between), 0.0, 1.0);
  float spread = (toBetween * alpha * alpha - toBetween) * toBetween + 1.0;
  float shine = alpha * alpha / (kPi * spread * spread);
  float seen = 0.5 / max(mix(2.0 * toLight * toViewer, toLight + toViewer, alpha), 1e-5);
  vec3 edge = mirrored + (1.0 - mirrored) * pow(1.0 - apart, 5.0);
  return (through / kPi + shine * seen * edge * lostInside) * lightColors[i].rgb * toLight;
}

void main() {
  vec3 normal = withBumps(normalize(normalHere()));  // which needs its neighbours: none may be discarded yet
  vec4 texel = texelBelow();
  float share = shareOf(texel), open = mix(1.0, texture(material, partCoordinate).r, materialLevel);
  if (share <= 0.0 || open <= 0.0) discard;

  vec3 skinColor = colorOf(texel.rgb);
  vec3 viewer = normalize(kViewer - place);
  float facing = min(abs(dot(normal, viewer)) + 1e-5, 1.0);
  vec3 through = (1.0 - metallic) * baseColor.rgb;
  vec3 mirrored = 0.16 * reflectance * reflectance * (1.0 - metallic) + baseColor.rgb * metallic;
  vec2 allSides = texture(mirroredFromAllSides, vec2(facing, 0.5)).rg;
  vec3 lostInside = 1.0 + mirrored * (1.0 / max(allSides.y, 1e-5) - 1.0);

  vec3 light = vec3(0.0);
  for (int i = 0; i < lights; ++i) light += fromLight(i, normal, viewer, through, mirrored, lostInside);
  light *= open * baseColor.a;
  if (surroundingsLevel > 0.0) {
    float alpha = roughness * roughness, smoothness = 1.0 - alpha;
    vec3 seen = mix(normal, reflect(-viewer, normal), smoothness * (sqrt(smoothness) + alpha));
    float shown = clamp(pow(facing + open, exp2(-16.0 * roughness - 1.0)) - 1.0 + open, 0.0, 1.0);
    light += surroundingsLevel * (through * texture(irradiance, inSurroundings(normal)).rgb * open +
                                  mix(allSides.xxx, allSides.yyy, mirrored) * lostInside * shown *
                                      texture(surroundings, inSurroundings(seen)).rgb);
  }
  light *= 1.2;
  // On lips it adds to their colour; skin it covers as far as its own colour does.
  vec3 lit = isOnLipstick ? screen(skinColor, light) : light;
  paint(texel, mix(skinColor, lit, isOnLipstick ? share : share * baseColor.a * open));
}
