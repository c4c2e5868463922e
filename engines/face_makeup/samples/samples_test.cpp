// The sample files, from their folder onto a face.
#include <gtest/gtest.h>

#include <string>

#include "engines/face_makeup/templates/template_file.h"
#include "kelo/face_makeup.h"
#include "testing/portrait.h"

namespace kelo {
namespace {

// One engine is given nine files one after another, and then each kind is drawn alone. The second
// loop passes only if an update leaves the templates of the other kinds in the engine.
TEST(MakeupSamples, MakeAWholeLook) {
  using P = MakeupParam;
  // Ties the middle of a file's name to the level that makes its kind show, so that loading and
  // drawing go through the same list.
  constexpr std::pair<const char*, int32_t P::*> kFiles[] = {
      {"eyebrow_fugu", &P::iEyebrow},       {"eyeline_fugu", &P::iEyeline}, {"eyelash_fugu", &P::iEyelash},
      {"eyeshadow_fugu", &P::iEyeshadow},   {"iris_fugu", &P::iIris},       {"blush_fugu", &P::iBlush},
      {"faceshadow_fugu", &P::iFaceshadow}, {"lipcolor_fugu", &P::iLip},    {"eyelight_window", &P::iEyelight},
  };
  testing::Portrait portrait(600, 660);
  const VOUTLINES outlines = portrait.outlines();
  MakeupEngine* engine = nullptr;
  ASSERT_EQ(KELOFM_CreateMakeupEngine(&engine, 0), kOk);
  for (const auto& [name, level] : kFiles) {
    SCOPED_TRACE(name);
    TemplateSet set;
    const std::string path = std::string(MAKEUP_SAMPLES "/kelo_fmTemplate_") + name + ".fmd";
    EXPECT_TRUE(readTemplateFile(path.c_str(), set).ok());
    EXPECT_EQ(
        KELOFM_UpdateMakeupTemplate(engine, set.templates().data(), static_cast<uint32_t>(set.templates().size())),
        kOk);
  }
  // Each kind shows, and none has taken another's place.
  for (const auto& [name, level] : kFiles) {
    MakeupParam levels = {};
    // The other levels stay 0, so a change in the picture can only come from this kind.
    levels.*level = 100;
    KELOFM_SetParam(engine, &levels, -1);
    testing::GuardedImage image = portrait.nv21(), before = portrait.nv21();
    EXPECT_EQ(KELOFM_PreMakeup(engine, image.get(), &outlines), kOk);
    EXPECT_EQ(KELOFM_RunMakeup(engine, image.get(), image.get()), kOk);
    int changed = 0;
    // Only brightness is compared, and a difference of 4 still counts as none; 5 is the first that
    // does.
    for (int y = 0; y < 660; ++y)
      for (int x = 0; x < 600; ++x) changed += std::abs(plane(*image).row(y)[x] - plane(*before).row(y)[x]) > 4;
    // More than 20 of the 396000 pixels must differ, since some kinds cover very little of a face.
    EXPECT_GT(changed, 20) << name;
  }
  KELOFM_ReleaseMakeupEngine(engine);
}

}  // namespace
}  // namespace kelo
