uniform sampler2D picture;
uniform sampler2D colors;  // the picture's, smooth
uniform sampler2D faces;   // how much lighter and darker they are to be, how bright their skin is, and where they are
uniform float edge;        // how much of a face there is where light and shadow end
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

// How much of itself a colour gains in full light: bright skin the least, and none pales much. What is darker would
// glow orange if all of its channels gained alike.
vec3 gainOf(vec3 color) {
  float most = max(color.r, max(color.g, color.b));
  vec3 white = most / max(color, 0.05);
  return min(1.0 - mix(color, vec3(most), 0.8), 0.45) * mix(vec3(1.0), white, 1.0 - most);
}

// How much of itself it loses in full shade: it keeps its hue and gets deeper, as light that went through skin does.
// What is burnt out would look dirty.
vec3 lossOf(vec3 color) {
  float most = max(color.r, max(color.g, color.b)), least = min(color.r, min(color.g, color.b));
  return (1.0 + 1.4 * (most - color) / max(most, 0.01)) * (1.0 - smoothstep(0.82, 0.97, least));
}

void main() {
  vec4 color = texelFetch(picture, ivec2(gl_FragCoord.xy), 0), face = texture(faces, textureCoordinate);
  // The smooth colours decide, so that pores keep their contrast.
  vec3 around = texture(colors, textureCoordinate).rgb;
  float covered = max(face.a, 0.01);
  vec2 change = face.rg / covered * smoothstep(edge, edge + 0.5, face.a);
  // The photo's own light stays: what shines gets no more of it, shade keeps away from where it comes from, and what
  // lies in the dark, or is hair over a forehead, gets little of both.
  float brightness = face.b > 0.0 ? lumaOf(around) * covered / face.b : 1.0;
  change *= smoothstep(0.3, 0.8, brightness);
  change.x *= 1.0 - 0.8 * smoothstep(1.15, 1.7, brightness);
  change.y *= 1.0 - smoothstep(1.0, 1.35, brightness);
  vec3 more = change.x * min(gainOf(around), 2.0 * (1.0 - color.rgb)) - change.y * lossOf(around);
  // Deep shade and dark hair stay as they are.
  float share = smoothstep(0.04, 0.36, lumaOf(color.rgb)) * (1.0 - abs(subject - texture(skin, textureCoordinate).r));
  color.rgb += share * color.rgb * more;
  fragColor = color;
}
