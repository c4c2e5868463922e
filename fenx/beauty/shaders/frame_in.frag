void main() { fragColor = vec4(frameColor(ivec2(gl_FragCoord.xy)), 1.0); }
