precision highp float;
precision highp int;
precision highp sampler2D;
precision highp usampler2D;

in vec2 textureCoordinate;

#if defined(YUV_BUFFER)
layout(yuv) out vec4 fragColor;
#else
layout(location = 0) out vec4 fragColor;
#endif

// Full range. Chroma without a colour is 128, as in a frame.
const float kNoChroma = 128.0 / 255.0;

float lumaOf(vec3 rgb) { return dot(rgb, vec3(0.299, 0.587, 0.114)); }

vec3 yuvOf(vec3 rgb) {
  return vec3(lumaOf(rgb), dot(rgb, vec3(-0.16875, -0.33126, 0.5)) + kNoChroma,
              dot(rgb, vec3(0.5, -0.41869, -0.08131)) + kNoChroma);
}

vec3 rgbOf(vec3 yuv) {
  float u = yuv.y - kNoChroma, v = yuv.z - kNoChroma;
  return clamp(yuv.x + vec3(1.402 * v, -0.34413 * u - 0.71414 * v, 1.772 * u), 0.0, 1.0);
}
