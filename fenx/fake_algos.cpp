#include "fenx/fake_algos.h"

#include <stdexcept>

#include "fenx/algo_table.h"

namespace kelo {
namespace testing {

FakeAlgos* fakeAlgos = nullptr;

int32_t FakeAlgos::call(const std::string& name) {
  calls.push_back(name);
  if (name == throws) throw std::runtime_error("thrown by " + name);
  const auto found = results.find(name);
  return found == results.end() ? kFenxOk : found->second;
}

namespace {

class FakeAlgo : public AlgoInterface {
 public:
  FakeAlgo(void* allocator, const char* name, FenxContext& context)
      : AlgoInterface(allocator, name), mContext(context) {}

  int32_t create(const KeloFenxCreateParam*) override { return call("create"); }
  int32_t init(const KeloFenxProcParam*) override { return call("init"); }
  int32_t process(KeloFenxProcParam* param) override {
    if (fakeAlgos->onProcess) fakeAlgos->onProcess(*param, mContext);
    return call("process");
  }
  int32_t deinit() override { return call("deinit"); }
  int32_t doSparseDepth(const KeloFenxSparseDepthParam&) override { return call("doSparseDepth"); }
  int32_t doPreProcess(const KeloFenxPreProcParam&) override { return call("doPreProcess"); }
  int32_t destroy() override { return call("destroy"); }
  int32_t abort() override {
    ++fakeAlgos->aborts;
    return AlgoInterface::abort();
  }

 private:
  int32_t call(const char* operation) { return fakeAlgos->call(mName + "." + operation); }

  FenxContext& mContext;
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
  static constexpr AlgoKind kTable[] = {{kKFAGtrMask, "GTRAlgo", make<kGtr>},
                                        {kKFABeautyMask, "BeautyAlgo", make<kBeauty>},
                                        {kKFABokehMask, "BokehAlgo", make<kBokeh>}};
  return kTable;
}

}  // namespace kelo
