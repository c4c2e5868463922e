/*
 * Keeps the templates of a look in memory, one set for each file, and reads a file again only when
 * its state differs from the one remembered. edition_ grows whenever the sets change, which lets
 * an engine that holds copies see that they are out of date. The check for idle levels looks at
 * the sets as they are, so it belongs after read.
 */
#include "fenx/beauty/makeup_look.h"

#include <algorithm>
#include <bit>
#include <span>
#include <utility>

#include "engines/face_makeup/templates/template_file.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"

namespace kelo {
namespace {

// What each kind of makeup is made of.
constexpr std::array<std::array<int32_t, 4>, MakeupLook::kFiles> kTypes = {
    {{kMakeup3DLightLip, kMakeup3DLightPBRLip},
     {kMakeup3DLightFaceWhole, kMakeup3DLightEye, kMakeup3DLightPBRFaceWhole, kMakeup3DLightPBREye},
     {kMakeupBling},
     {kMakeupIris, kMakeupIrisClip},
     {kMakeupEyelight, kMakeupEyelightClip},
     {kMakeupFaceshadow},
     {kMakeupEyelash},
     {kMakeupLipColor},
     {kMakeup3DEyelash},
     {kMakeupEyeline},
     {kMakeup3DWarp},
     {kMakeupBlush},
     {kMakeupEyeshadow},
     {kMakeupEyebrow}}};

}  // namespace

Status MakeupLook::read(const KeloFenxMakeupTemplate& files) {
  // Takes the struct as an array, so its members must be just these pointers, in the order of
  // kTypes and kMakeupNames.
  const auto paths = std::bit_cast<std::array<const char*, kFiles>>(files);
  for (size_t i = 0; i < kFiles; ++i) {
    const FileState state(paths[i]);
    if (state == states_[i]) continue;
    sets_[i] = {};
    // The old state goes before the new file is read, so a failure leaves it empty and the file is
    // tried again. A changed file raises the edition twice, from 5 to 7. One that has become
    // unreadable raises it once, and further failed tries not at all.
    if (std::exchange(states_[i], {}) != FileState()) ++edition_;
    if (state.path.empty()) continue;
    // What can't be read now may be there for the next frame.
    const Status status = readTemplateFile(paths[i], sets_[i]);
    if (status == Cause::kNoMemory) return status;
    if (!status.ok()) {
      FENX_LOG(Error, "beautyCreateMakeupTemplateFromFmd ret=%d", fenxResultOf(status));
      continue;
    }
    states_[i] = state;
    ++edition_;
  }
  return {};
}

// Engines take a template for what it is, whichever file it comes in.
bool MakeupLook::has(size_t kind) const {
  const auto isOfKind = [&](const MakeupTemplate& made) { return std::ranges::count(kTypes[kind], made.iType) > 0; };
  return std::ranges::any_of(sets_,
                             [&](const TemplateSet& set) { return std::ranges::any_of(set.templates(), isOfKind); });
}

void MakeupLook::logIdleLevels(const KeloFenxBeautyParams& settings) const {
  const std::span faces(settings.makeup,
                        static_cast<size_t>(std::clamp<int32_t>(settings.makeupNum, 0, kFenxBeautyFaces)));
  const auto paths = std::bit_cast<std::array<const char*, kFiles>>(settings.makeupTemplate);
  for (size_t kind = 0; kind < kFiles; ++kind) {
    const auto asksForIt = [kind](const KeloFenxMakeup& face) {
      // The levels of a face are read by index too, so they must lie in the order of kMakeupNames.
      return std::bit_cast<std::array<int32_t, std::size(kMakeupNames)>>(face)[kind] > 0;
    };
    if (std::ranges::none_of(faces, asksForIt) || has(kind)) continue;
    if (const char* path = paths[kind]; path && *path)
      FENX_LOG(Warning, "%s changes nothing: %s has no template for it", kMakeupNames[kind], path);
    else
      FENX_LOG(Warning, "%s changes nothing: it has no template", kMakeupNames[kind]);
  }
}

}  // namespace kelo
