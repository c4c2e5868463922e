// Records what a handle is called with, for whoever has to find out why a frame came out as it did: one JSON document
// with the latest parameters of each kind, and the images and buffers they point to in files beside it.
#pragma once

#include "kelo/fenx.h"
#include "phone/oqe.h"

namespace kelo {

inline constexpr int kCpuMaskLength = 8;  // bytes of KeloFenxCreateParam::cpuMask, one a CPU

class ParamRecorder {
 public:
  // Takes from the dump settings whether anything is recorded at all.
  ParamRecorder();
  bool enabled() const { return dumpEnable_; }

  void recordParam(const KeloFenxCreateParam& param, const VVersion2& version);
  void recordParam(const KeloFenxInitParam& param);
  void recordParam(const KeloFenxSparseDepthParam& param);
  void recordParam(const KeloFenxPreProcParam& param);
  // Writes the document as well.
  void recordParam(const KeloFenxProcParam& param);

 private:
  oqe::JsonWriter jsonWriter_;
  bool dumpEnable_;
};

}  // namespace kelo
