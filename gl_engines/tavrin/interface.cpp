// The engine as callers see it. The functions for C lie in c_interface.cpp.
#include "kelo/tavrin.h"

#include <algorithm>
#include <utility>

#include "face_model/head_mesh.h"
#include "face_model/mesh_reader.h"
#include "gl_engines/framework/checks.h"
#include "gl_engines/tavrin/engine.h"
#include "gl_engines/tavrin/tavrin_result.h"
#include "imagelib/base/saturate.h"

using namespace kelo;

namespace {

using S = TavrinSettings;
// Keys with one number each, for setParameter and getParameter alike. The levels, which are
// several numbers, and the orientation, which isn't stored, are dealt with before this table is
// searched.
constexpr Parameter<S> kParameters[] = {
    {TAVRIN_PARAM_KEY_INPUT_TYPE, "TAVRIN_PARAM_KEY_INPUT_TYPE", &S::inputType, 3},
    {TAVRIN_PARAM_KEY_OUTPUT_TYPE, "TAVRIN_PARAM_KEY_OUTPUT_TYPE", &S::outputType, 3},
    {TAVRIN_PARAM_KEY_FRAME_TYPE, "TAVRIN_PARAM_KEY_FRAME_TYPE", &S::isPhoto, 1},
    {TAVRIN_PARAM_KEY_INPUT_ION, "TAVRIN_PARAM_KEY_INPUT_ION", &S::inputLocation},
    {TAVRIN_PARAM_KEY_OUTPUT_ION, "TAVRIN_PARAM_KEY_OUTPUT_ION", &S::outputLocation},
    {TAVRIN_PARAM_KEY_COMPLEXITY, "TAVRIN_PARAM_KEY_COMPLEXITY", &S::complexity, 2},
    {TAVRIN_PARAM_KEY_LUT_TYPE, "TAVRIN_PARAM_KEY_LUT_TYPE", &S::lutType},
};
constexpr char kSetParameter[] = "TavrinFilterInterface::setParameter";

int wrongType(const char* function, int type) {
  tavrinLog.error("Fail to TavrinFilterInterface::%s, wrong ExternalDataType = %d \n", function, type);
  return kTavrinBadValue;
}

// No faces at all are fine, but the record itself has to be there even then.
bool fitFrame(const void* record, int faces, int width, int height) {
  return record && faces >= 0 && width >= 1 && height >= 1;
}

// All users know one mesh, so that a head of another shape is of no use.
bool readHead(const TAVRIN_OFRA_MESH& record, FaceMesh& head) {
  constexpr int kVertices = HeadMesh::kVertices, kTriangles = HeadMesh::kTriangles;
  const auto check = [](const char* name, int count, int wanted) {
    if (count != wanted)
      tavrinLog.error("Fail to TavrinFilterInterface::setFace3D, %s = %d, is not %d \n", name, count, wanted);
    return count == wanted;
  };
  // These are copied before anything is checked, so a head that is refused is partly filled and
  // the caller has to clear it.
  std::ranges::copy(record.fProjection, head.projection.begin());
  std::ranges::copy(record.fExtraMatrix, head.imageTransform.begin());
  // The order matters: the counts are compared first, so the arrays of a record with other counts
  // aren't read.
  return check("iModelVerticesNum", record.iModelVerticesNum, kVertices) &&
         check("iModelTriangleNum", record.iModelTriangleNum, kTriangles) &&
         copyItems(record.pVertices, kVertices, kVertices, head.vertices) &&
         copyTriangles(record.pTriangles, kTriangles, kTriangles, kVertices, head.head) && isSound(head);
}

// Null where the type isn't one of theirs.
template <class Items>
auto* companionOf(Items& companions, int type) {
  // A type has the same place among the frame's companions and among the bent ones, so what was
  // given as one type is fetched as the same.
  if (type == TAVRIN_DATA_COMPANION) return &companions[0];
  return type == TAVRIN_DATA_COMPANION_2 ? &companions[1] : nullptr;
}

// Copies a bent result to the caller, who names the size he expects. Without a place to copy to,
// it logs and still reports success.
int handOut(const char* function, int type, const BentData& bent, uint8_t* data, const ExternalData& wanted) {
  if (!data) {
    tavrinLog.error("%s fail! pData is null\n", function);
    return kTavrinOk;
  }
  // The copy below writes as many bytes as the result has, so width, height and stride have to
  // match exactly. A mask bent with a stride of 85 is refused for a stride of 79. No bytes means
  // that there is no result of this type.
  if (bent.bytes.empty() || bent.width != wanted.width || bent.height != wanted.height ||
      bent.stride != wanted.stride) {
    tavrinLog.error(
        "%s fail! type=%d, image.pData=%p,nWidth=%d,image.nWidth=%d,nHeight=%d, image.nHeight=%d, "
        "nStride=%d,image.nStride=%d\n",
        function, type, static_cast<const void*>(bent.bytes.data()), wanted.width, bent.width, wanted.height,
        bent.height, wanted.stride, bent.stride);
    return kTavrinBadValue;
  }
  std::ranges::copy(bent.bytes, data);
  return kTavrinOk;
}

}  // namespace

namespace tavrin {

TavrinFilterInterface::TavrinFilterInterface() : engine_(std::make_unique<TavrinEngine>()) {}

// Defined here, where TavrinEngine is a complete type, as unique_ptr needs it to be for deleting.
TavrinFilterInterface::~TavrinFilterInterface() = default;

TavrinFilterVersion TavrinFilterInterface::GetVersion() { return {2, 1, 0, "TAVRINFILTER_2.1.0", "Jul 15 2026"}; }

int TavrinFilterInterface::SetLogLevel(int level) {
  // A level that is refused leaves the current one as it is.
  if (!isLogLevel(level)) return kBadLogLevel;
  TAVRINFILTER_SetDebugLevel(level);
  return kTavrinOk;
}

int TavrinFilterInterface::init(_TavrinFilterType type) {
  // A second init starts anew. On a first one there is nothing to release, and the code that says
  // so is ignored. If init fails after this, the engine has no GPU state and run refuses to work.
  release();
  if (type != TAVRIN_FILTER_SIDE_FACE_DEFORM) {
    tavrinLog.error("Fail to TavrinFilterInterface::init, wrong TavrinFilterType = %d \n", type);
    return kTavrinBadValue;
  }
  if (!checkContext(tavrinLog, "TavrinFilterInterface")) return kTavrinGpuFailed;
  (void)checkGL(tavrinLog, __func__);
  // From here on the engine counts as ready: run and release both look at whether this is set.
  engine_->gpu.emplace();
  const TavrinSettings& settings = engine_->settings;
  const TavrinFilterVersion version = GetVersion();
  tavrinLog.progress(
      "TavrinFilterInterface::init, TavrinFilterType = %d, complexity = %d, version = %s, build data = %s \n", type,
      settings.complexity, version.version, version.build);
  tavrinLog.progress(
      "TavrinFilterInterface::init, inputType = %d, outputType = %d, inputION = %d, outputION = %d, frameType = %d \n",
      settings.inputType, settings.outputType, settings.inputLocation, settings.outputLocation, settings.isPhoto);
  return kTavrinOk;
}

// Needs the GL context of init to be current, since the GPU state goes here. Settings stay for the
// next init, and so do the bent companions and shine points, which can still be fetched
// afterwards.
int TavrinFilterInterface::release() {
  if (!engine_->gpu) return kTavrinBadValue;
  tavrinLog.progress("TavrinFilterInterface::release \n");
  (void)checkGL(tavrinLog, __func__);
  engine_->gpu.reset();
  engine_->frame = {};
  engine_->textures = {};
  engine_->faces.clear();
  engine_->faceShare = 0;
  engine_->outlines.reset();
  return kTavrinOk;
}

// The value points to one number, except for the levels, where it points to as many as the
// settings hold.
int TavrinFilterInterface::setParameter(int key, void* value) {
  if (!value) return kTavrinNoRecord;
  const auto* values = static_cast<const int32_t*>(value);
  TavrinSettings& settings = engine_->settings;
  if (key == TAVRIN_PARAM_KEY_FACE3D_LEVELS) {
    std::copy_n(values, settings.levels.size(), settings.levels.begin());
    return kTavrinOk;
  }
  // Nothing depends on it: a head in three dimensions says itself how it is turned.
  if (key == TAVRIN_PARAM_KEY_ORIENTATION) {
    // 0, 90, 180 and 270 are taken. 45 isn't a multiple of 90, and -90 and 360 are outside the
    // range.
    const bool isRightAngle = *values % 90 == 0 && *values >= 0 && *values <= 270;
    return tavrinResultOf(
        isRightAngle ? Status() : refuseValue(tavrinLog, kSetParameter, "TAVRIN_PARAM_KEY_ORIENTATION", *values));
  }
  // The status is kept until the types below are evened out. Whoever sets half floats therefore
  // gets TAVRIN_IMAGE_RGBA from getParameter.
  const Status status = kelo::setParameter(tavrinLog, kSetParameter, kParameters, settings, key, *values);
  for (int32_t* type : {&settings.inputType, &settings.outputType})  // half floats are read and written like bytes
    if (*type == TAVRIN_IMAGE_RGBA_HALF_FLOAT) *type = TAVRIN_IMAGE_RGBA;
  return tavrinResultOf(status);
}

// For the levels, the caller needs room for as many numbers as setParameter reads.
int TavrinFilterInterface::getParameter(int key, void* value) {
  if (!value) return kTavrinNoRecord;
  auto* values = static_cast<int32_t*>(value);
  if (key == TAVRIN_PARAM_KEY_FACE3D_LEVELS) {
    std::ranges::copy(engine_->settings.levels, values);
    return kTavrinOk;
  }
  const auto* parameter = std::ranges::find(kParameters, key, &Parameter<S>::key);
  // These two are in the table and can be set, but asking for them is refused like an unknown key.
  const bool isForSettingOnly = key == TAVRIN_PARAM_KEY_INPUT_ION || key == TAVRIN_PARAM_KEY_LUT_TYPE;
  if (parameter == std::end(kParameters) || isForSettingOnly)
    return tavrinResultOf(refuseKey(tavrinLog, "TavrinFilterInterface::getParameter", key));
  *values = engine_->settings.*parameter->value;
  return kTavrinOk;
}

// Replaces the faces of the call before. Too many faces in a preview or another number of points
// are logged and don't end the call. It touches no GL state, so it works before init.
int TavrinFilterInterface::setFaceOutlines(const TAVRIN_OUTLINE_OUTPUT* outlines, int nFaceNum, int nWidth,
                                           int nHeight) {
  if (!fitFrame(outlines, nFaceNum, nWidth, nHeight)) {
    tavrinLog.error("Fail to %s, line: %d, wrong nFaceNum=%d, nWidth=%d,nHeight=%d,pOZKOutline=%p\n", __func__,
                    __LINE__, nFaceNum, nWidth, nHeight, static_cast<const void*>(outlines));
    return kTavrinBadValue;
  }
  if (nFaceNum > TAVRIN_MAX_FACES && !engine_->settings.isPhoto)
    tavrinLog.error(
        "Waring TavrinFilterInterface::setFaceOutlines, nFaceNum = %d, please confirm if preview outline num > 3 \n",
        nFaceNum);
  if (nFaceNum > 0 && outlines->iOutlineNumOneFace != kFacePoints)
    tavrinLog.error("Fail to TavrinFilterInterface::setFaceOutlines, wrong iOutlinesNum=%d, while min = %d \n",
                    outlines->iOutlineNumOneFace, kFacePoints);
  return tavrinResultOf(guarded([&]() -> Status {
    // A copy, so that the count from the argument can replace the record's own, which callers may
    // leave unset.
    TAVRIN_OUTLINE_OUTPUT record = *outlines;
    record.iFacesNum = nFaceNum;
    std::array<Face, TAVRIN_MAX_FACES> read;
    const Faces given(read.begin(), static_cast<size_t>(readOutlines(record, read)));
    // Measured on the faces as given, before they are brought inside the frame.
    engine_->faceShare = meanShare(given, {static_cast<float>(nWidth), static_cast<float>(nHeight)});
    engine_->faces.clear();
    for (const Face& face : given) {
      // The first face without an outline ends the list, so those behind it are dropped too.
      if (!face.hasOutline()) break;
      // One is added in 64 bits, since the largest int would overflow. The sum is then held within
      // int again.
      engine_->faces.push_back(inside(face, saturate<int>(int64_t{nWidth} + 1), saturate<int>(int64_t{nHeight} + 1)));
    }
    // This is what getFaceOutlineRlt hands out until the next call or release. Without it, the
    // caller gets an empty record.
    engine_->outlines.emplace(engine_->faces);
    return {};
  }));
}

int TavrinFilterInterface::getFaceOutlineRlt(TAVRIN_FB_FACEOUTLINES* outlines) {
  if (!outlines) return kTavrinNoRecord;
  *outlines = {engine_->outlines ? **engine_->outlines : VOUTLINES()};
  return kTavrinOk;
}

int TavrinFilterInterface::setFace3D(const TAVRIN_OFRA_MESH* heads, int nFaceNum, int nWidth, int nHeight) {
  if (!fitFrame(heads, nFaceNum, nWidth, nHeight)) {
    tavrinLog.error("Fail to %s, line: %d, wrong nFaceNum=%d, while max = %d, pFace3D=%p\n", __func__, __LINE__,
                    nFaceNum, TAVRIN_MAX_FACES, static_cast<const void*>(heads));
    return kTavrinBadValue;
  }
  return tavrinResultOf(guarded([&]() -> Status {
    // The heads may have been measured in a picture of another size than the one that run gets, so
    // their frame is kept with them.
    engine_->frame.headsFrame = {static_cast<float>(nWidth), static_cast<float>(nHeight)};
    std::vector<FaceMesh>& read = engine_->frame.heads;
    read.clear();
    // Heads beyond the maximum are left out without a message.
    for (int i = 0; i < std::min<int>(nFaceNum, TAVRIN_MAX_FACES); ++i)
      if (!readHead(heads[i], read.emplace_back())) {
        tavrinLog.error("Fail to TavrinFilterInterface::setFace3D, head %d can't be one\n", i);
        // An empty head keeps its place, so those behind it keep their index. The call still
        // succeeds.
        read.back() = {};
      }
    return {};
  }));
}

// Like the lens and the mesh below, this belongs to the next run alone, which takes engine_->frame
// and leaves an empty one. It has to be given anew for each frame, and a second call before run
// replaces the first.
int TavrinFilterInterface::setDeformPnt(const TAVRIN_DEFORM_PNT* points) {
  if (!points) return kTavrinNoRecord;
  engine_->frame.deformation = *points;
  return kTavrinOk;
}

int TavrinFilterInterface::setDistortMesh(const TAVRIN_DCMesh* mesh) {
  if (!mesh) return kTavrinNoRecord;
  engine_->frame.lens = *mesh;
  return kTavrinOk;
}

int TavrinFilterInterface::setWarpPnt(const TAVRIN_WARP_PNT* mesh) {
  if (!mesh) return kTavrinNoRecord;
  engine_->frame.mesh = *mesh;
  return kTavrinOk;
}

// Unlike the records of a frame, textures stay from one run to the next, until they are replaced
// or released. An empty texture takes the place of one that is no longer wanted.
int TavrinFilterInterface::setExternalTexture(SampleTexture texture, _TavrinExternalDataType type) {
  const TextureView view = {texture.textureID, texture.nWidth, texture.nHeight};
  switch (static_cast<int>(type)) {
    case 0:  // the input itself, which comes with the frame
      return kTavrinOk;
    case TAVRIN_DATA_CHROMA_TEXTURE:
      engine_->textures.chroma = view;
      return kTavrinOk;
    case TAVRIN_DATA_SMALL_SOURCE:
    // Both types share one place, so the one given last counts. The same goes for the two results
    // below.
    case TAVRIN_DATA_SMALL_SOURCE_2:
      engine_->textures.smallBefore = view;
      return kTavrinOk;
    case TAVRIN_DATA_SMALL_RESULT:
    case TAVRIN_DATA_SMALL_RESULT_2:
      engine_->textures.smallAfter = view;
      return kTavrinOk;
    default:
      return wrongType("setExternalTexture", type);
  }
}

int TavrinFilterInterface::setExternalData(unsigned char* data, int nWidth, int nHeight, int nStride,
                                           _TavrinExternalDataType type) {
  // Null changes nothing: a companion given before stays.
  if (!data) return kTavrinOk;
  ExternalData* companion = companionOf(engine_->frame.companions, type);
  if (!companion) {  // these are taken and have no use here
    const bool isKnown = type == 0 || type == 3 || type == 4;
    return isKnown ? kTavrinOk : wrongType("setExternalData", type);
  }
  // A stride may equal the width but not be less, or rows would overlap.
  if (nWidth < 1 || nHeight < 1 || nStride < nWidth) return kTavrinBadValue;
  *companion = {data, nWidth, nHeight, nStride};
  return kTavrinOk;
}

int TavrinFilterInterface::getExternalData(unsigned char* data, int nWidth, int nHeight, int nStride,
                                           _TavrinExternalDataType type) {
  // Looks among the engine's bent companions, not among the frame's, which are what the next run
  // will get.
  const BentData* companion = companionOf(engine_->companions, type);
  if (!companion) return wrongType("getExternalData", type);
  return handOut(__func__, type, *companion, data, {nullptr, nWidth, nHeight, nStride});
}

int TavrinFilterInterface::setExternalBuffer(unsigned char* data, int iBufferSize, _TavrinExternalBufferType type) {
  if (type != TAVRIN_BUFFER_SHINE_POINTS) return wrongType("setExternalBuffer", type);
  if (iBufferSize < TAVRIN_SHINE_HEADER_BYTES) return kTavrinBadValue;
  // A buffer is treated as a plane with a single row, so that it shares its types and handOut with
  // the companions.
  engine_->frame.shinePoints = {data, iBufferSize, 1, iBufferSize};
  return kTavrinOk;
}

int TavrinFilterInterface::getExternalBuffer(unsigned char* data, int iBufferSize, _TavrinExternalBufferType type) {
  if (type != TAVRIN_BUFFER_SHINE_POINTS) return wrongType("getExternalBuffer", type);
  return handOut(__func__, type, engine_->shinePoints, data, {nullptr, iBufferSize, 1, iBufferSize});
}

// Draws one frame. The output has to differ from the input, and its fbo is overwritten with the
// framebuffer that was drawn into.
int TavrinFilterInterface::run(SampleTexture& input, SampleFramebuffer& output, SampleFramebuffer second) {
  // Before the frame is taken: a run without init leaves it for a later one.
  if (!engine_->gpu) return kTavrinGpuFailed;
  (void)checkGL(tavrinLog, __func__);                     // errors from before the call change no result
  TavrinFrame given = std::exchange(engine_->frame, {});  // forgotten, however this ends
  const TavrinSettings& settings = engine_->settings;
  if (!checkSizes(tavrinLog, "TavrinFilterInterface", {0, input.nWidth, input.nHeight},
                  {0, output.nWidth, output.nHeight}))
    return kTavrinBadValue;
  // GL leaves undefined what is read from a texture while it is drawn into.
  if (input.textureID == 0 || input.textureID == output.textureID) {
    tavrinLog.error("a picture is needed, and can't be bent in place: texture %u", input.textureID);
    return kTavrinBadValue;
  }
  if (settings.outputLocation == TAVRIN_LOCATION_EXTERNAL_TEXTURE) {
    tavrinLog.error("output OES not support!");
    return kTavrinBadValue;
  }
  return tavrinResultOf(guarded([&]() -> Status {
    const auto targetOf = [](const SampleFramebuffer& record) {
      return GLFramebufferArg{record.fbo, record.textureID, record.nWidth, record.nHeight};
    };
    return drawFrame(settings, {0, input.textureID, input.nWidth, input.nHeight}, targetOf(output), targetOf(second),
                     engine_->gpu->targets,
                     [&](const TextureView& picture, const Framebuffer& target, const Framebuffer* packed) -> Status {
                       // The frame is moved away here, so this function can do its work just once.
                       KELO_RETURN_IF_ERROR(engine_->process(std::move(given), picture, target, packed));
                       // A caller who gave a texture and no framebuffer learns here where to read
                       // the result. If processing fails, the record keeps its old value.
                       output.fbo = target.id();
                       return {};
                     });
  }));
}

}  // namespace tavrin
