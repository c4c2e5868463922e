/*
 * Retouches the faces of a frame on the CPU, behind an opaque handle to a Retoucher. keloPowerInit
 * copies the faces and resets the companion and the abort flag, so a companion has to be set after
 * it and before processing. keloPowerProcess takes one set of levels for all faces from the
 * parameters, keloGTRToolProcess takes them per face from a tool's entries; both pass them to
 * retouch, which repairs all faces and then smooths them one by one. noteCall sees the calls that
 * matter and can make processing fail.
 */
#include "phone/power.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <iterator>
#include <vector>

#include "imagelib/base/point.h"
#include "standins/calls/calls.h"
#include "standins/kelo_power/face_repair.h"

using namespace kelo;
using standins::kForcedFailure;
using standins::noteCall;
using standins::resultOf;

namespace {

constexpr int32_t kAborted = 7;
constexpr int32_t kBadImage = 3;
constexpr int32_t kNoMemory = 5;
constexpr int kFoldsBesideMouth = 34;  // of a face's ratios

// The repairs point into `faces`, and a face's index is worked out from its address, so the vector
// must not change while retouch runs.
struct Retoucher : standins::Living {
  std::vector<PowerFace> faces;               // in the order of the tool's entries
  // Not owned: the caller keeps it alive until processing is over.
  const PowerCompanion* companion = nullptr;  // of the frame at hand, where the caller has it
  int32_t skinSoften = 0;
  bool keepsMoles = true;
  // Atomic so that keloPowerAbort may come from another thread during retouch. Only keloPowerInit
  // clears it; until then further processing returns kAborted.
  std::atomic<bool> aborted = false;
};

// The mean of the samples around a pixel that hardly differ from it, so that edges stay. `step` pixels lie between the
// samples.
int smoothed(const std::vector<uint8_t>& luma, int width, int height, int x, int y, int step) {
  // Takes up to 25 samples, two steps each way: a step of 3 reaches 6 pixels.
  constexpr int kReach = 2, kEdge = 16;
  const int centre = luma[size_t{1} * y * width + x];
  int sum = 0, count = 0;
  for (int dy = -kReach; dy <= kReach; ++dy)
    for (int dx = -kReach; dx <= kReach; ++dx) {
      // Beyond the border the edge samples are taken again, so they weigh more there.
      const int row = std::clamp(y + dy * step, 0, height - 1), column = std::clamp(x + dx * step, 0, width - 1);
      const int value = luma[size_t{1} * row * width + column];
      if (std::abs(value - centre) > kEdge) continue;
      sum += value;
      ++count;
    }
  // The centre differs from itself by 0 and is counted, so the count is at least 1.
  return sum / count;
}

bool isTenBits(const VImage& image) { return image.u32PixelArrayFormat == kPixelP010; }

void smoothFace(const VImage& image, const VRECT& rect, int level) {
  // The right side is clamped from the left one on, so a reversed rectangle or one outside the
  // picture comes out empty, not negative.
  const int left = std::clamp(rect.left, 0, image.i32Width), right = std::clamp(rect.right, left, image.i32Width);
  const int top = std::clamp(rect.top, 0, image.i32Height), bottom = std::clamp(rect.bottom, top, image.i32Height);
  const int width = right - left, height = bottom - top;
  if (width == 0 || height == 0) return;
  // Of samples in two bytes the upper one is smoothed.
  const int bytes = isTenBits(image) ? 2 : 1;
  // With two bytes per sample, column 5 is read at byte 5 * 2 + 1 = 11. The lower byte keeps its
  // old value.
  const auto sample = [&](int x, int y) -> uint8_t& {
    return image.ppu8Plane[0][int64_t{top + y} * image.pi32Pitch[0] + int64_t{left + x} * bytes + bytes - 1];
  };
  // A copy, because the loop below overwrites the picture while later pixels still need their
  // neighbours' old values.
  std::vector<uint8_t> luma(size_t{1} * width * height);
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) luma[size_t{1} * y * width + x] = sample(x, y);

  // Wider faces are sampled more coarsely at the same cost: up to 99 pixels the step is 1, at 250
  // it is 3.
  const int share = std::clamp(level, 0, 100), step = 1 + width / 100;
  for (int y = 0; y < height; ++y)
    for (int x = 0; x < width; ++x) {
      // An ellipse, so that the box's corners show no edge.
      const double dx = 2.0 * x / width - 1, dy = 2.0 * y / height - 1;
      if (dx * dx + dy * dy > 1) continue;
      const int old = sample(x, y);
      // For old 100, smoothed 111 and a share of 50 this adds 11 * 50 / 100 = 5. The result lies
      // between the two values, so it fits the byte.
      sample(x, y) = static_cast<uint8_t>(old + (smoothed(luma, width, height, x, y, step) - old) * share / 100);
    }
}

// An empty record has no first plane and fails here, which is how retouch passes over an absent
// companion.
bool hasLuma(const VImage& image) {
  constexpr uint32_t kFormats[] = {kPixelNV12, kPixelNV21, kPixelI420, kPixelYV12, kPixelGray, kPixelP010};
  return image.ppu8Plane[0] &&
         std::find(std::begin(kFormats), std::end(kFormats), image.u32PixelArrayFormat) != std::end(kFormats);
}

// What a face gets.
struct Wishes {
  FaceRepair repair;
  int32_t skinSoften;
};

// Asks wishesFor once per face, in order, before any pixel changes. It must be given the element
// of `faces` itself, since its address tells the index.
template <class WishesFor>
int32_t retouch(Retoucher& retoucher, const VImage* images, WishesFor&& wishesFor) {
  const VImage& image = images[kPowerDestination];
  if (!hasLuma(image)) return kBadImage;
  std::vector<Wishes> wishes;
  std::vector<FaceRepair> repairs;
  for (const PowerFace& face : retoucher.faces) {
    wishes.push_back(wishesFor(face));
    repairs.push_back(wishes.back().repair);
  }
  const VImage companion = retoucher.companion ? *retoucher.companion->image : VImage{};  // which may have another size
  // Scales a place to the companion's size: with an image 4000 wide and a companion 1000 wide, x =
  // 2000 becomes 500. The products are formed in 64 bits.
  const auto toCompanion = [&](Pixel place) {
    return Pixel{static_cast<int32_t>(int64_t{place.x} * companion.i32Width / image.i32Width),
                 static_cast<int32_t>(int64_t{place.y} * companion.i32Height / image.i32Height)};
  };
  if (retoucher.aborted) return kAborted;
  // Pictures of ten bits get no repair, only smoothing, since repairFaces works on single bytes.
  if (!isTenBits(image) && !repairFaces(image, images[kPowerBody], repairs)) return kNoMemory;
  for (const auto& [repair, skinSoften] : wishes) {
    // An abort takes effect between faces; those already smoothed stay so.
    if (retoucher.aborted) return kAborted;
    if (!noteCall("keloPower face %td", repair.face - retoucher.faces.data())) return kForcedFailure;
    smoothFace(image, repair.face->faceRect, skinSoften);
    if (hasLuma(companion)) smoothFace(companion, movedBox(repair.face->faceRect, toCompanion), skinSoften);
  }
  // Reports an abort that came during the last face, too.
  return retoucher.aborted ? kAborted : 0;
}

}  // namespace

void* keloPowerCreate(const PowerCreateParam* param) {
  return noteCall("keloPowerCreate %s", param->confPath ? param->confPath : "") ? new Retoucher : nullptr;
}

int32_t keloPowerSetParam(void* handle, uint32_t key, const void* value) {
  auto& retoucher = *static_cast<Retoucher*>(handle);
  // The key decides the type behind `value`. The dump prefix is text and returns at once; every
  // other key, even an unknown one, gets to the last line, which reads an int32_t there.
  switch (key) {
    case kPowerDumpPrefix:
      return resultOf(noteCall("keloPowerSetParam 0x%x: %s", key, static_cast<const char*>(value)));
    case kPowerSkinSoften:
      retoucher.skinSoften = *static_cast<const int32_t*>(value);
      break;
    case kPowerMoleSwitch:
      retoucher.keepsMoles = *static_cast<const int32_t*>(value) != 0;
      break;
    case kPowerCompanion:
      retoucher.companion = static_cast<const PowerCompanion*>(value);
      break;
    default:
      break;
  }
  return resultOf(noteCall("keloPowerSetParam 0x%x: %d", key, *static_cast<const int32_t*>(value)));
}

int32_t keloPowerGetParam(void*, uint32_t, void*) { return 0; }

int32_t keloPowerInit(void* handle, const PowerFrame* frame) {
  auto& retoucher = *static_cast<Retoucher*>(handle);
  // The records are copied, so the caller's array may go. The skin level and the mole switch
  // outlast this call.
  retoucher.faces.assign(frame->faces, frame->faces + frame->faceNum);
  retoucher.companion = nullptr;
  retoucher.aborted = false;
  return resultOf(noteCall("keloPowerInit %dx%d: %d", frame->width, frame->height, frame->faceNum));
}

int32_t keloPowerProcess(void* handle, const VImage* images) {
  auto& retoucher = *static_cast<Retoucher*>(handle);
  if (!noteCall("keloPowerProcess")) return kForcedFailure;
  // Blemishes, pouches and folds stay at 0 on this path; only moles and skin are treated.
  return retouch(retoucher, images, [&](const PowerFace& face) {
    return Wishes{{.face = &face, .removesMoles = !retoucher.keepsMoles}, retoucher.skinSoften};
  });
}

int32_t keloGTRToolProcess(void* handle, const VImage* images, const PowerTool* tool) {
  auto& retoucher = *static_cast<Retoucher*>(handle);
  if (!noteCall("keloGTRToolProcess: %d", tool->count)) return kForcedFailure;
  return retouch(retoucher, images, [&](const PowerFace& face) {
    // The reference is to an element of `faces`, so the difference of addresses is its index; a
    // copy of the face would break this.
    const auto index = &face - retoucher.faces.data();
    // Faces beyond the tool's entries get levels of 0 and keep their pixels, but are still noted.
    if (index >= tool->count) return Wishes{{.face = &face}, 0};
    const PowerToolEntry& entry = tool->entries[index];
    return Wishes{{.face = &face,
                   .blemishes = entry.deblemish,
                   .pouches = entry.depouch,
                   .foldsBesideMouth = entry.faceRatios[kFoldsBesideMouth],
                   .removesMoles = entry.moleRemoval != 0},
                  entry.skinSoften};
  });
}

int32_t keloPowerAbort(void* handle) {
  // Only raises the flag and doesn't wait for retouch to stop.
  static_cast<Retoucher*>(handle)->aborted = true;
  return resultOf(noteCall("keloPowerAbort"));
}

int32_t keloPowerUninit(void*) { return resultOf(noteCall("keloPowerUninit")); }

int32_t keloPowerDestroy(void* handle) {
  delete static_cast<Retoucher*>(handle);
  return resultOf(noteCall("keloPowerDestroy"));
}

const char* keloPowerGetVersion() { return "kelo_power stand-in"; }
