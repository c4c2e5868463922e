/*
 * Reads bokeh, beauty, retouch and makeup settings out of JSON text and lays them over defaults in
 * the caller's parameter block. parseAndApply sets the defaults, lets SettingsParser overwrite
 * them from the text, and then points the process parameter at the parts of the block that the
 * text asked for. The block must therefore stay in place and unchanged for as long as the
 * parameter is in use. Within the parser the order of steps matters, because later ones consult
 * levels that earlier ones have stored.
 */
#include "fenx/agtool/agtool_json_parser.h"

#include <algorithm>
#include <limits>

#include "fenx/agtool/json_text.h"
#include "fenx/base/log.h"

namespace kelo {
namespace {

using Limits = std::numeric_limits<int32_t>;

// Stores the member of an object where it is within its range.
void overlay(const JsonText& object, const char* key, int32_t& field, int32_t lowest, int32_t highest,
             const std::string& label) {
  const std::optional<int32_t> value = object[key].integer();
  if (!value) {
    FENX_LOG(Debug, "[%s] %s not provided, using default=%d", label.c_str(), key, field);
  } else if (*value < lowest || *value > highest) {
    // A value out of range is dropped, not clamped: eyeDist=-101 with a lowest of -100 leaves the
    // field at the 0 it had.
    FENX_LOG(Warning, "[%s] %s=%d out of range [%d,%d], using default=%d", label.c_str(), key, *value, lowest, highest,
             field);
  } else {
    field = *value;
    FENX_LOG(Debug, "[%s] %s=%d (overlay from JSON)", label.c_str(), key, field);
  }
}

// The table's intensity for this aperture must equal the one in setDefaults, here 17: a missing
// aperture reads the table, while an invalid one keeps what setDefaults stored.
constexpr int32_t kDefaultAperture = 280;
constexpr char kNoStyleName[] = "<none>";

struct Aperture {
  int32_t aperture;  // hundredths of the f-number; 0: no blur
  int32_t intensity;
};
// Apertures must match exactly, nothing is interpolated: 140 gives 34, but 150 is treated as
// invalid. The last entry has intensity 0 and still counts as blur, because parseAperture goes by
// the aperture.
constexpr Aperture kApertures[] = {{0, 0},    {95, 48}, {140, 34}, {200, 24}, {kDefaultAperture, 17},
                                   {400, 12}, {560, 9}, {800, 6},  {1100, 2}, {1600, 0}};

// Sets just these fields; the others keep what the block holds, which is zero in a new one. Must
// run before the parser, which leaves a field alone when the text has no usable value.
void setDefaults(AGToolParamBlock& block) {
  KeloFenxBokehParams& bokeh = block.bokeh;
  bokeh.depthType = 6;  // from one picture: the tool doesn't run the stage for a pair of cameras
  bokeh.bokehScene = 6;
  bokeh.spotScene = 1;
  bokeh.spotThreshDay = 255;
  bokeh.spotThreshNight = 253;
  bokeh.intensity = 17;
  bokeh.spotZoomRatio = 1;
  bokeh.noiseEnable = 1;
  bokeh.bokehDofExpand = 100;
  bokeh.bokehDofRange = 5;
  bokeh.bokehDofRatio = 0.2f;
  bokeh.ratioConfidence = 0.9f;
  bokeh.ratioExpandDefocus = 1.2f;
  bokeh.gardientBG = 0.35f;
  bokeh.gardientFG = 0.25f;
  block.beauty.skinColor = 50;
}

// Whether there is any blur.
bool parseAperture(const JsonText& json, int32_t& intensity) {
  const std::optional<int32_t> aperture = json.integer();
  // A missing aperture is looked up as 280, which is in the table. So a failed search means that a
  // value was given, and the warning can read it.
  const auto found = std::ranges::find(kApertures, aperture.value_or(kDefaultAperture), &Aperture::aperture);
  if (found == std::end(kApertures)) {
    FENX_LOG(Warning, "[Bokeh] aperture=%d invalid, using default=%d", *aperture, kDefaultAperture);
    return true;
  }
  intensity = found->intensity;
  // Zero is the one aperture that switches the blur off; the process parameter then gets no bokeh
  // settings.
  const bool blurs = found->aperture != 0;
  if (aperture)
    FENX_LOG(Debug, "[Bokeh] aperture=%d → intensity=%d hasBokeh=%d", *aperture, intensity, blurs);
  else
    FENX_LOG(Debug, "[Bokeh] aperture not provided, using default=%d", kDefaultAperture);
  return blurs;
}

// Whether the frame is to be blurred.
bool parseBokeh(const JsonText& json, KeloFenxBokehParams& bokeh) {
  // Without an object there is no blur, but an empty object does get the default blur, as its
  // missing aperture is read as 280.
  if (!json.isObject()) return false;
  const JsonText focus = json["focusPt"];
  if (focus.isObject()) {
    overlay(focus, "x", bokeh.focusPtX, Limits::min(), Limits::max(), "Bokeh");
    overlay(focus, "y", bokeh.focusPtY, Limits::min(), Limits::max(), "Bokeh");
  } else {
    FENX_LOG(Debug, "[Bokeh] focusPt not provided, using defaults");
  }
  int32_t& spotShape = bokeh.spotTemplet.spotShape;
  // Falling back to the current shape lets a missing spotType through to overlay, which logs it as
  // not provided. A value such as 14 ends here with its own warning.
  if (const int32_t spotType = json["spotType"].integer().value_or(spotShape); spotType < 0 || spotType > 13)
    FENX_LOG(Warning, "[Bokeh] spotType=%d is not a valid enum value, using default=%d", spotType, spotShape);
  else
    overlay(json, "spotType", spotShape, 0, 13, "Bokeh");
  const bool active = parseAperture(json["aperture"], bokeh.intensity);
  FENX_LOG(Debug, "[Bokeh] intensity=%d spotType=%d focusPt=(%d,%d) active=%d", bokeh.intensity,
           bokeh.spotTemplet.spotShape, bokeh.focusPtX, bokeh.focusPtY, active);
  return active;
}

struct Level {
  const char* key;
  int32_t KeloFenxShape::*field;
  int32_t lowest;
};
// parseFace and hasShapeLevel both walk this table, so a level added here is read and also counts
// as a change of shape. The upper limit, 100, is given in parseFace.
constexpr Level kShapeLevels[] = {{"faceCut", &KeloFenxShape::faceCut, 0},
                                  {"faceThin", &KeloFenxShape::faceThin, 0},
                                  {"eyeBig", &KeloFenxShape::eyeBig, 0},
                                  {"noseThin", &KeloFenxShape::noseThin, 0},
                                  {"wholeFaceThin", &KeloFenxShape::wholeFaceThin, 0},
                                  {"shortFace", &KeloFenxShape::shortFace, 0},
                                  {"cheekbones", &KeloFenxShape::cheekbones, 0},
                                  {"philtrum", &KeloFenxShape::philtrum, 0},
                                  {"smallHead", &KeloFenxShape::smallHead, 0},
                                  {"eyeDist", &KeloFenxShape::eyeDist, -100},
                                  {"noseLong", &KeloFenxShape::noseLong, -100},
                                  {"mouthShape", &KeloFenxShape::mouthShape, -100},
                                  {"chinLong", &KeloFenxShape::chinLong, -100},
                                  {"foreHead", &KeloFenxShape::foreHead, -100}};

bool hasShapeLevel(const KeloFenxShape& shape) {
  return std::ranges::any_of(kShapeLevels, [&](const Level& level) { return shape.*level.field != 0; });
}

bool hasFeatureLevel(const KeloFenxBeautyParams& beauty) { return beauty.noseHigh || beauty.mouthBulge || beauty.chin; }

void parseRetouch(const JsonText& json, KeloFenxGtrParam& param) {
  const std::string label = "GTR";
  auto& face = param.faceNetParam;
  int32_t &pouch = face.ratios.struFusionRatios[0], &folds = face.ratios.struFusionRatios[2];
  overlay(json, "moleRemoval", face.moleRemoval, 0, 1, label);
  overlay(json, "skinSoften", face.skinSoften, 0, 100, label);
  overlay(json, "deblemish", face.deblemish, 0, 100, label);
  overlay(json, "depouch", pouch, 0, 100, label);
  // Copied even when the text has no depouch, so that the field and slot 0 of the ratios agree: a
  // depouch of 20 ends up in both.
  face.depouch = pouch;
  overlay(json, "denasolabial", folds, 0, 100, label);
  FENX_LOG(Debug, "[GTR] faceNetType=%d moleRemoval=%d skinSoften=%d depouch=%d denasolabial=%d deblemish=%d",
           face.faceNetType, face.moleRemoval, face.skinSoften, face.depouch, folds, face.deblemish);
}

// Carries one document into the block. parse() doesn't reset the flags and counts, so a second
// document needs a new parser; parseAndApply reads them afterwards to choose the pointers.
class SettingsParser {
 public:
  explicit SettingsParser(AGToolParamBlock& block) : block_(block), beauty_(block.beauty) {}

  // The settings may lie in an object of the tool's own, and behind a byte-order mark.
  void parse(const JsonText& document) {
    hasBokeh = parseBokeh(document.find("bokehParam"), block_.bokeh);
    const JsonText json = document.find("beautyParam");
    if (json.isObject()) parseBeauty(document, json);
  }

  bool hasBokeh = false, hasBeauty = false, hasRetouch = false;
  int32_t faceCount = -1;  // below 0: no faces were named
  int32_t validRects = 0;

 private:
  // The lists of faces and of makeup are also taken from elsewhere in the document.
  void parseBeauty(const JsonText& document, const JsonText& json) {
    hasBeauty = true;
    // These three come before the faces, because parseFace checks them to decide whether a face
    // needs an eyeBig of 1.
    overlay(json, "noseHigh", beauty_.noseHigh, 0, 100, "Beauty");
    overlay(json, "mouthBulge", beauty_.mouthBulge, -100, 100, "Beauty");
    overlay(json, "chin", beauty_.chin, -100, 100, "Beauty");

    const JsonText faces = document.find("BeautyParams"), makeup = document.find("makeupParam");
    if (faces.isArray()) {
      faceCount = 0;
      faces.forEachObject([this](const JsonText& face) {
        // The face gets the count before the increment as its index. The count after it ends the
        // walk once kFenxBeautyFaces slots are filled, which keeps the index within the arrays.
        parseFace(face, faceCount++);
        return faceCount < kFenxBeautyFaces;
      });
      beauty_.basicBeautyNum = beauty_.shapeNum = block_.gtr.gtrParamNum = faceCount;
    } else if (hasFeatureLevel(beauty_)) {
      beauty_.shapeNum = kFenxBeautyFaces;
    }
    if (makeup.isObject()) {
      parseMakeup(makeup);
    } else if (!wantsAnything()) {
      // With no makeup and no level that has an effect, these counts go back to 0 even if faces
      // were listed. Retouching isn't considered, and gtrParamNum keeps its value.
      beauty_.basicBeautyNum = beauty_.shapeNum = 0;
    }
    FENX_LOG(Debug, "[Beauty] skinWhiten=%d skinColor=%d faceNum=%d hasGtr=%d hasMakeup=%d", beauty_.skinWhiten,
             beauty_.skinColor, faceCount, hasRetouch, makeup.isObject());
  }

  bool wantsAnything() const {
    const auto wants = [this](int face) {
      return hasShapeLevel(beauty_.shape[face]) || beauty_.basicBeauty[face].eyeShine;
    };
    for (int i = 0; i < faceCount; ++i)
      if (wants(i)) return true;
    return hasFeatureLevel(beauty_);
  }

  void parseFace(const JsonText& json, int index) {
    const std::string label = "Beauty/Face" + std::to_string(index);
    const int tier = parsePlace(json["face"], index, label);

    KeloFenxShape& shape = beauty_.shape[index];
    for (const Level& level : kShapeLevels) overlay(json, level.key, shape.*level.field, level.lowest, 100, label);
    // Where only the features change, the face gets the least of its own levels too.
    if (!hasShapeLevel(shape) && hasFeatureLevel(beauty_)) shape.eyeBig = 1;
    overlay(json, "eyeShine", beauty_.basicBeauty[index].eyeShine, 0, 100, label);

    KeloFenxGtrParam& retouch = block_.gtr.gtrParam[index];
    // Written for a face without gtrParam as well: the whole array is handed over once one face
    // asks for retouching, and the others then carry the defaults of their tier.
    retouch = retouchDefaults(tier);
    if (json["gtrParam"].isObject()) {
      parseRetouch(json["gtrParam"], retouch);
      hasRetouch = true;
    }
  }

  // Stores the rectangle and the roll and returns the tier of the face's size; a face without a place may have any.
  int parsePlace(const JsonText& json, int index, const std::string& label) {
    const auto number = [](const JsonText& object, const char* key) { return object[key].integer().value_or(0); };
    const JsonText rect = json["rect"];
    const int32_t roll = block_.faceRolls[index] = number(json, "roll");
    // Held in 64 bits so that the sums below can't overflow: x=2147483647 and width=9 give
    // 2147483656, which is over the limit and rejected.
    const int64_t x = number(rect, "x"), y = number(rect, "y"), width = number(rect, "width"),
                  height = number(rect, "height");
    if (width < 1 || height < 1 || x + width > Limits::max() || y + height > Limits::max()) {
      if (rect.isObject())
        FENX_LOG(Error, "[%s] face.rect invalid: width=%d height=%d, skip", label.c_str(), static_cast<int>(width),
                 static_cast<int>(height));
      FENX_LOG(Debug, "[%s] no face size -> faceNetType=Sup(3) fallback", label.c_str());
      // The face stays in the list with its roll stored; its rectangle is left untouched and isn't
      // counted in validRects.
      return kFaceTiers - 1;
    }
    block_.faceRects[index] = {static_cast<int32_t>(x), static_cast<int32_t>(y), static_cast<int32_t>(x + width),
                               static_cast<int32_t>(y + height)};
    ++validRects;
    int tier = faceTier(width, height, roll, block_.faceTiers);
    if (tier < 0) {
      FENX_LOG(Warning, "[%s] face size %dx%d below Min tier -> clamp faceNetType=Min(0)", label.c_str(),
               static_cast<int>(width), static_cast<int>(height));
      tier = 0;
    }
    FENX_LOG(Debug, "[%s] face %dx%d roll=%d -> faceNetType=%d", label.c_str(), static_cast<int>(width),
             static_cast<int>(height), roll, tier);
    return tier;
  }

  void parseMakeup(const JsonText& json) {
    const std::string styleName = json["style"].string().value_or(kNoStyleName);
    const int style = parseStyle(styleName);
    KeloFenxMakeup levels = {};
    // The loop steps from these first members by kind, so the levels and the paths must both be
    // laid out in the order of makeupKindName. The assertion checks the size of the path record,
    // not its order.
    auto* level = &levels.lightLip3D;
    const char** path = &beauty_.makeupTemplate.lightLip3D;
    static_assert(sizeof(KeloFenxMakeupTemplate) == kMakeupKinds * sizeof(const char*));
    for (int kind = 0; kind < kMakeupKinds; ++kind) {
      const char* name = makeupKindName(kind);
      const JsonText settings = json[name];
      const std::string chosen = settings["template"].string().value_or("");
      if (settings.isObject()) {
        // Unlike the levels read through overlay, intensities are clamped: 150 becomes 100 and -5
        // becomes 0. The -1 for a missing one also ends at 0.
        const int32_t intensity = settings["intensity"].integer().value_or(-1);
        if (intensity < 0) FENX_LOG(Warning, "[Makeup] %s missing intensity, treat as 0", name);
        level[kind] = std::clamp<int32_t>(intensity, 0, 100);
        if (isFixedMakeupKind(kind))
          FENX_LOG(Debug, "[Makeup] %s intensity=%d (fixed fmd, no template)", name, level[kind]);
        else if (chosen.empty())
          FENX_LOG(Debug, "[Makeup] %s intensity=%d (use style default template)", name, level[kind]);
        else
          FENX_LOG(Debug, "[Makeup] %s override template=%s intensity=%d", name, chosen.c_str(), level[kind]);
      }
      // Done even for kinds that the document doesn't mention, because the style may bring a file
      // for them.
      block_.makeupPaths[kind] = templatePath(kind, chosen, style);
      // A bare pointer into a string that the block owns. A copy of the block would still point to
      // the strings of the first one.
      path[kind] = block_.makeupPaths[kind].c_str();
    }
    // With no list of faces, or an empty one, the full number of slots is filled.
    beauty_.makeupNum = faceCount < 1 ? kFenxBeautyFaces : faceCount;
    std::fill_n(beauty_.makeup, beauty_.makeupNum, levels);
    FENX_LOG(Debug, "[Makeup] style=%s suiteIdx=%d faceCnt=%d (intensities applied to all slots)", styleName.c_str(),
             style, beauty_.makeupNum);
  }

  int parseStyle(const std::string& name) {
    const int style = findMakeupStyle(name);
    if (name == "babi")
      FENX_LOG(Error, "[Makeup] style='babi' is internal-only and not allowed via JSON; ignored");
    else if (name == "custom")
      FENX_LOG(Debug, "[Makeup] style=custom (no suite preset; explicit templates only)");
    else if (style == kNoMakeupStyle && name != kNoStyleName)
      FENX_LOG(Warning, "[Makeup] unknown style: %s (treated as no style)", name.c_str());
    return style;
  }

  // A template named in the document goes before the style's file, except for fixed kinds, which
  // disregard the name. Without a file or a folder the path is empty.
  std::string templatePath(int kind, const std::string& name, int style) {
    const bool chosen = !name.empty() && !isFixedMakeupKind(kind);
    std::string file;
    if (chosen) file = makeupFile(kind, name);
    if (!chosen && style != kNoMakeupStyle) file = makeupStyleFile(kind, style);
    // A name that yields no file doesn't fall back to the style's file; the path stays empty.
    if (chosen && file.empty())
      FENX_LOG(Warning, "[Makeup] buildMakeupPathFromTemplate failed partIdx=%d tpl=%s", kind, name.c_str());
    const std::string& folder = block_.makeupBaseDir;
    if (file.empty() || folder.empty()) return {};
    return folder.ends_with('/') ? folder + file : folder + "/" + file;
  }

  AGToolParamBlock& block_;
  KeloFenxBeautyParams& beauty_;
};

}  // namespace

void parseAndApply(std::string_view json, KeloFenxProcParam& param, AGToolParamBlock& block) {
  setDefaults(block);
  SettingsParser parser(block);
  parser.parse(JsonText(json));

  // What wasn't asked for gets a null pointer, although the block holds defaults for it.
  param.bokehParams = parser.hasBokeh ? &block.bokeh : nullptr;
  param.beautyParams = parser.hasBeauty ? &block.beauty : nullptr;
  param.gtrParams = parser.hasRetouch ? &block.gtr : nullptr;
  param.isoValue = 100;
  param.luxIndex = param.uiZoom = 1;
  param.faces.faceRect = &block.faceRects[0].left;
  param.faces.faceRolls = block.faceRolls.data();
  // If faces were listed but none has a valid rectangle, the number is -1, as with no list at all.
  // One valid rectangle among several faces keeps the full count, and an empty list gives 0.
  param.faces.faceNum = parser.faceCount > 0 && parser.validRects == 0 ? -1 : parser.faceCount;
  FENX_LOG(Debug, "agtool parseAndApply: bokeh=%d beauty=%d gtr=%d faces=%d validRects=%d procFaceNum=%d",
           parser.hasBokeh, parser.hasBeauty, parser.hasRetouch, parser.faceCount, parser.validRects,
           param.faces.faceNum);
}

}  // namespace kelo
