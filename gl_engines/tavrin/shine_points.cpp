/*
 * Reads a header and a list of points from a caller's bytes, sends each point through the mesh and
 * writes it back in place. The version in the header decides how many bytes an entry takes. Size,
 * version and count are checked before the first write, so that a refused buffer keeps its
 * contents.
 */
#include "gl_engines/tavrin/shine_points.h"

#include <algorithm>
#include <cstring>

#include "gl_engines/tavrin/tavrin_log.h"
#include "imagelib/base/saturate.h"

namespace kelo {
namespace {

struct Header {
  int32_t version[3];
  int32_t scene, orientation, mapWidth, mapHeight;
  int32_t points;
};
static_assert(sizeof(Header) == TAVRIN_SHINE_HEADER_BYTES);

struct ShinePoint {
  int32_t x, y;
};

// Of a point with what belongs to it; 0 for versions that nobody knows.
size_t entryBytes(const Header& header) {
  // Entries of 1.0.1 take 12 bytes and those of 1.0.2 take 8; both begin with x and y.
  const auto& [major, minor, patch] = header.version;
  if (major != 1 || minor != 0) return 0;
  return patch == 1 ? 12 : patch == 2 ? sizeof(ShinePoint) : 0;
}

}  // namespace

Status moveShinePoints(const GivenMesh& mesh, PointF size, std::span<uint8_t> buffer) {
  Header header;
  const auto tooSmall = [] {
    tavrinLog.error("OQEERR:convertShineMapData() brightSpotData is error!");
    return Cause::kInvalid;
  };
  if (buffer.size() < sizeof header) return tooSmall();
  // Copied out, as the caller's bytes need not be aligned for 32-bit numbers.
  std::memcpy(&header, buffer.data(), sizeof header);
  const size_t entry = entryBytes(header);
  if (entry == 0) {
    tavrinLog.error("OQEERR:convertShineMapData() ShinePoint version is error!");
    return Cause::kInvalid;
  }
  const auto& [major, minor, patch] = header.version;
  tavrinLog.progress("OQELOG:bright spot detect version:V%d.%d.%d\n", major, minor, patch);
  tavrinLog.progress("ShinePointDataread:sceneFlag  %d!\n", header.scene);
  tavrinLog.progress("ShinePointDataread:orientation %d!\n", header.orientation);
  tavrinLog.progress("ShinePointDataread:shining_map width  %d!\n", header.mapWidth);
  tavrinLog.progress("ShinePointDataread:shining_map.height  %d!\n", header.mapHeight);
  tavrinLog.progress("ShinePointDataread:numShinePoint  %d!\n", header.points);
  // Dividing the room that is left can't overflow as count times size could. Of 60 bytes 28 follow
  // the header, which is room for two entries of 12, so a count of 3 is refused.
  if (header.points < 0 || static_cast<size_t>(header.points) > (buffer.size() - sizeof header) / entry)
    return tooSmall();
  for (int32_t i = 0; i < header.points; ++i) {
    uint8_t* const place = buffer.data() + sizeof header + static_cast<size_t>(i) * entry;
    ShinePoint point;
    std::memcpy(&point, place, sizeof point);
    const PointF before = {static_cast<float>(point.x), static_cast<float>(point.y)}, after = mesh(before);
    // A point that stays isn't written at all, so one that lies outside the photo isn't pulled to
    // its edge either.
    if (after.x == before.x && after.y == before.y) continue;
    constexpr float kRounding = 0.01f;  // which must not cut a whole pixel off
    // A result of 41.995 becomes 42.005 and so 42. In a photo 4000 wide the last column stays
    // 3999.
    point = {saturate<int32_t>(std::clamp(after.x, 0.0f, size.x - 1) + kRounding),
             saturate<int32_t>(std::clamp(after.y, 0.0f, size.y - 1) + kRounding)};
    // Writes only x and y; the other four bytes of a 12-byte entry stay as they are.
    std::memcpy(place, &point, sizeof point);
  }
  return {};
}

}  // namespace kelo
