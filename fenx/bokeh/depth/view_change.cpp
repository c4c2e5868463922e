#include "fenx/bokeh/depth/view_change.h"

#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"

namespace kelo {

ViewChange::~ViewChange() {
  if (!view_) return;
  functions_.unInit(view_);
  functions_.destroy(view_);
}

Status ViewChange::outcome(int32_t code, const char* function, const char* key) const {
  if (code != 0 && key)
    FENX_LOG(Error, "%s%s(%s) failed ret %d", functions_.prefix, function, key, code);
  else if (code != 0)
    FENX_LOG(Error, "%s%s failed ret %d", functions_.prefix, function, code);
  return Status::ofLibrary(code);
}

Status ViewChange::set(void* view, const Setting& setting) const {
  return outcome(functions_.setParam(view, setting.value, setting.key), "SetParam", setting.name);
}

Status ViewChange::init(const Setting& first, const DualCamRectifyInitParam& param) {
  void* view = functions_.create();
  if (!view) {
    FENX_LOG(Error, "%sCreate failed", functions_.prefix);
    return Cause::kFailed;
  }
  Status status = set(view, first);
  if (status.ok()) status = outcome(functions_.init(view, &param), "Init");
  if (status.ok())
    view_ = view;
  else
    functions_.destroy(view);
  return status;
}

Status ViewChange::run(std::span<const Setting> settings) {
  for (const Setting& setting : settings) KELO_RETURN_IF_ERROR(set(view_, setting));
  return outcome(functions_.process(view_), "Process");
}

Status ViewChange::get(uint32_t key, const char* name, void* value) const {
  return outcome(functions_.getParam(view_, value, key), "GetParam", name);
}

Status ViewChange::get(uint32_t key, const char* name, const VImageF& image) const {
  VImage record = VImageF2VImage(image);
  return get(key, name, &record);
}

}  // namespace kelo
