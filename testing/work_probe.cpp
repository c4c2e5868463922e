/*
 * Measures steps of a program by three means that meet in one Records object. begin() and end()
 * move the clock from step to step, a ticker thread interrupts the watched thread to sample its
 * stack, and the replaced allocation functions at the end book large blocks to whoever asked for
 * them. steps() then divides each step's fastest time by its samples. The signal handler takes no
 * lock and touches only atomics, while the memory books are shared by all threads under
 * Records::lock.
 */
#include "testing/work_probe.h"

#include <dlfcn.h>
#include <execinfo.h>
#include <link.h>
#include <malloc.h>
#include <pthread.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <csignal>
#include <cstdlib>
#include <limits>
#include <map>
#include <mutex>
#include <span>
#include <string_view>
#include <thread>
#include <utility>

#include "kelo/api.h"

namespace kelo::testing {
namespace {

using Clock = std::chrono::steady_clock;

constexpr size_t kSmallestBlock = 4096;  // smaller ones don't matter beside a frame

// Goes by the path of the loaded object that holds the code. What matches no name, the C library
// included, counts as own code.
Worker ownerOf(void* code) {
  dl_find_object object;
  if (_dl_find_object(code, &object) != 0) return kGraphicsDriver;  // a shader, compiled into memory
  const std::string_view path = object.dlfo_link_map->l_name;
  const auto isOneOf = [&](auto... names) { return ((path.find(names) != path.npos) || ...); };
  if (isOneOf("libEGL", "libGL", "gallium", "_dri.so", "libLLVM")) return kGraphicsDriver;
  if (isOneOf("libkelo", "libzapt", "libozk_ct_lut")) return kStandIns;
  return isOneOf("libpng", "libz.so") ? kLibPng : kOwnCode;
}

// For whom the calling thread works. Signal handlers may ask, too.
Worker currentWorker() {
  void* calls[64];
  const int count = backtrace(calls, static_cast<int>(std::size(calls)));
  Worker worker = kOwnCode;
  for (int i = 0; i < count; ++i) worker = std::max(worker, ownerOf(calls[i]));
  return worker;
}

struct StepRecord {
  std::string name;
  // milliseconds adds up within one round; fastest keeps the least of these sums over the rounds.
  double milliseconds = 0, fastest = std::numeric_limits<double>::max();
  std::array<std::atomic<int>, kWorkers> samples = {};
  int64_t ownBytes = 0, bytes = 0;
};

struct Block {
  Worker worker;
  int64_t size;
};

struct Records {
  std::array<StepRecord, 100> steps;  // the first lies around the others
  int count = 1;
  // A stack of the steps to return to, innermost last.
  std::vector<int> outerSteps;
  Clock::time_point begun;
  // isInRound switches samples and peaks. countsMemory stays on from the first round, so that
  // blocks which come or go between rounds are still booked.
  std::atomic<bool> isInRound = false, countsMemory = false;
  std::atomic<int> current = 0;

  std::mutex lock;  // of what follows
  std::map<void*, Block> blocks;
  std::array<int64_t, kWorkers> held = {};

  // The caller holds the lock. The driver's memory is booked in held but enters neither peak.
  void keepPeak() {
    if (!isInRound) return;
    StepRecord& step = steps[current];
    const int64_t own = held[kOwnCode] + held[kLibPng];
    step.ownBytes = std::max(step.ownBytes, own);
    step.bytes = std::max(step.bytes, own + held[kStandIns]);
  }

  // Charges the time since the last move to the step being left. An outer step of 5 ms, an inner
  // one of 3 and 2 more outside give the outer 7 and the inner 3.
  void moveTo(int step) {
    const Clock::time_point now = Clock::now();
    steps[current].milliseconds += std::chrono::duration<double, std::milli>(now - begun).count();
    begun = now;
    // Under the lock, so an allocation in another thread finds one step throughout. The new step's
    // peak starts with what is already held.
    const std::lock_guard guard(lock);
    current = step;
    keepPeak();
  }
};

// Null while there is no probe; the allocation functions then just pass blocks through.
std::atomic<Records*> records;
std::jthread ticker;

void sample(int) {
  // The signal may arrive between a failed call and the reading of its errno, so the old value is
  // put back.
  const int error = errno;
  if (Records* all = records; all && all->isInRound) ++all->steps[all->current].samples[currentWorker()];
  errno = error;
}

void* counted(void* block, size_t size) {
  Records* const all = records;
  // Small sizes must leave before the lock: the map's own nodes are allocated below while it is
  // held, and come through here again.
  if (!all || !all->countsMemory || !block || size < kSmallestBlock) return block;
  const Worker worker = currentWorker();
  const std::lock_guard guard(all->lock);
  all->blocks[block] = {worker, static_cast<int64_t>(size)};
  all->held[worker] += static_cast<int64_t>(size);
  all->keepPeak();
  return block;
}

void forget(void* block) {
  Records* const all = records;
  // The usable size is at least the requested one, so no booked block is skipped. Erasing a map
  // node comes back here under the lock and must leave at this line.
  if (!all || !block || malloc_usable_size(block) < kSmallestBlock) return;
  const std::lock_guard guard(all->lock);
  const auto found = all->blocks.find(block);
  // Blocks from before the first round were never booked.
  if (found == all->blocks.end()) return;
  all->held[found->second.worker] -= found->second.size;
  all->blocks.erase(found);
}

}  // namespace

// The first walk of the stack may load a library and allocate, which must not happen inside a
// signal handler.
WorkProbe::WorkProbe() {
  (void)currentWorker();  // loads what it needs
  records = new Records;
  // Must precede the ticker, because an unhandled SIGPROF ends the process.
  std::signal(SIGPROF, sample);
  // pthread_self() is evaluated in the constructing thread, so that is the one watched. Ticks
  // follow real time, and waiting is sampled too.
  ticker = std::jthread([watched = pthread_self()](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      std::this_thread::sleep_for(std::chrono::microseconds(500));
      pthread_kill(watched, SIGPROF);
    }
  });
}

WorkProbe::~WorkProbe() {
  // Asks the ticker to stop and joins it, so no signal is sent after this line.
  ticker = {};
  std::signal(SIGPROF, SIG_IGN);
  // Null is stored first, so that the frees during the deletion no longer reach these records.
  delete records.exchange(nullptr);
}

void WorkProbe::beginRound() {
  Records& all = *records;
  all.begun = Clock::now();
  all.isInRound = all.countsMemory = true;
}

void WorkProbe::endRound() {
  Records& all = *records;
  // Before isInRound goes off, as the last stretch of time and the peak still belong to the round.
  all.moveTo(0);
  all.isInRound = false;
  // A time of 0 means that the step didn't run in this round, and its fastest stays as it was.
  for (StepRecord& step : all.steps)
    if (const double time = std::exchange(step.milliseconds, 0); time > 0) step.fastest = std::min(step.fastest, time);
}

void WorkProbe::begin(const std::string& name) {
  Records& all = *records;
  const auto end = all.steps.begin() + all.count;
  const auto step = std::find_if(all.steps.begin(), end, [&](const StepRecord& known) { return known.name == name; });
  // Reached only if all 100 places are taken and the name is new; otherwise the search stops at
  // the free place at end.
  if (step == all.steps.end()) std::abort();
  if (step == end) all.steps[all.count++].name = name;
  all.outerSteps.push_back(all.current);
  all.moveTo(static_cast<int>(step - all.steps.begin()));
}

// Needs a begin() that is still open.
void WorkProbe::end() {
  Records& all = *records;
  const int outer = all.outerSteps.back();
  all.outerSteps.pop_back();
  all.moveTo(outer);
}

// For use after a finished round: until then a step's fastest is still the greatest double.
std::vector<WorkStep> WorkProbe::steps() const {
  const Records& all = *records;
  std::vector<WorkStep> steps;
  for (const StepRecord& record : std::span(all.steps).first(static_cast<size_t>(all.count))) {
    WorkStep step = {record.name, {}, record.ownBytes, record.bytes};
    int samples = 0;
    for (const auto& count : record.samples) samples += count;
    // Samples come from all rounds, the time from the fastest: 8 ms with 30 of 40 samples in own
    // code and 10 in the driver gives 6 and 2.
    for (int worker = 0; worker < kWorkers; ++worker)
      step.milliseconds[worker] = samples ? record.fastest * record.samples[worker] / samples : 0;
    // A step too short to be sampled goes to own code whole.
    if (!samples) step.milliseconds[kOwnCode] = record.fastest;
    steps.push_back(step);
  }
  return steps;
}

int64_t WorkProbe::ownBytes() const {
  Records& all = *records;
  const std::lock_guard guard(all.lock);
  // Without libpng's share, unlike ownBytes in a WorkStep.
  return all.held[kOwnCode];
}

}  // namespace kelo::testing

using kelo::testing::counted;
using kelo::testing::forget;

// These take the places of the C library's, in the whole process.
extern "C" {
// glibc's own entry points; calling malloc from its replacement would never end.
void* __libc_malloc(size_t size);
void* __libc_calloc(size_t count, size_t size);
void* __libc_realloc(void* block, size_t size);
void* __libc_memalign(size_t alignment, size_t size);
void __libc_free(void* block);

KELO_EXPORT void* malloc(size_t size) { return counted(__libc_malloc(size), size); }
// If the product overflows, the allocation itself fails, and counted() returns at the null block.
KELO_EXPORT void* calloc(size_t count, size_t size) { return counted(__libc_calloc(count, size), count * size); }
KELO_EXPORT void* realloc(void* block, size_t size) {
  // Must come first: once the old block is released, another thread may get its address and book
  // it.
  forget(block);
  return counted(__libc_realloc(block, size), size);
}
KELO_EXPORT void* memalign(size_t alignment, size_t size) { return counted(__libc_memalign(alignment, size), size); }
// Through memalign, which does the counting, so the block is booked once.
KELO_EXPORT void* aligned_alloc(size_t alignment, size_t size) { return memalign(alignment, size); }
KELO_EXPORT int posix_memalign(void** block, size_t alignment, size_t size) {
  *block = memalign(alignment, size);
  return *block ? 0 : ENOMEM;
}
KELO_EXPORT void free(void* block) {
  // While the block is still alive, since its usable size is read.
  forget(block);
  __libc_free(block);
}

// The driver registers each shader that it compiles. From then on walking the stack takes a lock, which a signal may
// have interrupted. Without them a walk ends in a shader, and that is enough.
KELO_EXPORT void __register_frame(void*) {}
KELO_EXPORT void __deregister_frame(void*) {}
}
