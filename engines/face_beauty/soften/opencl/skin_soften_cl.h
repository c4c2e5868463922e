// The graphics processor with the soften's kernels. Nothing that fails while it is set up is tried again.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <string>

#include "engines/face_beauty/soften/opencl/objects.h"
#include "imagelib/base/status.h"
#include "imagelib/threads/background.h"

namespace kelo {

struct WorkGroup {
  size_t width = 0, height = 0;
};

class SkinSoftenCL {
 public:
  // Finds the processor. The program is built on a thread of its own meanwhile. Without any of this, all commands fail.
  SkinSoftenCL() noexcept;
  SkinSoftenCL(const SkinSoftenCL&) = delete;
  SkinSoftenCL& operator=(const SkinSoftenCL&) = delete;

  // The one of this process.
  static SkinSoftenCL& shared();

 private:
  friend class CommandsCL;

  bool initDevice();
  Status buildProgram();
  ProgramCL makeProgram() const;
  void createKernels();
  // As near to a square as the processor's preferred size allows.
  WorkGroup workGroupFor(cl_kernel kernel) const;

  cl_device_id device_ = nullptr;
  ContextCL context_;
  QueueCL queue_;  // in order
  ProgramCL program_;
  std::map<std::string, KernelCL, std::less<>> kernels_;  // empty when the program couldn't be built
  Background<Status> building_;
  std::mutex inUse_;  // a kernel's arguments are part of it, so frames go one after the other
};

}  // namespace kelo
