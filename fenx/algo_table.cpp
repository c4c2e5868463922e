/*
 * Lists the algorithms in working order, each with its ability bits, its condition for having work
 * and its factory. Changing the order changes which of them sees the others' results.
 */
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

// The conditions capture nothing, which lets them convert to the plain function pointers of
// AlgoKind.
constexpr AlgoKind kAlgos[] = {
    {kKFAGtrMask, ReadsOriginal::kAfterItself,
     [](auto& frame, auto& vision) { return frame.gtrParams && vision.wanted > 0; }, make<GTRAlgo>},
    {kKFABeautyMask, ReadsOriginal::kNever, [](auto& frame, auto&) { return frame.beautyParams != nullptr; },
     make<BeautyAlgo>},
    {kKFABokehMask, ReadsOriginal::kAfterOthers, [](auto& frame, auto&) { return frame.bokehParams != nullptr; },
     make<BokehAlgo>}};

}  // namespace

std::span<const AlgoKind> algoTable() { return kAlgos; }

}  // namespace kelo
