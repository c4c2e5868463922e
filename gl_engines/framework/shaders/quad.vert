// Covers the whole target, without any input.
out vec2 textureCoordinate;

void main() {
  textureCoordinate = vec2(gl_VertexID & 1, gl_VertexID >> 1);
  gl_Position = vec4(2.0 * textureCoordinate - 1.0, 0.0, 1.0);
}
