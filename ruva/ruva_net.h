// The engine that runs small networks of 8-bit codes. A network is its host's own code: it makes the tensors, sets the
// shape and `next_quant` of each output, and calls one function of ruva_layers.h after the other.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

#include "imagelib/base/status.h"
#include "imagelib/threads/parallel.h"
#include "ruva/deferred_relus.h"
#include "ruva/ops_table.h"

namespace kelo {

// For one thread at a time.
class ruva_net {
 public:
  // Takes the back ends that a filter such as "lowp|LOWP" names. The first of them runs the layers that nobody assigns.
  Status impl_init(std::string_view filter, int32_t nthread);

  // Assigns layers to back ends in lines of "LAYER:SPEC": 4 is "lowp", 12 is "LOWP", 30 is "QOPT".
  void parse_ops_spec(std::string_view text);

  // Runs a network without computing anything. Fails when one of its layers can't run. Afterwards "QOPT" does a relu
  // that works in place along with the convolution right before it.
  Status prepare(const std::function<Status()>& forward);

  bool skip_compute() const { return skipCompute_; }
  DeferredRelus& deferred_relus() { return deferredRelus_; }
  Threads threads() const { return pool_.get(); }
  std::pmr::memory_resource* memory() { return &memory_; }
  const BackEnd* backEndOf(std::string_view layer) const;  // null when it wasn't taken

 private:
  struct Destroy {
    void operator()(vthreadpool_handle* pool) const { vthreadpool_destroy(pool); }
  };

  std::vector<const BackEnd*> backEnds_;
  std::map<std::string, int32_t, std::less<>> layerSpecs_;
  std::unique_ptr<vthreadpool_handle, Destroy> pool_;
  bool skipCompute_ = false;
  DeferredRelus deferredRelus_;
  // Keeps what layers give back for the next ones: fresh memory costs more time than many of them take.
  std::pmr::synchronized_pool_resource memory_{{.max_blocks_per_chunk = 1, .largest_required_pool_block = 1 << 22}};
};

}  // namespace kelo
