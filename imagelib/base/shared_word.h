// Reads and writes of plain words that other threads, or callers, use at the same time. For those of our own there is
// std::atomic; std::atomic_ref is missing in phones' libraries of C++.
#pragma once

namespace kelo {

template <class T>
T loadShared(const T& word) {
  return __atomic_load_n(&word, __ATOMIC_SEQ_CST);
}

template <class T>
void storeShared(T& word, T value) {
  __atomic_store_n(&word, value, __ATOMIC_SEQ_CST);
}

template <class T>
T exchangeShared(T& word, T value) {
  return __atomic_exchange_n(&word, value, __ATOMIC_SEQ_CST);
}

// Leaves a word alone that is something else by then.
template <class T>
void replaceShared(T& word, T old, T value) {
  __atomic_compare_exchange_n(&word, &old, value, false, __ATOMIC_SEQ_CST, __ATOMIC_SEQ_CST);
}

}  // namespace kelo
