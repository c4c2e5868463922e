/*
 * Carries the skin of retouched face pictures into the frame, whether they came with the settings
 * or from the skin network. fuseRetouchedSkin settles on one source, drops entries that don't fit
 * the frame and hands the rest to fuseFaces. There a Fusion brings picture and frame to one size,
 * evens their brightness, weighs each pixel and adds the weighted change to the frame in place.
 * The same face's mask then lowers the soften masks, so that fused skin is softened less. The
 * frame's skin masks must be filled before, as the weights start from them.
 */
#include "engines/skin_soften/fusion/fusion.h"

#include <algorithm>
#include <cmath>
#include <fstream>

#include "engines/ai_skin/engine.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/base/raw_dump.h"
#include "imagelib/base/saturate.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/resize/mask_rows.h"
#include "kelo/masks.h"
#include "kelo/resize.h"

namespace kelo {
namespace {

constexpr size_t kMostFaces = 5;

int widthOf(const VRECT& rect) { return rect.right - rect.left; }
int heightOf(const VRECT& rect) { return rect.bottom - rect.top; }

// Edges must be even because NV21 holds one chroma pair for two by two pixels, and an odd edge
// would cut through a pair. Empty rectangles fail too, which the later divisions by width and
// height rely on.
bool isInside(const VRECT& rect, int width, int height) {
  const bool isEven = (rect.left | rect.top | rect.right | rect.bottom) % 2 == 0;
  return isEven && rect.left >= 0 && rect.top >= 0 && rect.right <= width && rect.bottom <= height &&
         rect.left < rect.right && rect.top < rect.bottom;
}

// The face with some room around it, most of it along the face's own height; never beyond the picture.
VRECT fusedPart(const Face& face, const VRECT& rect) {
  constexpr float kClear = 0.5f;
  if (face.confidence() < kClear || face.landmarks < 1) return rect;
  const VRECT box = boxOf(face.outline());
  const float upright = std::min(std::abs(std::abs(std::abs(face.pose[0]) - 180) - 90) / 90, 1.0f);
  const auto room = [](float share, int size) {
    return static_cast<int>((std::sqrt(share) * 0.4f + 0.05f) * static_cast<float>(size));
  };
  // Upright is 1 at a pose of 0 or 180 degrees and 0 at 90. An upright box of 200 by 300 gets 0.05
  // * 200 = 10 pixels at each side and 0.45 * 300 = 135 above and below; at 90 degrees the shares
  // change places.
  const int aside = room(1 - upright, widthOf(box)), above = room(upright, heightOf(box));
  const VRECT part = {std::max(box.left - aside, rect.left), std::max(box.top - above, rect.top),
                      std::min(box.right + aside, rect.right), std::min(box.bottom + above, rect.bottom)};
  return widthOf(part) > 0 && heightOf(part) > 0 ? part : rect;  // an outline somewhere else says nothing
}

// One face on its way back, at the size of its picture.
class Fusion {
 public:
  Fusion(const SoftenFrame& frame, const RetouchedFace& face)
      : frame_(frame), face_(face), width_(face.skin->i32Width), height_(face.skin->i32Height) {}

  // The strength is 0 to 1.
  Status run(float strength) {
    // The order matters: weigh compares against the picture as alignLight leaves it, and write
    // needs the weights. Only write touches the frame's pixels, so a failure before it leaves them
    // as they were. Read the mask only after a run that succeeded.
    Status status = read();
    if (status.ok()) status = alignLight();
    if (status.ok()) status = weigh(strength);
    if (status.ok()) status = write();
    return status;
  }
  // 255 where the face's skin comes from elsewhere; covers the face's part of the frame.
  const OwnedBlock& mask() const { return mask_; }

 private:
  VImage part() const {
    return imagePart(frame_.image(), face_.rect.left, face_.rect.top, widthOf(face_.rect), heightOf(face_.rect));
  }

  Status read() {
    Status status = source_.create(frame_.pool(), width_, height_, kPixelNV21);
    if (status.ok()) status = skin_.create(frame_.pool(), width_, height_, kPixelNV21);
    if (!status.ok()) return status;
    // A copy, since alignLight rewrites its luma in place and the caller's picture must not change
    // with it.
    copyPlanes(*face_.skin, *skin_);
    const VImage own = part();
    return statusOf(VImgResize(frame_.pool(), &own, source_.get(), kResizeBilinear));
  }

  // Gives the picture the mean luma of the frame. One that is half as bright, or half as bright again, is of something
  // else.
  Status alignLight() {
    // Takes every fourth pixel of every fourth row. Both images have the same size, so the ratio
    // of the sums is that of the means. A black picture divides by 1 instead of 0.
    const auto sumOf = [this](const OwnedImage& image) {
      double sum = 0;
      for (int y = 0; y < height_; y += 4)
        for (int x = 0; x < width_; x += 4) sum += plane(*image).row(y)[x];
      return sum;
    };
    const auto scale = static_cast<float>(sumOf(source_) / std::max(sumOf(skin_), 1.0));
    if (scale <= 0.5f || scale >= 1.5f) {
      beautyLog.error("AI Lumin Error! fScale=%f", static_cast<double>(scale));
      return Cause::kMismatch;
    }
    if (std::abs(scale - 1) <= 0.01f) return {};
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x) {
        uint8_t& luma = plane(*skin_).row(y)[x];
        luma = saturateU8(static_cast<int>(static_cast<float>(luma) * scale + 0.5f));
      }
    return {};
  }

  // The frame's skin, faded out towards the edges of the fused part.
  Status makeMask() {
    constexpr float kFade = 0.1f;  // of the part's size
    const VImage& image = frame_.image();
    const VRECT rect = face_.rect, inner = fusedPart(frame_.beauty.faces[face_.face], rect);
    Status status = mask_.create(frame_.pool(), width_, height_);
    if (!status.ok()) return status;
    const auto scaled = [](int length, int size, int whole) {
      return static_cast<int>(int64_t{length} * size / whole);
    };
    // Describes the whole frame at the scale where the face's part has the picture's size. With a
    // part 1000 wide at left 200, a frame of 3000 and a picture of 500, left is 100 and frameWidth
    // 1500.
    const FramePart place = {.left = scaled(rect.left, width_, widthOf(rect)),
                             .top = scaled(rect.top, height_, heightOf(rect)),
                             .width = width_,
                             .frameWidth = scaled(image.i32Width, width_, widthOf(rect)),
                             .frameHeight = scaled(image.i32Height, height_, heightOf(rect))};
    copyWeights(*frame_.masks.mskSkinForAI, place, plane(*mask_));
    // Turns a pixel's centre into frame pixels from the part's edge, then measures to the nearer
    // border of the inner part. If that is 400 wide, the fade takes 40: at 10 pixels inside, t is
    // 0.25 and the result 0.0625 * 2.5 = 0.16. Outside it is 0.
    const auto fade = [&](int position, int size, int first, int end, int whole) {
      const float at = (static_cast<float>(position) + 0.5f) * static_cast<float>(whole) / static_cast<float>(size);
      const float inside = std::min(at - static_cast<float>(first), static_cast<float>(end) - at);
      const float t = std::clamp(inside / (kFade * static_cast<float>(end - first)), 0.0f, 1.0f);
      return t * t * (3 - 2 * t);
    };
    std::vector<float> columns(width_);
    for (int x = 0; x < width_; ++x)
      columns[x] = fade(x, width_, inner.left - rect.left, inner.right - rect.left, widthOf(rect));
    for (int y = 0; y < height_; ++y) {
      const float row = fade(y, height_, inner.top - rect.top, inner.bottom - rect.top, heightOf(rect));
      for (int x = 0; x < width_; ++x) {
        uint8_t& weight = plane(*mask_).row(y)[x];
        weight = std::min(weight, static_cast<uint8_t>(255 * row * columns[x]));
      }
    }
    return {};
  }

  // More where the picture differs, since there something was removed; nothing on spots that are to stay.
  Status weigh(float strength) {
    constexpr int kReach = 3, kHighResolution = 5001;
    Status status = makeMask();
    OwnedBlock differences;
    if (status.ok()) status = differences.create(frame_.pool(), width_, height_);
    if (status.ok()) status = weights_.create(frame_.pool(), width_, height_);
    if (!status.ok()) return status;
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x) {
        // Grows as a square up to a difference of 32 and in a straight line after it; the two meet
        // at 127.5 with the same slope. A difference of 16 gives 31, 32 gives 127, and 48 or more
        // gives 255.
        const float difference = static_cast<float>(std::abs(plane(*source_).row(y)[x] - plane(*skin_).row(y)[x])) / 32;
        plane(*differences).row(y)[x] = static_cast<uint8_t>(
            std::min(difference <= 1 ? 127.5f * difference * difference : 127.5f * difference * 2 - 127.5f, 255.0f));
      }
    status = statusOf(VBlkDilate(frame_.pool(), differences.get(), differences.get(), kReach));
    if (!status.ok()) return status;

    const VImage& image = frame_.image();
    // The difference only raises what the mask allows, so a base of 0 stays 0 here. With strength
    // 0.5, mask 200 and difference 255, the base of 100 becomes 300 at a gain of 2 and is cut to
    // 255; in a frame of high resolution the gain is 0.5 and the weight 150.
    const float gain = std::min(image.i32Width, image.i32Height) >= kHighResolution ? 1 - strength : 2;
    for (int y = 0; y < height_; ++y)
      for (int x = 0; x < width_; ++x) {
        const float base = strength * static_cast<float>(plane(*mask_).row(y)[x]);
        const float more = gain * static_cast<float>(plane(*differences).row(y)[x]) / 255;
        plane(*weights_).row(y)[x] = static_cast<uint8_t>(std::min(base * (1 + more), 255.0f));
      }
    // Comes before the smoothing, so that the edges of kept spots fade as well instead of showing
    // as steps.
    keepSpots();
    return smoothBox(frame_.pool(), {}, plane(*weights_), plane(*weights_), kReach, Quotient::kRounded);
  }

  void keepSpots() {
    if (!frame_.beauty.findings || !frame_.beauty.findings->spots->pu8Data) return;
    const ConstPlane spots = plane(*frame_.beauty.findings->spots);
    for (int y = 0; y < height_; ++y) {
      // The spots are indexed in frame pixels, so picture positions are scaled to the part and
      // moved by its corner. A spot of 255 forces the weight to 0, one of 55 caps it at 200.
      const uint8_t* row = spots.row(face_.rect.top + y * heightOf(face_.rect) / height_) + face_.rect.left;
      for (int x = 0; x < width_; ++x) {
        uint8_t& weight = plane(*weights_).row(y)[x];
        weight = std::min<uint8_t>(weight, 255 - row[x * widthOf(face_.rect) / width_]);
      }
    }
  }

  // The frame takes over what has changed; its own detail beyond the picture's size stays on top.
  Status write() {
    const VImage own = part();
    OwnedImage before, after;
    OwnedBlock weights;
    Status status = before.create(frame_.pool(), own.i32Width, own.i32Height, kPixelNV21);
    if (status.ok()) status = after.create(frame_.pool(), own.i32Width, own.i32Height, kPixelNV21);
    if (status.ok()) status = weights.create(frame_.pool(), own.i32Width, own.i32Height);
    // The frame's part comes back up from the picture's size just as the retouched skin does, so
    // what resizing loses is missing from both and cancels out in their difference. Subtracting
    // the frame's own pixels instead would blur its detail.
    if (status.ok()) status = statusOf(VImgResize(frame_.pool(), source_.get(), before.get(), kResizeBilinear));
    if (status.ok()) status = statusOf(VImgResize(frame_.pool(), skin_.get(), after.get(), kResizeBilinear));
    if (status.ok()) status = statusOf(VBlkResize(frame_.pool(), weights_.get(), weights.get(), kResizeBilinear));
    if (!status.ok()) return status;
    for (int i = 0; i < 2; ++i) {
      const Plane target = plane(own, i);
      parallelRows(frame_.beauty.threads, target.height, 1, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
          const uint8_t *weight = plane(*weights).row(y << i), *from = plane(*before, i).row(y),
                        *to = plane(*after, i).row(y);
          uint8_t* row = target.row(y);
          for (int x = 0; x < target.width; ++x) {
            const int change = (to[x] - from[x]) * weight[i ? x & ~1 : x];
            // Integer division cuts towards 0, so half the divisor is added with the sign of the
            // change: 10 * 128 = 1280 gives 5 and -1280 gives -5. Without it, small changes would
            // get lost.
            row[x] = saturateU8(row[x] + (change + (change < 0 ? -127 : 127)) / 255);
          }
        }
      });
    }
    return {};
  }

  const SoftenFrame& frame_;
  const RetouchedFace& face_;
  const int width_, height_;
  OwnedImage source_, skin_;
  OwnedBlock mask_, weights_;
};

// Brows and eyes, and what lies above them, keep half of the soften.
void keepUpperFace(const Face& face, const VRECT& rect, const Plane& mask) {
  constexpr float kClear = 0.6f;
  if (face.landmarks != kFacePoints || face.confidence() < kClear) return;
  const auto at = [&](int point) {
    return PointF{static_cast<float>(face.points[point].x - rect.left) * static_cast<float>(mask.width) /
                      static_cast<float>(widthOf(rect)),
                  static_cast<float>(face.points[point].y - rect.top) * static_cast<float>(mask.height) /
                      static_cast<float>(heightOf(rect))};
  };
  // The two far corners are points 15 and 3 mirrored across 34 and 19, so the area turns and grows
  // with the face. The pixels are already fused by now; the value counts only in lowerSoftening,
  // where 128 of 255 is about half a share.
  fill(mask, {at(19), at(34), at(34) * 2 - at(15), at(19) * 2 - at(3)}, 128);
}

// What was fused isn't softened again, as far as the fusion's level reaches that of the soften.
void lowerSoftening(const SoftenFrame& frame, const RetouchedFace& face, const OwnedBlock& fused) {
  const int softenLevel = frame.param.faceSoftenLevel[face.face],
            fusedLevel = frame.param.faceFullFusionLevel[face.face];
  // Soften level 60 and fusion level 30 give 40 / 70 = 0.57, so under a full mask a skin weight of
  // 200 drops to 86. At a soften level of 100 the masks stay whole. Taking fusion levels from 100
  // up separately keeps the divisor above 0.
  const float ratio =
      softenLevel >= 100 ? 0
      : fusedLevel >= 100
          ? 1
          : std::min(static_cast<float>(100 - softenLevel) / static_cast<float>(100 - fusedLevel), 1.0f);
  const ConstPlane weights = plane(*fused);
  for (const OwnedBlock* mask : {&frame.masks.mskSkin, &frame.masks.mskSkinL}) {
    const Plane skin = plane(**mask);
    for (int y = 0; y < skin.height; ++y) {
      const int frameY = y * frame.image().i32Height / skin.height - face.rect.top;
      if (frameY < 0 || frameY >= heightOf(face.rect)) continue;
      const uint8_t* row = weights.row(frameY * weights.height / heightOf(face.rect));
      for (int x = 0; x < skin.width; ++x) {
        const int frameX = x * frame.image().i32Width / skin.width - face.rect.left;
        if (frameX < 0 || frameX >= widthOf(face.rect)) continue;
        const float share = ratio * static_cast<float>(row[frameX * weights.width / widthOf(face.rect)]) / 255;
        skin.row(y)[x] = static_cast<uint8_t>((1 - share) * static_cast<float>(skin.row(y)[x]) + 0.5f);
      }
    }
  }
}

// What came in, for a look from outside: enable word and count, then a rectangle and an index for each face, and the
// pictures in files of their own.
void dumpRetouchedFaces(const FBGtrParam& param, const std::string& base) {
  std::ofstream file(base + "_AIFusionParam.txt", std::ios::binary);
  const auto write = [&](const auto& value) { file.write(reinterpret_cast<const char*>(&value), sizeof value); };
  write(param.bEnable), write(param.nFace);
  for (int i = 0; i < std::min<int>(param.nFace, FB_MAX_FACES); ++i) {
    write(param.rtFaces[i]), write(param.sortID[i]);
    dumpRaw(param.imgGtr[i], base + "_Gtr_" + std::to_string(i));
  }
}

}  // namespace

// The results point to pictures inside param, which must outlive them. Rejected entries are logged
// and don't count towards kMostFaces. The face index is checked here because fuseFaces uses it as
// it is.
std::vector<RetouchedFace> usableFaces(const FBGtrParam& param, const VImage& frame, Faces faces) {
  std::vector<RetouchedFace> usable;
  for (int i = 0; i < std::min<int>(param.nFace, FB_MAX_FACES) && usable.size() < kMostFaces; ++i) {
    const VImage& image = param.imgGtr[i];
    const int face = param.sortID[i];
    const bool isUsable = image.u32PixelArrayFormat == kPixelNV21 && hasPixels(image) && image.i32Width % 2 == 0 &&
                          image.i32Height % 2 == 0 && face >= 0 && face < static_cast<int>(faces.size()) &&
                          isInside(param.rtFaces[i], frame.i32Width, frame.i32Height);
    if (isUsable)
      usable.push_back({face, param.rtFaces[i], &image});
    else
      beautyLog.progress("id=%d, imgGtr is null or format is not NV21, imgGtr.data=%p, format=%d \n", i,
                         static_cast<void*>(image.ppu8Plane[0]), static_cast<int>(image.u32PixelArrayFormat));
  }
  return usable;
}

Status fuseFaces(SoftenFrame& frame, std::span<const RetouchedFace> faces) {
  const auto& levels = frame.param.faceSoftenLevel;
  const int highest = *std::ranges::max_element(levels);
  if (highest < 1) return {};
  Status failure;
  for (const RetouchedFace& face : faces) {
    // Raised to at least 1 as it becomes a divisor. The highest soften level of the frame is set
    // against each face's own fusion level: 60 against 80 gives a strength of 0.75, 60 against 30
    // is cut to 1.
    const int full = std::max(frame.param.faceFullFusionLevel[face.face], 1);
    Fusion fusion(frame, face);
    const Status status = fusion.run(std::min(static_cast<float>(highest) / static_cast<float>(full), 1.0f));
    // A face that fails keeps its pixels and its soften masks, and the others still get their
    // turn. The caller receives the last failure.
    if (!status.ok()) {
      failure = beautyLog.failure("FusionProcess", status);
      continue;
    }
    keepUpperFace(frame.beauty.faces[face.face], face.rect, plane(*fusion.mask()));
    lowerSoftening(frame, face, fusion.mask());
    // Clears the mask for the whole frame, not just for this face, once a single face is fused.
    fillPlane(plane(*frame.masks.mskCF), 0);
  }
  return failure;
}

Status fuseRetouchedSkin(SoftenFrame& frame) {
  const BeautySettings& settings = *frame.beauty.settings;
  const bool hasRetouched = settings.retouchedFaces.bEnable == 1;
  AISkinEngine** const aiSkin = settings.aiSkin;
  if (hasRetouched && !frame.beauty.dumps.empty()) dumpRetouchedFaces(settings.retouchedFaces, frame.beauty.dumps);
  const bool hasNetwork = aiSkin && *aiSkin && (*aiSkin)->isEnabled();
  Status status;
  if (hasRetouched && hasNetwork) {
    beautyLog.progress("Skin comes from two sides at once: none is taken\n");
  } else if (hasRetouched) {
    status = fuseFaces(frame, usableFaces(settings.retouchedFaces, frame.image(), frame.beauty.faces));
  } else if (hasNetwork) {
    // The results are collected after finish and used only if it succeeded. Those for a face the
    // frame doesn't have, or with a rectangle that is odd or reaches outside, are dropped first,
    // since the fusion indexes by both.
    status = (*aiSkin)->finish();
    std::vector<RetouchedFace> faces = (*aiSkin)->results();
    std::erase_if(faces, [&](const RetouchedFace& face) {
      return face.face >= static_cast<int>(frame.beauty.faces.size()) ||
             !isInside(face.rect, frame.image().i32Width, frame.image().i32Height);
    });
    if (status.ok()) status = fuseFaces(frame, faces);
  }
  return status;
}

}  // namespace kelo
