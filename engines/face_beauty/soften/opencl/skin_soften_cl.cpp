/*
 * Sets up the graphics processor once and keeps its context, queue and kernels for the frames to
 * come. The constructor finds the device and makes the queue, then hands the slow build to a
 * background thread, which compiles the kernel texts as one program and files its kernels by name.
 * A map without kernels is the sign that this failed; CommandsCL waits for the build and looks at
 * it. Failures are logged and end in a status, not in an exception.
 */
#include "engines/face_beauty/soften/opencl/skin_soften_cl.h"

#include <algorithm>
#include <vector>

#include "engines/face_beauty/common/beauty_log.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/exception_guard.h"

namespace kelo {
namespace {

// Each include supplies one text. OpenCL compiles them joined in this order, so a later one can
// use what an earlier one defines.
const char* const kProgram[] = {
#include "kernels/images.cl.inc"
    ,
#include "kernels/pyramid.cl.inc"
    ,
#include "kernels/masks.cl.inc"
    ,
#include "kernels/spots.cl.inc"
    ,
#include "kernels/guided.cl.inc"
    ,
#include "kernels/nonlocal.cl.inc"
    ,
#include "kernels/color.cl.inc"
    ,
#include "kernels/blotches.cl.inc"
};

bool fail(cl_int code, const char* function) {
  beautyLog.error("Error %d with %s.\n", code, function);
  return false;
}

bool succeeded(cl_int code, const char* function) { return code == CL_SUCCESS || fail(code, function); }

std::string textOf(cl_device_id device, cl_device_info what) {
  size_t size = 0;
  // Asks for the length first and for the text itself in a second call.
  if (clGetDeviceInfo(device, what, 0, nullptr, &size) != CL_SUCCESS || size == 0) return {};
  std::string text(size, '\0');
  if (clGetDeviceInfo(device, what, size, text.data(), nullptr) != CL_SUCCESS) return {};
  text.pop_back();  // its terminating zero
  return text;
}

}  // namespace

SkinSoftenCL& SkinSoftenCL::shared() {
  // Built on the first call, even if several threads make it at once.
  static SkinSoftenCL shared;
  return shared;
}

SkinSoftenCL::SkinSoftenCL() noexcept {
  const Status status = guarded([this]() -> Status {
    if (!initDevice()) return Cause::kFailed;
    // Started only when the device, context and queue are there, as the build uses them from the
    // other thread.
    building_ = Background<Status>([this] { return buildProgram(); });
    return {};
  });
  if (status.ok())
    beautyLog.progress("[SkinSoftenCL] Initialized!\n");
  else
    beautyLog.error("[SkinSoftenCL] Error: CL invalid!\n");
}

bool SkinSoftenCL::initDevice() {
  cl_platform_id platform = nullptr;
  if (!succeeded(clGetPlatformIDs(1, &platform, nullptr), "clGetPlatformIDs")) return false;
  if (!succeeded(clGetDeviceIDs(platform, CL_DEVICE_TYPE_GPU, 1, &device_, nullptr), "clGetDeviceIDs")) return false;
  beautyLog.progress("%s, %s, %s\n", textOf(device_, CL_DEVICE_VENDOR).c_str(), textOf(device_, CL_DEVICE_NAME).c_str(),
                     textOf(device_, CL_DEVICE_VERSION).c_str());

  // A function that the library lacks leaves the error as it is.
  cl_int error = CL_INVALID_PLATFORM;
  context_.reset(clCreateContext(nullptr, 1, &device_, nullptr, nullptr, &error));
  if (!context_) return fail(error, "clCreateContext");
  // Set again, because the context's creation has overwritten it with its success.
  error = CL_INVALID_PLATFORM;
  // Without profiling the queue would have no times for CommandsCL::logTimes. Out-of-order
  // execution isn't asked for, and CommandsCL relies on that: a command sees the results of those
  // before it without waiting for their events.
  constexpr cl_queue_properties kTimed[] = {CL_QUEUE_PROPERTIES, CL_QUEUE_PROFILING_ENABLE, 0};
  queue_.reset(clCreateCommandQueueWithProperties(context_.get(), device_, kTimed, &error));
  return queue_ || fail(error, "clCreateCommandQueue");
}

Status SkinSoftenCL::buildProgram() {
  const CallTimer timer(beautyLog, "[SkinSoftenCL] Program build");
  Status status = guarded([this]() -> Status {
    program_ = makeProgram();
    if (program_) createKernels();
    return kernels_.empty() ? Cause::kFailed : Cause::kNone;
  });
  if (!status.ok()) beautyLog.error("[SkinSoftenCL] Error: failed to create program!\n");
  timer.end(resultOf(status));
  return status;
}

ProgramCL SkinSoftenCL::makeProgram() const {
  // No lengths are passed along below, so each text has to end with a zero.
  std::vector<const char*> texts(std::begin(kProgram), std::end(kProgram));
  cl_int error = CL_INVALID_PLATFORM;
  ProgramCL program(
      clCreateProgramWithSource(context_.get(), static_cast<cl_uint>(texts.size()), texts.data(), nullptr, &error));
  if (!program) return fail(error, "clCreateProgramWithSource"), nullptr;
  // Without a callback this returns only when the build is done.
  error = clBuildProgram(program.get(), 0, nullptr, "-cl-std=CL2.0", nullptr, nullptr);
  if (succeeded(error, "clBuildProgram")) return program;
  // The log has to fit into this size; a longer one makes the query fail with CL_INVALID_VALUE,
  // and then only the message about the space is printed.
  std::string log(8192, '\0');
  if (clGetProgramBuildInfo(program.get(), device_, CL_PROGRAM_BUILD_LOG, log.size(), log.data(), nullptr) ==
      CL_INVALID_VALUE)
    beautyLog.error("There was a build error, but there is insufficient space allocated to show the build logs.\n");
  else
    beautyLog.error("Build error:\n%s\n", log.c_str());
  return nullptr;
}

void SkinSoftenCL::createKernels() {
  size_t count = 0;
  if (clGetProgramInfo(program_.get(), CL_PROGRAM_NUM_KERNELS, sizeof(count), &count, nullptr) != CL_SUCCESS) return;
  std::vector<cl_kernel> handles(count);
  if (clCreateKernelsInProgram(program_.get(), static_cast<cl_uint>(count), handles.data(), nullptr) != CL_SUCCESS)
    return;
  // Takes ownership at once, so that the kernels are released if a name can't be read below.
  std::vector<KernelCL> kernels(handles.begin(), handles.end());
  decltype(kernels_) byName;
  for (KernelCL& kernel : kernels) {
    char name[128] = "";
    if (clGetKernelInfo(kernel.get(), CL_KERNEL_FUNCTION_NAME, sizeof(name), name, nullptr) != CL_SUCCESS) return;
    byName[name] = std::move(kernel);
  }
  // Happens only when all names are known, so kernels_ holds either the whole program or nothing.
  kernels_ = std::move(byName);
}

WorkGroup SkinSoftenCL::workGroupFor(cl_kernel kernel) const {
  size_t preferred = 0;
  if (clGetKernelWorkGroupInfo(kernel, device_, CL_KERNEL_PREFERRED_WORK_GROUP_SIZE_MULTIPLE, sizeof(preferred),
                               &preferred, nullptr) != CL_SUCCESS)
    preferred = 1;
  size_t across = 1, down = std::max<size_t>(preferred, 1);
  while (across < down && down > 1) across *= 2, down /= 2;
  return {across, down};
}

}  // namespace kelo
