#include "gl_engines/dideze3d/engine.h"

#include <algorithm>

#include "gl_engines/dideze3d/dumps.h"

using namespace kelo;

namespace {

constexpr char kCopy[] =
#include "shaders/copy.frag.inc"
    ;

// The functions that turn a texture's channels into colours, and back.
struct ChannelNames {
  const char *read, *write;
};
constexpr ChannelNames kChannels[] = {{"(x)", "(x)"}, {"rgbOf((x).rbg)", "yuvOf(x).rbg"}, {"rgbOf(x)", "yuvOf(x)"}};

enum { kPlain, kExternalYuv, kExternal };

}  // namespace

Status Dideze3DHandle::copy(const TextureView& input, const TextureView& output) {
  const bool isSame = settings.inputType == settings.outputType;
  ShaderTexts texts = {kQuadVertexShader, kCopy};
  texts.defines = std::string("#define INPUT_OF(x) ") + (isSame ? "(x)" : kChannels[settings.inputType].read) +
                  "\n#define OUTPUT_OF(x) " + (isSame ? "(x)" : kChannels[settings.outputType].write) + "\n";
  if (input.target == GL_TEXTURE_EXTERNAL_OES) {
    const bool givesYuv = settings.inputLocation == kExternalYuv;
    texts.extensions = "#extension GL_OES_EGL_image_external_essl3 : require\n";
    if (givesYuv) texts.extensions += "#extension GL_EXT_YUV_target : require\n";
    texts.defines += givesYuv ? "#define SAMPLER __samplerExternal2DY2YEXT\n" : "#define SAMPLER samplerExternalOES\n";
  }
  GLProgram* program = session->gl.fetchGLProgram(texts);
  Framebuffer target;
  if (!program || !target.attach(output).ok()) return Cause::kFailed;
  program->use();
  program->set("picture", input);
  target.bind();
  session->gl.drawQuad();
  return session->gl.status("copy");
}

// Of each kind that the face asks for, what its makeup allows.
MakeupLevelRecord Dideze3DHandle::levelsOf(int face) const {
  MakeupLevelRecord allowed = levels[face];
  auto& [left, right] = allowed;
  const MakeupParam& wish = wishes[face];
  if (wish.iLightFaceWhole3D <= 0)
    left.iLightFaceWhole3D = right.iLightFaceWhole3D = right.iFaceshadow = right.iWarp3D = 0;
  if (wish.iLightLip3D <= 0) left.iLightLip3D = 0;
  if (wish.iWarp3D <= 0) left.iWarp3D = 0;
  if (wish.iEyelash3D <= 0) left.iEyelash3D = right.iEyelash3D = 0;
  if (wish.iEyeBrighten <= 0) left.iEyeBrighten = right.iEyeBrighten = 0;
  return allowed;
}

Status Dideze3DHandle::process(const TextureView& input, const TextureView& output) {
  if (input.id != output.id || settings.inputType != settings.outputType) KELO_RETURN_IF_ERROR(copy(input, output));
  std::vector<MadeUpFace> faces;
  for (int i = 0; i < DIDEZE3D_MAX_FACES; ++i) {
    const bool hasOutline = i < session->faces.count && session->faces[i].hasIrises();
    const std::optional<FaceMesh>& head = session->heads[i];
    if (hasOutline || head)
      faces.push_back({.outline = hasOutline ? session->faces[i].outline() : OutlinePoints(),
                       .head = head ? &*head : nullptr,
                       .levels = levelsOf(i)});
  }
  const std::string dumps = dumpBase(settings.isPreview);
  if (!dumps.empty()) {
    dumpPicture(dumps, "in", output);
    for (int i = 0; i < DIDEZE3D_MAX_FACES; ++i)
      if (session->heads[i]) dumpHead(dumps, i, *session->heads[i]);
  }
  const Mask skin = {.samples = session->skin, .subject = static_cast<uint8_t>(settings.isSkinBlack ? 0 : 255)};
  const Status status = makeup.paint(session->gl, output, static_cast<TextureColors>(settings.outputType), faces, skin);
  if (!dumps.empty()) dumpPicture(dumps, "out", output);
  return status;
}
