/*
 * These tests lay a light map over a drawn portrait and read single samples of it. The first makes
 * maps at two zooms and then with one landmark moved away, and holds the weights against the mask;
 * the second lets memory allocation fail once and then asks for the map again.
 */
#include "engines/skin_color/lab/light_map.h"

#include <cjson/cJSON.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "engines/skin_color/testing/faces.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {
namespace {

TEST(LightMap, keepsToTheMaskAndToRealFaces) {
  testing::Portrait portrait(300, 320);
  std::vector<Face> faces = testing::facesOf(portrait);
  LabSkin skin;
  const auto mapFor = [&](float zoom) {
    skin.zooms.fill(zoom);
    SkinLightMap map;
    EXPECT_TRUE(makeLightMap(nullptr, skin, faces, 300, 320, *portrait.skin, map).ok());
    return map;
  };
  const SkinLightMap map = mapFor(1), half = mapFor(0.5f);
  const Pixel nose = faces[0].points[kNoseTip];
  EXPECT_EQ(plane(*map.weight).row(nose.y)[nose.x], 255);
  // Half the zoom leaves half of 255, which is 127.5 and is cut to 127.
  EXPECT_EQ(plane(*half.weight).row(nose.y)[nose.x], 127);
  EXPECT_GT(plane(*map.light).row(nose.y)[nose.x], 130);
  for (int y = 0; y < 320; ++y)
    for (int x = 0; x < 300; ++x) ASSERT_LE(plane(*map.weight).row(y)[x], plane(*portrait.skin).row(y)[x]);

  faces[0].points[kInnerEyeCorners[0]] = {0, 0};  // an eye outside of the face
  const SkinLightMap none = mapFor(1);
  EXPECT_EQ(plane(*none.weight).row(nose.y)[nose.x], 0);
}

TEST(LightMap, isThereAgainAfterAPhotoWithoutMemory) {
  testing::Portrait portrait(300, 320);
  const std::vector<Face> faces = testing::facesOf(portrait);
  SkinLightMap map;
  const auto make = [&] { return makeLightMap(nullptr, LabSkin(), faces, 300, 320, *portrait.skin, map); };
  // These hooks are global to the process, so they are put back before the next call. Only that
  // call's result counts, not that of the failing one.
  cJSON_Hooks noMemory = {[](size_t) -> void* { return nullptr; }, std::free};
  cJSON_InitHooks(&noMemory);
  (void)guarded(make);
  cJSON_InitHooks(nullptr);
  EXPECT_TRUE(make().ok());
  EXPECT_NE(map.light->pu8Data, nullptr);
}

}  // namespace
}  // namespace kelo
