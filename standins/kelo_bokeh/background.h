// Guesses what people hide.
#pragma once

#include "standins/kelo_bokeh/field.h"

namespace kelo::bokeh {

// The light without its people. `away` is 0 on them and 1 where the light shows the background. Both have to stay.
class Background {
 public:
  Background(const Field& light, const Field& away, Threads threads);
  Field rows(int first, int end) const;

 private:
  void reflect(const float* ways, int y, float* behind) const;

  const Field &light_, &away_;
  Field around_;  // coarse, also where people are
  Field mirrors_[2];
};

}  // namespace kelo::bokeh
