/*
 * Runs the eye detector over a frame's faces unless that is already done. The detector's status
 * goes back to the caller unchanged; logging only adds to it.
 */
#include "fenx/base/eye_search.h"

#include <algorithm>

#include "engines/face_lrot/eye_regions.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "kelo/face_lrot.h"

namespace kelo {

Status searchEyes(const VImage& image, std::span<Face> faces, Threads threads) {
  // The minimum keeps first() within a shorter list. With no faces all_of is true, so an empty
  // list returns success without a search.
  if (std::ranges::all_of(faces.first(std::min<size_t>(faces.size(), LROT_MAX_FACES)), &Face::eyesSearched)) return {};
  const fenx::ScopeTrace trace(fenx::kTraceKey, "int FenxFOT::process(const VImageF &, FenxFaceInfo &)");
  const Status status = findEyeRegions(image, faces, threads);
  if (status == Cause::kUnsupported)
    FENX_LOG(Error, "ozkflrotLoadEngine failed!");
  else if (!status.ok())
    FENX_LOG(Error, "ozkflrotDetectLocalRegion failed! ret=%d", fenxResultOf(status));
  return status;
}

}  // namespace kelo
