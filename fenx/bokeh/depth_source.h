// A way to depth, made for one photo. It lets go of what it holds when it goes.
#pragma once

#include "fenx/bokeh/bokeh_context.h"

namespace kelo {

class DepthSource {
 public:
  DepthSource(const BokehContext& context, FoundDepth& depth) : context_(context), depth_(depth) {}
  virtual ~DepthSource() = default;
  DepthSource(const DepthSource&) = delete;
  DepthSource& operator=(const DepthSource&) = delete;

  // Opens its library and may start to load a model on a thread of its own, which has copies of all that it reads.
  virtual Status init() = 0;
  // Writes the depth maps.
  virtual Status process() = 0;

 protected:
  const BokehContext& context_;
  FoundDepth& depth_;
};

}  // namespace kelo
