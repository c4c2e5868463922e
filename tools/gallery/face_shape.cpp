// What each feature of the face-shape engine does to a face and to the room behind it.
#include "kelo/face_shape.h"

#include <memory>

#include "imagelib/base/result.h"
#include "imagelib/outline/outline_record.h"
#include "imagelib/warp/mesh_warp.h"
#include "tools/check.h"
#include "tools/gallery/gallery.h"
#include "tools/gallery/levels.h"
#include "tools/sheet.h"

namespace kelo {
namespace {

using Feature = FaceShapeLevel FaceShapeParam::*;
// Chooses the window that show cuts out: the contour with much around it, or only the part from
// the brows to the lips.
enum Detail { kRoom, kFace };

void drawGrid(const VImage& picture, int cell) {
  constexpr uint8_t kYellow[] = {255, 220, 0};
  const Plane pixels = plane(picture);
  const int line = cell / 20 + 1;
  for (int y = 0; y < picture.i32Height; ++y)
    for (int x = 0; x < picture.i32Width; ++x)
      if (x % cell < line || y % cell < line) std::copy_n(kYellow, 3, pixels.row(y) + 3 * x);
}

// As a renderer does it.
void reshape(testing::Portrait& portrait, const FaceShapeParam& param, const VImage& picture) {
  const VOUTLINES outlines = portrait.outlines();
  const VFACES faces = portrait.faces();
  FaceShapeEngine* engine = nullptr;
  check(OFS_CreateEngine(&engine, 0), "the engine's creation");
  // Releases the engine on every way out of the function, also when a later step ends it early.
  const std::unique_ptr<FaceShapeEngine, decltype(&OFS_ReleaseEngine)> owner(engine, OFS_ReleaseEngine);
  OFS_SetParam(engine, &param, -1);
  check(OFS_SetFaceOutlines(engine, &outlines, 0), "the look at the faces");
  check(OFS_SetFace(engine, &faces), "the look at the faces");
  TAVRIN_WARP_PNT mesh = {};
  // The mesh is made for the size of this very picture, and only then are its points fetched. The
  // warp below needs both to agree.
  check(OFS_GetMesh(engine, picture.i32Width, picture.i32Height), "the mesh");
  check(OFS_GetWarpPoint(engine, &mesh), "the mesh");
  // Views the x, y pairs as points without copying them. This holds only as long as PointF is
  // exactly two floats, x first.
  const auto points = [&](const float* pairs) {
    return std::span(reinterpret_cast<const PointF*>(pairs), static_cast<size_t>(mesh.iPtNumOneFace));
  };
  // Three vertex numbers for each triangle. Starting with a size_t keeps the product from being
  // computed in a narrower type.
  const std::span triangles(reinterpret_cast<const uint32_t*>(mesh.pTriangles), size_t{3} * mesh.iTriNum);
  // The picture is source and target at once, so the caller's copy is changed in place.
  check(resultOf(warpMesh(nullptr, {}, FineMesh{points(mesh.pSourcePoints), points(mesh.pTargetPoints), triangles},
                          picture, picture)),
        "the warp");
}

// Before and at 50, below that at 100 and once more with a grid; or the opposite, where a feature goes both ways.
template <Feature kFeature, Detail kDetail, bool kGoesBothWays = false>
void show(testing::Portrait& portrait, VImage& picture) {
  // Tile 0 is left alone, tile 1 has level 50 and tile 2 level 100. For tile 3, min(i, 2) gives
  // 100 again, or the level is -100 if the feature goes both ways.
  const VOUTLINES outlines = portrait.outlines();
  if (outlines.iFacesNum == 0) return;
  const VRECT rect = kDetail == kRoom ? rectAround(outlines, kContour, 2.2f, picture)
                                      : rectAround(outlines, {kLeftBrow.first, kInnerLip.end}, 1.4f, picture);
  for (int i = 0; i < kTiles; ++i) {
    // Every tile starts from the portrait anew; otherwise the levels would add up from tile to
    // tile.
    const OwnedImage shaped = copyOf(*portrait.rgb);
    // The grid has to be drawn before the reshaping, so that its lines bend with the photo and
    // show where the mesh pulls. With a twentieth of the window's width as its cell, it looks
    // alike at any face size.
    if (i == 3 && !kGoesBothWays) drawGrid(*shaped, widthOf(rect) / 20);
    FaceShapeParam param = {.bBackgroundCorrect = 1};
    param.*kFeature = {.bEnabled = 1, .iLevel = i == 3 && kGoesBothWays ? -100 : 50 * std::min(i, 2)};
    if (i > 0) reshape(portrait, param, *shaped);
    showTile(*shaped, rect, i, picture);
  }
}

// Hardly any face is so uneven that a change can be seen. Here the left half is broader, and its eye lies lower, by
// these shares of the face's width.
testing::Portrait uneven(testing::Portrait& portrait, float broader, float lower) {
  // Needs at least one face, as faces[0] is read unchecked; showOnUneven sees to that. The result
  // is a new portrait with this one face, and the given one stays as it is.
  const VOUTLINES outlines = portrait.outlines();
  const std::vector<Face> faces = facesOf(&outlines);
  const VRECT box = boxOf(faces[0].outline());
  const auto width = static_cast<float>(widthOf(box)), height = static_cast<float>(heightOf(box));
  const int right = portrait.rgb->i32Width - 1, bottom = portrait.rgb->i32Height - 1;
  // Maps a place in the photo to where the unevenness takes it. The image's mesh and the outline
  // points both go through it, which is what keeps the new outline on the new face.
  const auto moved = [&](PointF place) {
    // Coordinates in units of the face's box: 0, 0 is its upper left corner and 1, 1 its lower
    // right one. The centres and distances below are given in them.
    const PointF inFace = {(place.x - static_cast<float>(box.left)) / width,
                           (place.y - static_cast<float>(box.top)) / height};
    // 1 there, and less down to 0 at these distances.
    const auto near = [&](PointF centre, PointF distance) {
      const PointF way = inFace - centre;
      const float share = length({way.x / distance.x, way.y / distance.y});
      // Falls off smoothly, without an edge at the rim: halfway out it is (1 - 0.25) squared,
      // about 0.56. Beyond the rim it must be cut to 0, since the formula would rise again there.
      return share < 1 ? (1 - share * share) * (1 - share * share) : 0;
    };
    // The first shift goes left and is strongest at the box's left edge, 0.7 of the way down; with
    // 0.12 and a face 500 wide that is 60 pixels. The second goes down around a place in the upper
    // left. Both are measured by the face's width, and the clamps keep the places inside the
    // picture.
    return PointF{
        std::clamp(place.x - broader * width * near({0, 0.7f}, {0.45f, 1.3f}), 0.0f, static_cast<float>(right)),
        std::clamp(place.y + lower * width * near({0.28f, 0.15f}, {0.3f, 0.3f}), 0.0f, static_cast<float>(bottom))};
  };

  // Divides the whole picture into 100 by 100 cells: 101 by 101 points and 20000 triangles.
  constexpr int kCells = 100;
  std::vector<PointF> from, to;
  std::vector<uint32_t> triangles;
  for (int row = 0; row <= kCells; ++row) {
    for (int column = 0; column <= kCells; ++column) {
      from.push_back({static_cast<float>(right * column) / kCells, static_cast<float>(bottom * row) / kCells});
      to.push_back(moved(from.back()));
      // The index of the point just added, and of the one a row further down, 101 later. The
      // latter may not exist yet, but it does once the loops are done. Points of the last row and
      // column open no cell, hence the check.
      const auto corner = static_cast<uint32_t>(from.size() - 1), below = corner + kCells + 1;
      if (row < kCells && column < kCells)
        triangles.insert(triangles.end(), {corner, corner + 1, below, corner + 1, below + 1, below});
    }
  }
  OwnedImage picture = copyOf(*portrait.rgb);
  (void)warpMesh(nullptr, {}, FineMesh{from, to, triangles}, *portrait.rgb, *picture);

  testing::Portrait changed(std::move(picture));
  std::vector<PointF> points;
  // The points move by the same function as the pixels, while the box passed on is still that of
  // the unmoved outline.
  for (const Pixel point : faces[0].outline()) points.push_back(moved(placeOf(point)));
  changed.addFace(points, box);
  return changed;
}

// The percentages are whole numbers, so 12 becomes a share of 0.12. Since the uneven portrait
// replaces the given one for show, its first tile is the uneven face before any correction.
template <Feature kFeature, Detail kDetail, int kBroaderPercent, int kLowerPercent>
void showOnUneven(testing::Portrait& portrait, VImage& picture) {
  if (portrait.outlines().iFacesNum == 0) return;
  testing::Portrait changed = uneven(portrait, 0.01f * kBroaderPercent, 0.01f * kLowerPercent);
  show<kFeature, kDetail>(changed, picture);
}

using P = FaceShapeParam;
// An ability is a plain function that can't carry values along, so feature, window and amounts are
// template arguments and each row gets a function of its own. A trailing true asks for the tile at
// -100 instead of the grid.
const GalleryRow kRows[] = {
    {"shape_face_cut", kResult, show<&P::faceCut, kRoom>},
    {"shape_face_thin", kResult, show<&P::faceThin, kRoom>},
    {"shape_eye_big", kResult, show<&P::eyeBig, kFace>},
    {"shape_eye_dist", kResult, show<&P::eyeDist, kFace, true>},
    {"shape_nose_thin", kResult, show<&P::noseThin, kFace>},
    {"shape_nose_long", kResult, show<&P::noseLong, kFace, true>},
    {"shape_mouth", kResult, show<&P::mouthShape, kFace, true>},
    {"shape_chin_long", kResult, show<&P::chinLong, kRoom, true>},
    {"shape_forehead", kResult, show<&P::foreHead, kRoom, true>},
    {"shape_nose_high", kResult, show<&P::noseHigh, kFace>},
    {"shape_even_halves", kResult, showOnUneven<&P::bigSmallFace, kRoom, 12, 0>},
    {"shape_whole_face", kResult, show<&P::wholeFaceThin, kRoom>},
    {"shape_distortion", kResult, show<&P::distortCorrect, kFace>},
    {"shape_short_face", kResult, show<&P::shortFace, kRoom>},
    {"shape_cheekbones", kResult, show<&P::cheekbones, kRoom>},
    {"shape_philtrum", kResult, show<&P::philtrum, kFace, true>},
    {"shape_symmetric", kResult, showOnUneven<&P::symmetric, kRoom, 12, 1>},
    {"shape_small_head", kResult, show<&P::smallHead, kRoom>},
};

}  // namespace
}  // namespace kelo
