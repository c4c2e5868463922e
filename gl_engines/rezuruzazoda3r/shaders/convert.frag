void main() { fragColor = written(smoothAt(textureCoordinate * vec2(textureSize(picture, 0)))); }
