// Which convolutions take over the relu right behind them. A run of the network without computing shows it.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "ruva/vtensor.h"

namespace kelo {

class DeferredRelus {
 public:
  void clear();

  // What the run comes by.
  void passConvolution(std::string_view layer, const _vtensor_& output, bool takesRelu);
  void passReluInPlace(const _vtensor_& tensor);
  void passOther() { last_ = nullptr; }

  // What the relu gives that this convolution takes over; null when there is none.
  const quant_param* of(std::string_view convolution) const;

 private:
  struct Convolution {
    int runs = 0;  // of several layers with one name, none can be told what to do
    std::optional<quant_param> relu;
  };

  std::map<std::string, Convolution, std::less<>> convolutions_;
  Convolution* last_ = nullptr;  // whose output no other layer has seen yet; null when a relu would come too late
  const _vtensor_* output_ = nullptr;
};

}  // namespace kelo
