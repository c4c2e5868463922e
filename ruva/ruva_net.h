// The engine that runs small networks of 8-bit codes. A network is its host's own code: it makes the tensors, sets the
// shape and `next_quant` of each output, and calls one function of ruva_layers.h after the other.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "ruva/ops_table.h"

namespace kelo {

// One at a time may run on it.
class ruva_net {
 public:
  // Starts the back ends of a filter such as "lowp|LOWP". The first of them runs the layers that have no spec.
  Status impl_init(std::string_view filter, int32_t threads);

  // Says which back end runs a layer, in lines of "LAYER:SPEC": 4 is "lowp", 12 is "LOWP".
  void parse_ops_spec(std::string_view text);

  // Runs a network without computing: fails when some layer can't run here.
  Status prepare(const std::function<Status()>& forward);

  bool skip_compute() const { return skipCompute_; }
  Threads threads() const { return pool_.get(); }
  const ops_table* opsOf(std::string_view layer) const;  // null when its back end wasn't started

 private:
  struct Destroy {
    void operator()(vthreadpool_handle* pool) const { vthreadpool_destroy(pool); }
  };

  std::map<int32_t, const ops_table*> backEnds_;  // by spec
  std::map<std::string, int32_t, std::less<>> layerSpecs_;
  int32_t defaultSpec_ = 0;
  std::unique_ptr<vthreadpool_handle, Destroy> pool_;
  bool skipCompute_ = false;
};

}  // namespace kelo
