in vec2 shift;

void main() { fragColor = vec4(shift, 0.0, 1.0); }
