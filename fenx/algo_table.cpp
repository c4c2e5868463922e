#include "fenx/algo_table.h"

namespace kelo {

std::span<const AlgoKind> algoTable() { return {}; }

}  // namespace kelo
