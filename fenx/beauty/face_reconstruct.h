// Heads in three dimensions, by the phone's face reconstruction.
#pragma once

#include "face_model/face_mesh.h"
#include "imagelib/base/face.h"
#include "imagelib/base/status.h"
#include "imagelib/base/symbol_library.h"
#include "phone/kelo_fra.h"

namespace kelo {

struct FaceReconstructLibrary : SymbolLibrary {
  using SymbolLibrary::SymbolLibrary;
  KELO_SYMBOL(ofraInit);
  KELO_SYMBOL(ofraUnit);
  KELO_SYMBOL(ofraProcess);
  KELO_SYMBOL(ofraSetRebuildType);
  KELO_SYMBOL(ofraGetCurrentMeshInfo);
  KELO_SYMBOL(ofraGetFaceReconstructionVersion);
  KELO_SYMBOL(ofraSetDebugLevel);
};

// Opens the library when it is first asked, and keeps its engine while frames have one size.
class FaceReconstruct {
 public:
  FaceReconstruct() = default;
  ~FaceReconstruct();
  FaceReconstruct(const FaceReconstruct&) = delete;
  FaceReconstruct& operator=(const FaceReconstruct&) = delete;

  // Of the first faces, each head at its face's place. It is empty where nobody knows the outline, or where the library
  // gives something else than a head.
  Status process(Faces faces, int width, int height, FaceMeshes& heads, OfraRebuildType type = OFRA_REBUILD_HEADS);

 private:
  Status start(int width, int height);

  FaceReconstructLibrary library_;
  void* engine_ = nullptr;
  int width_ = 0, height_ = 0;
};

}  // namespace kelo
