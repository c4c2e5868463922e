/*
 * Puts worn templates on a face in an NV21 picture. `paint` goes through the worn list twice,
 * irises first; for each template the painter lays out a layer around its anchors, warps the
 * artwork into it, fades its alpha by weights where the ground calls for it, and then merges it
 * into the picture or recolours the picture by a table. `limitArtwork` shares the layout and the
 * weights but warps the weights back onto the artwork, so a change to `weigh` reaches both.
 * Painting works in place, and what comes later lies on what came before.
 */
#include "engines/face_makeup/paint.h"

#include <algorithm>
#include <optional>

#include "engines/face_makeup/eye_reflections.h"
#include "engines/face_makeup/lipstick.h"
#include "engines/face_makeup/makeup_log.h"
#include "engines/face_makeup/merge_modes.h"
#include "engines/face_makeup/recolor.h"
#include "engines/face_makeup/skin_ground.h"
#include "face_model/painter.h"
#include "imagelib/base/divide_by_255.h"
#include "imagelib/blend/template_merge.h"
#include "imagelib/resize/mask_rows.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

// Artwork as it lies in the picture.
struct Layer {
  OwnedImage artwork;         // BGRA
  AnchorPoints anchors;       // in the picture, in the layer's own pixels
  Pixel corner = {};          // there, too
  int width = 0, height = 0;  // 0 beside the frame
  int scale = 1;              // how many times finer the picture is

  // The layer's pixels of a place in the picture.
  PointF at(Pixel point) const {
    // A pixel's middle lies half a pixel in. At scale 2 with the corner at 40, a point at x = 101
    // lands on 101.5 / 2 - 40 = 10.75.
    const auto size = static_cast<float>(scale);
    return {(static_cast<float>(point.x) + 0.5f) / size - static_cast<float>(corner.x),
            (static_cast<float>(point.y) + 0.5f) / size - static_cast<float>(corner.y)};
  }
};

// How much each pixel of a layer may show.
struct Weights {
  explicit Weights(const Layer& layer, uint8_t value)
      : samples(size_t{1} * layer.width * layer.height, value), width(layer.width), height(layer.height) {}
  operator Plane() { return {samples.data(), width, height, width}; }

  std::vector<uint8_t> samples;
  int width, height;
};

void invert(Plane weights) {
  for (int y = 0; y < weights.height; ++y)
    for (int x = 0; x < weights.width; ++x) weights.row(y)[x] = static_cast<uint8_t>(255 - weights.row(y)[x]);
}

// Scales the fourth byte of each pixel, the alpha, and leaves the colours alone. The loop takes
// its size from the weights, so the artwork must be at least as large.
void fade(ConstPlane weights, const VImage& artwork) {
  for (int y = 0; y < weights.height; ++y) {
    uint8_t* alpha = plane(artwork).row(y) + 3;
    const uint8_t* weight = weights.row(y);
    for (int x = 0; x < weights.width; ++x) alpha[4 * x] = static_cast<uint8_t>(divideBy255(alpha[4 * x] * weight[x]));
  }
}

// Works on one face. It keeps references to the canvas and the face, so both have to outlive it;
// `paint` and `limitArtwork` hold it no longer than their own call.
class FacePainter {
 public:
  FacePainter(const Canvas& canvas, const DressedFace& dressed)
      : canvas_(canvas), face_(dressed.face), isMouthBare_(dressed.fitted.isMouthBare) {}

  // The clip may be null.
  Status paint(const PlacedTemplate& placed, const PlacedTemplate* clip) const {
    const std::optional<uint32_t> mode = mergeModeOf(placed.templ->mergeType);
    // An unknown merge type is logged but counts as success, so it doesn't become the failure that
    // `paint` returns.
    if (!mode) {
      makeupLog.error("%s, UnSupport MergeType !!!\n", "_GetMergeType");
      return {};
    }
    Layer layer = layerOf(placed);
    if (layer.width == 0) return {};
    KELO_RETURN_IF_ERROR(warp(placed, layer));
    if (isLimited(placed)) {
      Weights weights(layer, 0);
      KELO_RETURN_IF_ERROR(weigh(placed, clip, layer, weights));
      fade(Plane(weights), *layer.artwork);
    }
    // Has to come before the merge: it calms the reflections that the picture already has, and
    // afterwards the new light would be among them.
    if (placed.kind->type == kMakeupEyelight) calmEye(placed, layer);
    if (const ColorTable* table = placed.templ->colorTable.get())
      return logged(kPartLines, "LutProcessCore", [&] { return tint(layer, placed, *table); });
    const TemplateMerge merge = {*mode, placed.level, layer.scale};
    return logged(kPartLines, "VMergeImgTempl", [&] {
      return mergeTemplate(canvas_.pool, canvas_.threads, canvas_.image, *layer.artwork, layer.corner, merge,
                           canvas_.image);
    });
  }

  // The artwork without what wouldn't be painted. None where all of it would be.
  Status limit(const PlacedTemplate& placed, const PlacedTemplate* clip, OwnedImage& limited) const {
    Layer layer = layerOf(placed);
    // `limited` stays uncreated here, which tells the caller that the artwork can be used as it
    // is.
    if (layer.width == 0 || !isLimited(placed)) return {};
    Weights weights(layer, 0);
    KELO_RETURN_IF_ERROR(weigh(placed, clip, layer, weights));

    // Back to where they lie on the artwork.
    const VImage& artwork = placed.artwork;
    // The mesh runs the other way than in `warp`: from the layer to the artwork. The weights begin
    // at the layer's corner, so an anchor at 130 with the corner at 120 is at 10 there.
    AnchorPoints from = layer.anchors, to = placed.from;
    for (Pixel& point : from) point = {point.x - layer.corner.x, point.y - layer.corner.y};
    for (Pixel& point : to)
      point = {std::clamp(point.x, 0, artwork.i32Width - 1), std::clamp(point.y, 0, artwork.i32Height - 1)};
    OwnedImage onArtwork;
    KELO_RETURN_IF_ERROR(onArtwork.create(canvas_.pool, artwork.i32Width, artwork.i32Height, kPixelGray));
    fillPlane(plane(*onArtwork), 0);
    // Where lips touch, what lies between them has no place in the picture, but shines through from beside.
    if (placed.kind->ground == Ground::kLips && !sparesTeeth(placed)) fill(plane(*onArtwork), betweenLips(placed.from));
    const VBLK block = {weights.samples.data(), weights.width, weights.width, weights.height};
    WarpMesh mesh(from, to, trianglesOf(placed));
    mesh.withoutFlipped = true;
    KELO_RETURN_IF_ERROR(warpMesh(canvas_.pool, canvas_.threads, mesh, VBlk2Img(&block), *onArtwork));
    KELO_RETURN_IF_ERROR(limited.create(canvas_.pool, artwork.i32Width, artwork.i32Height, kPixelBGRA));
    copyPlanes(artwork, *limited);
    // The same spreading as in `warp`, here on the copy, so that renderers get the lipstick that
    // `paint` would use.
    if (isOnMask(placed)) {
      spreadLipstick(*limited, placed.from);
      feather(plane(*onArtwork), 1);  // the picture is finer, and would show steps
    }
    fade(plane(*onArtwork), *limited);
    return {};
  }

 private:
  Layer layerOf(const PlacedTemplate& placed) const {
    constexpr int64_t kCoarseFrom = 90000;  // pixels of soft artwork that need no more detail
    Layer layer;
    layer.anchors = placed.to;
    VRECT box = boxOf(placed.to);
    const VImage& image = canvas_.image;
    // Tested in the picture's pixels, before any halving. The width stays 0, which `paint` and
    // `limit` take as nothing to do.
    if (box.left >= image.i32Width || box.top >= image.i32Height || box.right < 0 || box.bottom < 0) return layer;
    // Large one-part artwork is worked on at half size: a box of 400 by 300 has 120000 pixels and
    // is halved, while artwork in several parts keeps full detail whatever its size.
    if (placed.kind->parts == 1 && int64_t{widthOf(box)} * heightOf(box) > kCoarseFrom) {
      layer.scale = 2;
      for (Pixel& point : layer.anchors) point = {point.x >> 1, point.y >> 1};
      box = boxOf(layer.anchors);
    }
    // Corner and size are made even, as the picture's colours come in blocks of two by two. A box
    // from 121 to 200 starts at 120 and gets (200 + 2 - 120) & ~1 = 82 columns, so its last pixel
    // is inside.
    layer.corner = {box.left & ~1, box.top & ~1};
    layer.width = (box.right + 2 - layer.corner.x) & ~1;
    layer.height = (box.bottom + 2 - layer.corner.y) & ~1;
    return layer;
  }

  // Lips that somebody looked for are painted as far as they were found, whatever their landmarks say.
  bool isOnMask(const PlacedTemplate& placed) const { return placed.kind->ground == Ground::kLips && face_.lips; }

  // Without a mask the mesh itself has to leave the mouth open, by triangles that lie outside of
  // it. With one, the mask does the cutting.
  bool sparesTeeth(const PlacedTemplate& placed) const {
    return placed.kind->ground == Ground::kLips && isMouthBare_ && !face_.lips;
  }
  const MeshTriangles& trianglesOf(const PlacedTemplate& placed) const {
    return sparesTeeth(placed) ? placed.space->outsideMouth : *placed.triangles;
  }

  Status warp(const PlacedTemplate& placed, Layer& layer) const {
    OwnedImage spread;
    if (isOnMask(placed)) {
      KELO_RETURN_IF_ERROR(spread.create(canvas_.pool, placed.artwork.i32Width, placed.artwork.i32Height, kPixelBGRA));
      copyPlanes(placed.artwork, *spread);
      spreadLipstick(*spread, placed.from);
    }
    KELO_RETURN_IF_ERROR(layer.artwork.create(canvas_.pool, layer.width, layer.height, kPixelBGRA));
    fillPlane(plane(*layer.artwork), 0);
    WarpMesh mesh(placed.from, layer.anchors, trianglesOf(placed));
    mesh.corner = layer.corner;
    mesh.withoutFlipped = true;
    return logged(kPartLines, "CreateWarpedImgByTriSeries", [&] {
      return warpMesh(canvas_.pool, canvas_.threads, mesh, spread->ppu8Plane[0] ? *spread : placed.artwork,
                      *layer.artwork);
    });
  }

  bool isLimited(const PlacedTemplate& placed) const {
    if (placed.kind->ground == Ground::kLips) return face_.lips || isMouthBare_;
    return placed.kind->ground != Ground::kAnywhere;
  }

  // 0 where the layer has no business.
  Status weigh(const PlacedTemplate& placed, const PlacedTemplate* clip, const Layer& layer, Weights& weights) const {
    switch (placed.kind->ground) {
      // `isLimited` is false for these, so `weigh` isn't reached with them.
      case Ground::kAnywhere:
        break;
      case Ground::kEyeball:
        addOpening(placed.part == 0 ? kLeftEye : kRightEye, layer, weights);
        break;
      case Ground::kSkin:
        // Eyes and mouth are filled first and inverted together; an opening added after the
        // inversion would be painted on.
        for (const PointRange opening : {kLeftEye, kRightEye, kInnerLip}) addOpening(opening, layer, weights);
        invert(weights);
        if (canvas_.skin) {
          Weights skin = weightsOf(canvas_.skin, layer);
          KELO_RETURN_IF_ERROR(closeSkin(canvas_.pool, skin));
          relax(skin, trustIn(canvas_.skin, canvas_.image, face_.outline()));
          kelo::intersect(weights, Plane(skin));
        }
        break;
      case Ground::kLips:
        // Without a mask all is 255, and teeth are kept free by the mesh that `trianglesOf` picks.
        weights = face_.lips ? weightsOf(face_.lips, layer) : Weights(layer, 255);
        if (!isMouthBare_) addOpening(kInnerLip, layer, weights);  // masks leave a gap where lips touch
        break;
    }
    return clip ? intersect(*clip, layer, weights) : Status();
  }

  // An eye or the mouth, as far as it is open.
  void addOpening(PointRange edge, const Layer& layer, Weights& weights) const {
    Path path;
    for (int i = edge.first; i < edge.end; ++i) path.push_back(layer.at(face_.points[i]));
    fill(weights, smoothCurve(path));
  }

  // Beside its area a mask has nothing, but skin may go on beyond the frame.
  Weights weightsOf(const Mask& mask, const Layer& layer) const {
    const VRECT frame = {0, 0, canvas_.image.i32Width, canvas_.image.i32Height};
    const VRECT area = mask.coversFrame() ? frame : mask.area;
    // The mask's edges in layer pixels; they may fall outside of the layer. With scale 2 and the
    // corner at 100, an area from 300 to 500 goes from 50 to 150.
    const int left = area.left / layer.scale - layer.corner.x, right = area.right / layer.scale - layer.corner.x;
    const int top = area.top / layer.scale - layer.corner.y, bottom = area.bottom / layer.scale - layer.corner.y;
    VRECT covered = {0, 0, layer.width, layer.height};
    // A mask of the whole frame skips this clamping, so that the layer is filled even where it
    // hangs over the frame's edge.
    if (!mask.coversFrame())
      covered = {std::clamp(left, 0, layer.width), std::clamp(top, 0, layer.height), std::clamp(right, 0, layer.width),
                 std::clamp(bottom, 0, layer.height)};
    Weights weights(layer, 0);
    const Plane part = Plane(weights).part(covered);
    // The samples are stretched to the mask's size in the layer and read from where the covered
    // part begins: with the left edge at -20 that is column 20. The size is at least 1, as a small
    // area may shrink to nothing.
    copyWeights(mask.samples,
                {.left = covered.left - left,
                 .top = covered.top - top,
                 .width = part.width,
                 .frameWidth = std::max(right - left, 1),
                 .frameHeight = std::max(bottom - top, 1)},
                part);
    // Inverts no more than the covered part, or all that lies beside the mask's area would turn to
    // 255.
    if (mask.subject == 0) invert(part);
    return weights;
  }

  // The clip is gray, and white where the iris may show.
  Status intersect(const PlacedTemplate& clip, const Layer& layer, Weights& weights) const {
    Layer other = layerOf(clip);
    // A clip of another size can't be matched pixel by pixel and leaves the weights unchanged.
    if (other.width != layer.width || other.height != layer.height) return {};
    KELO_RETURN_IF_ERROR(warp(clip, other));
    const Plane gray = plane(*other.artwork);
    for (int y = 0; y < layer.height; ++y)
      for (int x = 0; x < layer.width; ++x) {
        uint8_t& weight = Plane(weights).row(y)[x];
        weight = static_cast<uint8_t>(divideBy255(weight * gray.row(y)[4 * x]));
      }
    return {};
  }

  // What of a layer lies in the picture, which is as fine.
  VRECT inFrame(const Layer& layer) const {
    const auto& [x, y] = layer.corner;
    return {std::max(x, 0), std::max(y, 0), std::min(x + layer.width, canvas_.image.i32Width),
            std::min(y + layer.height, canvas_.image.i32Height)};
  }

  Status tint(const Layer& layer, const PlacedTemplate& placed, const ColorTable& table) const {
    const VRECT part = inFrame(layer);
    const int width = widthOf(part), height = heightOf(part);
    // Colours are shared by two pixels each way, so a part narrower or lower than that is left
    // alone. The part starts on even pixels, since the corner is even and so is 0.
    if (width < 2 || height < 2) return {};
    return recolor(canvas_.pool, table,
                   imagePart(*layer.artwork, part.left - layer.corner.x, part.top - layer.corner.y, width, height),
                   placed.level, imagePart(canvas_.image, part.left, part.top, width, height));
  }

  // Before a catch light is painted.
  void calmEye(const PlacedTemplate& placed, const Layer& layer) const {
    const VRECT part = inFrame(layer);
    const int width = widthOf(part), height = heightOf(part);
    if (width < 1 || height < 1) return;
    Weights eyeball(layer, 0);
    addOpening(placed.part == 0 ? kLeftEye : kRightEye, layer, eyeball);
    const int x = part.left - layer.corner.x, y = part.top - layer.corner.y;
    // The middle one of three iris points is taken as the centre, and half the distance between
    // the other two as the radius.
    const int iris = placed.part == 0 ? kLeftIris.first : kRightIris.first;
    const PointF left = layer.at(face_.points[iris]), right = layer.at(face_.points[iris + 2]);
    calmReflections(plane(canvas_.image).part(part.left, part.top, width, height),
                    Plane(eyeball).part(x, y, width, height),
                    layer.at(face_.points[iris + 1]) - PointF{static_cast<float>(x), static_cast<float>(y)},
                    length(right - left) / 2, placed.level);
  }

  const Canvas& canvas_;
  const Face& face_;
  const bool isMouthBare_;
};

bool isClip(const PlacedTemplate& placed) {
  return placed.kind->type == kMakeupIrisClip || placed.kind->type == kMakeupEyelightClip;
}

// Null without one.
const PlacedTemplate* clipOf(const PlacedTemplate& placed, std::span<const PlacedTemplate> worn) {
  // The pointer leads into `worn` and is good as long as that is. The part has to match, so that
  // one eye's iris isn't cut to the other's clip.
  if (placed.kind->type != kMakeupIris) return nullptr;
  const auto clip = std::ranges::find_if(worn, [&](const PlacedTemplate& other) {
    return other.kind->type == kMakeupIrisClip && other.part == placed.part;
  });
  return clip == worn.end() ? nullptr : &*clip;
}

}  // namespace

Status paint(const Canvas& canvas, const DressedFace& face) {
  const FacePainter painter(canvas, face);
  Status firstFailure;
  const auto paintAll = [&](bool areIrises) {
    for (const PlacedTemplate& placed : face.worn) {
      const bool isIris = placed.kind->type == kMakeupIris;
      if (placed.level < 1 || isClip(placed) || isIris != areIrises) continue;
      const PlacedTemplate* clip = clipOf(placed, face.worn);
      if (isIris && !clip) continue;  // it would lie on the lids
      const Status status =
          logged(kPaintLines, "KELOFM_ProcessOneTemplate", [&] { return painter.paint(placed, clip); });
      // The loop goes on after a failure; later ones are neither logged here nor returned.
      if (!status.ok() && firstFailure.ok()) firstFailure = makeupLog.failure("paint", status);
    }
  };
  paintAll(true);
  paintAll(false);
  return firstFailure;
}

Status limitArtwork(const Canvas& canvas, const DressedFace& face, const PlacedTemplate& placed, OwnedImage& limited) {
  return FacePainter(canvas, face).limit(placed, clipOf(placed, face.worn), limited);
}

}  // namespace kelo
