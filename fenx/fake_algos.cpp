/*
 * Stands in for the real algorithm objects in tests: algoTable() lists three fakes, whose calls
 * are noted in fakeAlgos and answered with the results a test has put there.
 */
#include "fenx/fake_algos.h"

#include <stdexcept>

#include "fenx/algo_table.h"

namespace kelo {
namespace testing {

// Has to point to a record before a fake's first operation and until its last.
FakeAlgos* fakeAlgos = nullptr;

Status FakeAlgos::call(const std::string& name) {
  // Noted first, so that a call which throws is in the list too. A name without an entry in
  // results succeeds.
  calls.push_back(name);
  if (name == throws) throw std::runtime_error("thrown by " + name);
  const auto found = results.find(name);
  return found == results.end() ? Status() : found->second;
}

namespace {

class FakeAlgo : public AlgoInterface {
 public:
  FakeAlgo(void* allocator, const char* name, FenxContext& context)
      : AlgoInterface(allocator, name), mContext(context) {}

  Status create(const KeloFenxCreateParam*) override { return call("create"); }
  Status init(const KeloFenxProcParam*) override { return call("init"); }
  Status process(KeloFenxProcParam* param) override {
    if (fakeAlgos->onProcess) fakeAlgos->onProcess(*param, mContext);
    return call("process");
  }
  Status deinit() override { return call("deinit"); }
  Status doSparseDepth(const KeloFenxSparseDepthParam&) override { return call("doSparseDepth"); }
  Status doPreProcess(const KeloFenxPreProcParam&) override { return call("doPreProcess"); }
  Status destroy() override { return call("destroy"); }
  // Goes past call(), so it is in no list of calls, and neither results nor throws can change its
  // outcome.
  Status abort() override {
    ++fakeAlgos->aborts;
    return {};
  }

 private:
  Status call(const char* operation) { return fakeAlgos->call(mName + "." + operation); }

  FenxContext& mContext;
};

// The name is a template argument, so that the table can hold a plain function for each fake.
template <const char* kName>
std::unique_ptr<AlgoInterface> make(void* allocator, FenxContext& context) {
  return std::make_unique<FakeAlgo>(allocator, kName, context);
}

constexpr char kGtr[] = "fenx_gtr";
constexpr char kBeauty[] = "fenx_beauty";
constexpr char kBokeh[] = "fenx_bokeh";

}  // namespace
}  // namespace testing

// The order of the rows is the order in which FenxAlgo creates the objects and runs them on a
// frame.
std::span<const AlgoKind> algoTable() {
  using namespace testing;
  static constexpr AlgoKind kTable[] = {{kKFAGtrMask, "GTRAlgo", false, make<kGtr>},
                                        {kKFABeautyMask, "BeautyAlgo", false, make<kBeauty>},
                                        {kKFABokehMask, "BokehAlgo", true, make<kBokeh>}};
  return kTable;
}

}  // namespace kelo
