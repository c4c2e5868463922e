// A place on the head that throws light back.
in vec2 partCoordinate;
in vec3 place;

uniform sampler2D normals;   // of the whole face; like all artwork, with blue in place of red
uniform sampler2D material;  // of the part that is made up
uniform mat3 rotation;
uniform float level;
uniform bool isOnLipstick;
uniform bool isOnSkin;
uniform float grain;  // size of pores, spots and lashes, in pixels

const vec3 kViewer = vec3(0.0, 0.0, 3.0);

vec3 directionIn(vec4 texel) { return normalize(texel.bgr * 2.0 - 1.0); }

// As the viewer sees it. Gloss on lips follows the head only in part, so that it never leaves them.
vec3 normalHere() {
  vec3 own = directionIn(texture(normals, textureCoordinate)), turned = own * rotation * vec3(1.0, -1.0, -1.0);
  return normalize(isOnLipstick ? mix(own, turned, 0.4) : turned);
}

// How much of the light may show. Where lips are painted, the picture's alpha is low.
float shareOf(vec4 texel) {
  if (isOnLipstick) return level * (1.0 - texel.a);
  return isOnSkin ? level * skinShare() : level;
}

// The skin's own colour, a little paler: as far as it shows more light. That is hardly in the shadow, and not where it
// is almost white; its grain makes no difference.
vec3 sheenOf(vec3 skinColor) {
  vec3 color = vec3(0.0);
  for (int i = 0; i < 16; ++i) {
    float angle = 2.399963 * float(i), distance = grain * sqrt((float(i) + 0.5) / 16.0);
    vec2 at = gl_FragCoord.xy + distance * vec2(cos(angle), sin(angle));
    color += colorOf(texture(below, at / vec2(textureSize(below, 0))).rgb) / 16.0;
  }
  float brightest = max(max(color.r, color.g), color.b);
  float shown = smoothstep(0.03, 0.4, lumaOf(color)) * (1.0 - smoothstep(0.5, 0.95, brightest));
  return shown * mix(skinColor, vec3(lumaOf(skinColor)), 0.3);
}
