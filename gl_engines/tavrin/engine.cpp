/*
 * Processes one frame by bringing meshes and heads to the target's size, gathering them in one
 * PictureWarp and drawing the input through it. Photos take a caller's mesh and a lens grid, and
 * the same warp bends their companion pictures so that they still match; previews take a mesh for
 * each face instead. The settings and the lent textures decide in which colours the picture is
 * read and written. Most failures end the frame, but a lens grid or shine points that don't fit
 * are passed over. Callers who want a second output get it packed as NV21 after the main draw.
 */
#include "gl_engines/tavrin/engine.h"

#include <algorithm>
#include <tuple>

#include "gl_engines/framework/scaled.h"
#include "gl_engines/tavrin/shine_points.h"

namespace kelo {
namespace {

// What textures and buffers of an image type hold.
TextureColors heldBy(int32_t type) {
  // Types other than RGBA and NV12, TAVRIN_IMAGE_YUV among them, count as V before U.
  if (type == TAVRIN_IMAGE_RGBA) return TextureColors::kRGB;
  return type == TAVRIN_IMAGE_NV12 ? TextureColors::kYUV : TextureColors::kYVU;
}

// How the frame comes and goes.
PictureColors colorsOf(const TavrinSettings& settings, const TavrinTextures& textures) {
  const auto& [input, output, from, to] =
      std::tie(settings.inputType, settings.outputType, settings.inputLocation, settings.outputLocation);
  const bool isYuv = input != TAVRIN_IMAGE_RGBA;
  // Textures get U before V, whichever type is wanted.
  const bool isTurned = to == TAVRIN_LOCATION_TEXTURE && output == TAVRIN_IMAGE_YUV;
  // So TAVRIN_IMAGE_YUV is written as kYUV into a texture, but as kYVU into a shared buffer.
  PictureColors colors({from, heldBy(input)}, {to, isTurned ? TextureColors::kYUV : heldBy(output)});
  // One small picture alone adds nothing, since details need both.
  const bool addsDetails = textures.smallBefore && textures.smallAfter;
  if (textures.chroma && isYuv) {
    colors.chroma = textures.chroma;
    // Whoever gives the small pictures holds pairs in red and green, others in luminance and alpha.
    const bool isNv12 = input == TAVRIN_IMAGE_NV12;
    // The letters name the channels of U and then V. NV12 stores U first, hence "rg" or "ra"; the
    // other order needs them swapped.
    colors.define("CHROMA", addsDetails ? (isNv12 ? "rg" : "gr") : (isNv12 ? "ra" : "ar"));
  }
  if (addsDetails) {
    colors.smallBefore = textures.smallBefore;
    colors.smallAfter = textures.smallAfter;
    constexpr int kLumaOnly = 1;
    colors.define("DETAILS", settings.lutType != kLumaOnly ? "" : isYuv ? "lumaInYuv" : "lumaInRgb");
  }
  return colors;
}

// Draws a companion through the warp and reads it back over its own bytes. The warp must already
// hold the meshes and moves of this frame.
Status bend(GLContext& gl, PictureWarp& warp, BentData& grey) {
  if (grey.bytes.empty()) return {};
  const LentFramebuffer bent = gl.fetchFramebuffer({.width = grey.width, .height = grey.height, .format = GL_R8});
  if (!bent) return bent.status();
  const Plane pixels = {grey.bytes.data(), grey.width, grey.height, grey.stride};
  const Texture texture(grey.width, GL_R8, pixels);
  PictureColors colors;
  colors.define("BILINEAR");  // masks and depth get no values beyond their own
  KELO_RETURN_IF_ERROR(warp.draw(texture, *bent, colors));
  constexpr int kChannels = 4;  // which every processor can give
  // Four bytes a pixel, so 100 x 50 takes 20000. Rows are multiples of four bytes, which suits
  // GL's default pack alignment without padding.
  std::vector<uint8_t> read(static_cast<size_t>(kChannels) * grey.width * grey.height);
  glReadPixels(0, 0, grey.width, grey.height, GL_RGBA, GL_UNSIGNED_BYTE, read.data());
  // Leaving before the copy keeps the companion's bytes as they came if reading failed.
  KELO_RETURN_IF_ERROR(gl.status("companion"));
  const uint8_t* from = read.data();
  // Only red counts, as the framebuffer has no other channel. Padding at the end of each row stays
  // untouched.
  for (int y = 0; y < grey.height; ++y)
    for (int x = 0; x < grey.width; ++x, from += kChannels) pixels.row(y)[x] = *from;
  return {};
}

}  // namespace

BentData::BentData(const ExternalData& given) : width(given.width), height(given.height), stride(given.stride) {
  // Copies whole rows with their padding, so the caller's memory must reach to the full stride of
  // the last row. The product is taken in 64 bits lest it overflow.
  if (given.data) bytes.assign(given.data, given.data + int64_t{stride} * height);
}

// Heads and faces belong together by index, so unusable heads stay in the list as empty ones and
// are skipped here. The result points into `heads`, which must outlive it and keep its size.
std::vector<ReshapedHead> TavrinEngine::reshapedHeads(const std::vector<FaceMesh>& heads) const {
  const ProfileLevels levels = {settings.levels[0], settings.levels[1], settings.levels[2]};
  std::vector<ReshapedHead> reshaped;
  if (!levels.any()) return reshaped;
  for (size_t i = 0; i < std::min(heads.size(), faces.size()); ++i)
    if (!heads[i].empty())
      reshaped.push_back({&heads[i], reshapedHead(heads[i], faces[i].outline(), levels, settings.isPhoto != 0)});
  return reshaped;
}

Status TavrinEngine::process(TavrinFrame given, const TextureView& input, const Framebuffer& target,
                             const Framebuffer* second) {
  // Replaces the copies of the last frame even if nothing came with this one, so that stale
  // companions can't be handed back.
  for (size_t i = 0; i < companions.size(); ++i) companions[i] = BentData(given.companions[i]);
  shinePoints = BentData(given.shinePoints);

  const PointF size = sizeOf(target.texture());
  GivenMesh mesh;
  std::vector<GivenMesh> movingFaces;
  if (settings.isPhoto) {
    KELO_RETURN_IF_ERROR(readMesh(given.mesh, size, mesh));
    // The photo is still drawn without the lens's correction: undistort makes its checks before it
    // touches the mesh.
    if (!undistort(given.lens, size, mesh).ok()) tavrinLog.error("the lens's grid doesn't fit the photo");
  } else {
    movingFaces = readFaces(given.deformation);
  }
  const std::vector<FineMesh> moving(movingFaces.begin(), movingFaces.end());
  // Must come before reshapedHeads, which measures these heads in the target's pixels and keeps
  // pointers to them.
  for (FaceMesh& head : given.heads) scale(head, {given.headsFrame, size});
  const std::vector<ReshapedHead> heads = reshapedHeads(given.heads);

  if (mesh.triangles.empty() && moving.empty() && heads.empty()) tavrinLog.progress("runpass\n");
  GLContext& gl = gpu->gl;
  // Previews without heads are smoothed as if nobody knew how large their faces are.
  const bool countsFaces =
      settings.isPhoto || std::ranges::any_of(given.heads, [](auto& head) { return !head.empty(); });
  PictureWarp warp(gl, {size, countsFaces ? faceShare : 0, settings.isPhoto != 0}, mesh);
  if (!heads.empty() || !moving.empty()) KELO_RETURN_IF_ERROR(warp.move(heads, moving));
  if (settings.isPhoto) {
    // Companions go through before sharpenSmallFaces is called, so that masks and depth are bent
    // but not sharpened.
    for (BentData& companion : companions) KELO_RETURN_IF_ERROR(bend(gl, warp, companion));
    if (!shinePoints.bytes.empty()) (void)moveShinePoints(mesh, size, shinePoints.bytes);  // or they stay
    warp.sharpenSmallFaces();
  }

  KELO_RETURN_IF_ERROR(warp.draw(input, target, colorsOf(settings, textures)));
  const bool isBuffer = settings.outputLocation == TAVRIN_LOCATION_YUV_BUFFER;
  if (second) {
    // Declared outside the branch because packNv21 reads it later. It stays empty if the target's
    // own texture can be read.
    LentFramebuffer readable;  // as shared buffers aren't
    if (isBuffer) {
      readable = gl.fetchFramebuffer({.width = target.texture().width, .height = target.texture().height});
      if (!readable) return readable.status();
      TavrinSettings toTexture = settings;
      toTexture.outputLocation = TAVRIN_LOCATION_TEXTURE;
      KELO_RETURN_IF_ERROR(warp.draw(input, *readable, colorsOf(toTexture, textures)));
    }
    // Both TAVRIN_IMAGE_YUV and NV12 lie in textures with U first, which is why the extra draw
    // above sets the location to a texture.
    const TextureColors colors = settings.outputType == TAVRIN_IMAGE_RGBA ? TextureColors::kRGB : TextureColors::kYUV;
    KELO_RETURN_IF_ERROR(packNv21(gl, readable ? readable->texture() : target.texture(), colors, *second));
  }
  if (isBuffer) glFinish();  // others read the buffer without GL
  return {};
}

}  // namespace kelo
