#include "engines/face_lrot/eye_regions.h"

#include <algorithm>
#include <memory>

#include "imagelib/outline/outline_record.h"
#include "kelo/face_lrot.h"

namespace kelo {
namespace {

struct Unload {
  void operator()(LROT_ENGINE* engine) const { ozkflrotUnloadEngine(engine); }
};

template <class T, int kMost>
void take(const T* values, int32_t count, List<T, kMost>& list) {
  list.assign({values, values && count > 0 ? static_cast<size_t>(count) : 0});
}

EyeRegions regionsOf(const int32_t* labels, int32_t labelNum, const int32_t* points, int32_t pointNum,
                     const float* confidences, int32_t confidenceNum) {
  EyeRegions regions;
  take(labels, labelNum, regions.labels);
  take(reinterpret_cast<const OutlinePoint*>(points), pointNum, regions.points);
  take(confidences, confidenceNum, regions.confidences);
  return regions;
}

}  // namespace

Status findEyeRegions(const VImage& image, std::span<Face> faces) {
  faces = faces.first(std::min<size_t>(faces.size(), LROT_MAX_FACES));
  if (faces.empty()) return {};
  if (!std::ranges::all_of(faces, &Face::hasOutline)) return Cause::kNoPixels;
  const std::unique_ptr<LROT_ENGINE, Unload> engine(ozkflrotLoadEngine());
  if (!engine) return Cause::kUnsupported;

  const OutlineRecord outlines(faces);
  LROT_FACE_RESULT* found[LROT_MAX_FACES] = {};
  const Status status = Status::ofLibrary(ozkflrotDetectLocalRegion(engine.get(), &image, &*outlines, nullptr, found));
  KELO_RETURN_IF_ERROR(status);
  for (size_t i = 0; i < faces.size(); ++i) {
    const LROT_FACE_RESULT face = found[i] ? *found[i] : LROT_FACE_RESULT{};
    faces[i].folds = regionsOf(face.pSilkwormLabels, face.iSilkwormLabelNum, face.pSilkwormPoints,
                               face.iSilkwormPointNum, face.pSilkwormConfidences, face.iSilkwormConfidenceNum);
    faces[i].glasses = regionsOf(face.pGlassLabels, face.iGlassLabelNum, face.pGlassPoints, face.iGlassPointNum,
                                 face.pGlassConfidences, face.iGlassConfidenceNum);
    faces[i].eyesSearched = true;
  }
  return {};
}

}  // namespace kelo
