// The OpenCL 2.0 of a graphics processor, as much of it as this library looks up at run time.
#pragma once

// This must stay above the include, because CL/cl.h reads the macro while it is being preprocessed
// and a later definition would come too late. The value is written as major, minor and patch
// digits, so 200 means 2.0.0. The header then declares what belongs to OpenCL up to 2.0 and leaves
// out newer additions. With a lower value such as 120, the 2.0 names used in the table below,
// clCreateCommandQueueWithProperties and its cl_queue_properties type among them, would no longer
// be declared by the header. With no value at all, the header picks a default of its own.
#define CL_TARGET_OPENCL_VERSION 200
#include <CL/cl.h>

// FUNCTION(result, name, parameters, arguments) is expanded for every function.
#define KELO_OPENCL_FUNCTIONS(FUNCTION)                                                                                \
  FUNCTION(cl_int, clGetPlatformIDs, (cl_uint room, cl_platform_id * platforms, cl_uint * count),                      \
           (room, platforms, count))                                                                                   \
  FUNCTION(cl_int, clGetDeviceIDs,                                                                                     \
           (cl_platform_id platform, cl_device_type type, cl_uint room, cl_device_id * devices, cl_uint * count),      \
           (platform, type, room, devices, count))                                                                     \
  FUNCTION(cl_int, clGetDeviceInfo,                                                                                    \
           (cl_device_id device, cl_device_info what, size_t room, void* value, size_t* size),                         \
           (device, what, room, value, size))                                                                          \
  FUNCTION(cl_int, clReleaseDevice, (cl_device_id device), (device))                                                   \
  FUNCTION(cl_context, clCreateContext,                                                                                \
           (const cl_context_properties* properties, cl_uint count, const cl_device_id* devices,                       \
            void(CL_CALLBACK * notify)(const char*, const void*, size_t, void*), void* user, cl_int* error),           \
           (properties, count, devices, notify, user, error))                                                          \
  FUNCTION(cl_int, clReleaseContext, (cl_context context), (context))                                                  \
  FUNCTION(cl_command_queue, clCreateCommandQueueWithProperties,                                                       \
           (cl_context context, cl_device_id device, const cl_queue_properties* properties, cl_int* error),            \
           (context, device, properties, error))                                                                       \
  FUNCTION(cl_int, clReleaseCommandQueue, (cl_command_queue queue), (queue))                                           \
  FUNCTION(cl_mem, clCreateImage,                                                                                      \
           (cl_context context, cl_mem_flags flags, const cl_image_format* format, const cl_image_desc* description,   \
            void* data, cl_int* error),                                                                                \
           (context, flags, format, description, data, error))                                                         \
  FUNCTION(cl_int, clRetainMemObject, (cl_mem memory), (memory))                                                       \
  FUNCTION(cl_int, clReleaseMemObject, (cl_mem memory), (memory))                                                      \
  FUNCTION(cl_program, clCreateProgramWithSource,                                                                      \
           (cl_context context, cl_uint count, const char** texts, const size_t* lengths, cl_int* error),              \
           (context, count, texts, lengths, error))                                                                    \
  FUNCTION(cl_int, clReleaseProgram, (cl_program program), (program))                                                  \
  FUNCTION(cl_int, clBuildProgram,                                                                                     \
           (cl_program program, cl_uint count, const cl_device_id* devices, const char* options,                       \
            void(CL_CALLBACK * notify)(cl_program, void*), void* user),                                                \
           (program, count, devices, options, notify, user))                                                           \
  FUNCTION(cl_int, clGetProgramInfo,                                                                                   \
           (cl_program program, cl_program_info what, size_t room, void* value, size_t* size),                         \
           (program, what, room, value, size))                                                                         \
  FUNCTION(                                                                                                            \
      cl_int, clGetProgramBuildInfo,                                                                                   \
      (cl_program program, cl_device_id device, cl_program_build_info what, size_t room, void* value, size_t* size),   \
      (program, device, what, room, value, size))                                                                      \
  FUNCTION(cl_int, clCreateKernelsInProgram, (cl_program program, cl_uint room, cl_kernel * kernels, cl_uint * count), \
           (program, room, kernels, count))                                                                            \
  FUNCTION(cl_int, clReleaseKernel, (cl_kernel kernel), (kernel))                                                      \
  FUNCTION(cl_int, clSetKernelArg, (cl_kernel kernel, cl_uint index, size_t size, const void* value),                  \
           (kernel, index, size, value))                                                                               \
  FUNCTION(cl_int, clGetKernelInfo, (cl_kernel kernel, cl_kernel_info what, size_t room, void* value, size_t* size),   \
           (kernel, what, room, value, size))                                                                          \
  FUNCTION(                                                                                                            \
      cl_int, clGetKernelWorkGroupInfo,                                                                                \
      (cl_kernel kernel, cl_device_id device, cl_kernel_work_group_info what, size_t room, void* value, size_t* size), \
      (kernel, device, what, room, value, size))                                                                       \
  FUNCTION(cl_int, clWaitForEvents, (cl_uint count, const cl_event* events), (count, events))                          \
  FUNCTION(cl_int, clGetEventInfo, (cl_event event, cl_event_info what, size_t room, void* value, size_t* size),       \
           (event, what, room, value, size))                                                                           \
  FUNCTION(cl_int, clReleaseEvent, (cl_event event), (event))                                                          \
  FUNCTION(cl_int, clGetEventProfilingInfo,                                                                            \
           (cl_event event, cl_profiling_info what, size_t room, void* value, size_t* size),                           \
           (event, what, room, value, size))                                                                           \
  FUNCTION(cl_int, clFlush, (cl_command_queue queue), (queue))                                                         \
  FUNCTION(                                                                                                            \
      cl_int, clEnqueueCopyImage,                                                                                      \
      (cl_command_queue queue, cl_mem source, cl_mem target, const size_t* sourceOrigin, const size_t* targetOrigin,   \
       const size_t* region, cl_uint count, const cl_event* waitFor, cl_event* event),                                 \
      (queue, source, target, sourceOrigin, targetOrigin, region, count, waitFor, event))                              \
  FUNCTION(void*, clEnqueueMapImage,                                                                                   \
           (cl_command_queue queue, cl_mem image, cl_bool blocking, cl_map_flags flags, const size_t* origin,          \
            const size_t* region, size_t* rowPitch, size_t* slicePitch, cl_uint count, const cl_event* waitFor,        \
            cl_event* event, cl_int* error),                                                                           \
           (queue, image, blocking, flags, origin, region, rowPitch, slicePitch, count, waitFor, event, error))        \
  FUNCTION(                                                                                                            \
      cl_int, clEnqueueUnmapMemObject,                                                                                 \
      (cl_command_queue queue, cl_mem memory, void* mapped, cl_uint count, const cl_event* waitFor, cl_event* event),  \
      (queue, memory, mapped, count, waitFor, event))                                                                  \
  FUNCTION(                                                                                                            \
      cl_int, clEnqueueNDRangeKernel,                                                                                  \
      (cl_command_queue queue, cl_kernel kernel, cl_uint dimensions, const size_t* offset, const size_t* globalSize,   \
       const size_t* localSize, cl_uint count, const cl_event* waitFor, cl_event* event),                              \
      (queue, kernel, dimensions, offset, globalSize, localSize, count, waitFor, event))
