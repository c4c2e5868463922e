// What every layer of makeup knows: the picture below it, and where there is skin.
uniform sampler2D below;
uniform vec2 corner;  // of the picture's part that is painted on, in pixels
uniform vec2 pictureSize;
uniform sampler2D skin;
uniform float skinValue;  // 0 or 1

// The picture's channels as colours, and back.
#if defined(YVU)
vec3 colorOf(vec3 channels) { return rgbOf(channels.rbg); }
vec3 channelsOf(vec3 color) { return yuvOf(color).rbg; }
#elif defined(YUV)
vec3 colorOf(vec3 channels) { return rgbOf(channels); }
vec3 channelsOf(vec3 color) { return yuvOf(color); }
#else
vec3 colorOf(vec3 channels) { return channels; }
vec3 channelsOf(vec3 color) { return color; }
#endif

vec4 texelBelow() { return texelFetch(below, ivec2(gl_FragCoord.xy), 0); }

float skinShare() { return 1.0 - abs(skinValue - texture(skin, (corner + gl_FragCoord.xy) / pictureSize).r); }

// The picture keeps its alpha, which says where lips are painted.
void paint(vec4 texel, vec3 color) { fragColor = vec4(channelsOf(clamp(color, 0.0, 1.0)), texel.a); }
