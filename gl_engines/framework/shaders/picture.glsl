// The picture as its colours come and go; picture_colors.h says how. Without defines, both are RGBA.
#if !defined(SAMPLER)
#define SAMPLER sampler2D
#endif
#if !defined(READ)
#define READ rgb
#endif
#if !defined(READ_SMALL)
#define READ_SMALL rgb
#endif
#if !defined(CONVERT)
#define CONVERT
#endif
#if !defined(WRITTEN)
#define WRITTEN rgb
#endif

uniform highp SAMPLER picture;

// In pixels. Not all drivers know it of external textures.
#if defined(EXTERNAL)
uniform vec2 externalSize;
vec2 sizeOfPicture() { return externalSize; }
#else
vec2 sizeOfPicture() { return vec2(textureSize(picture, 0)); }
#endif

// Of a pixel at a place from 0 to 1.
#if defined(CHROMA)
uniform sampler2D chroma;
vec3 colorOf(vec4 texel, vec2 at) { return vec3(texel.r, texture(chroma, at).CHROMA); }
#else
vec3 colorOf(vec4 texel, vec2 at) { return texel.READ; }
#endif

vec3 pixelAt(ivec2 pixel) {
  vec2 size = sizeOfPicture();
  pixel = clamp(pixel, ivec2(0), ivec2(size) - 1);
  return colorOf(texelFetch(picture, pixel, 0), (vec2(pixel) + 0.5) / size);
}

// Between pixels.
vec3 smoothAt(vec2 where) {
  vec2 at = where / sizeOfPicture();
  return colorOf(texture(picture, at), at);
}

// What was done to a small picture, with the details that this one has besides.
#if defined(DETAILS)
uniform sampler2D smallBefore;  // its alpha says how much of them comes back
uniform sampler2D smallAfter;

vec3 lumaInRgb(vec3 color) { return vec3(lumaOf(color)); }
vec3 lumaInYuv(vec3 color) { return vec3(color.x, 0.0, 0.0); }

vec3 withDetails(vec3 color, vec2 at) {
  vec4 before = texture(smallBefore, at);
  vec3 after = texture(smallAfter, at).READ_SMALL;
  return mix(after, after + DETAILS(color - before.READ_SMALL), before.a);
}
#else
vec3 withDetails(vec3 color, vec2 at) { return color; }
#endif

vec4 written(vec3 color) { return vec4(CONVERT(clamp(color, 0.0, 1.0)).WRITTEN, 1.0); }
