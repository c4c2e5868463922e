/*
 * Brings retouched pictures of faces back into the frame and then makes the soften hold back
 * there. The pictures come from the settings or from the skin network, not from both;
 * fuseGivenSkin() selects them and fuseFaces() runs one Fusion for each. A Fusion compares picture
 * and frame at the picture's size and adds the enlarged difference to the frame, which so keeps
 * its own fine detail. The masks that the fusions leave behind lower the skin masks in
 * `frame.masks`, so those must exist before this runs, and softening has to follow it.
 */
#include "engines/face_beauty/soften/fusion/fusion.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engines/ai_skin/engine.h"
#include "engines/face_beauty/common/picture_dump.h"
#include "engines/face_beauty/soften/common/face_room.h"
#include "engines/face_beauty/soften/light/flat_areas.h"
#include "face_model/painter.h"
#include "face_model/standard_face.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/divide_by_255.h"
#include "imagelib/base/saturate.h"
#include "imagelib/base/stage_timer.h"
#include "imagelib/filters/box_smooth.h"
#include "imagelib/filters/enlarged_rows.h"
#include "imagelib/masks/dilate.h"
#include "imagelib/resize/mask_rows.h"

namespace kelo {
namespace {

// Whether a face's picture can cover this part of the frame: whole chroma samples. The log says why not.
bool canCover(const VImage& frame, int face, const VRECT& rect) {
  const auto [left, top, right, bottom] = rect;
  if (left < 0 || top < 0 || right > frame.i32Width || bottom > frame.i32Height) {
    beautyLog.progress(
        "ERROR! AIRect[%d] OutOfImg, top=%d, bottom=%d, left=%d, right=%d, SrcHeight=%d, SrcWidth=%d  \n", face, top,
        bottom, left, right, frame.i32Height, frame.i32Width);
    return false;
  }
  // The lowest bit of the combined value is set as soon as one side is odd. Negative sides are
  // gone by now, so the remainder is 0 or 1.
  if ((left | top | right | bottom) % 2 != 0 || left >= right || top >= bottom) {
    beautyLog.progress("ERROR! AIRect[%d] error!, top=%d, bottom=%d, left=%d, right=%d \n", face, top, bottom, left,
                       right);
    return false;
  }
  return true;
}

// The face with some room around it, most of it along the face's own height; never beyond the picture.
VRECT fusedPart(const Face& face, const VRECT& rect) {
  constexpr float kClear = 0.5f;
  // Without a clear face there is nothing to narrow the part by, and all of the given rectangle is
  // used.
  if (face.confidence() < kClear || !face.hasOutline()) return rect;
  const VRECT box = boxOf(face.outline());
  const FaceRoom room(face, box);
  // An upright face with a box of 200 x 300 gets about 10 pixels more on the left and right, and
  // about 135 above and below, as far as the rectangle reaches.
  const VRECT part = {std::max(box.left - room.aside, rect.left), std::max(box.top - room.above, rect.top),
                      std::min(box.right + room.aside, rect.right), std::min(box.bottom + room.above, rect.bottom)};
  return widthOf(part) > 0 && heightOf(part) > 0 ? part : rect;  // an outline somewhere else says nothing
}

// Without the last odd column and row, and what they show of the frame.
RetouchedFace withEvenSides(RetouchedFace face) {
  // The rectangle shrinks in proportion, so that the picture isn't stretched: one 301 wide that
  // covers 602 pixels becomes 300 wide and covers 600. The result is rounded down to an even
  // length, but is at least 2.
  const VImage even = evenPart(face.skin);
  const auto covered = [](int length, int size, int whole) {
    return std::max(static_cast<int>(int64_t{length} * size / whole) & ~1, 2);
  };
  face.rect.right = face.rect.left + covered(widthOf(face.rect), even.i32Width, face.skin.i32Width);
  face.rect.bottom = face.rect.top + covered(heightOf(face.rect), even.i32Height, face.skin.i32Height);
  face.skin = even;
  return face;
}

// How much more of the picture is taken where it differs from the frame by so many levels: there something was removed.
const std::array<uint8_t, 256>& differenceCurve() {
  static const std::array<uint8_t, 256> kCurve = [] {
    constexpr double kClear = 32;  // levels
    std::array<uint8_t, 256> curve;
    for (int i = 0; i < 256; ++i) {
      // Small differences, mostly noise, hardly count: 16 levels give a share of 0.125. Both
      // branches meet at 0.5 for 32 levels, and from 54 on the share is full.
      const double share = i <= kClear ? 0.5 * i * i / (kClear * kClear) : std::log2((i - kClear) / 51 + 1) + 0.5;
      curve[i] = static_cast<uint8_t>(std::min(share, 1.0) * 255);
    }
    return curve;
  }();
  return kCurve;
}

// Takes the smaller of mask and fade, not their product: a mask of 200 stays 200 until the fade
// falls below that.
void fadeRow(const uint8_t* __restrict columns, int rowFade, int width, uint8_t* __restrict mask) {
  for (int x = 0; x < width; ++x) mask[x] = static_cast<uint8_t>(std::min<int>(mask[x], columns[x] * rowFade / 255));
}

// The strength is in percent, and grows by up to `gain` percent where the picture differs.
void weighRow(const uint8_t* __restrict mask, const uint8_t* __restrict differences, int strength, int gain, int width,
              uint8_t* __restrict weights) {
  // With a mask of 200, a strength of 50 and a gain of 200, the weight is 100 where nothing
  // differs, 199 for a difference weight of 127, and 255 for a full one, where the sum of 300 is
  // cut off.
  for (int x = 0; x < width; ++x) {
    const int weight = mask[x] * strength / 100;
    weights[x] = static_cast<uint8_t>(std::min(weight + weight * differences[x] * gain / (100 * 255), 255));
  }
}

// One face on its way back, at the size of its picture.
class Fusion {
 public:
  // Keeps references to the frame and the face, so both must outlive it.
  Fusion(const SoftenFrame& frame, const RetouchedFace& face)
      : frame_(frame), face_(face), width_(face.skin.i32Width), height_(face.skin.i32Height) {}

  // The strength is 1 to 100.
  Status run(int strength) {
    // Each step needs what the ones before it made, and the first failure ends the run. Only
    // write() touches the frame, so a failure in an earlier step leaves it as it was.
    Status status = read();
    if (status.ok()) status = alignLight();
    if (status.ok()) status = makeMask();
    if (status.ok()) status = weigh(strength);
    if (status.ok()) status = findLostDetail();
    if (status.ok()) status = write();
    return status;
  }
  void dump(int index) const {
    const std::string& base = frame_.beauty.dumps;
    if (base.empty()) return;
    dumpPicture(*source_, base + "_OutAISrc_" + std::to_string(index));
    dumpPicture(*skin_, base + "_OutAISub_" + std::to_string(index));
  }
  // 255 where the face's skin comes from elsewhere; covers the face's part of the frame.
  OwnedBlock takeMask() { return std::move(mask_); }

 private:
  template <class Body>
  void forRows(int rows, Body&& body) const {
    // Rows may run on several threads at once, so a body may write only to its own row.
    parallelRows(frame_.beauty.threads, rows, 1, [&](int first, int end) {
      for (int y = first; y < end; ++y) body(y);
    });
  }

  Status read() {
    KELO_TIME_STAGE(beautyLog, "_getEachFaceData");
    const Status status = skin_.create(frame_.pool(), width_, height_, kPixelNV21);
    KELO_RETURN_IF_ERROR(status);
    // A copy, because alignLight() changes the luma and the given picture must stay as it is.
    // `source_` gets the same part of the frame at the picture's size, so the two can be compared
    // sample by sample.
    copyPlanes(face_.skin, *skin_);
    return makeFacePicture(frame_.pool(), frame_.image(), face_.rect, width_, height_, source_);
  }

  // Gives the picture the mean luma of the frame. One that is half as bright, or half as bright again, is of something
  // else.
  Status alignLight() {
    // A sample of every third row and fifth column is enough for a mean. Both pictures have the
    // same size and are read at the same places, so the ratio of the sums is that of the means.
    const auto sumOf = [this](const OwnedImage& image) {
      const ConstPlane luma = plane(*image);
      int64_t sum = 0;
      for (int y = 0; y < height_; y += 3)
        for (int x = 0; x < width_; x += 5) sum += luma.row(y)[x];
      return static_cast<double>(sum);
    };
    // The lower bound of 1 avoids a division by zero for a picture that is all black.
    const auto scale = static_cast<float>(sumOf(source_) / std::max(sumOf(skin_), 1.0));
    if (scale <= 0.5f || scale >= 1.5f) {
      beautyLog.error("AI Lumin Error! fScale=%f", static_cast<double>(scale));
      return Cause::kMismatch;
    }
    // Within one percent the picture is left alone.
    if (std::abs(scale - 1) <= 0.01f) return {};
    std::array<uint8_t, 256> scaled;
    // Computed once for each luma level instead of for each pixel. With a scale of 1.2, 100
    // becomes 120, and 230 ends at 255 instead of 276. Chroma isn't scaled.
    for (int i = 0; i < 256; ++i) scaled[i] = saturateU8(static_cast<int>(static_cast<float>(i) * scale + 0.5f));
    forRows(height_, [&](int y) {
      uint8_t* row = plane(*skin_).row(y);
      std::transform(row, row + width_, row, [&](uint8_t luma) { return scaled[luma]; });
    });
    return {};
  }

  // The frame's skin, faded out towards the edges of the fused part.
  Status makeMask() {
    KELO_TIME_STAGE(beautyLog, "AIFusion_creatFusionMsk");
    constexpr float kFade = 0.1f;  // of the part's size
    const VImage& image = frame_.image();
    const VRECT rect = face_.rect, inner = fusedPart(frame_.faces()[face_.face], rect);
    KELO_RETURN_IF_ERROR(mask_.create(frame_.pool(), width_, height_));
    const auto scaled = [](int length, int size, int whole) {
      return static_cast<int>(int64_t{length} * size / whole);
    };
    // The whole frame is thought of at the scale at which the face's part has the picture's size.
    // For a part 1024 wide at x = 512 of a frame 4096 wide, and a picture 512 wide, left is 256
    // and frameWidth 2048.
    const FramePart place = {.left = scaled(rect.left, width_, widthOf(rect)),
                             .top = scaled(rect.top, height_, heightOf(rect)),
                             .width = width_,
                             .frameWidth = scaled(image.i32Width, width_, widthOf(rect)),
                             .frameHeight = scaled(image.i32Height, height_, heightOf(rect))};
    copyWeights(*frame_.masks.fusion, place, plane(*mask_));
    // Takes the middle of a sample to frame pixels, counted from the rectangle's edge, and
    // measures how far inside the fused part it lies. The weight rises smoothly over the first
    // tenth: in a part 1000 wide, 50 pixels inside give t = 0.5 and a weight of 127. Outside the
    // part it is 0.
    const auto fade = [&](int position, int size, int first, int end, int whole) {
      const float at = (static_cast<float>(position) + 0.5f) * static_cast<float>(whole) / static_cast<float>(size);
      const float inside = std::min(at - static_cast<float>(first), static_cast<float>(end) - at);
      const float t = std::clamp(inside / (kFade * static_cast<float>(end - first)), 0.0f, 1.0f);
      return static_cast<uint8_t>(255 * t * t * (3 - 2 * t));
    };
    // The fade across is the same in each row, so it is computed once.
    std::vector<uint8_t> columns(width_);
    for (int x = 0; x < width_; ++x)
      columns[x] = fade(x, width_, inner.left - rect.left, inner.right - rect.left, widthOf(rect));
    forRows(height_, [&](int y) {
      const int rowFade = fade(y, height_, inner.top - rect.top, inner.bottom - rect.top, heightOf(rect));
      fadeRow(columns.data(), rowFade, width_, plane(*mask_).row(y));
    });
    return {};
  }

  // The mask, stronger where the picture differs and without the spots that are to stay.
  Status weigh(int strength) {
    KELO_TIME_STAGE(beautyLog, "_UpdateFusionByDiffAndProtect");
    constexpr int kReach = 3, kHighResolution = 5001;
    OwnedBlock differences;
    Status status = differences.create(frame_.pool(), width_, height_);
    if (status.ok()) status = weights_.create(frame_.pool(), width_, height_);
    KELO_RETURN_IF_ERROR(status);
    const std::array<uint8_t, 256>& curve = differenceCurve();
    forRows(height_, [&](int y) {
      const uint8_t *from = plane(*source_).row(y), *to = plane(*skin_).row(y);
      uint8_t* row = plane(*differences).row(y);
      // Compares luma after alignLight(), so a picture that is merely brighter or darker as a
      // whole doesn't count as different.
      for (int x = 0, width = width_; x < width; ++x) row[x] = curve[std::abs(from[x] - to[x])];
    });
    // Spreads each difference by a few pixels, so that the surroundings of a removed spot are
    // replaced along with it.
    status = dilate(frame_.pool(), plane(*differences), plane(*differences), kReach);
    KELO_RETURN_IF_ERROR(status);

    const VImage& image = frame_.image();
    const bool isLarge = std::min(image.i32Width, image.i32Height) >= kHighResolution;
    if (isLarge) beautyLog.progress("Image high pixel mode mask update ! \n");
    // In large frames the gain shrinks as the strength grows: at 40 percent a full difference
    // raises the weight by 60 percent, at 100 not at all. Otherwise it can triple.
    const int gain = isLarge ? 100 - strength : 200;
    forRows(height_, [&](int y) {
      uint8_t* row = plane(*weights_).row(y);
      weighRow(plane(*mask_).row(y), plane(*differences).row(y), strength, gain, width_, row);
      // Before the smoothing below, so that kept spots get soft edges instead of a visible
      // outline.
      keepSpots(y, row);
    });
    return smoothBox(frame_.pool(), frame_.beauty.threads, plane(*weights_), plane(*weights_), kReach,
                     Quotient::kRounded);
  }

  void keepSpots(int y, uint8_t* weights) const {
    // No spots were found, or none are to be kept, when the block has no samples.
    if (!frame_.beauty.findings.spots->pu8Data) return;
    const ConstPlane spots = plane(*frame_.beauty.findings.spots);
    // The spots have the frame's size, so each sample of the picture looks up the frame pixel it
    // starts at. Where a spot is 255 the weight drops to 0. Only `weights_` changes: `mask_`,
    // which later lowers the softening, still covers the spot.
    const auto frameY = static_cast<int>(face_.rect.top + int64_t{y} * heightOf(face_.rect) / height_);
    const uint8_t* row = spots.row(frameY) + face_.rect.left;
    for (int x = 0; x < width_; ++x)
      weights[x] = std::min<uint8_t>(weights[x], 255 - row[int64_t{x} * widthOf(face_.rect) / width_]);
  }

  // What a small picture can't show, as the rest of a spot that is gone, goes with the skin that was replaced. On edges
  // and texture it stays.
  Status findLostDetail() {
    KELO_TIME_STAGE(beautyLog, "_UpdateMskFusionByEdge");
    static const std::array<uint8_t, 256> replaced = [] {  // only by nearly full weights
      std::array<uint8_t, 256> table;
      // The eighth power keeps 255 at 255 but turns 230 into 112 and 128 into 1, so detail goes
      // only where the frame's skin is almost wholly replaced.
      for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(std::pow(i / 255.0, 8) * 255 + 0.5);
      return table;
    }();
    KELO_RETURN_IF_ERROR(lost_.create(frame_.pool(), width_, height_));
    KELO_RETURN_IF_ERROR(findFlatAreas(frame_.pool(), plane(*skin_), plane(*lost_)));
    forRows(height_, [&](int y) {
      const uint8_t* weights = plane(*weights_).row(y);
      uint8_t* row = plane(*lost_).row(y);
      for (int x = 0, width = width_; x < width; ++x) row[x] = std::min(row[x], replaced[weights[x]]);
    });
    return {};
  }

  // The frame takes over what has changed; the rest of its own detail beyond the picture's size stays on top.
  Status write() const {
    KELO_TIME_STAGE(beautyLog, "_FusionByMskAndResize");
    const VRECT& rect = face_.rect;
    // `part` shares its pixels with the frame, so what is added to it lands there. Its sides have
    // to be even for the chroma plane to line up with the luma.
    const VImage part = imagePart(frame_.image(), rect);
    const Status status = addChanges<1>(plane(*source_), plane(*skin_), plane(part));
    return status.ok() ? addChanges<2>(plane(*source_, 1), plane(*skin_, 1), plane(part, 1)) : status;
  }

  // Chroma has two channels, each with one sample for 2 x 2 pixels.
  template <int kChannels>
  Status addChanges(const ConstPlane& from, const ConstPlane& to, const Plane& target) const {
    // Each row is enlarged as separate lines: one of changes for each channel, then one of source
    // values for each, then one of lost detail. That makes three for luma and five for chroma.
    constexpr int kSources = kChannels, kLost = 2 * kChannels;  // behind the changes
    using Lines = std::array<uint8_t*, kLost + 1>;  // taken by value, which no byte that is written can change
    constexpr int kNoChange = 128;
    const EnlargedSize size = {from.width / kChannels, from.height, target.width / kChannels, target.height};
    const auto findChange = [&](int y, Lines lines) {
      // The weights have the size of the luma. For chroma, every second row and column is read,
      // the upper left one of each 2 x 2 pixels.
      const uint8_t *before = from.row(y), *after = to.row(y), *weights = plane(*weights_).row(y * kChannels),
                    *lost = plane(*lost_).row(y * kChannels);
      for (int x = 0, width = size.width; x < width; ++x) {
        for (int i = 0; i < kChannels; ++i) {
          const uint8_t source = before[kChannels * x + i];
          const int difference = after[kChannels * x + i] - source;
          // The size is weighed without its sign, so that darker and brighter changes round alike.
          // From 120 to 100 with a weight of 128, the change is -10, stored as 118 around the
          // middle of 128.
          const int change = divideBy255(std::abs(difference) * weights[kChannels * x]);
          lines[i][x] = saturateU8(kNoChange + (difference < 0 ? -change : change));
          lines[kSources + i][x] = source;
        }
        lines[kLost][x] = lost[kChannels * x];
      }
    };
    const auto add = [&](int y, Lines lines) {
      uint8_t* row = target.row(y);
      for (int x = 0, width = size.fullWidth; x < width; ++x)
        for (int i = 0; i < kChannels; ++i) {
          uint8_t& value = row[kChannels * x + i];
          // What the frame shows beyond the enlarged source is its own detail. For a pixel of 130
          // over a source of 120 and a change of -10, the result is 120 when no detail is lost,
          // and 111 when `lost` is 255, as 9 of the 10 levels go too.
          const int detail = value - lines[kSources + i][x];
          value = saturateU8(value + lines[i][x] - kNoChange - detail * lines[kLost][x] / 256);
        }
    };
    return parallelRows(frame_.beauty.threads, target.height, 1, [&](int first, int end) -> Status {
      if (enlargeRows<uint8_t, kLost + 1>(size, first, end, "FusionProcess", findChange, add)) return {};
      return Cause::kNoMemory;
    });
  }

  const SoftenFrame& frame_;
  const RetouchedFace& face_;
  const int width_, height_;
  OwnedImage source_, skin_;
  OwnedBlock mask_, weights_;
  OwnedBlock lost_;  // how much of the frame's own detail goes
};

// Brows and eyes, and what lies above them, keep half of the soften.
void keepUpperFace(const Face& face, const VRECT& rect, const Plane& mask) {
  constexpr float kClear = 0.6f;
  // The outline of the upper face needs a face that was found clearly; otherwise the mask stays
  // whole.
  if (!face.hasIrises() || face.confidence() < kClear) return;
  const auto at = [&](int point) {
    return PointF{static_cast<float>(face.points[point].x - rect.left) * static_cast<float>(mask.width) /
                      static_cast<float>(widthOf(rect)),
                  static_cast<float>(face.points[point].y - rect.top) * static_cast<float>(mask.height) /
                      static_cast<float>(heightOf(rect))};
  };
  const PointF left = at(kOuterBrows[0]), right = at(kOuterBrows[1]);
  // The two upper corners are the cheek edges mirrored at the ends of the brows: with a brow at y
  // = 100 and a cheek edge at 180, the corner lies at 20. The area thus grows with the face and
  // follows its tilt.
  fill(mask, {left, right, right * 2 - at(kCheekEdges[1]), left * 2 - at(kCheekEdges[0])}, 128);
}

// What was fused isn't softened again, as far as the fusion's level reaches that of the soften.
void lowerSoftening(const SoftenFrame& frame, const RetouchedFace& face, const OwnedBlock& fused) {
  const int softenLevel = frame.param.faceSoftenLevel[face.face],
            fusedLevel = frame.param.faceFullFusionLevel[face.face];
  // With a soften level of 90 and a fused level of 50, the ratio is 10 / 50 = 0.2; with 60 and 80
  // it would be 2 and is cut to 1. A fused level of 100 is handled apart, as it would divide by
  // zero.
  const float ratio =
      fusedLevel >= 100
          ? 1
          : std::clamp(static_cast<float>(100 - softenLevel) / static_cast<float>(100 - fusedLevel), 0.0f, 1.0f);
  const ConstPlane weights = plane(*fused);
  for (const OwnedBlock* mask : {&frame.masks.skin, &frame.masks.coarseSkin}) {
    const Plane skin = plane(**mask);
    for (int y = 0; y < skin.height; ++y) {
      // Goes from a row of the skin mask to one of the frame, then to one of the face's part, and
      // below to one of the fused mask, since all of these differ in size. Rows outside the part
      // keep their weight.
      const int frameY = y * frame.image().i32Height / skin.height - face.rect.top;
      if (frameY < 0 || frameY >= heightOf(face.rect)) continue;
      const uint8_t* row = weights.row(frameY * weights.height / heightOf(face.rect));
      for (int x = 0; x < skin.width; ++x) {
        const int frameX = x * frame.image().i32Width / skin.width - face.rect.left;
        if (frameX < 0 || frameX >= widthOf(face.rect)) continue;
        const float share = ratio * static_cast<float>(row[frameX * weights.width / widthOf(face.rect)]) / 255;
        // A ratio of 0.2 under a full fusion weight turns a skin weight of 200 into 160.
        skin.row(y)[x] = static_cast<uint8_t>((1 - share) * static_cast<float>(skin.row(y)[x]) + 0.5f);
      }
    }
  }
}

Status fuseGivenSkin(SoftenFrame& frame) {
  const BeautySettings& settings = frame.settings();
  const auto [left, top] = frame.beauty.corner;
  // Given rectangles count from `corner`, so they are checked against the part of the frame that
  // starts there.
  const VImage image =
      imagePart(frame.image(), left, top, frame.image().i32Width - left, frame.image().i32Height - top);
  std::vector<RetouchedFace> faces;
  if (settings.retouchedFaces.bEnable == 1) faces = usableFaces(settings.retouchedFaces, image, frame.faces());
  const AISkinUse aiSkin(settings.aiSkin);
  const bool hasRetouched = !faces.empty(), hasNetwork = aiSkin && aiSkin->isEnabled();
  if (hasRetouched && hasNetwork)
    beautyLog.progress(" AIfusion type invalid  pParam->paramGtr.bEnable=%d, pParam->bEnableAISkin=%d \n", 1, 1);
  // Nothing is fused when there is no source, and neither when both are on; neither case is a
  // failure.
  if (hasRetouched == hasNetwork) return {};
  beautyLog.progress(hasNetwork ? " AISkin enable ! \n" : " GTR enable ! \n");
  if (hasNetwork) {
    KELO_TIME_STAGE(beautyLog, "AIFusion_keloAISkinSyncState");
    // The results are read only once finish() has succeeded.
    KELO_RETURN_IF_ERROR(aiSkin->finish());
    faces = aiSkin->results();
    // Pictures from the settings went through usableFaces() already; those of the network are
    // checked here.
    std::erase_if(faces, [&](const RetouchedFace& face) {
      return face.face >= static_cast<int>(frame.faces().size()) || !canCover(image, face.face, face.rect);
    });
  }
  for (auto& [index, rect, skin, isOfNetwork] : faces) {
    // From here on the rectangles count from the frame's own corner, as Fusion and the masks need
    // it.
    rect = {rect.left + left, rect.top + top, rect.right + left, rect.bottom + top};
    beautyLog.progress(
        "AIFusion Param id=%d, Format=%d, width=%d, height=%d, pitch0=%d, pitch1=%d, data0=%p, data1=%p \n", index,
        static_cast<int>(skin.u32PixelArrayFormat), skin.i32Width, skin.i32Height, skin.pi32Pitch[0], skin.pi32Pitch[1],
        static_cast<void*>(skin.ppu8Plane[0]), static_cast<void*>(skin.ppu8Plane[1]));
  }
  return fuseFaces(frame, faces);
}

}  // namespace

std::vector<RetouchedFace> usableFaces(const FBGtrParam& param, const VImage& frame, Faces faces) {
  std::vector<RetouchedFace> usable;
  // Looks at no more entries than the arrays hold, and stops once there are as many usable ones as
  // the network may have.
  for (int i = 0; i < std::min<int>(param.nFace, FB_MAX_FACES) && usable.size() < AISKIN_MAX_FACES; ++i) {
    const VImage& image = param.imgGtr[i];
    const int face = param.sortID[i];
    // Unusable entries are logged and skipped, so the others still count. Both sides need at least
    // 2 pixels, since withEvenSides() would otherwise leave nothing.
    if (image.u32PixelArrayFormat != kPixelNV21 || !hasPixels(image) || std::min(image.i32Width, image.i32Height) < 2)
      beautyLog.progress("id=%d, imgGtr is null or format is not NV21, imgGtr.data=%p, format=%d \n", i,
                         static_cast<void*>(image.ppu8Plane[0]), static_cast<int>(image.u32PixelArrayFormat));
    else if (face < 0 || face >= static_cast<int>(faces.size()))
      beautyLog.progress("id=%d, sortID=%d is none of %d faces \n", i, face, static_cast<int>(faces.size()));
    else if (canCover(frame, i, param.rtFaces[i]))
      usable.push_back(withEvenSides({face, param.rtFaces[i], image}));
  }
  return usable;
}

Status fuseFaces(SoftenFrame& frame, std::span<const RetouchedFace> faces) {
  const SkinSoftenParam& param = frame.param;
  // The strength follows the highest soften level of the frame's faces, not each face's own.
  const int highest = *std::ranges::max_element(param.faceSoftenLevel);
  if (highest < 1) return {};
  Status failure;
  std::vector<OwnedBlock> masks(faces.size());  // none for a face that isn't fused
  for (size_t i = 0; i < faces.size(); ++i) {
    KELO_TIME_STAGE(beautyLog, "AIFusion_FusionProcess");
    // The soften level at which the fusion is complete, at least 1 as it is a divisor. A highest
    // level of 40 with 80 here runs at 50 percent, and 90 with 60 is limited to 100.
    const int full = std::max(param.faceFullFusionLevel[faces[i].face], 1);
    Fusion fusion(frame, faces[i]);
    const Status status = fusion.run(std::min(100 * highest / full, 100));
    fusion.dump(static_cast<int>(i));
    // One face that fails doesn't keep the others from being fused; the last failure is what the
    // caller gets.
    if (status.ok())
      masks[i] = fusion.takeMask();
    else
      failure = beautyLog.failure("FusionProcess", status);
  }
  // When no face was fused, the masks of the soften stay as they are.
  if (std::ranges::none_of(masks, [](const OwnedBlock& mask) { return mask->pu8Data; })) return failure;

  KELO_TIME_STAGE(beautyLog, "AIFusion_UpdateSoftenMsks");
  // Faces may overlap, so the masks stay whole until all are fused.
  for (size_t i = 0; i < faces.size(); ++i) {
    if (!masks[i]->pu8Data) continue;
    // Before lowerSoftening(), which then takes only half as much from the soften there.
    if (faces[i].isOfNetwork) keepUpperFace(frame.faces()[faces[i].face], faces[i].rect, plane(*masks[i]));
    lowerSoftening(frame, faces[i], masks[i]);
  }
  // Clears the spots of the whole frame, not just those under the fused faces, so none are evened
  // out afterwards.
  fillPlane(plane(*frame.masks.spots), 0);
  constexpr int kSoftness = 2;
  // The fused masks were looked up without interpolation, which can leave steps in the skin masks;
  // this softens them.
  for (const OwnedBlock* mask : {&frame.masks.skin, &frame.masks.coarseSkin})
    if (const Status status = smoothBox(frame.pool(), {}, plane(**mask), plane(**mask), kSoftness, Quotient::kRounded);
        !status.ok())
      failure = status;
  return failure;
}

Status fuseRetouchedSkin(SoftenFrame& frame) {
  KELO_TIME_STAGE(beautyLog, "_UpdateForAISkin");
  const CallTimer timer(beautyLog, "AIFusion:");
  // The timer gets the outcome before any pictures are dumped, so writing them doesn't count as
  // time spent on the fusion. They are dumped after a failure too.
  const Status status = fuseGivenSkin(frame);
  timer.end(resultOf(status));
  const std::string& dumps = frame.beauty.dumps;
  if (dumps.empty()) return status;
  dumpPicture(VBlk2Img(frame.beauty.findings.spots.get()), dumps + "_OutAISpot");
  dumpPicture(frame.image(), dumps + "_OutAISkin_AfterAlpha");
  beautyLog.progress("AIFusion Dump Enable !");
  return status;
}

}  // namespace kelo
