// Loops spread over a pool's threads.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "kelo/thread_pool.h"

namespace kelo {

// Calls body(item) for each item below `items` and returns when all are done. Null pools run them in order.
template <class Body>
void parallelFor(vthreadpool_handle* pool, int items, Body&& body) {
  if (items < 1) return;
  using Function = std::remove_reference_t<Body>;
  const auto run = [](void* argument, uint32_t item, uint32_t) {
    (*static_cast<Function*>(argument))(static_cast<int>(item));
  };
  void* argument = const_cast<void*>(static_cast<const void*>(&body));
  int32_t id = vthreadpool_enqueue_task(pool, run, argument, static_cast<uint32_t>(items));
  if (id < 0) {  // too many tasks are waiting
    vthreadpool_sync_task(pool, -1);
    id = vthreadpool_enqueue_task(pool, run, argument, static_cast<uint32_t>(items));
  }
  vthreadpool_sync_task(pool, id);
}

// Splits [0, rows) into one strip for each thread, cut at multiples of `alignment`, and calls body(first, end) on each.
template <class Body>
void parallelRows(vthreadpool_handle* pool, int rows, int alignment, Body&& body) {
  const int threads = static_cast<int>(vthreadpool_get_num_threads(pool));
  const int groups = (rows + alignment - 1) / alignment;
  const int stripRows = (groups + threads - 1) / threads * alignment;
  if (stripRows == 0) return;
  parallelFor(pool, (rows + stripRows - 1) / stripRows, [&](int strip) {
    const int first = strip * stripRows;
    body(first, std::min(first + stripRows, rows));
  });
}

}  // namespace kelo
