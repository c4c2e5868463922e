// One frame's work on the graphics processor. After the first failure nothing more is done, so that only the end needs
// a look at the status.
#pragma once

#include <array>
#include <utility>
#include <vector>

#include "engines/face_beauty/soften/opencl/skin_soften_cl.h"
#include "imagelib/base/plane.h"
#include "imagelib/base/status.h"

namespace kelo {

struct SizeCL {
  int width = 0, height = 0;
};

struct ImageCL : SizeCL {
  MemoryCL memory;

  explicit operator bool() const { return memory != nullptr; }
};

enum class SamplesCL { kBytes, kSums, kFloats, kLines, kFloatLines };  // lines: pairs, of 16 bits or floats

template <class T>
PlaneOf<const T> tableOf(const std::array<T, 256>& table) {
  return {table.data(), 256, 1, 256};
}

struct PointCL {
  int x = 0, y = 0;
};

class CommandsCL;

// An image's samples in the processor's own memory. Without any after a failure.
template <class T>
class MappedCL {
 public:
  MappedCL(CommandsCL& commands, const ImageCL& image, cl_map_flags flags);
  ~MappedCL();
  MappedCL(const MappedCL&) = delete;
  MappedCL& operator=(const MappedCL&) = delete;

  explicit operator bool() const { return plane_.data != nullptr; }
  const PlaneOf<T>& operator*() const { return plane_; }

 private:
  CommandsCL& commands_;
  cl_mem memory_;
  PlaneOf<T> plane_;
};

class CommandsCL {
 public:
  // Waits for the frame before, and for the program.
  explicit CommandsCL(SkinSoftenCL& processor);

  const Status& status() const { return status_; }
  bool ok() const { return status_.ok(); }

  ImageCL create(SamplesCL samples, int width, int height);
  ImageCL upload(const ConstPlane& plane);
  ImageCL upload(const PlaneOf<const float>& plane);

  // A work item for each pixel of a size. Arguments are images, whole numbers, floats and points.
  template <class... Arguments>
  void run(const char* kernel, const SizeCL& size, const Arguments&... arguments) {
    runInGroups({}, kernel, size, arguments...);
  }
  // For a kernel that counts on the size of its groups.
  template <class... Arguments>
  void runInGroups(WorkGroup group, const char* kernel, const SizeCL& size, const Arguments&... arguments) {
    const cl_kernel found = find(kernel);
    if (!found) return;
    cl_uint index = 0;
    (set(found, index++, arguments), ...);
    enqueue(found, size, group.width > 0 ? group : processor_.workGroupFor(found));
  }
  // Waits for all of it, and fails when any of it has. The log says how long each command took.
  void finish();

  // As much as fits into the smaller one.
  void copy(const ImageCL& from, PointCL fromCorner, const ImageCL& to, PointCL toCorner);

 private:
  template <class T>
  friend class MappedCL;

  void fail(cl_int code, const char* function);
  void check(cl_int code, const char* function) {
    if (code != CL_SUCCESS) fail(code, function);
  }
  cl_kernel find(const char* kernel);
  void enqueue(cl_kernel kernel, const SizeCL& size, WorkGroup group);
  void set(cl_kernel kernel, cl_uint index, const ImageCL& image) { setBytes(kernel, index, image.memory.get()); }
  void set(cl_kernel kernel, cl_uint index, PointCL point) { setBytes(kernel, index, cl_int2{{point.x, point.y}}); }
  void set(cl_kernel kernel, cl_uint index, int value) { setBytes(kernel, index, value); }
  void set(cl_kernel kernel, cl_uint index, float value) { setBytes(kernel, index, value); }
  template <class Value>
  void setBytes(cl_kernel kernel, cl_uint index, const Value& value) {
    check(clSetKernelArg(kernel, index, sizeof(value), &value), "clSetKernelArg");
  }
  // When each command was queued, submitted, begun and done, in milliseconds since the first was queued.
  void logTimes() const;
  void* map(const ImageCL& image, cl_map_flags flags, size_t& pitch);
  void unmap(cl_mem memory, const void* address);

  // Where the next command's event belongs.
  cl_event* nextEvent() { return &events_.emplace_back().event; }

  struct Event {
    cl_event event = nullptr;

    Event() = default;
    Event(Event&& other) noexcept : event(std::exchange(other.event, nullptr)) {}
    ~Event() {
      if (event) clReleaseEvent(event);
    }
  };

  SkinSoftenCL& processor_;
  std::unique_lock<std::mutex> lock_;
  std::vector<Event> events_;
  Status status_;
};

template <class T>
MappedCL<T>::MappedCL(CommandsCL& commands, const ImageCL& image, cl_map_flags flags)
    : commands_(commands), memory_(image.memory.get()) {
  size_t pitch = 0;
  if (void* data = commands.map(image, flags, pitch))
    plane_ = {static_cast<T*>(data), image.width, image.height, static_cast<ptrdiff_t>(pitch / sizeof(T))};
}

template <class T>
MappedCL<T>::~MappedCL() {
  if (plane_.data) commands_.unmap(memory_, plane_.data);
}

}  // namespace kelo
