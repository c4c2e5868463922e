/*
 * Keeps a sorted list of templates and paints them into a picture, face by face. Taking a set
 * copies its templates, drops the older ones they replace and sorts the list by kind of layer, so
 * that painting a head is a plain walk through it. A frame opens the canvas for the faces that
 * want paint, brightens their eyes before any template is laid on, and finishes the canvas last.
 * Eyes need just a level; the rest needs a head and a template too.
 */
#include "gl_engines/dideze3d/makeup_3d.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "gl_engines/dideze3d/artwork.h"
#include "gl_engines/dideze3d/eye_brighten.h"
#include "gl_engines/dideze3d/layer_log.h"
#include "gl_engines/dideze3d/light.h"

namespace kelo {
namespace {

bool isMadeUp(const MadeUpFace& face) {
  const MakeupLevels& levels = face.levels;
  const auto isAny = [](const MakeupLevels::Pair& pair) { return std::ranges::max(pair) > 0; };
  // The head is tested first because the layers later read it without asking again.
  return face.head && (isAny(levels.light) || isAny(levels.physicalLight) || isAny(levels.lashes3D) ||
                       levels.lipLight > 0 || levels.artwork > 0);
}

bool hasBrightEyes(const MadeUpFace& face) { return std::ranges::max(face.levels.brightEyes) > 0; }

// A kind of layer: all of one kind are painted before the next, whatever part of the face they are for.
struct Layer {
  const char* name;  // in dumps
  Status (*paint)(MakeupCanvas& canvas, const MadeUpFace& face, const Template3D& templ);
};
// The order here is the order of painting: take sorts by the addresses of these entries, and
// layerOf picks them by index, so both depend on it.
constexpr Layer kLayers[] = {{"warp", paintArtwork}, {"pbr", paintLight}, {"phong", paintLight}, {"lash", paintLashes}};

const Layer* layerOf(const Template3D& templ) {
  if (templ.part == MakeupPart::kArtwork) return &kLayers[0];
  if (templ.part == MakeupPart::kLashes) return &kLayers[3];
  return templ.family == kMakeupPBRLight ? &kLayers[1] : &kLayers[2];
}

// Light on the face and on its lids has one place in each family.
bool isReplacedBy(const Template3D& old, const Template3D& added) {
  const auto isOnSkin = [](const Template3D& templ) {
    return templ.part == MakeupPart::kFace || templ.part == MakeupPart::kLids;
  };
  // Physical light for lids replaces physical light for the face but leaves gloss there. Off the
  // skin the family doesn't count: physical lips replace glossy ones.
  return isOnSkin(old) ? isOnSkin(added) && old.family == added.family : old.part == added.part;
}

}  // namespace

bool Makeup3D::has(MakeupPart part) const {
  return std::ranges::find(templates_, part, &Template3D::part) != templates_.end();
}

Status Makeup3D::take(std::span<const MakeupTemplate> set) {
  std::vector<Template3D> added;
  added.reserve(set.size());
  for (const MakeupTemplate& given : set) {
    Template3D& copy = added.emplace_back();
    const Status status = copyTemplate(pool_, given, copy);
    // Lack of memory ends everything before the list is touched; other failures cost just the
    // template concerned.
    if (status == Cause::kNoMemory) return status;
    if (status.ok()) continue;
    dideze3dLog.failure("UpdateTemplate", status);
    added.pop_back();
  }
  // Makes room for the case that nothing is replaced. Done before the erasing, so that running out
  // of memory here still leaves the old list whole.
  templates_.reserve(templates_.size() + added.size());
  std::erase_if(templates_, [&](const Template3D& old) {
    return std::ranges::any_of(added, [&](const Template3D& templ) { return isReplacedBy(old, templ); });
  });
  // The count goes on after clear, so a new template doesn't get the id of an older one.
  for (Template3D& templ : added) templ.id = ++taken_;
  std::ranges::move(added, std::back_inserter(templates_));
  // Stable, so templates of one kind stay in the order in which they were taken.
  std::ranges::stable_sort(templates_, {}, layerOf);
  return {};
}

bool Makeup3D::wantsPaint(const MadeUpFace& face) const {
  return hasBrightEyes(face) || (isMadeUp(face) && !templates_.empty());
}

bool Makeup3D::hasWork(std::span<const MadeUpFace> faces) const {
  return std::ranges::any_of(faces, [this](const MadeUpFace& face) { return wantsPaint(face); });
}

Status Makeup3D::paint(MakeupSession& session, const TextureView& picture, TextureColors colors,
                       std::span<const MadeUpFace> faces, const Mask& skin, bool isPhoto) {
  if (!hasWork(faces)) return {};
  // Lets go of textures whose templates have left the list.
  session.templates.keep(templates_);
  MakeupCanvas canvas(session, isPhoto, frames_++);
  std::vector<MadeUpFace> painted;
  std::ranges::copy_if(faces, std::back_inserter(painted), [this](const MadeUpFace& face) { return wantsPaint(face); });
  KELO_RETURN_IF_ERROR(canvas.open(picture, colors, painted, skin));
  for (const MadeUpFace& face : painted) {
    if (!canvas.shows(face)) continue;
    canvas.startFace(face);
    if (hasBrightEyes(face)) {
      logEyes(face);
      canvas.dump("in_", "eyebrighten");
      KELO_RETURN_IF_ERROR(brightenEyes(canvas, face));
      canvas.dump("out_", "eyebrighten");
    }
    if (isMadeUp(face)) KELO_RETURN_IF_ERROR(paintHead(canvas, face));
  }
  return canvas.finish();
}

// Artwork over a whole face takes the place of light on it.
Status Makeup3D::paintHead(MakeupCanvas& canvas, const MadeUpFace& face) const {
  const bool hasArtwork = has(MakeupPart::kArtwork) && face.levels.artwork > 0;
  for (const Template3D& templ : templates_) {
    // Goes by family and not by part, so physical light on lips and lids is left out as well.
    if (hasArtwork && templ.family != kMakeupNoLight) continue;
    const auto& [name, paintLayer] = *layerOf(templ);
    if (!canvas.textures().has(templ)) logTemplate(templ, static_cast<int>(templates_.size()), canvas.textures());
    logLayer(templ, face, canvas.isPhoto());
    canvas.dumpTemplate(templ);
    canvas.dump("in_", name);
    KELO_RETURN_IF_ERROR(paintLayer(canvas, face, templ));
    canvas.dump("out_", name);
  }
  canvas.dumpHead(face);
  return {};
}

}  // namespace kelo
