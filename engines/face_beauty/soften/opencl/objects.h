// Owners of OpenCL objects.
#pragma once

#include <memory>
#include <type_traits>

#include "phone/opencl.h"

namespace kelo {

template <auto kRelease>
struct ReleaseCL {
  // unique_ptr doesn't call this for null.
  template <class Object>
  void operator()(Object* object) const {
    kRelease(object);
  }
};

// Handles such as cl_mem are pointers already, so the pointer is taken off here for unique_ptr to
// add it again.
template <class Handle, auto kRelease>
using OwnedCL = std::unique_ptr<std::remove_pointer_t<Handle>, ReleaseCL<kRelease>>;

using ContextCL = OwnedCL<cl_context, clReleaseContext>;
using QueueCL = OwnedCL<cl_command_queue, clReleaseCommandQueue>;
using ProgramCL = OwnedCL<cl_program, clReleaseProgram>;
using KernelCL = OwnedCL<cl_kernel, clReleaseKernel>;
using MemoryCL = OwnedCL<cl_mem, clReleaseMemObject>;

}  // namespace kelo
