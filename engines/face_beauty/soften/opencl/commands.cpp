/*
 * Creates images, moves samples in and out of them and queues kernels and copies for one frame.
 * Kernels and copies are only queued, each leaving an event, while mapping blocks until the
 * in-order queue has got that far. The first failure is kept in the status, and from then on the
 * calls that would queue or create something return at once with nothing. A kernel that fails
 * while it runs is noticed in finish(), which therefore has to come before the results are used.
 */
#include "engines/face_beauty/soften/opencl/commands.h"

#include <algorithm>
#include <array>

#include "engines/face_beauty/common/beauty_log.h"

namespace kelo {
namespace {

template <class T>
ImageCL uploadAs(SamplesCL samples, CommandsCL& commands, const PlaneOf<const T>& plane) {
  ImageCL image = commands.create(samples, plane.width, plane.height);
  // What was in the image is discarded by this mapping, so the copy has to fill all of it. The
  // mapping ends with this statement, before the image is returned, because a kernel must not use
  // an image that is still mapped for writing.
  if (const MappedCL<T> mapped(commands, image, CL_MAP_WRITE_INVALIDATE_REGION); mapped) copyPlane(plane, *mapped);
  return image;
}

// The channel type also decides how a kernel has to read the image: read_imageui for bytes and
// sums, read_imagei for lines, read_imagef for both kinds of floats.
constexpr cl_image_format formatOf(SamplesCL samples) {
  switch (samples) {
    case SamplesCL::kBytes:
      return {CL_R, CL_UNSIGNED_INT8};
    case SamplesCL::kSums:
      return {CL_R, CL_UNSIGNED_INT32};
    case SamplesCL::kFloats:
      return {CL_R, CL_FLOAT};
    case SamplesCL::kLines:
      return {CL_RG, CL_SIGNED_INT16};
    case SamplesCL::kFloatLines:
      return {CL_RG, CL_FLOAT};
  }
  return {};
}

}  // namespace

// The lock is taken first and held for the lifetime of this object, so a second one on the same
// processor waits here. kernels_ is filled by the build's thread and may be looked at only after
// the wait.
CommandsCL::CommandsCL(SkinSoftenCL& processor) : processor_(processor), lock_(processor.inUse_) {
  processor.building_.wait();
  if (processor.kernels_.empty()) status_ = Cause::kWrongState;
}

void CommandsCL::fail(cl_int code, const char* function) {
  // Only the first failure is kept and logged. A call can return no object and yet leave
  // CL_SUCCESS as its code; that still has to count as a failure, hence kFailed.
  if (ok()) status_ = beautyLog.failure(function, code == CL_SUCCESS ? Cause::kFailed : Status::ofLibrary(code));
}

void CommandsCL::finish() {
  if (!ok() || events_.empty()) return;
  // The queue is in order, so once the last command is done the earlier ones are too. The loop
  // still asks each for its state, which is negative when that command failed.
  check(clWaitForEvents(1, &events_.back().event), "clWaitForEvents");
  for (const Event& command : events_) {
    cl_int state = CL_COMPLETE;
    check(clGetEventInfo(command.event, CL_EVENT_COMMAND_EXECUTION_STATUS, sizeof(state), &state, nullptr),
          "clGetEventInfo");
    check(state, "a command");
  }
  if (ok() && beautyLog.printsProgress()) logTimes();
  events_.clear();
}

void CommandsCL::logTimes() const {
  beautyLog.progress("[SkinSoftenCL] Sync %d event\n", static_cast<int>(events_.size()));
  const auto timeOf = [](const Event& command, cl_profiling_info moment) {
    cl_ulong nanoseconds = 0;
    clGetEventProfilingInfo(command.event, moment, sizeof(nanoseconds), &nanoseconds, nullptr);
    return static_cast<double>(nanoseconds) / 1e6;
  };
  // All times are printed relative to this one, in milliseconds: the clock counts nanoseconds, so
  // 2,500,000 become 2.5.
  const double first = timeOf(events_.front(), CL_PROFILING_COMMAND_QUEUED);
  beautyLog.progress("[SkinSoftenCL] Time ref: %.3lf\n", first);
  for (size_t i = 0; i < events_.size(); ++i) {
    const double queued = timeOf(events_[i], CL_PROFILING_COMMAND_QUEUED),
                 submitted = timeOf(events_[i], CL_PROFILING_COMMAND_SUBMIT),
                 started = timeOf(events_[i], CL_PROFILING_COMMAND_START),
                 ended = timeOf(events_[i], CL_PROFILING_COMMAND_END);
    beautyLog.progress("[SkinSoftenCL] Event[%d] %.3lf - %.3lf - %.3lf - %.3lf time: %.3lf\n", static_cast<int>(i),
                       queued - first, submitted - first, started - first, ended - first, ended - started);
  }
}

ImageCL CommandsCL::create(SamplesCL samples, int width, int height) {
  if (!ok()) return {};
  const cl_image_format format = formatOf(samples);
  cl_image_desc description = {};
  description.image_type = CL_MEM_OBJECT_IMAGE2D;
  description.image_width = width;
  description.image_height = height;
  cl_int error = CL_INVALID_PLATFORM;
  MemoryCL memory(clCreateImage(processor_.context_.get(), CL_MEM_READ_WRITE | CL_MEM_ALLOC_HOST_PTR, &format,
                                &description, nullptr, &error));
  // After a failure the image keeps its size but has no memory, so it tests as false.
  if (!memory) fail(error, "clCreateImage");
  return {{width, height}, std::move(memory)};
}

ImageCL CommandsCL::upload(const ConstPlane& plane) { return uploadAs<uint8_t>(SamplesCL::kBytes, *this, plane); }

ImageCL CommandsCL::upload(const PlaneOf<const float>& plane) {
  return uploadAs<float>(SamplesCL::kFloats, *this, plane);
}

cl_kernel CommandsCL::find(const char* kernel) {
  if (!ok()) return nullptr;
  const auto found = processor_.kernels_.find(kernel);
  if (found != processor_.kernels_.end()) return found->second.get();
  fail(CL_INVALID_KERNEL_NAME, kernel);
  return nullptr;
}

void CommandsCL::enqueue(cl_kernel kernel, const SizeCL& size, WorkGroup group) {
  if (!ok()) return;
  // Rounds up to whole groups, as the global size has to be a multiple of the group's: 60 pixels
  // in groups of 8 give (60 + 7) / 8 * 8 = 64 items. The last items may thus lie beyond the size
  // that was asked for.
  const auto whole = [](size_t count, size_t part) { return (count + part - 1) / part * part; };
  const size_t items[] = {whole(size.width, group.width), whole(size.height, group.height)};
  const size_t groupItems[] = {group.width, group.height};
  check(clEnqueueNDRangeKernel(processor_.queue_.get(), kernel, 2, nullptr, items, groupItems, 0, nullptr, nextEvent()),
        "clEnqueueNDRangeKernel");
}

void CommandsCL::copy(const ImageCL& from, PointCL fromCorner, const ImageCL& to, PointCL toCorner) {
  if (!ok()) return;
  const auto origin = [](PointCL corner) { return std::array{size_t(corner.x), size_t(corner.y), size_t{0}}; };
  // The corners aren't taken off the region, so from its corner on, each image must have room for
  // the smaller width and height.
  const size_t region[] = {static_cast<size_t>(std::min(from.width, to.width)),
                           static_cast<size_t>(std::min(from.height, to.height)), 1};
  check(clEnqueueCopyImage(processor_.queue_.get(), from.memory.get(), to.memory.get(), origin(fromCorner).data(),
                           origin(toCorner).data(), region, 0, nullptr, nextEvent()),
        "clEnqueueCopyImage");
}

void* CommandsCL::map(const ImageCL& image, cl_map_flags flags, size_t& pitch) {
  if (!ok()) return nullptr;
  const size_t origin[3] = {}, region[] = {static_cast<size_t>(image.width), static_cast<size_t>(image.height), 1};
  cl_int error = CL_INVALID_PLATFORM;
  // Blocks until the samples are there, after all commands queued before. The pitch comes back in
  // bytes; MappedCL turns it into samples.
  void* data = clEnqueueMapImage(processor_.queue_.get(), image.memory.get(), CL_TRUE, flags, origin, region, &pitch,
                                 nullptr, 0, nullptr, nullptr, &error);
  if (!data) fail(error, "clEnqueueMapImage");
  return data;
}

void CommandsCL::unmap(cl_mem memory, const void* address) {
  // Done even after a failure elsewhere, so that no image stays mapped.
  check(clEnqueueUnmapMemObject(processor_.queue_.get(), memory, const_cast<void*>(address), 0, nullptr, nullptr),
        "clEnqueueUnmapMemObject");
}

}  // namespace kelo
