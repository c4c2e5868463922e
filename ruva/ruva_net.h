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
  // With a buffer, which stays the caller's, all memory comes from there but for what other threads need.
  Status impl_init(std::string_view filter, int32_t nthread, void* buffer = nullptr, int64_t size = 0);

  // Assigns layers to back ends in lines of "LAYER:SPEC": 4 is "lowp", 12 is "LOWP", 30 is "QOPT".
  void parse_ops_spec(std::string_view text);

  // Runs a network without computing anything. Fails when one of its layers has no back end. Afterwards "QOPT" does a
  // relu that works in place along with the convolution right before it.
  Status prepare(const std::function<Status()>& forward);

  bool skip_compute() const { return skipCompute_; }
  DeferredRelus& deferred_relus() { return deferredRelus_; }
  Threads threads() const { return pool_.get(); }
  ruva_memp* mem_pool() const { return memoryPool_.get(); }  // for the host's tensors; null for the heap
  std::pmr::memory_resource& memory() { return memory_; }    // for layers, on any thread
  const BackEnd* backEndOf(std::string_view layer) const;    // null when it wasn't taken

 private:
  struct Destroy {
    void operator()(vthreadpool_handle* pool) const { vthreadpool_destroy(pool); }
  };

  std::vector<const BackEnd*> backEnds_;
  std::map<std::string, int32_t, std::less<>> layerSpecs_;
  std::unique_ptr<vthreadpool_handle, Destroy> pool_;
  bool skipCompute_ = false;
  DeferredRelus deferredRelus_;
  std::unique_ptr<ruva_memp> memoryPool_;
  KeptBlocks memory_;
};

}  // namespace kelo
