// A frame for a feature's test: a portrait with its faces, as the engine hands it over.
#pragma once

#include <vector>

#include "engines/face_beauty/common/feature.h"
#include "imagelib/base/exception_guard.h"
#include "imagelib/base/saturate.h"
#include "imagelib/outline/outline_record.h"
#include "testing/failing_memory.h"
#include "testing/portrait.h"

namespace kelo::testing {

// Changes the light between two columns.
inline void relight(Portrait& portrait, int percent, int left, int right) {
  const Plane pixels = plane(*portrait.rgb);
  for (int y = 0; y < pixels.height; ++y)
    for (int x = 3 * left; x < 3 * right; ++x) pixels.row(y)[x] = saturateU8(pixels.row(y)[x] * percent / 100);
}

// A crowd turned every way, faces that an edge cuts off, and very small ones.
inline std::vector<Portrait> facesOfEveryKind(float scale = 1) {
  std::vector<FacePlace> crowd;
  for (int i = 0; i < 8; ++i)
    crowd.push_back({{(50.0f + 100 * (i % 4)) * scale, (60.0f + 120 * (i / 4)) * scale}, 70 * scale, 45.0f * i});
  const auto sized = [scale](int size) { return static_cast<int>(static_cast<float>(size) * scale); };
  std::vector<Portrait> portraits;
  portraits.emplace_back(sized(400), sized(240), crowd);
  for (const FacePlace& place : {FacePlace{{5, 100}, 150}, FacePlace{{100, 195}, 150, 90}})
    portraits.emplace_back(sized(200), sized(200),
                           std::vector<FacePlace>{{place.centre * scale, place.width * scale, place.roll}});
  for (const float size : {60.0f, 12.0f}) portraits.emplace_back(64, 64, std::vector<FacePlace>{{{32, 32}, size}});
  return portraits;
}

class TestFrame {
 public:
  explicit TestFrame(Portrait& portrait) : faces(FB_MAX_FACES), image(portrait.nv21()), before(portrait.nv21()) {
    faces.resize(static_cast<size_t>(readOutlines(portrait.outlines(), faces)));
    for (size_t i = 0; i < faces.size(); ++i) {
      faces[i].box = portrait.faces().pRects[i];
      for (Pixel& point : faces[i].points) {
        point.x = std::clamp(point.x, 0, image->i32Width - 1);
        point.y = std::clamp(point.y, 0, image->i32Height - 1);
      }
    }
  }

  // As a feature gets it.
  BeautyFrame get() {
    return {.threads = threads,
            .image = *image,
            .request = {faces, settings},
            .people = people,
            .mattedPeople = people,
            .hair = hair,
            .skinColor = skinColor,
            .skinColorLab = skinColorLab,
            .findings = findings};
  }
  Status run(const BeautyFeature& feature) {
    const BeautyFrame frame = get();
    return feature.wanted(frame.request) ? feature.run(frame) : Status();
  }
  // The same levels for all faces, and nothing may go wrong.
  void retouch(const BeautyFeature& feature, const FaceBeautyParam& levels) {
    settings.faces.fill(levels);
    EXPECT_TRUE(run(feature).ok());
    EXPECT_TRUE(image.intact());
  }

  // How much the luma of a pixel has changed.
  int change(int x, int y) { return plane(*image).row(y)[x] - plane(*before).row(y)[x]; }

  // How many samples of luma and chroma have changed between two columns.
  int changes(int left, int right) {
    int count = 0;
    for (int i = 0; i < 2; ++i)
      for (int y = 0; y < plane(*image, i).height; ++y)
        for (int x = left; x < right; ++x) count += plane(*image, i).row(y)[x] != plane(*before, i).row(y)[x];
    return count;
  }

  Threads threads;
  std::vector<Face> faces;
  BeautySettings settings;
  Mask people, hair;
  const HsvSkin* skinColor = nullptr;
  const LabSkin* skinColorLab = nullptr;
  BeautyFindings findings;
  GuardedImage image, before;
};

// On faces of every kind, and where one of them has no outline.
inline void expectSafe(const BeautyFeature& feature, const FaceBeautyParam& levels) {
  for (Portrait& portrait : facesOfEveryKind()) {
    TestFrame frame(portrait);
    frame.retouch(feature, levels);
    frame.faces[0].setPoints({});
    frame.retouch(feature, levels);
  }
}

// Whichever allocation fails, the feature does without it, or says so and leaves the portrait's one face as it was. For
// tests that link `failing_memory`.
inline void expectOldPixelsWithoutMemory(const BeautyFeature& feature, const FaceBeautyParam& levels,
                                         Portrait& portrait, int step = 1) {
  const auto run = [&](TestFrame& frame) {
    frame.people = maskOf(*portrait.person);
    frame.settings.faces.fill(levels);
    return guarded([&] { return frame.run(feature); });
  };
  TestFrame complete(portrait);
  EXPECT_TRUE(run(complete).ok());  // draws the templates, too
  const int width = complete.image->i32Width, changes = complete.changes(0, width);
  EXPECT_GT(changes, 0);
  for (FailingMemory memory(step); memory.nextRound();) {
    TestFrame frame(portrait);
    const Status status = memory.during([&] { return run(frame); });
    EXPECT_TRUE(status.ok() || (memory.hasFailed() && status == Cause::kNoMemory));
    EXPECT_EQ(frame.changes(0, width), status.ok() ? changes : 0);
  }
}

}  // namespace kelo::testing
