/*
 * Runs the local rotation engine on the faces of a frame and turns its findings into lists for the
 * makeup engine. process() checks the outlines, hands them to a freshly loaded engine and copies
 * what it finds into the fixed-size records of FenxFaceInfo. allocFOTBuffer() later packs these
 * records into one block of memory for each kind of region, and freeFOTBuffer() gives the blocks
 * back. silkwormGlassNum links the two halves: it is 0 unless detection succeeded, and then no
 * block is allocated.
 */
#include "fenx/vision/fot.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "engines/face_lrot/copy_list.h"
#include "fenx/base/image_buffer.h"
#include "fenx/base/image_descriptor.h"
#include "fenx/base/log.h"
#include "fenx/base/scope_trace.h"
#include "kelo/face_lrot.h"

namespace kelo {
namespace {

constexpr int32_t kEnginePoints = 103;

struct Unload {
  void operator()(LROT_ENGINE* engine) const { ozkflrotUnloadEngine(engine); }
};

// A negative faceNum gives an empty span, and one above kMaxFaces is cut to it.
std::span<const FaceEntry> facesOf(const FenxFaceInfo& info) {
  return {info.faces.data(), static_cast<size_t>(std::clamp(info.faceNum, 0, kMaxFaces))};
}

bool hasLandmarks(const FaceEntry& face) {
  const int32_t count = face.keyPartPointNum[0];
  return face.keyPoints && (count == 95 || count == kEnginePoints || count == 127);
}

EyeRegions eyeRegions(int32_t faceID, const int32_t* labels, int32_t labelNum, const int32_t* points, int32_t pointNum,
                      const float* confidences, int32_t confidenceNum) {
  EyeRegions regions = {.faceID = faceID};
  regions.labelNum = copyList<int32_t>(labels, labelNum, regions.label);
  // The engine gives points as a flat run of x and y, so they are copied as int32_t and counted in
  // pairs. With room for 24 points, 30 points offer 60 numbers, 48 fit, and pointNum becomes 24.
  const std::span<int32_t> coordinates(&regions.points[0].x, 2 * regions.points.size());
  regions.pointNum = copyList<int32_t>(points, 2 * pointNum, coordinates) / 2;
  regions.confidenceNum = copyList<float>(confidences, confidenceNum, regions.confidences);
  return regions;
}

// Needs at least one face, as it reads faces[0] and the widest record. The memory has to hold the
// full arrays of that many records.
FOTBuffer listOf(std::span<const EyeRegions> faces, void* memory) {
  const auto most = [&](int32_t EyeRegions::*count, size_t room) {
    const EyeRegions& widest = *std::ranges::max_element(faces, {}, count);
    return std::clamp<int32_t>(widest.*count, 0, static_cast<int32_t>(room));
  };
  FOTBuffer list = {.faceNum = static_cast<int32_t>(faces.size()),
                    .labelNum = most(&EyeRegions::labelNum, faces[0].label.size()),
                    .pointNum = most(&EyeRegions::pointNum, faces[0].points.size()),
                    .confidenceNum = most(&EyeRegions::confidenceNum, faces[0].confidences.size())};
  list.points = static_cast<KeyPoint*>(memory);
  // The three arrays share one block, and their starts are reckoned from the full room of a
  // record, not from the widest count. For 5 faces with room for 24 points, confidences begin
  // after 120 points even if no face has more than 10.
  list.confidences = reinterpret_cast<float*>(list.points + faces.size() * faces[0].points.size());
  list.labels = reinterpret_cast<int32_t*>(list.confidences + faces.size() * faces[0].confidences.size());

  const auto append = [](const auto& values, int32_t count, int32_t width, auto* target) {
    copyList(values.data(), count, std::span(target, static_cast<size_t>(width)));
  };
  for (size_t i = 0; i < faces.size(); ++i) {
    // Within an array the step is the widest count: at 10 points a face, the second face starts at
    // points[10].
    append(faces[i].points, faces[i].pointNum, list.pointNum, list.points + i * list.pointNum);
    append(faces[i].confidences, faces[i].confidenceNum, list.confidenceNum, list.confidences + i * list.confidenceNum);
    append(faces[i].label, faces[i].labelNum, list.labelNum, list.labels + i * list.labelNum);
  }
  return list;
}

}  // namespace

int32_t FenxFOT::process(const VImageF& image, FenxFaceInfo& info) {
  fenx::ScopeTrace trace;
  // Reset before the checks, so that an early return leaves no count from a former frame.
  info.silkwormGlassNum = 0;
  const std::span<const FaceEntry> all = facesOf(info);
  // Looks at all faces, also those beyond LROT_MAX_FACES, so a bad outline in the seventh refuses
  // the whole frame.
  if (all.empty() || !std::ranges::all_of(all, hasLandmarks)) {
    FENX_LOG(Error, "faceInfo.faceNum <= 0 || !outlineValid");
    return kFenxBadArgument;
  }
  // Unloaded on whichever path leaves the function, and thus after the findings have been copied
  // out below.
  const std::unique_ptr<LROT_ENGINE, Unload> engine(ozkflrotLoadEngine());
  if (!engine) {
    FENX_LOG(Error, "ozkflrotLoadEngine failed!");
    return kFenxFailed;
  }

  const std::span<const FaceEntry> faces = all.first(std::min<size_t>(all.size(), LROT_MAX_FACES));
  // The shorter outline is the beginning of the longer ones.
  int32_t pointNum = kEnginePoints;
  // VOUTLINES has one point count for all faces, so the shortest outline sets it: 127 and 95
  // points give 95, while 127 alone gives 103.
  for (const FaceEntry& face : faces) pointNum = std::min(pointNum, face.keyPartPointNum[0]);
  std::vector<KeyPoint> points;
  for (const FaceEntry& face : faces) points.insert(points.end(), face.keyPoints, face.keyPoints + pointNum);
  // Borrows the vector's memory, so points must stay unchanged until the engine is done.
  const VOUTLINES outlines = {
      .pptOutlines = &points[0].x, .iOutlineNumOneFace = pointNum, .iFacesNum = static_cast<int32_t>(faces.size())};
  const VImage picture = VImageF2VImage(image);
  LROT_FACE_RESULT* found[LROT_MAX_FACES] = {};
  const int32_t result = ozkflrotDetectLocalRegion(engine.get(), &picture, &outlines, nullptr, found);
  if (result != 0) {
    FENX_LOG(Error, "ozkflrotDetectLocalRegion failed! ret=%d", result);
    return result;
  }

  info.silkwormGlassNum = outlines.iFacesNum;
  for (int i = 0; i < outlines.iFacesNum; ++i) {
    // A face the engine left null gets a record with its faceID and no findings, which keeps index
    // i the same in faces, silkworm and glass.
    const LROT_FACE_RESULT face = found[i] ? *found[i] : LROT_FACE_RESULT{};
    info.silkworm[i] = eyeRegions(faces[i].faceID, face.pSilkwormLabels, face.iSilkwormLabelNum, face.pSilkwormPoints,
                                  face.iSilkwormPointNum, face.pSilkwormConfidences, face.iSilkwormConfidenceNum);
    info.glass[i] = eyeRegions(faces[i].faceID, face.pGlassLabels, face.iGlassLabelNum, face.pGlassPoints,
                               face.iGlassPointNum, face.pGlassConfidences, face.iGlassConfidenceNum);
  }
  return kFenxOk;
}

int32_t allocFOTBuffer(oqe::MemAlloctor* allocator, const FenxFaceInfo& faces, FOTBuffer& silkworm, FOTBuffer& glass) {
  // Both are emptied before the first allocation, so that freeFOTBuffer() can run after a failure
  // at either one. Old blocks aren't freed here; the caller has to do that first.
  silkworm = glass = {};
  const size_t count = std::clamp(faces.silkwormGlassNum, 0, kMaxFaces);
  if (count == 0) return kFenxOk;
  constexpr size_t kFaceBytes =
      sizeof(EyeRegions::points) + sizeof(EyeRegions::confidences) + sizeof(EyeRegions::label);
  for (const auto& [list, regions] : {std::pair{&silkworm, &faces.silkworm}, {&glass, &faces.glass}}) {
    void* memory = fenxAlloc(allocator, count * kFaceBytes);
    if (!memory) {
      FENX_LOG(Error, "Out of memory");
      // If the second allocation fails, this gives back the first.
      freeFOTBuffer(allocator, silkworm, glass);
      return kFenxOutOfMemory;
    }
    *list = listOf({regions->data(), count}, memory);
  }
  return kFenxOk;
}

void freeFOTBuffer(oqe::MemAlloctor* allocator, FOTBuffer& silkworm, FOTBuffer& glass) {
  for (FOTBuffer* list : {&silkworm, &glass}) {
    // points is the start of the block, so this frees confidences and labels with it. The list is
    // emptied afterwards, and a second call does nothing.
    if (list->points) fenxFree(allocator, list->points);
    *list = {};
  }
}

}  // namespace kelo
