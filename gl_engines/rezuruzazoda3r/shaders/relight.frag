uniform sampler2D colors;  // the picture's at a smaller size, so that its details keep their contrast
uniform sampler2D faces;   // how far light may go, with what it adds, how deep the shade is, and where faces are
uniform float edge;        // how much of a face there is where light and shade end
uniform sampler2D skin;
uniform float subject;  // the mask's value on skin, 0 or 1

// Light never makes anything darker, as it would where dark skin turns away from the lamp.
vec3 changeOf(vec3 color, vec3 face, float skinShare) {
  vec3 shaded = color - skinShare * face.z * (color - color * color);
  float light = max(face.x * (2.0 * shaded.g - 1.0) + 2.0 * face.y, 0.0);
  return shaded + skinShare * light * (sqrt(max(shaded, 0.0)) - shaded) - color;
}

// In luma and chroma.
vec3 yuvChangeOf(vec3 change) { return yuvOf(change) - vec3(0.0, kNoChroma, kNoChroma); }

void main() {
  float skinShare = 1.0 - abs(subject - texture(skin, textureCoordinate).r);
  vec4 face = texture(faces, textureCoordinate);
  vec3 lit = face.xyz / max(face.w, 0.01) * smoothstep(edge, edge + 0.5, face.w);
  vec3 change = changeOf(texture(colors, textureCoordinate).rgb, lit, skinShare);
#if defined(SAME_SIZE)
  vec3 color = pixelAt(ivec2(gl_FragCoord.xy));
#else
  vec3 color = smoothAt(textureCoordinate * sizeOfPicture());
#endif
  fragColor = written(color + AS_READ(change));
}
