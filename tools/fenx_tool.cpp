// fenx_tool IN OUT.png --params FILE.json [--config FILE]: processes a JPEG or PNG picture through the tool interface.
// What in the settings changed nothing, it says, with all that the library complained of. Settings that it doesn't
// understand give no picture.
#include <algorithm>
#include <array>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <optional>
#include <set>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/log.h"
#include "kelo/color.h"
#include "kelo/fenx_agtool.h"
#include "testing/guarded_image.h"
#include "testing/log_capture.h"
#include "tools/people.h"
#include "tools/picture.h"
#include "tools/settings.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

struct Arguments {
  std::string in, out, params, config = TOOL_CONFIG;
};

Arguments parseArguments(int argc, char** argv) {
  Arguments arguments;
  std::string* places[] = {&arguments.in, &arguments.out};
  int filled = 0;
  for (int i = 1; i < argc; ++i) {
    const std::string argument = argv[i];
    const bool isOption = argument == "--params" || argument == "--config";
    if (isOption && i + 1 < argc)
      (argument == "--params" ? arguments.params : arguments.config) = argv[++i];
    else if (!isOption && filled < 2)
      *places[filled++] = argument;
    else
      filled = 3;
  }
  if (filled != 2 || arguments.params.empty())
    throw std::runtime_error(
        "usage: fenx_tool IN OUT.png --params FILE.json [--config FILE]\n"
        "All settings are in fenx/agtool/kelo_fenx_tool_schema.json, some looks in fenx/agtool/samples.");
  return arguments;
}

// Before any work is done for it.
void checkOutput(const std::string& path) {
  if (!path.ends_with(".png"))
    throw std::runtime_error(path + ": the result is a PNG picture, so its name ends in .png");
  const bool isNew = !std::filesystem::exists(path);
  if (!std::ofstream(path, std::ios::app)) throw std::runtime_error(path + ": cannot be written");
  if (isNew) std::filesystem::remove(path);
}

class Tool {
 public:
  explicit Tool(const std::string& configPath) {
    const AGToolConfig config = {.confPath = configPath.c_str(),
                                 .dumpPath = ".",
                                 .logLevel = 2,  // errors and warnings
                                 .ability = kKFABeautyMask | kKFAGtrMask | kKFABokehMask};
    if (const int32_t result = keloFenxAGToolInit(&handle_, &config))
      throw std::runtime_error(configPath + ": the library refuses it with " + std::to_string(result));
  }
  ~Tool() { keloFenxAGToolUninit(handle_); }
  Tool(const Tool&) = delete;
  Tool& operator=(const Tool&) = delete;

  void process(const VImage& in, const VImage& out, const std::string& settings) {
    const VImageF images[kAGToolSlots] = {VImage2VImageF(in), VImage2VImageF(out)};
    if (const int32_t result = keloFenxAGToolProcess(handle_, images, settings.c_str()))
      throw std::runtime_error("the library fails with " + std::to_string(result));
  }
  // All that the library has complained of, but for what explains nothing: the times of its engines, that a desk's
  // graphics processor can't write into a phone's buffers, and how small faces are, which also comes from small copies.
  std::set<std::string> complaints() const {
    const auto explains = [](const std::string& text) {
      return std::ranges::none_of(std::array{" ms avg ", "GL_EXT_YUV_target", "below Min tier"},
                                  [&](const char* part) { return text.find(part) != std::string::npos; });
    };
    std::set<std::string> complaints;
    for (const auto& [priority, tag, text] : log_.lines())
      if (priority >= kLogWarning && explains(text)) complaints.insert(text);
    return complaints;
  }

 private:
  testing::LogCapture log_;
  void* handle_ = nullptr;
};

bool sameFrames(const VImage& a, const VImage& b) {
  return testing::samePixels(plane(a), plane(b)) && testing::samePixels(plane(a, 1), plane(b, 1));
}

// Of these wishes, the ones that change nothing. The library doesn't tell which it has heard, so they join one after
// the other, and each has to show.
std::vector<size_t> idleWishes(Tool& tool, const Settings& settings, const std::vector<size_t>& wishes,
                               const VImage& picture, double scale = 1) {
  const OwnedImage frame = frameOf(picture);
  OwnedImage before = frameOf(picture), after = frameOf(picture);
  std::vector<size_t> idle;
  std::optional<size_t> joined;  // in the picture before
  if (!settings.retouchWithoutWishes()) joined = 0;
  for (const size_t wish : wishes) {
    if (joined != wish) tool.process(*frame, *before, settings.withWishes(wish, scale));
    tool.process(*frame, *after, settings.withWishes(wish + 1, scale));
    if (sameFrames(*before, *after)) idle.push_back(wish);
    std::swap(before, after);
    joined = wish + 1;
  }
  return idle;
}

// Most wishes show on a small copy already; only what doesn't is looked for in the photo itself.
std::vector<size_t> idleWishes(Tool& tool, const Settings& settings, const VImage& picture) {
  constexpr int kCopySize = 1200;
  std::vector<size_t> wishes(settings.wishes().size());
  std::iota(wishes.begin(), wishes.end(), size_t{0});
  if (const int size = std::max(picture.i32Width, picture.i32Height); size > kCopySize)
    wishes = idleWishes(tool, settings, wishes, *fitted(picture, kCopySize, kCopySize),
                        static_cast<double>(kCopySize) / size);
  return idleWishes(tool, settings, wishes, picture);
}

// Says what changed nothing, and why.
std::string explain(const Tool& tool, const Settings& settings, const std::vector<size_t>& idle,
                    const std::string& photo, const VImage& frame) {
  const People people(frame);
  std::vector<std::string> complaints;
  for (const Settings::Place& place : settings.facePlaces())
    if (std::ranges::none_of(people.faces(), [&](const Face& face) {
          return place.left < face.box.right && face.box.left < place.right && place.top < face.box.bottom &&
                 face.box.top < place.bottom;
        }))
      complaints.push_back(place.name + " meets no face in the photo");
  for (const size_t wish : idle) complaints.push_back(settings.wishes()[wish] + " changed nothing");
  std::string text = people.faces().empty() ? photo + ": no face was found in it\n" : "";
  text += settings.lines(complaints) + "\n";
  for (const std::string& line : tool.complaints()) text += "  " + line + (line.ends_with('\n') ? "" : "\n");
  return text;
}

// Returns what changed nothing, in lines.
std::string process(const Arguments& arguments) {
  checkOutput(arguments.out);
  Tool tool(arguments.config);
  Settings settings(arguments.params);
  const OwnedImage picture = readPicture(arguments.in);
  const OwnedImage frame = frameOf(*picture), result = frameOf(*picture);
  if (settings.isForAnybody()) settings.repeatFor(People(*frame).faces().size());
  const std::vector<size_t> idle = idleWishes(tool, settings, *picture);
  tool.process(*frame, *result, settings.withWishes(settings.wishes().size()));
  VImage pixels = evenPart(*picture);
  VImgFmtTransfer(result.get(), &pixels);
  writePng(arguments.out, *picture);
  return idle.empty() ? "" : explain(tool, settings, idle, arguments.in, *frame);
}

}  // namespace
}  // namespace kelo

int main(int argc, char** argv) {
  if (!std::freopen("/dev/null", "w", stdout)) return 1;  // the library names parts of a phone there that it misses
  try {
    std::fputs(kelo::process(kelo::parseArguments(argc, argv)).c_str(), stderr);
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
