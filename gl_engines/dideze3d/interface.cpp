// The engine's exported functions.
#include <algorithm>
#include <new>
#include <source_location>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "gl_engines/dideze3d/engine.h"
#include "gl_engines/framework/checks.h"
#include "imagelib/base/result.h"
#include "imagelib/outline/outline_record.h"

using namespace kelo;

// Gives callers a handle type outside the namespace; it adds nothing to the engine.
struct Dideze3DHandle : Dideze3DEngine {
  using Dideze3DEngine::Dideze3DEngine;
};

namespace {

constexpr int32_t kGpuFailed = 4;
constexpr int kMostFaces = DIDEZE3D_MAX_FACES;

// Does the work of an exported function, and logs that it did.
template <class Work>
int32_t run(const char* function, Work&& work, std::source_location at = std::source_location::current()) {
  // The default argument for the source location is evaluated where run() is called, so a logged
  // failure points to the exported function and not to this template.
  const Status status = runCall(dideze3dLog, function, [&] {
    const Status outcome = guarded(work);
    if (!outcome.ok()) dideze3dLog.failure(function, outcome, at);
    return outcome;
  });
  // A GL failure has a number of its own in this interface; other outcomes take the number that
  // resultOf() gives them.
  return status == Cause::kFailed ? kGpuFailed : static_cast<int32_t>(resultOf(status));
}

using S = Dideze3DSettings;
// Ties keys to fields of the settings. Dideze3D_SetParam() hands this table to setParameter() for
// keys that have no case of their own, so a new plain setting needs just a line here and a field.
constexpr Parameter<S> kParameters[] = {
    {DIDEZE3D_PARAM_KEY_INPUT_TYPE, "DIDEZE3D_PARAM_KEY_INPUT_TYPE", &S::inputType, DIDEZE3D_YUV},
    {DIDEZE3D_PARAM_KEY_OUTPUT_TYPE, "DIDEZE3D_PARAM_KEY_OUTPUT_TYPE", &S::outputType, DIDEZE3D_YUV},
    {DIDEZE3D_PARAM_KEY_INPUT_ION, "DIDEZE3D_PARAM_KEY_INPUT_ION", &S::inputLocation},
    {DIDEZE3D_PARAM_KEY_OUTPUT_ION, "DIDEZE3D_PARAM_KEY_OUTPUT_ION", &S::outputLocation},
    {DIDEZE3D_PARAM_KEY_FRAME_TYPE, "DIDEZE3D_PARAM_KEY_FRAME_TYPE", &S::isPhoto, 1, true},
    {DIDEZE3D_PARAM_KEY_MASK_TYPE, "DIDEZE3D_PARAM_KEY_MASK_TYPE", &S::isSkinBlack, 1},
};

// All levels are cleared first, so that faces beyond the count, or without levels in their entry,
// wear nothing. A negative count is taken as 0. If entries are missing despite a positive count,
// the call fails with the old levels already gone.
Status setLevels(Dideze3DEngine& engine, const MakeupLevelOutput& given) {
  engine.levels = {};
  const int count = std::clamp(given.iCount, 0, kMostFaces);
  if (count > 0 && !given.pEntries) return Cause::kMissing;
  for (int i = 0; i < count; ++i)
    if (given.pEntries[i].pLevels) engine.levels[i] = readLevels(*given.pEntries[i].pLevels);
  return {};
}

// All users know this one mesh, so that a head of another shape is of no use.
bool readHead(const DIDEZE3D_OFRA_MESH& mesh, FaceMesh& head) {
  // Counts are compared before any list is copied, and the chain stops at the first part that
  // doesn't fit: a mesh with 305 lash vertices is turned down without a look at its pointers.
  // isSound() comes last because it judges the filled head. On false the head may be half filled,
  // so callers must drop it.
  constexpr int kVertices = HeadMesh::kVertices, kTriangles = HeadMesh::kFaceTriangles;
  // The even number of lash triangles lets paintLashes() split them into 256 for each eye.
  constexpr int kLashes = 306, kLashTriangles = 512;
  head.rotation = {mesh.rotation[0], mesh.rotation[1], mesh.rotation[2]};
  head.translation = {mesh.translation[0], mesh.translation[1], mesh.translation[2]};
  std::ranges::copy(mesh.projection, head.projection.begin());
  std::ranges::copy(mesh.imageTransform, head.imageTransform.begin());
  return mesh.iVertexNum == kVertices && mesh.iTriangleNum == kTriangles && mesh.iLashVertexNum == kLashes &&
         mesh.iLashTriangleNum == kLashTriangles && copyItems(mesh.pVertices, kVertices, kVertices, head.vertices) &&
         copyItems(mesh.pTextureCoordinates, kVertices, kVertices, head.textureCoordinates) &&
         copyTriangles(mesh.pTriangles, kTriangles, kTriangles, kVertices, head.face) &&
         copyItems(mesh.pLashVertices, kLashes, kLashes, head.lashes) &&
         copyItems(mesh.pLashTextureCoordinates, kLashes, kLashes, head.lashTextureCoordinates) &&
         copyTriangles(mesh.pLashTriangles, kLashTriangles, kLashTriangles, kLashes, head.lashTriangles) &&
         isSound(head);
}

}  // namespace

int32_t Dideze3D_SetLogLevel(uint32_t level) {
  // An unknown level is refused before anything is set, so the old one stays in force.
  if (!isLogLevel(level)) return kBadLogLevel;
  setEngineLogLevel(static_cast<int32_t>(level));
  return kOk;
}

const FBVersionInfo* Dideze3D_GetVersion() {
  // Static, so the pointer that callers get stays valid and is not theirs to free.
  static constexpr FBVersionInfo kVersion = {2, 1, 0, 0, "DIDEZE3D_2.1.0", "Jul 13 2026"};
  return &kVersion;
}

// The handle is assigned only once the engine is fully built, so callers get null if that fails.
// The reason goes to the log alone, as a returned pointer has no room for a status.
Dideze3DHandle* Dideze3D_Create_EXT(void* pool) {
  Dideze3DHandle* handle = nullptr;
  dideze3dLog.progress("%s Start\n", __func__);
  const Status status = guarded([&]() -> Status {
    handle = new Dideze3DHandle(pool);
    return {};
  });
  dideze3dLog.progress("%s End, res = %d\n", __func__, static_cast<int>(dideze3dLog.answer(__func__, status)));
  return handle;
}

Dideze3DHandle* Dideze3D_Create() { return Dideze3D_Create_EXT(nullptr); }

int32_t Dideze3D_Destroy(Dideze3DHandle* handle) {
  if (!handle) return kNullArgument;
  return run(__func__, [=]() -> Status {
    // A session that Uninit hasn't ended goes with the engine, as it is one of its members.
    delete handle;
    return {};
  });
}

// Templates of another kind are answered with success and ignored, even without a handle. The
// first template alone decides the kind. A count of 0 is never ours, so nothing is read through
// the pointer and the templates taken earlier stay.
int32_t Dideze3D_UpdateTemplate(Dideze3DHandle* handle, const MakeupTemplate* templates, int32_t count) {
  if (!templates) return kNullArgument;
  const bool isOurs = count != 0 && templates->iIs3D == 1;
  if (isOurs && !handle) return kNullArgument;
  return run(__func__, [&]() -> Status {
    if (!isOurs) return {};
    if (count < 0 || count > DIDEZE3D_MAX_TEMPLATES) return Cause::kInvalid;
    return handle->makeup.take({templates, static_cast<size_t>(count)});
  });
}

// The key decides what value must point to: six floats for the light direction, a MakeupParam, a
// MakeupLevelOutput, or one int32_t for the plain settings. Nothing here can check that, so the
// caller has to match them. The index counts only for wishes.
int32_t Dideze3D_SetParam(Dideze3DHandle* handle, uint32_t key, const void* value, int32_t index) {
  if (!handle || !value) return kNullArgument;
  return run(__func__, [&]() -> Status {
    switch (key) {
      case DIDEZE3D_PARAM_KEY_LIGHT_DIR:
        std::copy_n(static_cast<const float*>(value), handle->lightDirection.size(), handle->lightDirection.begin());
        return {};
      case DIDEZE3D_PARAM_KEY_FACE_PARAM:
        // A negative index sets the wish for all faces. One that is too large goes to the last
        // face instead of past the end of the array.
        if (index < 0)
          handle->wishes.fill(*static_cast<const MakeupParam*>(value));
        else
          handle->wishes[std::min(index, kMostFaces - 1)] = *static_cast<const MakeupParam*>(value);
        return {};
      case DIDEZE3D_PARAM_KEY_LEVEL_OUTPUT:
        return setLevels(*handle, *static_cast<const MakeupLevelOutput*>(value));
      default:
        return setParameter(dideze3dLog, "setParameter", kParameters, handle->settings, static_cast<int32_t>(key),
                            *static_cast<const int32_t*>(value));
    }
  });
}

int32_t Dideze3D_Init(Dideze3DHandle* handle) {
  if (!handle) return kNullArgument;
  return run(__func__, [&]() -> Status {
    const S& settings = handle->settings;
    dideze3dLog.progress("inputType = %d, outputType = %d, inputION = %d, outputION = %d, frameType = %d \n",
                         settings.inputType, settings.outputType, settings.inputLocation, settings.outputLocation,
                         !settings.isPhoto);
    // The old session ends before the context is checked, so after a failed Init there is none:
    // Process then reports a failure, and the calls that fill a session do nothing. Settings,
    // wishes, levels and templates lie outside the session and survive.
    handle->session.reset();
    if (!checkContext(dideze3dLog, "MoldenFilterInterface")) return Cause::kFailed;
    (void)checkGL(dideze3dLog, "init");
    handle->session.emplace();
    return {};
  });
}

int32_t Dideze3D_Uninit(Dideze3DHandle* handle) {
  // A second Uninit in a row ends here, because the first one has removed the session.
  if (!handle || !handle->session) return kNullArgument;
  return run(__func__, [&]() -> Status {
    (void)checkGL(dideze3dLog, "release");
    handle->session.reset();
    return {};
  });
}

int32_t Dideze3D_SetFaceOutline(Dideze3DHandle* handle, const VOUTLINES* outlines, int32_t width, int32_t height) {
  if (!handle || !outlines) return kNullArgument;
  return run(__func__, [&]() -> Status {
    if (!handle->session) return {};
    auto& faces = handle->session->faces;
    // Old faces go even if the new size is unusable, so that a later frame doesn't wear makeup
    // where a face used to be.
    faces = {};
    if (width < 1 || height < 1) return {};
    faces.count = readOutlines(*outlines, faces.items);
    // Kept because the outlines are in pixels of this size; makeUp() scales them to the picture
    // that is painted.
    handle->session->facesIn = {static_cast<float>(width), static_cast<float>(height)};
    return {};
  });
}

int32_t Dideze3D_SetFace3D(Dideze3DHandle* handle, const DIDEZE3D_OFRA_MESH* heads, int32_t count, int32_t width,
                           int32_t height) {
  if (!handle) return kNullArgument;
  if (!heads) {
    // A null pointer with a count of 0 is how callers take all heads away. The answer is
    // kNullArgument all the same.
    if (count == 0 && handle->session) handle->session->heads = {};
    return kNullArgument;
  }
  return run(__func__, [&]() -> Status {
    if (!handle->session) return {};
    handle->session->heads = {};
    if (width < 1 || height < 1) return {};
    handle->session->headsIn = {static_cast<float>(width), static_cast<float>(height)};
    // Heads keep their index, as makeUp() pairs them with faces by it: if the first mesh is turned
    // down, its slot stays empty and the second still goes to slot 1. Surplus meshes are ignored,
    // and a negative count leaves all slots empty.
    for (int i = 0; i < std::min(count, kMostFaces); ++i) {
      FaceMesh head;
      if (readHead(heads[i], head))
        handle->session->heads[i] = std::move(head);
      else
        dideze3dLog.error("the mesh of face %d can't be a head", i);
    }
    return {};
  });
}

int32_t Dideze3D_SetExternalData(Dideze3DHandle* handle, const uint8_t* data, int32_t width, int32_t height,
                                 int32_t stride, int32_t type) {
  if (!handle || !data) return kNullArgument;
  return run(__func__, [&]() -> Status {
    if (!handle->session) return {};
    if (type == DIDEZE3D_DATA_LUMA || type == DIDEZE3D_DATA_CHROMA) return {};  // the texture has all that counts
    if (type != DIDEZE3D_DATA_SKIN_MASK) {
      dideze3dLog.error("Fail to MoldenFilterInterface::setExternalData, wrong ExternalDataType = %d \n", type);
      return Cause::kInvalid;
    }
    // The samples are not copied, so the caller's buffer must stay valid as long as frames are
    // processed with it. A mask with an unusable size, such as a width of 640 with a stride of
    // 600, removes the earlier one, and everything then counts as skin.
    const bool isMask = width >= 1 && height >= 1 && stride >= width;
    handle->session->skin = isMask ? ConstPlane{data, width, height, stride} : ConstPlane();
    return {};
  });
}

// Stores nothing. Known types are accepted so that callers can pass all their textures alike, and
// with a session an unknown type is an error.
int32_t Dideze3D_SetExternalTexture(Dideze3DHandle* handle, int32_t textureID, int32_t, int32_t, int32_t type) {
  if (!handle) return kNullArgument;
  if (textureID < 1) return kInvalidValue;
  return run(__func__, [&]() -> Status {
    if (!handle->session) return {};
    if (type == DIDEZE3D_DATA_LUMA || type == DIDEZE3D_DATA_CHROMA || type == DIDEZE3D_DATA_SKIN_MASK)
      return {};  // a photo's mask comes as data
    dideze3dLog.error("Fail to MoldenFilterInterface::setExternalTexture, wrong ExternalDataType = %d \n", type);
    return Cause::kInvalid;
  });
}

int32_t Dideze3D_IsEnableFaceWhole3D(Dideze3DHandle* handle, int32_t faceCount, int32_t* isEnabled) {
  if (!handle || !isEnabled) return kNullArgument;
  dideze3dLog.progress("%s Start\n", __func__);
  // For previews, or without faces, the answer is left as the caller set it.
  if (faceCount < 1 || !handle->settings.isPhoto) return kOk;
  // Looks at the wishes of the first faces only, and at no more than the array holds.
  const auto faces = std::span(handle->wishes).first(static_cast<size_t>(std::min(faceCount, kMostFaces)));
  *isEnabled = handle->makeup.has(MakeupPart::kArtwork) &&
               std::ranges::any_of(faces, [](const MakeupParam& wish) { return wish.iWarp3D != 0; });
  dideze3dLog.progress("%s End, *piIsEnableFaceWhole3D = %d\n", __func__, *isEnabled);
  return kOk;
}

int32_t Dideze3D_Process(Dideze3DHandle* handle, GLTextureArg input, GLFramebufferArg output,
                         GLFramebufferArg yuvOutput) {
  if (!handle) return kNullArgument;
  // Checked outside of run(), since without Init there is neither a session nor a context that has
  // been checked.
  if (!handle->session) {
    dideze3dLog.error("%s, %d, MoldenFilterInterface is null", __func__, __LINE__);
    return kGpuFailed;
  }
  return run(__func__, [&]() -> Status {
    const S& settings = handle->settings;
    // GL names start at 1, so an id of 0 means no texture. Sizes are checked here too, before
    // anything divides by them or fetches framebuffers for them.
    if (!input.textureID || !output.textureID ||
        !checkSizes(dideze3dLog, "MoldenFilterInterface", {0, input.width, input.height},
                    {0, output.width, output.height}))
      return Cause::kInvalid;
    // process() knows these two places for its output and no others, so anything else ends here
    // before GL is touched.
    if (settings.outputLocation != kInTexture && settings.outputLocation != kInYuvBuffer) return Cause::kInvalid;
    dideze3dLog.progress(
        "%s:FrameType = %d, outFbo = %d, inTextureID = %d, outTextureID = %d, inWidth = %d, inHeight = %d, outWidth = "
        "%d, outHeight = %d, maskType = %d\n",
        "run", !settings.isPhoto, output.fbo, input.textureID, output.textureID, input.width, input.height,
        output.width, output.height, settings.isSkinBlack);
    (void)checkGL(dideze3dLog, "run");  // errors from before the call change no result
    // The targets belong to the session, so they end with it in Uninit. The work inside receives
    // the picture and its framebuffers ready for use and passes them on to the engine.
    return drawFrame(settings, input, output, yuvOutput, handle->session->targets,
                     [&](const TextureView& picture, const Framebuffer& target, const Framebuffer* second) {
                       return handle->process(picture, target, second);
                     });
  });
}
