// A place on the head that throws light back.
in vec2 partCoordinate;
in vec3 place;

uniform sampler2D normals;   // of the whole face; like all artwork, with blue in place of red
uniform sampler2D material;  // of the part that is made up
uniform mat3 rotation;
uniform float level;
uniform bool isOnLipstick;
uniform bool isOnSkin;
uniform vec2 mouth;   // from its left corner to the right one, in pixels
uniform float grain;  // size of pores, spots and lashes, in pixels

const vec3 kViewer = vec3(0.0, 0.0, 3.0);

vec3 directionIn(vec4 texel) { return normalize(texel.bgr * 2.0 - 1.0); }

// As the viewer sees it. Gloss on lips follows the head only in part, so that it never leaves them.
vec3 normalHere() {
  vec3 own = directionIn(texture(normals, textureCoordinate)), turned = own * rotation * vec3(1.0, -1.0, -1.0);
  return normalize(isOnLipstick ? mix(own, turned, 0.4) : turned);
}

vec3 colorAt(vec2 offset) {
  return colorOf(texture(below, (gl_FragCoord.xy + offset) / vec2(textureSize(below, 0))).rgb);
}

// Lips shine where they are brighter than beside it, and matt ones hardly do.
float shineOfLips() {
  float here = 0.0, beside = 0.0;
  for (int i = 0; i < 12; ++i) {
    float angle = 0.523599 * float(i);
    here += lumaOf(colorAt(0.27 * grain * vec2(cos(angle), sin(angle))));
    beside += lumaOf(colorAt((float(i) - 5.5) / 24.0 * mouth));
  }
  return clamp(0.65 + 2.2 * (here / max(beside, 0.01) - 1.0), 0.0, 1.2);
}

// How much of the light may show. Where lips are painted, the picture's alpha is low.
float shareOf(vec4 texel) {
  if (isOnLipstick) return texel.a < 1.0 ? level * (1.0 - texel.a) * shineOfLips() : 0.0;
  return isOnSkin ? level * skinShare() : level;
}

// The skin's own colour, a little paler: as far as it shows more light. That is hardly in the shadow, and not where it
// is almost white; its grain makes no difference.
vec3 sheenOf(vec3 skinColor) {
  vec3 color = vec3(0.0);
  for (int i = 0; i < 16; ++i) {
    float angle = 2.399963 * float(i), distance = grain * sqrt((float(i) + 0.5) / 16.0);
    color += colorAt(distance * vec2(cos(angle), sin(angle))) / 16.0;
  }
  float brightest = max(max(color.r, color.g), color.b);
  float shown = smoothstep(0.05, 0.45, lumaOf(color)) * (1.0 - smoothstep(0.6, 0.97, brightest));
  return shown * mix(skinColor, vec3(lumaOf(skinColor)), 0.4);
}
