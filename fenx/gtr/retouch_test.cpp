// What the settings that reach the phone's retouch library do to a drawn face.
#include <gmock/gmock.h>

#include "fenx/base/image_descriptor.h"
#include "fenx/gtr/gtr_algo.h"
#include "fenx/testing/frame_channels.h"
#include "imagelib/outline/outline_record.h"
#include "testing/skin_marks.h"

namespace kelo {
namespace {

using testing::SkinMark;

// The centres are places on the standard face; marks.centreOf finds them on the drawn portrait.
constexpr SkinMark kMole = {{250, 265}, 3, {70, 45, 35}}, kPimple = {{140, 245}, 4.5f, {206, 108, 98}},
                   kFold = {{154, 290}, 2, {150, 110, 95}, 0.8f, 6};

// Retouches one face in place with a fresh context and handle, so that no call can affect the
// next. The given settings become the only entry, and the handle is shut down by its destructor,
// also when a step fails early.
Status retouch(testing::Portrait& portrait, const VImage& image, const KeloFenxGtrParam& param) {
  FenxContext context(nullptr);
  KELO_RETURN_IF_ERROR(context.acquireFaceBuffers());
  const VOUTLINES outlines = portrait.outlines();
  Face face = facesOf(&outlines)[0];
  face.box = portrait.faces().pRects[0];
  context.vision->faces.add(face);
  // Without a wanted face init would refuse the frame.
  context.vision->wanted = 1;
  KeloFenxGtrParams params = {.gtrParamNum = 1};
  params.gtrParam[0] = param;
  KeloFenxProcParam frame = {.gtrParams = &params};
  frame.srcImg = frame.dstImg = VImage2VImageF(image);
  const KeloFenxCreateParam create = {.ability = kKFAGtrMask};
  GTRAlgo algo(nullptr, context);
  KELO_RETURN_IF_ERROR(algo.create(&create));
  KELO_RETURN_IF_ERROR(algo.init(&frame));
  return algo.process(&frame);
}

TEST(Retouch, EachSettingRepairsWhatItNames) {
  KeloFenxGtrParam moles = {}, blemishes = {}, pouches = {}, folds = {};
  moles.faceNetParam.moleRemoval = 1;
  blemishes.faceNetParam.deblemish = 100;
  pouches.faceNetParam.depouch = 100;
  folds.faceNetParam.ratios.struFusionRatios[2] = 100;
  struct Setting {
    const KeloFenxGtrParam& param;
    std::vector<std::string> repaired;
  };
  // Mole removal is expected to take the pimple too, while deblemish leaves the mole. The names
  // must stand in the order of places, because the lists are compared element by element.
  const Setting settings[] = {
      {moles, {"mole", "pimple"}}, {blemishes, {"pimple"}}, {pouches, {"ring"}}, {folds, {"fold"}}};
  const std::pair<const char*, PointF> places[] = {// on the standard face
                                                   {"mole", kMole.centre},
                                                   {"pimple", kPimple.centre},
                                                   {"ring", {151, 226}},
                                                   {"fold", kFold.centre}};

  testing::Portrait portrait(800, 900);
  const testing::MarkPainter marks(portrait);
  marks.paint(std::array{kMole, kPimple, kFold});
  testing::GuardedImage before = portrait.nv21();
  for (const auto& [param, repaired] : settings) {
    // Each setting starts from an unretouched picture, or the repairs would add up.
    testing::GuardedImage image = portrait.nv21();
    ASSERT_TRUE(retouch(portrait, *image, param).ok());
    std::vector<std::string> lighter;
    for (const auto& [name, place] : places) {
      const Pixel pixel = pixelOf(marks.centreOf({.centre = place}));
      // The marks are darker than the skin around them, so a repaired one gets lighter. The margin
      // of 5 keeps slight changes from counting as a repair.
      if (plane(*image).row(pixel.y)[pixel.x] > plane(*before).row(pixel.y)[pixel.x] + 5) lighter.push_back(name);
    }
    EXPECT_EQ(lighter, repaired);
    testing::GuardedImage planar(kPixelI420, 800, 900);
    testing::copyPicture(*before, *planar);
    ASSERT_TRUE(retouch(portrait, *planar, param).ok());
    // The same picture in the planar format must give the same first plane, so the repair may not
    // depend on how colour is stored.
    EXPECT_TRUE(testing::samePixels(plane(*planar), plane(*image)));
  }
}

// INT32_MAX must give the same picture as 100, and INT32_MIN must leave the portrait untouched.
// toolEntry passes the levels on without limiting them, so the range is kept behind it.
TEST(Retouch, LevelsBeyondTheirRangeCountAsItsEnd) {
  testing::Portrait portrait(400, 450);
  const auto retouched = [&](int32_t level) {
    KeloFenxGtrParam param = {};
    param.faceNetParam.skinSoften = param.faceNetParam.depouch = param.faceNetParam.deblemish = level;
    param.faceNetParam.ratios.struFusionRatios[2] = level;
    testing::GuardedImage image = portrait.nv21();
    EXPECT_TRUE(retouch(portrait, *image, param).ok());
    return image;
  };
  EXPECT_TRUE(testing::samePicture(*retouched(INT32_MAX), *retouched(100)));
  EXPECT_TRUE(testing::samePicture(*retouched(INT32_MIN), *portrait.nv21()));
}

}  // namespace
}  // namespace kelo
