// The network runtime, with one kind of network: it smooths a picture and keeps its edges. A model is a text file:
//
//   zorp model 1
//   input IN output OUT size 256 scale 0.003921569 zero 0 radius 4 strength 100
//
// The strength is 0 to 100; with 0 the picture comes back as it was.
#include "phone/zorp.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <fstream>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "standins/common/given.h"
#include "standins/zorp/zorp_control.h"

namespace {

constexpr int kChannels = 3;

struct Control {
  std::mutex mutex;
  std::string version = "1.0.10", failing;
  int callsLeft = 0;  // until it fails
  std::map<std::string, int> delays;
};

Control& control() {
  static Control control;
  return control;
}

std::atomic<int> living = 0;

// Waits as long as it was told to; false when the function is to fail.
bool enter(const char* function) {
  int delay = 0;
  bool fails = false;
  {
    const std::lock_guard lock(control().mutex);
    const auto found = control().delays.find(function);
    if (found != control().delays.end()) delay = found->second;
    fails = control().failing == function && control().callsLeft-- <= 0;
  }
  if (delay > 0) std::this_thread::sleep_for(std::chrono::milliseconds(delay));
  return !fails;
}

struct Model {
  std::string input, output;
  int size = 0, zero = 0, radius = 0, strength = 0;
  float scale = 1;
};

bool load(const char* path, Model& model) {
  std::ifstream file(path);
  std::string line, key;
  if (!std::getline(file, line) || line != "zorp model 1") return false;
  while (file >> key) {
    if (key == "input") file >> model.input;
    if (key == "output") file >> model.output;
    if (key == "size") file >> model.size;
    if (key == "scale") file >> model.scale;
    if (key == "zero") file >> model.zero;
    if (key == "radius") file >> model.radius;
    if (key == "strength") file >> model.strength;
  }
  return model.size > 0 && model.size <= 1024 && model.scale > 0 && !model.input.empty() && !model.output.empty();
}

struct Tensor {
  int height, width, channels, type;
  int zero = 0;
  float scale = 1;
  std::vector<float> values;    // of a session: 0 to 1
  std::vector<uint8_t> memory;  // of a caller

  size_t count() const { return static_cast<size_t>(height) * width * channels; }
};

struct Session {
  Model model;
  Tensor input, output;

  explicit Session(const Model& model)
      : model(model), input{model.size, model.size, kChannels, 0}, output{model.size, model.size, kChannels,
                                                                          0,          model.zero, model.scale} {
    input.values.resize(input.count());
    output.values.resize(output.count());
  }
};

struct Net {
  Model model;
  bool isLoaded = false;
  std::vector<std::unique_ptr<Session>> sessions;
  kelo::standins::Given sessionNames;  // until it is destroyed
};

// Means over the square window around each value, clipped at the borders.
std::vector<float> boxMeans(const std::vector<float>& values, int size, int radius) {
  std::vector<double> sums(static_cast<size_t>(size + 1) * (size + 1));
  const auto at = [&](int x, int y) -> double& { return sums[static_cast<size_t>(y) * (size + 1) + x]; };
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x)
      at(x + 1, y + 1) = at(x, y + 1) + at(x + 1, y) - at(x, y) + values[static_cast<size_t>(y) * size + x];
  std::vector<float> means(values.size());
  for (int y = 0; y < size; ++y)
    for (int x = 0; x < size; ++x) {
      const int left = std::max(x - radius, 0), right = std::min(x + radius + 1, size);
      const int top = std::max(y - radius, 0), bottom = std::min(y + radius + 1, size);
      means[static_cast<size_t>(y) * size + x] = static_cast<float>(
          (at(right, bottom) - at(left, bottom) - at(right, top) + at(left, top)) / ((right - left) * (bottom - top)));
    }
  return means;
}

// A guided filter, each channel by itself.
void smooth(const Model& model, const std::vector<float>& in, std::vector<float>& out) {
  if (model.strength == 0) {
    out = in;
    return;
  }
  constexpr float kFlat = 0.005f;  // the variance below which an area counts as flat, where its mean is 1
  const size_t pixels = static_cast<size_t>(model.size) * model.size;
  for (int channel = 0; channel < kChannels; ++channel) {
    std::vector<float> values(pixels), squares(pixels);
    for (size_t i = 0; i < pixels; ++i) values[i] = in[kChannels * i + channel], squares[i] = values[i] * values[i];
    const std::vector<float> means = boxMeans(values, model.size, model.radius);
    std::vector<float> slopes = boxMeans(squares, model.size, model.radius), offsets(pixels);
    for (size_t i = 0; i < pixels; ++i) {
      const float variance = std::max(slopes[i] - means[i] * means[i], 0.0f);
      slopes[i] = variance / (variance + kFlat * means[i] * means[i] + 1e-6f);
      offsets[i] = means[i] * (1 - slopes[i]);
    }
    slopes = boxMeans(slopes, model.size, model.radius), offsets = boxMeans(offsets, model.size, model.radius);
    const float share = static_cast<float>(model.strength) / 100;
    for (size_t i = 0; i < pixels; ++i)
      out[kChannels * i + channel] = values[i] + share * (slopes[i] * values[i] + offsets[i] - values[i]);
  }
}

Tensor* tensorOf(void* session, const char* node, const std::string Model::*name, Tensor Session::*tensor) {
  auto& self = *static_cast<Session*>(session);
  return node && self.model.*name == node ? &(self.*tensor) : nullptr;
}

const Tensor& of(const void* tensor) { return *static_cast<const Tensor*>(tensor); }

}  // namespace

void failZorpAt(const char* function, int after) {
  const std::lock_guard lock(control().mutex);
  control().failing = function ? function : "";
  control().callsLeft = after;
}
void delayZorpAt(const char* function, int milliseconds) {
  const std::lock_guard lock(control().mutex);
  control().delays[function] = milliseconds;
}
void setZorpVersion(const char* version) {
  const std::lock_guard lock(control().mutex);
  control().version = version;
}
int livingZorpObjects() { return living; }

const char* zorpGetVersion() {
  const std::lock_guard lock(control().mutex);
  return control().version.c_str();
}

void* zorpNetCreate() {
  if (!enter("zorpNetCreate")) return nullptr;
  ++living;
  return new Net;
}
int zorpNetSetPowerMode(void*, int) { return 0; }
int zorpNetSetFrequencyHint(void*, int) { return 0; }
int zorpNetSetInferenceType(void*, int) { return 0; }
int zorpNetSetThreadsNum(void*, int) { return 0; }
int zorpNetLoadModelFromPath(void* net, const char* path) {
  if (!enter("zorpNetLoadModelFromPath")) return -1;
  Net& self = *static_cast<Net*>(net);
  self.isLoaded = load(path, self.model);
  return self.isLoaded ? 0 : -1;
}
void* zorpNetCreateSession(void* net, const char* name) {
  Net& self = *static_cast<Net*>(net);
  if (!enter("zorpNetCreateSession") || !self.isLoaded) return nullptr;
  self.sessionNames.addText(name);
  return self.sessions.emplace_back(std::make_unique<Session>(self.model)).get();
}
int zorpNetUnloadModel(void* net) {
  static_cast<Net*>(net)->isLoaded = false;
  return enter("zorpNetUnloadModel") ? 0 : -1;
}
void zorpNetDestroy(void* net) {
  enter("zorpNetDestroy");
  if (!static_cast<Net*>(net)->sessionNames.intact()) return;
  delete static_cast<Net*>(net);
  --living;
}

void* zorpSessionGetInputTensor(void* session, const char* node) {
  return enter("zorpSessionGetInputTensor") ? tensorOf(session, node, &Model::input, &Session::input) : nullptr;
}
void* zorpSessionGetOutputTensor(void* session, const char* node) {
  return enter("zorpSessionGetOutputTensor") ? tensorOf(session, node, &Model::output, &Session::output) : nullptr;
}
int zorpSessionWarmup(void*) { return enter("zorpSessionWarmup") ? 0 : -1; }
int zorpSessionRun(void* session) {
  if (!enter("zorpSessionRun")) return -1;
  auto& self = *static_cast<Session*>(session);
  smooth(self.model, self.input.values, self.output.values);
  return 0;
}
int zorpSessionCooldown(void*) { return enter("zorpSessionCooldown") ? 0 : -1; }

int zorpTensorGetBatch(const void*) { return 1; }
int zorpTensorGetHeight(const void* tensor) { return of(tensor).height; }
int zorpTensorGetWidth(const void* tensor) { return of(tensor).width; }
int zorpTensorGetChannel(const void* tensor) { return of(tensor).channels; }
void* zorpTensorCreate(int, int height, int width, int channel, int, int type, int) {
  if (!enter("zorpTensorCreate")) return nullptr;
  auto* tensor = new Tensor{height, width, channel, type};
  tensor->memory.resize(tensor->count() * (type == kZorpFloats ? sizeof(float) : 1));
  ++living;
  return tensor;
}
void zorpTensorDestroy(void* tensor) {
  delete static_cast<Tensor*>(tensor);
  --living;
}
void* zorpTensorGetHostBuffer(void* tensor) {
  return enter("zorpTensorGetHostBuffer") ? static_cast<Tensor*>(tensor)->memory.data() : nullptr;
}

int zorpTensorUpload(void* sessionTensor, const void* hostTensor) {
  auto& to = *static_cast<Tensor*>(sessionTensor);
  const Tensor& from = of(hostTensor);
  if (!enter("zorpTensorUpload") || from.count() != to.count()) return -1;
  if (from.type == kZorpFloats)
    std::memcpy(to.values.data(), from.memory.data(), from.memory.size());
  else
    std::ranges::transform(from.memory, to.values.begin(),
                           [](uint8_t value) { return static_cast<float>(value) / 255; });
  return 0;
}
int zorpTensorDownload(const void* sessionTensor, void* hostTensor) {
  const Tensor& from = of(sessionTensor);
  auto& to = *static_cast<Tensor*>(hostTensor);
  if (!enter("zorpTensorDownload") || from.count() != to.count()) return -1;
  to.scale = from.scale, to.zero = from.zero;
  if (to.type == kZorpFloats)
    std::memcpy(to.memory.data(), from.values.data(), to.memory.size());
  else
    std::ranges::transform(from.values, to.memory.begin(), [&](float value) {
      return static_cast<uint8_t>(std::clamp(std::lround(value / from.scale) - from.zero, 0l, 255l));
    });
  return 0;
}
int zorpTensorGetZeroPoint(const void* tensor, int* zeroPoint) {
  *zeroPoint = of(tensor).zero;
  return enter("zorpTensorGetZeroPoint") ? 0 : -1;
}
int zorpTensorGetScale(const void* tensor, float* scale) {
  *scale = of(tensor).scale;
  return enter("zorpTensorGetScale") ? 0 : -1;
}
