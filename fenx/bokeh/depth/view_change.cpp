#include "fenx/bokeh/depth/view_change.h"

#include "fenx/base/log.h"

namespace kelo {

Status ViewChange::outcome(int32_t code, const char* function, const char* key) const {
  if (code != 0 && key)
    FENX_LOG(Error, "%s%s(%s) failed ret %d", functions_.prefix, function, key, code);
  else if (code != 0)
    FENX_LOG(Error, "%s%s failed ret %d", functions_.prefix, function, code);
  return Status::ofLibrary(code);
}

Status ViewChange::set(const Setting& setting) const {
  return outcome(functions_.setParam(view_, setting.value, setting.key), "SetParam", setting.name);
}

Status ViewChange::init(const Setting& first, const DualCamRectifyInitParam& param) {
  view_ = LibraryHandle(functions_.create(), functions_.unInit, functions_.destroy);
  if (!view_) {
    FENX_LOG(Error, "%s", functions_.createFailure);
    return Cause::kFailed;
  }
  KELO_RETURN_IF_ERROR(set(first));
  return view_.started(outcome(functions_.init(view_, &param), "Init"));
}

Status ViewChange::run(std::span<const Setting> settings) {
  for (const Setting& setting : settings) KELO_RETURN_IF_ERROR(set(setting));
  return outcome(functions_.process(view_), "Process");
}

Status ViewChange::get(uint32_t key, const char* name, void* value) const {
  return outcome(functions_.getParam(view_, value, key), "GetParam", name);
}

Status ViewChange::get(uint32_t key, const char* name, const VImage& image) const {
  VImage record = image;
  return get(key, name, &record);
}

}  // namespace kelo
