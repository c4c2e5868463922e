/*
 * Retouches a frame in place: the modules that onCreate() picks by ability work on it round by
 * round, then the skin tone goes over it. retouch() shares one Picture among these steps and one
 * FrameSteps, which runs them and gives the frame's result. A module that fails to measure is
 * logged and doesn't paint.
 */
#include "fenx/beauty/beauty_algo.h"

#include "fenx/base/debug_dumps.h"
#include "fenx/base/image_text.h"
#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/base/scope_trace.h"
#include "fenx/beauty/skin_tone.h"

namespace kelo {
namespace {

// Wraps the samples as a gray image without copying them, so they have to live until the text is
// made.
std::string textOf(const ConstPlane& samples) {
  VImage image = {kPixelGray, samples.width, samples.height};
  image.ppu8Plane[0] = const_cast<uint8_t*>(samples.data);  // nobody writes there
  image.pi32Pitch[0] = samples.pitch;
  return oqe::imageToString(image);
}

}  // namespace

Status BeautyAlgo::onCreate(const KeloFenxCreateParam* param) {
  FENX_CHECK_OR_RETURN(param->ability & kKFABeautyMask, Cause::kInvalid);
  for (const BeautyModuleKind& kind : beautyModules()) {
    if (!(param->ability & kind.abilities)) continue;
    // Within a round the modules keep the order of beautyModules(), which is also the order of
    // painting. A kind that makes nothing is passed over.
    if (auto module = kind.make(allocator_.handle)) rounds_[kind.round].push_back(std::move(module));
  }
  return {};
}

Status BeautyAlgo::onProcess(KeloFenxProcParam* param) {
  FENX_CHECK_OR_RETURN(param && param->beautyParams, Cause::kMissing);
  dumpImageIfEnabled("beauty_src", param->srcImg, dumpEnable_);
  // Only dstImg is worked on, and srcImg is merely dumped, so the picture has to be in dstImg
  // beforehand.
  const Status status = retouch(VImageF2VImage(param->dstImg), *param->beautyParams);
  // The caller is told of the frame even when retouching failed; the status alone tells the
  // difference.
  if (context_.callback)
    context_.callback(kFenxEventProcessed, &param->dstImg, sizeof param->dstImg, context_.userData);
  dumpImageIfEnabled("beauty_dst", param->dstImg, dumpEnable_);
  return status;
}

Status BeautyAlgo::retouch(const VImage& frame, const KeloFenxBeautyParams& params) {
  FrameSteps steps;
  Picture picture(frame, allocator_, context_.operations.swapUV);
  runModules(picture, params, steps);
  // The tone needs a basic beauty entry as well: with a count of 0 it is left out, whatever
  // skinWhiten and skinColor say.
  if (params.basicBeautyNum > 0) {
    if (const Status status = steps.run([&] { return processLUT(picture, params); }); !status.ok())
      FENX_LOG(Error, "processLUT failed, ret=%d", fenxResultOf(status));
    dump("beauty_lut", picture);
  }
  (void)steps.run([&] { return picture.finish(); });
  return steps.result();
}

void BeautyAlgo::runModules(Picture& picture, const KeloFenxBeautyParams& params, FrameSteps& steps) {
  PortraitFrame portrait = {picture, *context_.vision, params, reconstruct_, look_, context_.threads, dumpEnable_};
  for (int i = 0; i < static_cast<int>(portrait.faces().size()); ++i)
    if (const Mask& lips = portrait.faces()[i].lips) FENX_LOG(Debug, "lipSeg %d: %s", i, textOf(lips.samples).c_str());
  // All modules begin before the first one measures, so whatever begin() leaves in the portrait is
  // there for each of them. These are plain pointers; rounds_ keeps the modules.
  std::array<std::vector<BeautyModule*>, kBeautyRounds> atWork;
  for (int round = 0; round < kBeautyRounds; ++round)
    for (const auto& module : rounds_[round])
      if (module->begin(portrait)) atWork[round].push_back(module.get());
  if (portrait.wantsEyes) (void)steps.run([&] { return portrait.findEyes(); });
  for (const auto& modules : atWork) runRound(modules, portrait, steps);
}

// All modules of a round measure before the first of them paints, so none measures what another of
// its round has painted. The next round does start from the painted picture.
void BeautyAlgo::runRound(std::span<BeautyModule* const> modules, PortraitFrame& portrait, FrameSteps& steps) const {
  std::vector<BeautyModule*> painters;
  for (BeautyModule* module : modules) {
    // The name in the trace differs from the method called: measure() of BasicBeauty shows as
    // "virtual int BasicBeauty::init(BeautyInitParam &)".
    const fenx::MethodTrace trace("virtual int ", module->name(), "::init(BeautyInitParam &)");
    if (const Status status = steps.run([&] { return module->measure(portrait); }); status.ok())
      painters.push_back(module);
    else
      FENX_LOG(Error, "%s init failed, ret=%d", module->name(), fenxResultOf(status));
  }
  for (BeautyModule* module : painters) {
    const fenx::MethodTrace trace("virtual int ", module->name(), "::process(BeautyProcParam &)");
    if (const Status status = steps.run([&] { return module->paint(portrait); }); !status.ok())
      FENX_LOG(Error, "%s process failed, ret=%d", module->name(), fenxResultOf(status));
    dump(module->dumpName(), portrait.picture);
  }
}

Status BeautyAlgo::processLUT(Picture& picture, const KeloFenxBeautyParams& params) {
  fenx::ScopeTrace trace(fenx::kTraceKey, "int BeautyAlgo::processLUT(KeloFenxProcParam *)");
  // Comes before the tables are read, so a missing file is no failure while the tone changes
  // nothing.
  if (BeautyLUT::isNeutral(params.skinWhiten, params.skinColor)) return {};
  const KeloFenxBufferData tables = lut_.read(params.lut);
  if (!tables.data || tables.size <= 0) {
    FENX_LOG(Error, "mLutFileReader == nullptr || !mLutFileReader->getData() || mLutFileReader->getSize() <= 0");
    FENX_LOG(Error, "skinWhiten and skinColor change nothing: lut is %s", params.lut ? params.lut : "null");
    return Cause::kInvalid;
  }
  VImage image;
  // Unlike pixels(), this keeps the ten bits of a P010 frame for the tables.
  KELO_RETURN_IF_ERROR(picture.allBits(image));
  return BeautyLUT::process(tables, image, params.skinWhiten, params.skinColor);
}

void BeautyAlgo::dump(const char* name, Picture& picture) const {
  VImage image;
  // The switch is asked first, so that without dumps no pixels are fetched just for this.
  if (dumpEnable_ && picture.pixels(image).ok()) dumpImageIfEnabled(name, image, true);
}

}  // namespace kelo
