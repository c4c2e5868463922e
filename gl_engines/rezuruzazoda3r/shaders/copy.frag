void main() { fragColor = written(smoothAt(textureCoordinate * sizeOfPicture())); }
