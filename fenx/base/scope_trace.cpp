#include "fenx/base/scope_trace.h"

#include "fenx/base/runtime_library.h"
#include "imagelib/base/log.h"
#include "imagelib/base/property.h"
#include "phone/log_wrapper.h"
#include "phone/oqe.h"

namespace fenx {
namespace {

constexpr uint64_t kCameraTags = 0x400 | 0x800;  // the system's trace tags of the camera and of hardware layers

// The phone's tracer; without it scopes aren't logged either.
class FenxTrace {
 public:
  static const FenxTrace& instance() {
    static const FenxTrace trace;
    return trace;
  }

  bool loaded() const { return library_.loaded(); }
  void begin(const char* name) const { library_.function<void(const char*)>(0)(name); }
  void end() const { library_.function<void()>(1)(); }
  bool collectsCamera() const { return library_.function<uint64_t()>(2)() & kCameraTags; }

 private:
  kelo::SymbolLibrary library_ =
      kelo::openLibrary("libcutils.so", {"atrace_begin_body", "atrace_end_body", "atrace_get_enabled_tags"});
};

}  // namespace

ScopeTrace::ScopeTrace(const char* property, const char* name) : name_(name) {
  if (!*property || !kelo::intProperty(property, 0)) return;
  const FenxTrace& trace = FenxTrace::instance();
  if (!trace.loaded()) return;

  traced_ = true;
  start_ = oqe::TimeCounter::getUTime();
  inSystemTrace_ = trace.collectsCamera();
  if (inSystemTrace_) trace.begin(name_);
  __v_android_log_print(kelo::kLogInfo, "Trace", "%s scope trace...Beg", name_);
}

ScopeTrace::~ScopeTrace() {
  if (!traced_) return;
  if (inSystemTrace_) FenxTrace::instance().end();
  __v_android_log_print(kelo::kLogInfo, "Trace", "%s scope trace...End. timecost %.2f ms", name_,
                        static_cast<double>(oqe::TimeCounter::getUTime() - start_) / 1000);
}

}  // namespace fenx
