/*
 * Turns the JSON description in a model directory into a ModelConfig, or into nothing with a
 * reason in the log. readConfigFile() finds the text, readSettings() reads device, power and
 * runtime, and withModels() adds the networks and compares them with the listed sizes. Whether the
 * file has the older name travels through these steps, as the two formats differ in their keys,
 * defaults and layout. readModelSizes() takes the same file but stops at the list of sizes,
 * without a look at the networks.
 */
#include "engines/ai_skin/texture/model_config.h"

#include <algorithm>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <string_view>

#include "imagelib/base/json_document.h"

namespace kelo {
namespace {

constexpr const char* kConfigName = "AISkin_config.json";
constexpr const char* kOlderConfigName = "FaceBeautyAISkinConfig.json";
constexpr std::streamoff kLongestConfig = 1 << 20;

constexpr const char *kBadFile = "FaceBeautyAISkinConfig.json file format is not correct!\n",
                     *kBadFormat = "JsonConfig File's format is not correct!\n",
                     *kBadSizes = "supp_resolution info of FaceBeautyAISkinConfig.json file is invalide!\n",
                     *kBadDevice = "FaceBeautyAISkinConfig.json file is invalide, device is error!\n";

// Returns nullopt_t, which turns into an empty optional of whatever type the caller returns, so
// one line both logs and leaves.
std::nullopt_t refuse(const char* message) {
  textureLog.error("%s", message);
  return std::nullopt;
}

struct ConfigFile {
  std::string text;
  bool isOlder = false;
};

// The first of the two files that opens decides. A damaged newer file is refused, and the older
// one isn't tried in its place.
std::optional<ConfigFile> readConfigFile(const std::string& directory) {
  for (const bool isOlder : {false, true}) {
    const std::string path = directory + "/" + (isOlder ? kOlderConfigName : kConfigName);
    // Opened at its end, so that tellg() gives the length; a failed tellg() gives -1, which the
    // lower bound below catches.
    std::ifstream file(path, std::ios::binary | std::ios::ate);
    if (!file) {
      if (!isOlder)
        textureLog.progress("priority json_path = %s can't find, try default json_name = %s\n", path.c_str(),
                            kOlderConfigName);
      continue;
    }
    const std::streamoff size = file.tellg();
    if (size < 1 || size > kLongestConfig) return refuse(kBadFile);
    ConfigFile config{std::string(static_cast<size_t>(size), '\0'), isOlder};
    file.seekg(0);
    if (!file.read(config.text.data(), size)) return refuse(kBadFile);
    return config;
  }
  textureLog.error("default json_path = %s/%s  can't find \n", directory.c_str(), kOlderConfigName);
  return std::nullopt;
}

std::optional<std::vector<int>> sizesOf(JsonValue root) {
  std::vector<int> sizes;
  const JsonValue list = root["supp_resolution"];
  if (!list) return refuse(kBadFile);
  if (list.size() < 1) return refuse(kBadSizes);
  // Entries after the fourth aren't read, so the result never has more than kNetSizes elements.
  for (int i = 0; i < std::min(list.size(), kNetSizes); ++i) {
    sizes.push_back(list.item(i).number());
    if (netIndex(sizes.back()) < 0) return refuse(kBadSizes);
  }
  return sizes;
}

// The way to a file in the description's folder or below it; empty for a name that leads somewhere else.
std::string wayTo(std::string_view name) {
  constexpr size_t kLongestName = 1023;
  if (name.empty() || name.size() > kLongestName) return {};
  // Works on the text alone, not on the disk: "a/../b" becomes "b" and is kept, "a/../../b"
  // becomes "../b" and is refused.
  const std::filesystem::path way = std::filesystem::path(name).lexically_normal();
  return way.is_absolute() || *way.begin() == ".." ? std::string() : way.string();
}

constexpr double kScaleUnit = 1e9;  // files hold scales as whole numbers

// Far beyond any byte's, and far from where sums overflow.
int zeroPointOf(JsonValue value) {
  // SkinNetwork adds up to 255 to the zero point, in int.
  constexpr int kLargest = 1 << 16;
  return std::clamp(value.number(), -kLargest, kLargest);
}

std::optional<NetModel> completed(NetModel model, JsonValue scale, JsonValue zeroPoint) {
  if (model.input.empty() || model.output.empty() || !scale || !zeroPoint) return refuse(kBadFormat);
  model.scale = static_cast<float>(scale.real() / kScaleUnit);
  model.zeroPoint = zeroPointOf(zeroPoint);
  // A scale beyond a float's range comes out infinite and is refused here, before a colour table
  // is built from it.
  return std::isfinite(model.scale) ? std::optional(model) : refuse(kBadFormat);
}

std::optional<NetModel> readModel(JsonValue node) {
  const JsonValue info = node["node_info"];
  NetModel model;
  for (const auto& [key, text] : {std::pair("input_node", &model.input), std::pair("output_node", &model.output)})
    *text = info[key].text();
  return completed(model, info["out_scales"], info["out_zeps"]);
}

// Names of older models carry the description's version before the first dot, and a digit for their size. Says what
// doesn't fit.
bool fitsName(std::string_view name, std::string_view version, int size) {
  constexpr size_t kVersionDigits = 3, kSizePlace = 13;
  const size_t dot = name.find('.');
  if (dot != std::string_view::npos && dot > kVersionDigits) {
    std::string digits;
    // Takes the first character of each part of the version, three at most: "1.2.3" gives "123",
    // "1.12.3" gives "113". A version of two parts gives two characters, which can't equal the
    // three before the dot.
    for (size_t start = 0; digits.size() < kVersionDigits && start < version.size();) {
      digits += version[start];
      const size_t next = version.find('.', start);
      start = next == std::string_view::npos ? version.size() : next + 1;
    }
    if (digits != name.substr(dot - kVersionDigits, kVersionDigits)) {
      textureLog.error(
          "The version number of model01 does not match the version number of the JSON configuration file!\n");
      return false;
    }
  }
  // The fourteenth character counts from 1: '1' stands for 256 pixels, '4' for 1024. A shorter
  // name gives -1, which can't match, since withModels() has passed over sizes that no network
  // has.
  const int index = name.size() > kSizePlace ? name[kSizePlace] - '1' : -1;
  if (index == netIndex(size)) return true;
  const bool isSize = index >= 0 && index < kNetSizes;
  textureLog.error(
      isSize ? "The model(%.*s) does not match the network input size!\n" : "The model name %.*s is invalid!\n",
      static_cast<int>(name.size()), name.data());
  return false;
}

std::optional<NetModel> readOlderModel(JsonValue node) {
  // The older format is read by place, not by key: the node names come first, then the scale, then
  // the zero point, the last two each as the second item of its own list.
  const JsonValue info = node["node_info"], names = info.item(0);
  NetModel model;
  model.input = names.item(0).text();
  model.output = names.item(1).text();
  return completed(model, info.item(1).item(1), info.item(2).item(1));
}

// Missing is as good as `otherwise`, if there is one. Null, or what is wrong.
const char* readChoice(JsonValue value, int choices, int otherwise, int& choice) {
  // Written even when the value is refused, so callers may use it as an index once null has come
  // back.
  choice = value ? value.number(-1) : otherwise;
  if (choice >= 0 && choice < choices) return nullptr;
  return value ? kBadDevice : kBadFile;
}

// All but the networks.
std::optional<ModelConfig> readSettings(JsonValue root, bool isOlder) {
  std::vector<const char*> versions = {"version_model", "version_platform"};
  if (isOlder) versions = {"version"};
  for (const char* key : versions) {
    if (!root[key]) return refuse(kBadFormat);
    textureLog.progress("%s = %s \n", key, std::string(root[key].text()).c_str());
  }
  if (!root["release data"]) return refuse(kBadFile);
  if (root["mode_type"].number() != 0)
    return refuse("FaceBeautyAISkinConfig.json file is invalide, mode_type is error!\n");

  ModelConfig config;
  int device = 0, power = 0, frame = 0;
  if (const char* wrong = readChoice(root["device"], 4, -1, device)) return refuse(wrong);
  config.device = static_cast<NetDevice>(device);
  constexpr const char* kDevices[] = {"MTK", "SAMSUNG", "QCOM", "QCOM_HTA "};
  textureLog.progress("device = %d for %s\n", device, kDevices[device]);
  // The newer format must state its power mode, as -1 is out of range. An older one without it
  // gets 2 (save) on kQcom and 0 (performance) elsewhere.
  const int usualPower = !isOlder ? -1 : config.device == NetDevice::kQcom ? 2 : 0;
  if (const char* wrong = readChoice(root["power_mode"], 3, usualPower, power)) return refuse(wrong);
  config.power = static_cast<NetPower>(power);
  constexpr const char* kPowers[] = {"performance", "balance", "save"};
  textureLog.progress("powermode = %d for %s \n", power, kPowers[power]);
  if (!isOlder) {
    if (readChoice(root["frame"], 2, 0, frame)) return refuse("AISkin.json file is invalide, frame is error!\n");
    textureLog.progress("%sframe = %d for %s \n", root["frame"] ? "" : " default ", frame, frame ? "brisal" : "zorp");
  }
  config.needsOtherRuntime = frame == 1;
  return config;
}

std::optional<ModelConfig> withModels(ModelConfig config, JsonValue root, bool isOlder, const std::string& directory) {
  const std::optional<std::vector<int>> sizes = sizesOf(root);
  if (!sizes) return {};
  for (const char* key : {"model01", "model02", "model03", "model04"}) {
    const JsonValue node = root[key];
    const int size = node["net_size"].number(), index = netIndex(size);
    // An entry that is missing or has an unknown size is passed over here; the comparison below
    // refuses the description if a listed size got no network.
    if (!node || index < 0) continue;
    const std::string_view name = node["model_name"].text();
    const std::string way = wayTo(name);
    if (way.empty()) return refuse(kBadFormat);
    if (isOlder && !fitsName(name, root["version"].text(), size)) return refuse(kBadFormat);
    config.nets[index] = isOlder ? readOlderModel(node) : readModel(node);
    if (!config.nets[index]) return {};
    config.nets[index]->path = directory + "/" + way;
  }
  for (int i = 0; i < kNetSizes; ++i) {
    // Both directions count: a listed size without a network is refused, and so is a network whose
    // size isn't listed. A list of [512, 256] with a model for 512 alone fails at 256.
    const bool isListed = std::ranges::find(*sizes, netSize(i)) != sizes->end();
    if (isListed != config.nets[i].has_value()) return refuse(kBadSizes);
  }
  return config;
}

}  // namespace

std::optional<ModelConfig> readModelConfig(const std::string& directory) {
  const std::optional<ConfigFile> file = readConfigFile(directory);
  if (!file) return {};
  // ModelConfig holds its own strings, so nothing that is returned points into the document or the
  // file's text.
  const JsonDocument document(file->text.c_str());
  const JsonValue root = document.root();
  if (!root) return refuse(kBadFile);
  const std::optional<ModelConfig> settings = readSettings(root, file->isOlder);
  return settings ? withModels(*settings, root, file->isOlder, directory) : settings;
}

std::optional<std::vector<int>> readModelSizes(const std::string& directory) {
  const std::optional<ConfigFile> file = readConfigFile(directory);
  if (!file) return {};
  const JsonDocument document(file->text.c_str());
  return document.root() ? sizesOf(document.root()) : std::nullopt;
}

}  // namespace kelo
