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

// What the layer mirrors from all sides: in x for glancing light, in y in all. Fitted to the sum over all directions.
vec2 mirroredFromAllSides(float facing) {
  vec4 r = roughness * vec4(-1.0, -0.0275, -0.572, 0.022) + vec4(1.0, 0.0425, 1.04, -0.04);
  float glancing = min(r.x * r.x, exp2(-9.28 * facing)) * r.x + r.y;
  vec2 both = vec2(-1.04, 1.04) * glancing + r.zw;
  return vec2(both.y, both.x + both.y);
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
  vec4 texel = texelBelow();
  float share = shareOf(texel), open = mix(1.0, texture(material, partCoordinate).b, materialLevel);
  if (share <= 0.0 || open <= 0.0) discard;
  vec3 skinColor = colorOf(texel.rgb);

  vec3 normal = withBumps(normalHere());
  vec3 viewer = normalize(kViewer - place);
  float facing = min(abs(dot(normal, viewer)) + 1e-5, 1.0);
  vec3 through = (1.0 - metallic) * baseColor.rgb;
  vec3 mirrored = 0.16 * reflectance * reflectance * (1.0 - metallic) + baseColor.rgb * metallic;
  vec2 allSides = mirroredFromAllSides(facing);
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
                                      texture(surroundings, inSurroundings(normalize(seen))).rgb);
  }
  light *= 1.2;
  // On lips it adds to their colour, on the face to the skin's own; on lids it covers them as far as its colour does,
  // and is as dark as they are.
  if (isOnLipstick)
    paint(texel, mix(skinColor, screen(skinColor, min(light, 1.0)), share));
  else if (isOnSkin)
    paint(texel, skinColor + share * baseColor.a * open * lumaOf(light) * sheenOf(skinColor));
  else
    paint(texel, mix(skinColor, 1.7 * lumaOf(skinColor) * light, share * baseColor.a * open));
}
