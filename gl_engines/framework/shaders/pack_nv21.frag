// NV21 with both planes side by side: to a pixel come four luma values in the left half, and two pairs of V and U,
// those of even columns, in the upper right quarter.
uniform vec2 targetSize;

vec3 yuvAt(vec2 pixel) {  // of a picture twice as wide as the target
  return written(smoothAt(pixel / (targetSize * vec2(2.0, 1.0)) * sizeOfPicture())).rgb;
}

void main() {
  vec2 texel = gl_FragCoord.xy - 0.5;
  float leftHalf = floor(targetSize.x / 2.0);
  if (texel.x < leftHalf) {
    vec2 first = vec2(4.0 * texel.x + 0.5, texel.y + 0.5);
    vec4 lumas;  // an output may only be indexed by constants
    for (int i = 0; i < 4; ++i) lumas[i] = yuvAt(first + vec2(float(i), 0.0)).x;
    fragColor = lumas;
  } else if (texel.y < floor(targetSize.y / 2.0)) {
    vec2 first = vec2(4.0 * (texel.x - leftHalf) + 0.5, 2.0 * texel.y + 1.0);  // between two rows
    fragColor = vec4(yuvAt(first).zy, yuvAt(first + vec2(2.0, 0.0)).zy);
  } else {
    fragColor = vec4(0.0, 0.0, 0.0, 1.0);
  }
}
