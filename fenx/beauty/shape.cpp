#include "fenx/beauty/shape.h"

#include <algorithm>

#include "fenx/base/log.h"
#include "fenx/base/result.h"
#include "fenx/beauty/moved_people.h"
#include "imagelib/warp/mesh_warp.h"

namespace kelo {
namespace {

constexpr EngineLog kLog("TAVRINFILTER");

ShapeLevels levelsOf(const KeloFenxShape& given) {
  static constexpr int32_t kMost = OFS_MAX_LEVEL;
  const auto oneWay = [](int32_t level) { return static_cast<float>(std::clamp(level, 0, kMost)); };
  const auto bothWays = [](int32_t level) { return static_cast<float>(std::clamp(level, -kMost, kMost)); };
  return {.faceCut = oneWay(given.faceCut),
          .faceThin = oneWay(given.faceThin),
          .eyeBig = oneWay(given.eyeBig),
          .eyeDist = bothWays(given.eyeDist),
          .noseThin = oneWay(given.noseThin),
          .noseLong = bothWays(given.noseLong),
          .mouthShape = bothWays(given.mouthShape),
          .chinLong = bothWays(given.chinLong),
          .foreHead = bothWays(given.foreHead),
          .bigSmallFace = oneWay(given.bigSmallFace),
          .wholeFaceThin = oneWay(given.wholeFaceThin),
          .distortCorrect = oneWay(given.distortCorrect),
          .shortFace = oneWay(given.shortFace),
          .cheekbones = oneWay(given.cheekbones),
          .philtrum = bothWays(given.philtrum),
          .symmetric = oneWay(given.symmetric),
          .smallHead = oneWay(given.smallHead),
          .higherCalva = oneWay(given.higherCalva)};
}

FineMesh meshOf(const WarpGrid& grid) { return {grid.from, grid.to, grid.triangles}; }

}  // namespace

std::unique_ptr<BeautyModule> Shape::make(void*) { return std::make_unique<Shape>(); }

bool Shape::begin(Portrait& portrait) {
  const KeloFenxBeautyParams& wishes = portrait.settings;
  mSettings = {};
  bool asksForAnything = false;
  for (int i = 0; i < std::min<int>(wishes.shapeNum, OFS_MAX_FACES); ++i) {
    mSettings.faces[i] = {.levels = levelsOf(wishes.shape[i]), .straightBackground = true};
    asksForAnything |= mSettings.faces[i].levels.any();
  }
  mProfile = {wishes.noseHigh, wishes.mouthBulge, wishes.chin};
  return !portrait.faces().empty() && (asksForAnything || mProfile.any());
}

Status Shape::measure(Portrait& portrait) {
  const Faces faces = portrait.faces();
  std::vector<VRECT> rects;
  for (const Face& face : portrait.vision.faces) rects.push_back(face.box);
  if (mProfile.any()) (void)portrait.findHeads();  // without them, profiles stay as they are
  return shapePhoto(faces.first(std::min<size_t>(faces.size(), OFS_MAX_FACES)), rects, mSettings,
                    portrait.picture.width(), portrait.picture.height(), portrait.threads, mPhoto);
}

Status Shape::paint(Portrait& portrait) {
  const std::vector<ReshapedHead> heads = reshapedHeads(portrait);
  if (heads.empty() && !mPhoto.grid) return {};
  const int width = portrait.picture.width(), height = portrait.picture.height();
  VImage image;
  Status status = paintOnGpu(portrait, heads);
  // Some failures only show when the picture comes back.
  if (status.ok()) status = portrait.picture.pixels(image);
  if (status.ok()) {
    if (!heads.empty() && WarpGrid::check(width, height).ok())
      KELO_RETURN_IF_ERROR(movePeople(gridOf(heads, width, height), portrait.threads, width, portrait.vision));
  } else {
    if (!mPhoto.grid) return status;
    FENX_LOG(Warning, "faces are shaped without the graphics processor, ret=%d", fenxResultOf(status));
    // Of a picture that can't come back, the second try gives what went there.
    if (!portrait.picture.pixels(image).ok()) KELO_RETURN_IF_ERROR(portrait.picture.pixels(image));
    KELO_RETURN_IF_ERROR(warpMesh(nullptr, portrait.threads, meshOf(*mPhoto.grid), image, image));
  }
  return mPhoto.grid ? movePeople(*mPhoto.grid, portrait.threads, width, portrait.vision) : Status();
}

std::vector<ReshapedHead> Shape::reshapedHeads(const Portrait& portrait) const {
  std::vector<ReshapedHead> heads;
  if (!mProfile.any()) return heads;
  for (int i = 0; i < portrait.heads.count; ++i)
    if (const FaceMesh& head = portrait.heads[i]; !head.empty())
      heads.push_back({&head, reshapedHead(head, portrait.faces()[i].outline(), mProfile, true)});
  return heads;
}

Status Shape::paintOnGpu(Portrait& portrait, std::span<const ReshapedHead> heads) const {
  FrameTexture* frame = nullptr;
  KELO_RETURN_IF_ERROR(portrait.picture.texture(frame));
  const FineMesh mesh = mPhoto.grid ? meshOf(*mPhoto.grid) : FineMesh();
  GLContext gl(kLog);
  const TextureView& picture = frame->picture().texture();
  const PointF size = sizeOf(picture);
  PictureWarp warp(gl, {size, meanShare(portrait.faces(), size)}, mesh);
  warp.sharpenSmallFaces();
  if (!heads.empty()) KELO_RETURN_IF_ERROR(warp.move(heads));
  KELO_RETURN_IF_ERROR(warp.draw(picture, frame->next()));
  frame->takeNext();
  return {};
}

}  // namespace kelo
