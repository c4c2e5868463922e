/*
 * Pairs a relu in place with the convolution passed just before it, by the tensor's address, and
 * keeps the relu's quantization under the convolution's name.
 */
#include "ruva/deferred_relus.h"

namespace kelo {

void DeferredRelus::clear() {
  convolutions_.clear();
  last_ = nullptr;
}

void DeferredRelus::passConvolution(std::string_view layer, const _vtensor_& output, bool takesRelu) {
  Convolution& convolution = convolutions_[std::string(layer)];
  ++convolution.runs;
  // The pointer stays good when names are added later, as a std::map doesn't move its entries.
  last_ = takesRelu ? &convolution : nullptr;
  output_ = &output;
}

void DeferredRelus::passReluInPlace(const _vtensor_& tensor) {
  if (last_ && output_ == &tensor) last_->relu = tensor.next_quant;
  last_ = nullptr;
}

const quant_param* DeferredRelus::of(std::string_view convolution) const {
  const auto found = convolutions_.find(convolution);
  return found != convolutions_.end() && found->second.runs == 1 && found->second.relu ? &*found->second.relu : nullptr;
}

}  // namespace kelo
