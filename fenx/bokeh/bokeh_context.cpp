/*
 * Sorts a photo's zoom into lens steps, and moves its faces, focus point and matte box into the
 * pixels of the picture that the libraries see.
 */
#include "fenx/bokeh/bokeh_context.h"

#include <algorithm>

#include "fenx/base/rescale.h"

namespace kelo {

int32_t BokehContext::zoomLevel() const {
  constexpr struct {
    float below;
    int32_t level;
  } kLevels[] = {{0.99f, 0}, {1.51f, 1}, {2.51f, 2}, {4.51f, 4}};
  // Limits are exclusive and must ascend, since the first match wins: 1.0 gives 1, 3.0 gives 4,
  // and 10 passes them all and gives 5.
  for (const auto& step : kLevels)
    if (photo.uiZoom < step.below) return step.level;
  return 5;
}

SeenPlaces::SeenPlaces(const BokehContext& context, Pixel focus)
    : faceRects(context.faceRects), faceRolls(context.faceRolls) {
  const Rescale scale(context.photo.srcImg, context.inputRecord());
  for (VRECT& rect : faceRects) rect = scale(rect);
  focusPoint = scale(focus);
  matteBox = scale(context.people.matteBox);
}

}  // namespace kelo
