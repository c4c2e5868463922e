/*
 * Reads one kind of flat makeup from its JSON object, and the PNG files that it names, into a
 * template set. readFlatKind asks the set for an unfinished template per item, has a
 * FlatTemplateReader fill it, and finishes it only after success. The reader's steps depend on
 * their order: type, size flag and paths must be known before the artwork is made. A missing
 * place, colour or level list is only logged, whereas a bad merge type, path list or picture
 * refuses the template.
 */
#include "engines/face_makeup/templates/flat_kind.h"

#include <algorithm>
#include <array>
#include <sstream>
#include <string>
#include <vector>

#include "engines/face_makeup/makeup_log.h"
#include "engines/face_makeup/templates/stored_picture.h"
#include "imagelib/base/image.h"
#include "imagelib/base/plane.h"

namespace kelo {
namespace {

struct MergeName {
  const char* name;
  MakeupMergeType type;
};
// Names must match exactly, including upper and lower case.
constexpr MergeName kMergeNames[] = {
    {"MULTIPLY", kMakeupMultiply},
    {"DARKEN", kMakeupDarken},
    {"SOFTLIGHT", kMakeupSoftLight},
    {"COLORBURN", kMakeupColorBurn},
    {"SCREEN", kMakeupScreen},
    {"OVERLAY", kMakeupOverlay},
    {"LINEARBURN", kMakeupLinearBurn},
    {"DARKERCOLOR", kMakeupDarkerColor},
    {"ALPHA", kMakeupAlpha},
    {"Lighten", kMakeupLighten},
    {"COLOR", kMakeupColor},
    {"FACIAL_LIGHT", kMakeupFacialLight},
    {"FACIAL_DARK", kMakeupFacialDark},
};

// Without folder and extension.
std::string_view nameIn(std::string_view path) {
  // Without a separator the search gives npos, and adding 1 wraps round to 0, so the whole path is
  // taken as the file's name.
  const std::string_view file = path.substr(path.find_last_of("/\\") + 1);
  const size_t dot = file.rfind('.');
  // Only the last dot counts: "a/lip.v2.png" gives "lip.v2". A name without a dot gives an empty
  // one.
  return dot == std::string_view::npos ? std::string_view() : file.substr(0, dot);
}

class FlatTemplateReader {
 public:
  // One of `count` templates, which their lists hold at `index`.
  FlatTemplateReader(JsonValue kind, int count, int index, MakeupTemplate& templ)
      : kind_(kind), count_(count), index_(index), t_(templ) {}

  Status read() {
    if (!kind_["Enable"]) makeupLog.progress("Can not find key \"Enable\", init as 0");
    t_.iEnable = kind_["Enable"].number();
    // Has to be read before the artwork, which is refused for anything but 0.
    t_.iIs3D = kind_["Is3D"].number();
    KELO_RETURN_IF_ERROR(readPlace());
    readColor();
    KELO_RETURN_IF_ERROR(readMergeType());
    KELO_RETURN_IF_ERROR(readOptionLevels());
    t_.iIsHeavyMakeUp = kind_["IsHeavyMakeUp"].number(1);
    t_.iSmoothFrame = kind_["SmoothFrame"].number();
    // canvasOf looks at this for lips: with it their artwork may have 1200 x 1680 pixels, without
    // it 400 x 560. So it must be set before readArtwork.
    t_.iIsBigSizeTemplate = kind_["IsBigSizeTemplate"].number();
    t_.iIsTempMirrored = own("IsTempMirroredList").number(1);
    if (t_.iType == kMakeupBling) t_.iTempLoopNum = kind_["TempLoopNum"].number(1);
    KELO_RETURN_IF_ERROR(readPaths());
    KELO_RETURN_IF_ERROR(readArtwork());
    KELO_RETURN_IF_ERROR(allocate(t_.pName, MAKEUP_MAX_PATH));
    // It fits, because readPaths has refused paths of MAKEUP_MAX_PATH characters or more, and the
    // name is a part of the path.
    std::ranges::copy(nameIn(paths_[0]), t_.pName);
    if (t_.iType == kMakeup3DWarp) KELO_RETURN_IF_ERROR(readTriangles());
    return refuseColorTable();
  }

 private:
  // This template's item of a list that has one for each.
  JsonValue own(const char* key) const {
    // A list of the wrong length counts as missing for all templates, since its items can't be
    // matched to them: two positions for three templates give none of them a position.
    const JsonValue list = kind_[key];
    return list.size() == count_ ? list.item(index_) : JsonValue();
  }

  Status readPlace() {
    KELO_RETURN_IF_ERROR(allocate(t_.pPoints, 100));
    if (!kind_["TempLeftTop"])
      makeupLog.progress("Can not  find key \"TempLeftTop\"");
    else if (!own("TempLeftTop").read(*t_.pPoints))
      makeupLog.progress("json TempLeftTop failed! json too less parameter, init as (0, 0)\n");
    return {};
  }

  void readColor() {
    if (!kind_["BGRList"])
      makeupLog.progress("Can not find key \"BGRList\"");
    else if (!readBgr(own("BGRList"), t_.uColor))
      makeupLog.progress("json BGRList failed! json too less parameter, init as 0\n");
  }

  Status readMergeType() {
    const JsonValue names = kind_["MergeType"];
    if (!names) return {};
    // Unlike a missing list, which leaves the merge type as it was, one of the wrong length
    // refuses the template. So does an unknown name below.
    if (names.size() != count_) {
      makeupLog.error("error! json MergeType failed! json MergeType Num < TempNumber\n");
      return Cause::kInvalid;
    }
    const auto* merge = std::ranges::find(kMergeNames, names.item(index_).text(), &MergeName::name);
    if (merge == std::end(kMergeNames)) {
      makeupLog.error("error! json MergeType invalid \n");
      return Cause::kInvalid;
    }
    t_.iMergeType = merge->type;
    return {};
  }

  Status readOptionLevels() {
    // Done even when the document has no levels, so that the template has its array in any case.
    KELO_RETURN_IF_ERROR(allocate(t_.piOptLevel, MAKEUP_OPTION_LEVELS));
    const JsonValue levels = own("OptionLevel");
    if (!kind_["OptionLevel"])
      makeupLog.progress("Can not  find key \"OptionLevel\"");
    else if (!levels)
      makeupLog.progress("json OptionLevel failed! json too less parameter, init as (0, 0, 0, ...)\n");
    // A short list fills the first levels only, and items beyond MAKEUP_OPTION_LEVELS are ignored.
    for (int i = 0; i < std::min<int>(levels.size(), MAKEUP_OPTION_LEVELS); ++i)
      t_.piOptLevel[i] = levels.item(i).number();
    return {};
  }

  // Of the template's own picture, and of those that all templates of the kind have after it.
  Status readPaths() {
    const JsonValue list = kind_["TempList"], others = kind_["TempListOther"];
    const int otherCount = kind_["TempNumberOther"].number();
    if (!list || list.size() != count_) {
      makeupLog.error(list ? "error! json TempList failed! json too less parameter\n"
                           : "error! Can not find key \"TempList\"");
      return Cause::kInvalid;
    }
    if (!others) makeupLog.progress("Can not find key \"TempListOther\"");
    // The stated number must agree with the list, which also rules out a negative one. The limit
    // keeps the sum below small.
    if (others.size() != otherCount || otherCount >= MAKEUP_MAX_TEMPLATES) {
      makeupLog.error("error! json TempListOther failed! json too less parameter\n");
      return Cause::kInvalid;
    }
    // The empty text stands in for an item that isn't one, because the pointer is later handed on
    // as a C string.
    paths_.push_back(list.item(index_).text(""));
    for (int i = 0; i < otherCount; ++i) paths_.push_back(others.item(i).text(""));
    t_.iImgNum = otherCount + 1;
    // Equal length is too long as well: the terminating zero needs a place.
    const auto isTooLong = [](std::string_view path) { return path.size() >= MAKEUP_MAX_PATH; };
    return std::ranges::any_of(paths_, isTooLong) ? Cause::kInvalid : Cause::kNone;
  }

  // All pictures of a template lie below each other, and are as large as the first.
  Status makeArtwork(PictureSize size) {
    const auto [mostWidth, mostHeight] = canvasOf(t_);
    if (size.width < 1 || size.width > mostWidth || size.height > mostHeight || t_.iIs3D != 0) {
      makeupLog.error("Error! %s, Line = %d, 模板路径:%s or 模版格式=%d or 模版宽=%d or 模版高=%d 错误\n", __func__,
                      __LINE__, paths_[0].data(), int{kPixelBGRA}, size.width, size.height);
      return Cause::kInvalid;
    }
    KELO_RETURN_IF_ERROR(allocate(t_.pTemplImg, 1));
    // Three pictures of 400 x 560 make one image of 400 x 1680. The height is multiplied in 64
    // bits, so it can't overflow here.
    return createImage(nullptr, t_.pTemplImg, size.width, int64_t{size.height} * t_.iImgNum, kPixelBGRA);
  }

  Status readArtwork() {
    std::vector<uint8_t> file;
    for (int i = 0; i < t_.iImgNum; ++i) {
      Status status = readFile(paths_[i].data(), file);
      // The first picture sets the size and creates the image. Later ones must have the same size,
      // or readPng refuses them.
      if (status.ok() && i == 0) status = makeArtwork(sizeOfPng(file));
      if (status.ok()) {
        // Each picture is decoded straight into its own strip: of three in 1680 rows, the last
        // begins at row 1120.
        const int height = t_.pTemplImg->i32Height / t_.iImgNum;
        status = readPng(file, imagePart(*t_.pTemplImg, 0, i * height, t_.pTemplImg->i32Width, height));
      }
      if (status.ok()) continue;
      makeupLog.error("Error! %s, Line = %d, 模板路径:%s or 模版格式=%d 错误\n", __func__, __LINE__, paths_[i].data(),
                      0);
      return status;
    }
    return {};
  }

  // Each line of their file is a word and three vertices, counted from 1 on.
  Status readTriangles() {
    KELO_RETURN_IF_ERROR(allocate(t_.piTriangles, MAKEUP_MAX_TRIANGLES));
    std::vector<uint8_t> bytes;
    const std::string_view path = kind_["Tri"].text("");
    // Without a readable file the template stays valid and simply has no triangles.
    if (path.size() >= MAKEUP_MAX_PATH || !readFile(path.data(), bytes).ok()) return {};
    std::istringstream lines(std::string(bytes.begin(), bytes.end()));
    for (std::string line; std::getline(lines, line);) {
      std::string word;
      std::array<int32_t, 3> corners;
      // Lines of another form, such as empty ones, are skipped, and anything behind the third
      // number is ignored.
      if (!(std::istringstream(line) >> word >> corners[0] >> corners[1] >> corners[2])) continue;
      if (std::ranges::min(corners) < 1) return Cause::kInvalid;
      // Surplus triangles are dropped with a message, but the template keeps those that fitted.
      if (t_.iTriNum == MAKEUP_MAX_TRIANGLES) {
        makeupLog.error("Error! %s, pTemplate[0].iTriNum = %d > %d\n", __func__, t_.iTriNum, int{MAKEUP_MAX_TRIANGLES});
        break;
      }
      // The line "f 3 1 2" is stored as 2, 0, 1. The check for numbers below 1 keeps negative
      // indices out.
      std::ranges::transform(corners, t_.piTriangles[t_.iTriNum++], [](int32_t corner) { return corner - 1; });
    }
    return {};
  }

  // Their files have no format of their own: those tables come with template files.
  Status refuseColorTable() const {
    if (kind_["LutEnable"].number() != 1) return {};
    const JsonValue list = kind_["LutList"];
    makeupLog.error("Error! %s, Line = %d, lut路径:%s 错误\n", __func__, __LINE__,
                    (list.size() > 0 ? list.item(index_) : list).text("").data());
    return Cause::kInvalid;
  }

  const JsonValue kind_;
  const int count_, index_;
  MakeupTemplate& t_;
  // These only point to text, which must outlive the reader.
  std::vector<std::string_view> paths_;
};

}  // namespace

Status readFlatKind(JsonValue kind, MakeupTemplateType type, TemplateSet& set) {
  const int count = kind["TempNumber"].number();
  for (int i = 0; i < count; ++i) {
    MakeupTemplate* templ = set.unfinished();
    if (!templ) return Cause::kInvalid;
    templ->iType = type;
    // A failure returns before finish, so the caller has to discard the template that was begun.
    // Those finished earlier stay in the set.
    KELO_RETURN_IF_ERROR(FlatTemplateReader(kind, count, i, *templ).read());
    set.finish();
  }
  return {};
}

bool readBgr(JsonValue list, uint32_t& color) {
  // A list of three has no alpha and gets 255.
  std::array<int32_t, 4> channels = {0, 0, 0, 255};
  if (!list.read(channels) && !list.read(std::span(channels).first(3))) return false;
  color = 0;
  // The first channel ends up in the highest byte: 10, 20, 30 gives 0x0A141EFF. Only the low eight
  // bits of a number count, so 256 becomes 0.
  for (const int32_t channel : channels) color = color << 8 | static_cast<uint8_t>(channel);
  return true;
}

}  // namespace kelo
