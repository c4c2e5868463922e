#include "fenx/algo_table.h"

#include "fenx/beauty/beauty_algo.h"
#include "fenx/bokeh/bokeh_algo.h"
#include "fenx/gtr/gtr_algo.h"

namespace kelo {
namespace {

template <class Algo>
std::unique_ptr<AlgoInterface> make(void* allocator, FenxContext& context) {
  return std::make_unique<Algo>(allocator, context);
}

template <auto kSettings>
bool has(const KeloFenxProcParam& frame) {
  return frame.*kSettings != nullptr;
}

constexpr AlgoKind kAlgos[] = {{kKFAGtrMask, false, has<&KeloFenxProcParam::gtrParams>, make<GTRAlgo>},
                               {kKFABeautyMask, false, has<&KeloFenxProcParam::beautyParams>, make<BeautyAlgo>},
                               {kKFABokehMask, true, has<&KeloFenxProcParam::bokehParams>, make<BokehAlgo>}};

}  // namespace

std::span<const AlgoKind> algoTable() { return kAlgos; }

}  // namespace kelo
