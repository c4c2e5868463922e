// The memory-pool library for tests: it remembers whose block is whose and ends the program when one is released to
// another pool. A test that links it also has the code under test find it, because it is loaded by then. Any address
// serves as a pool's handle.
#pragma once

#include <string>
#include <vector>

#include "kelo/api.h"

// The tags of the blocks that the pool gave and has not got back, in alphabetical order.
KELO_EXPORT std::vector<std::string> liveBlocks(const void* pool);
