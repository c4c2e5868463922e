// A phone's OpenCL library with the desktop's runtime behind it. It lets a processor pass for a graphics processor, and
// keeps two-channel images, which that runtime lacks, in four channels.
#pragma GCC visibility push(default)
#include "phone/opencl.h"
#pragma GCC visibility pop

#include <algorithm>
#include <atomic>
#include <cstring>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "imagelib/base/symbol_library.h"
#include "standins/opencl/failures.h"

namespace {

// Linked to, the runtime's names would be our own.
struct Runtime : kelo::SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
// Makes one member for each function of the list, under the function's own name.
#define LOOK_UP(result, name, parameters, arguments) KELO_SYMBOL(name);
  KELO_OPENCL_FUNCTIONS(LOOK_UP)
#undef LOOK_UP
};

const Runtime& runtime() {
  static const Runtime& library = *new Runtime("libOpenCL.so.1");  // used until the process ends
  return library;
}

struct {
  std::mutex lock;
  std::string function;
  int callsLeft = 0;
} failing;

std::atomic<int32_t> objects = 0;

// Only calls of the named function count down: after failOpenCL(name, 2) two succeed, and the
// third and all later ones fail. If the runtime lacks a function, every call fails.
bool fails(const char* function) {
  const std::lock_guard guard(failing.lock);
  return !runtime().complete() || (failing.function == function && --failing.callsLeft < 0);
}

// The first argument of a type, such as the place for an error; zero when there is none.
template <class Wanted, class... Arguments>
Wanted argument(Arguments... arguments) {
  // Types must match exactly, and a null or zero value gives way to a later one of the same type.
  Wanted found = {};
  const auto look = [&](auto value) {
    if constexpr (std::is_same_v<decltype(value), Wanted>) found = found ? found : value;
  };
  (look(arguments), ...);
  return found;
}

// How many objects a successful call has made, or released.
int32_t madeBy(std::string_view function, bool hasEvent, cl_uint kernels) {
  // Must come before the test for the prefix, which this name matches too.
  if (function == "clReleaseDevice") return 0;  // those are the system's own
  if (function.starts_with("clRelease")) return -1;
  if (function == "clCreateKernelsInProgram") return static_cast<int32_t>(kernels);
  // Retaining counts like making, because each retain needs a release of its own. A call that was
  // given a place for an event has made that event.
  return hasEvent || function.starts_with("clCreate") || function.starts_with("clRetain") ? 1 : 0;
}

template <class Result>
Result failure(cl_int* error) {
  // Functions that return an object report through `error`, where the caller gave one; the others
  // return the code itself.
  if (error) *error = CL_OUT_OF_RESOURCES;
  if constexpr (std::is_pointer_v<Result>)
    return nullptr;
  else
    return CL_OUT_OF_RESOURCES;
}

// An image of two channels as the caller sees it while it is mapped.
struct PackedImage {
  uint8_t* runtimeData;
  size_t runtimePitch, width, height, channelBytes;
  std::vector<uint8_t> samples;

  // Rows without padding: 100 pixels of 2-byte channels take 400 bytes, where the runtime's four
  // channels take at least 800.
  size_t pitch() const { return 2 * width * channelBytes; }
  template <class Copy>
  void forPixels(Copy&& copy) {
    // Hands over the caller's pixel first and the runtime's second; the callback decides which way
    // to copy.
    for (size_t y = 0; y < height; ++y)
      for (size_t x = 0; x < width; ++x)
        copy(&samples[y * pitch() + 2 * x * channelBytes], runtimeData + y * runtimePitch + 4 * x * channelBytes);
  }
};

// Guards both maps below.
std::mutex packedLock;
std::map<cl_mem, size_t> pairs;       // images of two channels, with the size of one
std::map<void*, PackedImage> packed;  // by the address that the caller got

// Drops the type that was asked for, so that a processor is found as well.
cl_int getAnyDevice(cl_platform_id platform, cl_device_type, cl_uint room, cl_device_id* devices, cl_uint* count) {
  return runtime().clGetDeviceIDs(platform, CL_DEVICE_TYPE_ALL, room, devices, count);
}

// Work-groups as small as many phones have them.
cl_int getDeviceInfo(cl_device_id device, cl_device_info what, size_t room, void* value, size_t* size) {
  const cl_int result = runtime().clGetDeviceInfo(device, what, room, value, size);
  constexpr size_t kPhoneGroup = 256;
  // With a null `value` only the size was asked for. After a success the caller's room is known to
  // hold a size_t.
  if (result == CL_SUCCESS && what == CL_DEVICE_MAX_WORK_GROUP_SIZE && value)
    std::memcpy(value, &kPhoneGroup, sizeof(kPhoneGroup));
  return result;
}

cl_mem createImage(cl_context context, cl_mem_flags flags, const cl_image_format* format,
                   const cl_image_desc* description, void* data, cl_int* error) {
  const bool isPair = format->image_channel_order == CL_RG;
  if (isPair && data) return failure<cl_mem>(error);  // nobody hands over pairs
  cl_image_format stored = *format;
  if (isPair) stored.image_channel_order = CL_RGBA;
  const cl_mem image = runtime().clCreateImage(context, flags, &stored, description, data, error);
  // Releasing an image leaves its entry in `pairs`. A stale one would make a new image of another
  // kind at the same address be unpacked as two channels.
  const std::lock_guard guard(packedLock);
  pairs.erase(image);  // addresses come back
  const cl_channel_type type = format->image_channel_data_type;
  const bool isByte = type == CL_UNORM_INT8 || type == CL_UNSIGNED_INT8 || type == CL_SIGNED_INT8;
  // Bytes per channel: 1 for the byte types, 4 for CL_FLOAT, and 2 for whatever else comes.
  if (image && isPair) pairs[image] = isByte ? 1 : type == CL_FLOAT ? 4 : 2;
  return image;
}

void* mapImage(cl_command_queue queue, cl_mem image, cl_bool blocking, cl_map_flags flags, const size_t* origin,
               const size_t* region, size_t* rowPitch, size_t* slicePitch, cl_uint count, const cl_event* waitFor,
               cl_event* event, cl_int* error) {
  const std::lock_guard guard(packedLock);
  const auto pair = pairs.find(image);
  // Two-channel images are mapped blocking even if the caller didn't ask for it, since their
  // pixels are copied right below.
  void* data = runtime().clEnqueueMapImage(queue, image, blocking || pair != pairs.end(), flags, origin, region,
                                           rowPitch, slicePitch, count, waitFor, event, error);
  if (!data || pair == pairs.end()) return data;
  PackedImage mapped = {static_cast<uint8_t*>(data), *rowPitch, region[0], region[1], pair->second, {}};
  mapped.samples.resize(mapped.pitch() * mapped.height);
  // Done whatever the flags say: unmap writes all samples back, so those that the caller leaves
  // alone must hold the image's content.
  mapped.forPixels([&](uint8_t* two, const uint8_t* four) { std::copy_n(four, 2 * mapped.channelBytes, two); });
  *rowPitch = mapped.pitch();
  // Moving a vector keeps its storage, so the address stays right in the map, but it has to be
  // read before the move.
  void* address = mapped.samples.data();
  packed[address] = std::move(mapped);
  return address;
}

cl_int unmap(cl_command_queue queue, cl_mem memory, void* address, cl_uint count, const cl_event* waitFor,
             cl_event* event) {
  const std::lock_guard guard(packedLock);
  // Addresses not found here, such as those of other images and of buffers, go to the runtime as
  // they are.
  if (const auto found = packed.find(address); found != packed.end()) {
    PackedImage& mapped = found->second;
    // Has to happen before the runtime unmaps, while its memory may still be written. The third
    // and fourth channels are left alone.
    mapped.forPixels([&](const uint8_t* two, uint8_t* four) { std::copy_n(two, 2 * mapped.channelBytes, four); });
    address = mapped.runtimeData;
    packed.erase(found);
  }
  return runtime().clEnqueueUnmapMemObject(queue, memory, address, count, waitFor, event);
}

// What the caller gets: the runtime's functions but for those above.
const Runtime& phone() {
  struct Phone : Runtime {
    Phone() {
// Takes all of the runtime's functions first, so that the assignments below can replace some. The
// replacements call runtime(), not phone(), or they would end up in themselves.
#define TAKE_OVER(result, name, parameters, arguments) name = runtime().name;
      KELO_OPENCL_FUNCTIONS(TAKE_OVER)
#undef TAKE_OVER
      clGetDeviceIDs = getAnyDevice;
      clGetDeviceInfo = getDeviceInfo;
      clCreateImage = createImage;
      clEnqueueMapImage = mapImage;
      clEnqueueUnmapMemObject = unmap;
    }
  };
  static const Phone& functions = *new Phone;
  return functions;
}

// The argument types are deduced from the function alone; type_identity_t lets the values convert
// to them.
template <class Result, class... Arguments>
Result call(const char* name, Result (*function)(Arguments...), std::type_identity_t<Arguments>... arguments) {
  // A forced failure never reaches the runtime, so nothing is made or released and the count
  // stays.
  if (fails(name)) return failure<Result>(argument<cl_int*>(arguments...));
  const Result result = function(arguments...);
  bool succeeded;
  if constexpr (std::is_pointer_v<Result>)
    succeeded = result != nullptr;
  else
    succeeded = result == CL_SUCCESS;
  // Only successful calls change the count. Asking for kernels without a place to put them makes
  // none and adds 0.
  if (succeeded)
    objects += madeBy(name, argument<cl_event*>(arguments...) != nullptr,
                      argument<cl_kernel*>(arguments...) ? argument<cl_uint>(arguments...) : 0);
  return result;
}

}  // namespace

// Strips the parentheses from a list of arguments, so that they follow the name and the function
// in the call.
#define ARGUMENTS(...) __VA_ARGS__
#define PASS_ON(result, name, parameters, arguments) \
  result name parameters { return call(#name, phone().name, ARGUMENTS arguments); }
// Defines each OpenCL function of the list under its public name, as a passage through call().
KELO_OPENCL_FUNCTIONS(PASS_ON)
#undef PASS_ON

void failOpenCL(const char* function, int32_t calls) {
  // Function and count change together under the lock that fails() takes, so no call sees one
  // without the other.
  const std::lock_guard guard(failing.lock);
  failing.function = function ? function : "";
  failing.callsLeft = calls;
}

// Counts references rather than objects: one that was retained once counts as 2 until it is
// released.
int32_t openCLObjects() { return objects; }
