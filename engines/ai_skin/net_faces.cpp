/*
 * Chooses the faces of a frame that are worth sending through a network, and works out the crop,
 * the turn and the network size for them. chooseFaces() ranks the indices, takes the first few and
 * leads each through the checks: the box gives the crop, the crop gives the network size, and the
 * outline or the roll angle gives the turn. A face that fails on the way is skipped, and the
 * others go on.
 */
#include "engines/ai_skin/net_faces.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <optional>

#include "engines/ai_skin/ai_skin_log.h"
#include "imagelib/outline/upright_turn.h"

namespace kelo {
namespace {

constexpr int kLargestNet = 768;

VRECT boxOfFace(const Face& face) {
  VRECT box = face.hasOutline() ? boxOf(face.outline()) : face.box;
  ++box.right, ++box.bottom;
  return box;
}

// A square around the face, where the frame has room for one.
VRECT cropAround(const VRECT& box, int frameWidth, int frameHeight) {
  // Four fifths of the shorter side is spread over two edges: a box of 301 by 401 gives 240, so
  // 120 on each side.
  const int margin = static_cast<int>(0.8 * std::min(widthOf(box), heightOf(box))) / 2;
  VRECT crop = {std::clamp(box.left - margin, 0, frameWidth - 1), std::clamp(box.top - margin, 0, frameHeight - 1),
                std::clamp(box.right + margin, 0, frameWidth - 1), std::clamp(box.bottom + margin, 0, frameHeight - 1)};
  // The square grows from the top left corner to the right and down, so the face need not be in
  // its middle. Where that would leave the frame, the crop stays as it is.
  const int side = largerSide(crop);
  if (crop.left + side < frameWidth && crop.top + side < frameHeight)
    crop.right = crop.left + side, crop.bottom = crop.top + side;
  // Odd edges move inwards, so the crop doesn't grow past what was clamped: 381 to 1021 becomes
  // 382 to 1020.
  crop.left += crop.left % 2, crop.top += crop.top % 2;
  crop.right -= crop.right % 2, crop.bottom -= crop.bottom % 2;
  return crop;
}

// The largest one that the crop fills; the smallest of all for a smaller crop. 0 where there is none.
int netSizeFor(const VRECT& crop, std::span<const int> sizes) {
  const int side = std::min(widthOf(crop), heightOf(crop));
  int best = 0, smallest = 0;
  for (const int size : sizes) {
    if (size > kLargestNet) continue;
    if (size <= side) best = std::max(best, size);
    smallest = smallest ? std::min(smallest, size) : size;
  }
  return best ? best : smallest;
}

std::optional<RotateType> turnOf(const Face& face, int frameWidth, int frameHeight) {
  RotateType turn = kRotateNone;
  if (face.hasOutline()) {
    if (!findUprightTurn({&face, 1}, frameWidth, frameHeight, turn).ok()) return {};
    return turn;
  }
  constexpr RotateType kTurns[] = {kRotateNone, kRotateClockwise, kRotateFlipVertical, kRotateAntiClockwise};
  // Brings a negative roll into 0 to 359 first, as % keeps the sign in C++. Then -90 becomes 270,
  // and (270 + 45) / 90 = 3 picks anticlockwise; 315 and above give 4, which the last % 4 returns
  // to no turn.
  const int roll = (static_cast<int>(face.pose[0]) % 360 + 360) % 360;
  return kTurns[(roll + 45) / 90 % 4];
}

}  // namespace

std::vector<NetFace> chooseFaces(Faces faces, int frameWidth, int frameHeight, std::span<const int> netSizes) {
  constexpr float kClear = 0.6f;
  constexpr int kSmallest = 128;
  const auto importance = [&](int i) {
    const VRECT& box = faces[i].box;
    return faces[i].hasOutline() ? faces[i].confidence() : static_cast<float>(int64_t{widthOf(box)} * heightOf(box));
  };
  std::vector<int> order(faces.size());
  std::iota(order.begin(), order.end(), 0);
  // Stable, so that equally important faces keep the order of the frame.
  std::ranges::stable_sort(order, std::greater<>(), importance);

  if (std::ranges::any_of(netSizes, [](int size) { return size > kLargestNet; }))
    aiSkinLog.progress("Max NetSize is limited to %d \n", kLargestNet);
  std::vector<NetFace> chosen;
  for (const int i : std::span(order).first(std::min<size_t>(order.size(), AISKIN_MAX_FACES))) {
    const Face& face = faces[i];
    const VRECT box = boxOfFace(face);
    if (face.hasOutline() && face.confidence() <= kClear) {
      aiSkinLog.progress("current outline confidence = %f < %f\n", face.confidence(), kClear);
      continue;
    }
    if (std::min(widthOf(box), heightOf(box)) < kSmallest) continue;
    const VRECT crop = cropAround(box, frameWidth, frameHeight);
    const int netSize = netSizeFor(crop, netSizes);
    const std::optional<RotateType> turn = turnOf(face, frameWidth, frameHeight);
    aiSkinLog.progress("AISkin FaceID = %d,curFaceHeight = %d curFaceWidth = %d netSize = %d,\n", i, heightOf(crop),
                       widthOf(crop), netSize);
    // Near the border, clamping and evening the edges can leave nothing of a crop. Such a face
    // goes no further, nor does one without a turn or a network.
    if (turn && netSize > 0 && std::min(widthOf(crop), heightOf(crop)) > 0) chosen.push_back({i, crop, *turn, netSize});
  }
  return chosen;
}

}  // namespace kelo
