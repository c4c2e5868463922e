// A way to depth, made for one photo. It lets go of what it holds when it goes.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

class DepthSource {
 public:
  explicit DepthSource(BokehContext& context) : context_(context) {}
  virtual ~DepthSource() = default;
  DepthSource(const DepthSource&) = delete;
  DepthSource& operator=(const DepthSource&) = delete;

  // Opens its library and may start to load a model on a thread of its own, which has copies of all that it reads.
  virtual Status init() = 0;
  // Writes the depth maps of the context.
  virtual Status process() = 0;

 protected:
  BokehContext& context_;
};

}  // namespace kelo
