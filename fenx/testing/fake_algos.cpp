/*
 * Gives algoTable() test doubles in place of real algorithms. The hooks of a FakeAlgo, apart from
 * onAbort, build a "name.operation" string and pass it to the global fakeAlgos, which logs it and
 * decides between an exception and a status. A test has to point fakeAlgos at its own object
 * before a hook runs, since the hooks go through that pointer.
 */
#include "fenx/testing/fake_algos.h"

#include <stdexcept>

#include "fenx/algo_table.h"

namespace kelo {
namespace testing {

FakeAlgos* fakeAlgos = nullptr;

// Logs first, so that a call that throws is in the list too. A name without an entry in results
// gets a default Status.
Status FakeAlgos::call(const std::string& name) {
  calls.push_back(name);
  if (name == throws) throw std::runtime_error("thrown by " + name);
  const auto found = results.find(name);
  return found == results.end() ? Status() : found->second;
}

namespace {

class FakeAlgo : public AlgoInterface {
 public:
  FakeAlgo(void* allocator, const char* name, FenxContext& context)
      : AlgoInterface(allocator, name, "FakeAlgo"), context_(context) {}

 private:
  Status onCreate(const KeloFenxCreateParam*) override { return call("create"); }
  Status onInit(const KeloFenxProcParam*) override { return call("init"); }
  Status onProcess(KeloFenxProcParam* param) override {
    // Runs before the logging, so calls doesn't hold this "process" entry yet when the test's
    // function looks.
    if (fakeAlgos->onProcess) fakeAlgos->onProcess(*param, context_);
    return call("process");
  }
  void onDeinit() override { (void)call("deinit"); }
  Status onSparseDepth(const KeloFenxSparseDepthParam&) override { return call("doSparseDepth"); }
  Status onPreProcess(const KeloFenxPreProcParam&) override { return call("doPreProcess"); }
  void onDestroy() override { (void)call("destroy"); }
  // Counted in an atomic and kept out of calls, a plain vector that two threads couldn't append to
  // at once.
  void onAbort() override { ++fakeAlgos->aborts; }

  Status call(const char* operation) { return fakeAlgos->call(name_ + "." + operation); }

  FenxContext& context_;
};

template <const char* kName>
std::unique_ptr<AlgoInterface> make(void* allocator, FenxContext& context) {
  return std::make_unique<FakeAlgo>(allocator, kName, context);
}

constexpr char kGtr[] = "fenx_gtr";
constexpr char kBeauty[] = "fenx_beauty";
constexpr char kBokeh[] = "fenx_bokeh";

}  // namespace
}  // namespace testing

std::span<const AlgoKind> algoTable() {
  using namespace testing;
  constexpr auto always = [](const KeloFenxProcParam&, const Vision&) { return true; };
  // Static, because the returned span points into it after the function has ended.
  static constexpr AlgoKind kTable[] = {{kKFAGtrMask, ReadsOriginal::kNever, always, make<kGtr>},
                                        {kKFABeautyMask, ReadsOriginal::kNever, always, make<kBeauty>},
                                        {kKFABokehMask, ReadsOriginal::kAfterOthers, always, make<kBokeh>}};
  return kTable;
}

}  // namespace kelo
