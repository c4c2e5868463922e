// The engine's exported functions.
#include "kelo/rezuruzazoda3r.h"

#include <algorithm>
#include <new>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "gl_engines/framework/checks.h"
#include "gl_engines/rezuruzazoda3r/engine.h"
#include "imagelib/outline/outline_record.h"

using namespace kelo;

struct Rezuruzazoda3RHandle : RelightEngine {};

namespace {

enum Result : int32_t { kDone = 0, kBadValue = 2, kGpuFailed = 4, kNoRecord = -1 };

// Does the work of a function, and logs when it starts and ends.
template <class Work>
int32_t run(const char* function, Work&& work) {
  const Status status = runCall(relightLog, function, work);
  if (status.ok()) return kDone;
  // Only an invalid value is told apart. A wrong state, such as Process before Init, and a failed
  // context check both give 4.
  return status == Cause::kInvalid ? kBadValue : kGpuFailed;
}

using S = RelightSettings;
// The number after the member is the largest value taken, so an input type of 3 is refused. The
// trailing true turns the value round: frame type 0 makes isPhoto 1, and 1 makes it 0.
constexpr Parameter<S> kParameters[] = {
    {REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE, "REZURUZAZODA3R_PARAM_KEY_INPUT_TYPE", &S::inputType, 2},
    {REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE, "REZURUZAZODA3R_PARAM_KEY_OUTPUT_TYPE", &S::outputType, 2},
    {REZURUZAZODA3R_PARAM_KEY_INPUT_ION, "REZURUZAZODA3R_PARAM_KEY_INPUT_ION", &S::inputLocation},
    {REZURUZAZODA3R_PARAM_KEY_OUTPUT_ION, "REZURUZAZODA3R_PARAM_KEY_OUTPUT_ION", &S::outputLocation},
    {REZURUZAZODA3R_PARAM_KEY_FRAME_TYPE, "REZURUZAZODA3R_PARAM_KEY_FRAME_TYPE", &S::isPhoto, 1, true},
    {REZURUZAZODA3R_PARAM_KEY_MASK_TYPE, "REZURUZAZODA3R_PARAM_KEY_MASK_TYPE", &S::isSkinWhite, 1},
};

// A negative face sets the levels of all faces, an index in range sets one, and an index past the
// end is dropped without an error.
void setLevels(RelightEngine& engine, const REZURUZAZODA3R_FACE_LEVEL& given, int32_t face) {
  // Callers' negative numbers get their sign back.
  const LightLevels levels =
      LightLevels::ofPercent(static_cast<int32_t>(given.light), static_cast<int32_t>(given.shadow));
  if (face < 0)
    engine.levels.fill(levels);
  else if (face < REZURUZAZODA3R_MAX_FACES)
    engine.levels[face] = levels;
}

// False means that the record can't be used, but head may by then be partly filled, since
// rotation, projection and transform are copied before any check. The caller has to empty it.
bool readHead(const REZURUZAZODA3R_FACE_MESH& record, FaceMesh& head) {
  constexpr int kVertices = HeadMesh::kVertices, kTriangles = HeadMesh::kTriangles;
  const auto& [x, y, z] = record.fRotation;
  head.rotation = {x, y, z};
  std::ranges::copy(record.fProjection, head.projection.begin());
  std::ranges::copy(record.fImageTransform, head.imageTransform.begin());
  // The counts come first because && stops at the first failure: the arrays are passed on only
  // once the record claims exactly the sizes that are then asked of them.
  return record.iVertexNum == kVertices && record.iTriangleNum == kTriangles &&
         copyTriangles(record.pTriangles, kTriangles, kTriangles, kVertices, head.head) && record.pNormals &&
         copyItems(record.pTextureCoordinates, kVertices, kVertices, head.textureCoordinates) &&
         copyItems(record.pVertices, kVertices, kVertices, head.vertices) && isSound(head);
}

// Gives null when there is no memory; the code from run() is dropped since the pointer already
// tells. The name comes from the exported function, as __func__ in here would log "create".
Rezuruzazoda3RHandle* create(const char* function) {
  Rezuruzazoda3RHandle* engine = nullptr;
  run(function, [&]() -> Status {
    // Without nothrow, a failed allocation would throw instead of giving the null that is checked
    // next.
    engine = new (std::nothrow) Rezuruzazoda3RHandle;
    if (!engine) relightLog.allocationFailure(1);
    return {};
  });
  return engine;
}

PointF sizeOf(int32_t width, int32_t height) { return {static_cast<float>(width), static_cast<float>(height)}; }

}  // namespace

int32_t Rezuruzazoda3R_SetLogLevel(int32_t level) {
  if (!isLogLevel(level)) return kBadLogLevel;
  setEngineLogLevel(level);
  return kDone;
}

const FBVersionInfo* Rezuruzazoda3R_GetVersion() {
  static constexpr FBVersionInfo kVersion = {1, 1, 0, 0, "Rezuruzazoda3R_1.1.0", "Jul 16 2026"};
  return &kVersion;
}

Rezuruzazoda3RHandle* Rezuruzazoda3R_Create() { return create(__func__); }

Rezuruzazoda3RHandle* Rezuruzazoda3R_Create_EXT(void*) { return create(__func__); }

int32_t Rezuruzazoda3R_Destroy(Rezuruzazoda3RHandle* engine) {
  if (!engine) return kNoRecord;
  return run(__func__, [=]() -> Status {
    delete engine;
    return {};
  });
}

int32_t Rezuruzazoda3R_Init(Rezuruzazoda3RHandle* engine) {
  if (!engine) return kNoRecord;
  return run(__func__, [&]() -> Status {
    const RelightSettings& settings = engine->settings;
    relightLog.progress("inputType = %d, outputType = %d, inputION = %d, outputION = %d, frameType = %d \n",
                        settings.inputType, settings.outputType, settings.inputLocation, settings.outputLocation,
                        !settings.isPhoto);
    // Dropped before the checks, so that a failed Init leaves no gpu part and Process answers
    // kGpuFailed instead of drawing with the old settings.
    engine->gpu.reset();
    if (!checkContext(relightLog, "MoldenFilterInterface")) return Cause::kFailed;
    if (settings.outputLocation == kInExternalTexture) {
      relightLog.error("output OES not support!");
      return Cause::kFailed;
    }
    (void)checkGL(relightLog, "init");
    // This copies only the FrameSettings part. Types, locations and the frame type therefore take
    // effect at the next Init, while isSkinWhite is read from the engine's own settings in each
    // frame and works at once.
    engine->gpu.emplace().settings = settings;
    return {};
  });
}

// Forgets the faces, heads, planes and chroma texture but keeps levels and settings, so a new Init
// needs no SetParam again. A second call finds nothing left to release.
int32_t Rezuruzazoda3R_Uninit(Rezuruzazoda3RHandle* engine) {
  if (!engine) return kNoRecord;
  return run(__func__, [&]() -> Status {
    if (engine->gpu) (void)checkGL(relightLog, "release");
    engine->gpu.reset();
    engine->faces.clear();
    engine->heads.clear();
    engine->luma = engine->skin = {};
    engine->chroma = {};
    return {};
  });
}

int32_t Rezuruzazoda3R_SetParam(Rezuruzazoda3RHandle* engine, int32_t key, const void* value, int32_t face) {
  if (!engine || !value) return kNoRecord;
  return run(__func__, [&]() -> Status {
    if (key == REZURUZAZODA3R_PARAM_KEY_FACE_LEVEL) {
      setLevels(*engine, *static_cast<const REZURUZAZODA3R_FACE_LEVEL*>(value), face);
      return {};
    }
    return setParameter(relightLog, "setParameter", kParameters, engine->settings, key,
                        *static_cast<const int32_t*>(value));
  });
}

// The old faces go first, so refused outlines leave nobody to light; apart from the log line, the
// caller still gets kDone.
int32_t Rezuruzazoda3R_SetFaceOutline(Rezuruzazoda3RHandle* engine, const VOUTLINES* outlines, int32_t width,
                                      int32_t height) {
  if (!engine || !outlines) return kNoRecord;
  return run(__func__, [&]() -> Status {
    constexpr int kConfidences = 10;
    engine->faces.clear();
    // Zero faces is the plain way to say that nobody is there, so it is settled before the arrays
    // are looked at, which may then be null.
    if (outlines->iFacesNum == 0) return {};
    if (width < 1 || height < 1 || !outlines->pptOutlines || !outlines->pOutConfidence ||
        outlines->iOutlineNumOneFace != kFacePoints || outlines->iConfidNum != kConfidences) {
      relightLog.error("Fail to setFaceOutline, %d points, %d confidences, %d x %d\n", outlines->iOutlineNumOneFace,
                       outlines->iConfidNum, width, height);
      return {};
    }
    engine->facesIn = sizeOf(width, height);
    engine->faces = readOutlines(*outlines, REZURUZAZODA3R_MAX_FACES);
    return {};
  });
}

int32_t Rezuruzazoda3R_SetFace3D(Rezuruzazoda3RHandle* engine, const REZURUZAZODA3R_FACE_MESH* heads, int32_t faces,
                                 int32_t width, int32_t height) {
  if (!engine) return kNoRecord;
  if (!heads) {
    // A null list with zero faces clears the heads and still answers kNoRecord. With another count
    // the heads stay.
    if (faces == 0) engine->heads.clear();
    return kNoRecord;
  }
  return run(__func__, [&]() -> Status {
    engine->heads.clear();
    if (width < 1 || height < 1) return {};
    engine->headsIn = sizeOf(width, height);
    // Each record taken gets its entry, usable or not, because light() pairs faces and heads by
    // index. If head 0 were left out, head 1 would be put on face 0.
    for (int i = 0; i < std::min<int>(faces, REZURUZAZODA3R_MAX_FACES); ++i)
      if (!readHead(heads[i], engine->heads.emplace_back())) {
        relightLog.error("Fail to setFace3D, head %d can't be one\n", i);
        engine->heads.back() = {};
      }
    return {};
  });
}

int32_t Rezuruzazoda3R_SetExternalData(Rezuruzazoda3RHandle* engine, const uint8_t* data, int32_t width, int32_t height,
                                       int32_t stride, int32_t type) {
  if (!engine || !data) return kNoRecord;
  return run(__func__, [&]() -> Status {
    constexpr int kLastType = 3;
    if (type < 0 || type > kLastType) {
      relightLog.error("Fail to MoldenFilterInterface::setExternalData, wrong ExternalDataType = %d \n", type);
      return Cause::kInvalid;
    }
    // A plane that isn't whole, such as one 320 wide with a stride of 256, replaces the earlier
    // one by an empty plane and is no error.
    const bool isWhole = width >= 1 && height >= 1 && stride >= width;
    const ConstPlane plane = isWhole ? ConstPlane{data, width, height, stride} : ConstPlane();
    if (type == REZURUZAZODA3R_DATA_LUMA) engine->luma = plane;
    if (type == REZURUZAZODA3R_DATA_SKIN) engine->skin = plane;
    return {};
  });
}

int32_t Rezuruzazoda3R_SetExternalTexture(Rezuruzazoda3RHandle* engine, int32_t textureID, int32_t width,
                                          int32_t height, int32_t type) {
  if (!engine) return kNoRecord;
  return run(__func__, [&]() -> Status {
    if (textureID < 1) return Cause::kInvalid;
    if (type != REZURUZAZODA3R_DATA_CHROMA && type != REZURUZAZODA3R_DATA_SKIN) {
      relightLog.error("Fail to MoldenFilterInterface::setExternalTexture, wrong ExternalDataType = %d \n", type);
      return Cause::kInvalid;
    }
    // process() uses it only while the input type is YUV.
    if (type == REZURUZAZODA3R_DATA_CHROMA) engine->chroma = {static_cast<GLuint>(textureID), width, height};
    return {};
  });
}

// Sizes are checked before any drawing. The frame is drawn with the settings of the last Init, and
// the frame targets live in the gpu part, so they last from one frame to the next until Uninit or
// a new Init.
int32_t Rezuruzazoda3R_Process(Rezuruzazoda3RHandle* engine, GLTextureArg input, GLFramebufferArg output,
                               GLFramebufferArg second) {
  if (!engine) return kNoRecord;
  return run(__func__, [&]() -> Status {
    if (!engine->gpu) {
      relightLog.error("Rezuruzazoda3R_Process, %d, MoldenFilterInterface is null", __LINE__);
      return Cause::kWrongState;
    }
    if (!checkSizes(relightLog, "MoldenFilterInterface", {0, input.width, input.height},
                    {0, output.width, output.height}))
      return Cause::kInvalid;
    (void)checkGL(relightLog, "run");  // errors from before the call change no result
    return drawFrame(engine->gpu->settings, input, output, second, engine->gpu->targets,
                     [&](const TextureView& picture, const Framebuffer& target, const Framebuffer* packed) {
                       return engine->process(picture, target, packed);
                     });
  });
}
