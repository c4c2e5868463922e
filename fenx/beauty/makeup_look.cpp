#include "fenx/beauty/makeup_look.h"

#include <bit>

#include "engines/face_makeup/templates/template_file.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"

namespace kelo {

Status MakeupLook::read(const KeloFenxMakeupTemplate& files) {
  const auto paths = std::bit_cast<std::array<const char*, kFiles>>(files);
  for (size_t i = 0; i < kFiles; ++i) {
    const FileState state(paths[i]);
    if (state == states_[i]) continue;
    ++edition_;
    sets_[i] = {};
    states_[i] = {};
    if (!state.path.empty()) {
      const Status status = readTemplateFile(paths[i], sets_[i]);
      if (status == Cause::kNoMemory) return status;  // it may be there for the next frame
      if (!status.ok()) FENX_LOG(Error, "beautyCreateMakeupTemplateFromFmd ret=%d", fenxResultOf(status));
    }
    states_[i] = state;
  }
  return {};
}

}  // namespace kelo
