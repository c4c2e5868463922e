// fenx_tool IN OUT.png --params FILE.json [--config FILE]: processes a JPEG or PNG picture through the tool interface.
// On failure it says why in one line and writes nothing.
#include <cjson/cJSON.h>

#include <cstdio>
#include <cstring>
#include <fstream>
#include <sstream>
#include <stdexcept>
#include <string>

#include "fenx/base/image_descriptor.h"
#include "imagelib/base/owned.h"
#include "kelo/color.h"
#include "kelo/fenx_agtool.h"
#include "standins/log/log_sink.h"
#include "tools/picture.h"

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
    throw std::runtime_error("usage: fenx_tool IN OUT.png --params FILE.json [--config FILE]");
  return arguments;
}

std::string readParams(const std::string& path) {
  std::ifstream file(path);
  std::stringstream text;
  if (!(text << file.rdbuf())) throw std::runtime_error(path + ": cannot be read");
  const std::string json = text.str();
  const char* end = nullptr;
  cJSON* document = cJSON_ParseWithOpts(json.c_str(), &end, 1);
  if (!document) throw std::runtime_error(path + ": not JSON from byte " + std::to_string(end - json.c_str()) + " on");
  cJSON_Delete(document);
  return json;
}

// The library goes on with defaults where a parameter is wrong; here that is a failure.
class ParameterComplaints {
 public:
  ParameterComplaints() { setLogSink(collect, this); }
  ~ParameterComplaints() { setLogSink(nullptr, nullptr); }
  const std::string& first() const { return first_; }

 private:
  static void collect(void* user, int priority, const char*, const char* line) {
    constexpr int kWarning = 5;
    auto* self = static_cast<ParameterComplaints*>(user);
    if (priority < kWarning || !self->first_.empty() || !strstr(line, "agtool_json_parser")) return;
    self->first_ = strstr(line, "] ") + 2;
  }
  std::string first_;
};

void process(const Arguments& arguments) {
  const std::string json = readParams(arguments.params);
  const OwnedImage picture = readPicture(arguments.in);
  VImage part = evenPart(*picture);
  OwnedImage in, out;
  for (OwnedImage* frame : {&in, &out})
    if (!frame->create(nullptr, part.i32Width, part.i32Height, kPixelNV21).ok())
      throw std::runtime_error(arguments.in + ": too small or too large");
  VImgFmtTransfer(&part, in.get());

  const AGToolConfig config = {
      .confPath = arguments.config.c_str(), .logLevel = 2, .ability = kKFABeautyMask | kKFAGtrMask};
  const ParameterComplaints complaints;
  void* handle = nullptr;
  if (const int32_t result = keloFenxAGToolInit(&handle, &config))
    throw std::runtime_error(arguments.config + ": the library refuses it with " + std::to_string(result));
  const VImageF images[kAGToolSlots] = {VImage2VImageF(*in), VImage2VImageF(*out)};
  const int32_t result = keloFenxAGToolProcess(handle, images, json.c_str());
  keloFenxAGToolUninit(handle);
  if (!complaints.first().empty()) throw std::runtime_error(arguments.params + ": " + complaints.first());
  if (result != 0) throw std::runtime_error(arguments.in + ": processing failed with " + std::to_string(result));
  VImgFmtTransfer(out.get(), &part);
  writePng(arguments.out, *picture);
}

}  // namespace
}  // namespace kelo

int main(int argc, char** argv) {
  try {
    kelo::process(kelo::parseArguments(argc, argv));
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
