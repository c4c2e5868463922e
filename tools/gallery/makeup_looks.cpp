// The makeup of the sample looks on the road that a photo takes.
#include <fstream>
#include <iterator>
#include <string>

#include "fenx/agtool/agtool_json_parser.h"
#include "testing/log_capture.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/gallery/main_interface.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

// Settings of the tool, and the part in three dimensions, which those don't have.
struct Look {
  // The file is the name of the settings without its ending. The levels in depth are added to
  // those of the settings, and light is the last part of the name of a lightFaceWhole3D template.
  const char* file;
  KeloFenxMakeup depth;
  const char* light;
};
// Levels that aren't named are 0 and add nothing, such as eyelash3D for the day.
constexpr Look kDay = {"day", {.lightLip3D = 50, .lightFaceWhole3D = 50, .eyeBrighten = 40}, "glow"},
               kEvening = {"evening",
                           {.lightLip3D = 80, .lightFaceWhole3D = 60, .eyelash3D = 50, .eyeBrighten = 50},
                           "shimmer"},
               kStage = {
                   "stage", {.lightLip3D = 100, .lightFaceWhole3D = 80, .eyelash3D = 90, .eyeBrighten = 60}, "copper"};

void makeUp(const Look& look, int percent, VImage& picture) {
  std::ifstream file(std::string(LOOKS "/") + look.file + ".json");
  const std::string json{std::istreambuf_iterator<char>(file), {}};
  KeloFenxProcParam param = {};
  // Has to outlive processPicture, because the template paths taken from it below are plain
  // pointers.
  AGToolParamBlock block;
  block.makeupBaseDir = MAKEUP_SAMPLES;
  // Lives to the end of the function, so it covers the parser as well as the processing.
  const testing::LogCapture quiet;
  parseAndApply(json, param, block);
  KeloFenxBeautyParams wishes = {.makeupNum = kFenxBeautyFaces, .makeupTemplate = block.beauty.makeupTemplate};
  const std::string light = std::string(MAKEUP_SAMPLES "/kelo_fmTemplate_lightFaceWhole3D_") + look.light + ".fmd";
  // Gloss and long lashes are the same for all looks; the light is what differs.
  wishes.makeupTemplate.lightLip3D = MAKEUP_SAMPLES "/kelo_fmTemplate_lightLip3D_gloss.fmd";
  wishes.makeupTemplate.lightFaceWhole3D = light.c_str();
  wishes.makeupTemplate.eyelash3D = MAKEUP_SAMPLES "/kelo_fmTemplate_eyelash3D_long.fmd";
  // All places for faces get the settings of the first one, so everybody in the picture wears the
  // same look.
  for (int i = 0; i < wishes.makeupNum; ++i) {
    wishes.makeup[i] = block.beauty.makeup[0];
    // Treats the levels as an array that starts at lightLip3D. This rests on kMakeupKinds levels
    // of type int32_t that follow one another from there on.
    int32_t* level = &wishes.makeup[i].lightLip3D;
    const int32_t* depth = &look.depth.lightLip3D;
    // Adds first and scales then, so that both parts weaken alike. If the settings leave
    // lightLip3D at 0, the evening look at 50 percent gets (0 + 80) * 50 / 100 = 40.
    for (int kind = 0; kind < kMakeupKinds; ++kind) level[kind] = (level[kind] + depth[kind]) * percent / 100;
  }
  processPicture(picture, kKFAMakeup, {.beautyParams = &wishes});
}

// Before and half as strong, below that as it is and its eyes.
template <const Look& kLook>
void show(testing::Portrait& portrait, VImage& picture) {
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  // Measured once, so that the tiles with the face show the same section and can be compared.
  const VRECT face = rectAround(outlines, kContour, 1.5f, picture),
              eyes = rectAround(outlines, {kLeftBrow.first, kRightEye.end}, 1.3f, picture);
  for (int i = 0; i < kTiles; ++i) {
    // Starts from the portrait's own pixels, because the picture is already being filled with
    // tiles.
    OwnedImage painted = copyOf(*portrait.rgb);
    // Tile 0 stays as it was, tile 1 gets half the strength, tiles 2 and 3 the full one.
    if (i > 0) makeUp(kLook, i == 1 ? 50 : 100, *painted);
    showTile(*painted, i == 3 ? eyes : face, i, picture);
  }
}

const GalleryRow kRows[] = {{"look_day", kResult, show<kDay>},
                            {"look_evening", kResult, show<kEvening>},
                            {"look_stage", kResult, show<kStage>}};

}  // namespace
}  // namespace kelo
