// How makeup joins the picture below it: the modes of MakeupMergeType.

vec3 softLight(vec3 below, vec3 over) {
  vec3 darker = 2.0 * below * over + below * below * (1.0 - 2.0 * over);
  vec3 lighter = sqrt(max(below, 0.0)) * (2.0 * over - 1.0) + 2.0 * below * (1.0 - over);
  return mix(darker, lighter, step(0.5, over));
}

vec3 screen(vec3 below, vec3 over) { return 1.0 - (1.0 - below) * (1.0 - over); }

vec3 overlay(vec3 below, vec3 over) {
  return mix(2.0 * below * over, 1.0 - 2.0 * (1.0 - below) * (1.0 - over), step(0.5, below));
}

// As bright as the picture, and only as colourful as that allows.
vec3 inColorOf(vec3 below, vec3 over) {
  float luma = lumaOf(below);
  vec3 shift = over - lumaOf(over);
  float lowest = min(min(shift.r, shift.g), shift.b), highest = max(max(shift.r, shift.g), shift.b);
  float fromBelow = luma + lowest < 0.0 ? -luma / lowest : 1.0;
  float fromAbove = luma + highest > 1.0 ? (1.0 - luma) / highest : 1.0;
  return luma + shift * min(fromBelow, fromAbove);
}

vec3 merged(int mode, vec3 below, vec3 over) {
  switch (mode) {
    case 1: return below * over;
    case 2: return min(below, over);
    case 3: return softLight(below, over);
    case 4: return max(below + over - 1.0, 0.0) / max(over, 1.0 / 255.0);
    case 5: return screen(below, over);
    case 6: return overlay(below, over);
    case 7: return max(below + over - 1.0, 0.0);
    case 8: return dot(below - over, vec3(1.0)) > 0.0 ? over : below;
    case 9: return over;
    case 10: return max(below, over);
    case 11: return inColorOf(below, over);
    case 17: return (1.8 - 0.79 * below) * below - 0.008;
    case 18: return (0.2 + 0.79 * below) * below + 0.008;
    default: return below;
  }
}
