// A place on the head that throws light back.
in vec2 partCoordinate;
in vec3 place;

uniform sampler2D normals;   // of the whole face; like all artwork, with blue in place of red
uniform sampler2D material;  // of the part that is made up
uniform mat3 rotation;
uniform float level;
uniform bool isOnLipstick;
uniform bool isOnSkin;

const vec3 kViewer = vec3(0.0, 0.0, 3.0);

vec3 directionIn(vec4 texel) { return normalize(texel.bgr * 2.0 - 1.0); }

// As the viewer sees it.
vec3 normalHere() { return directionIn(texture(normals, textureCoordinate)) * rotation * vec3(1.0, -1.0, -1.0); }

// How much of the light may show. Where lips are painted, the picture's alpha is low.
float shareOf(vec4 texel) {
  if (isOnLipstick) return level * (1.0 - texel.a);
  return isOnSkin ? level * skinShare() : level;
}
