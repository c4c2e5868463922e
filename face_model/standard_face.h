// The standard face: where the 103 outline points lie on a face seen from the front. Every built-in mask and template
// is drawn from it.
#pragma once

#include <array>

#include "imagelib/base/face.h"
#include "imagelib/base/point.h"

namespace kelo {

using FacePoints = std::array<PointF, kFacePoints>;

inline constexpr int kStandardWidth = 400, kStandardHeight = 560;  // of its canvas
// The points' own box is (89, 167) to (310, 372).
inline constexpr FacePoints kStandardFace = {
    {{89, 195},  {90, 219},  {92, 243},  {96, 267},  {102, 290}, {113, 312}, {129, 333}, {150, 353}, {174, 367},
     {199, 372}, {225, 367}, {249, 353}, {270, 333}, {286, 312}, {297, 290}, {303, 267}, {307, 243}, {309, 219},
     {310, 195}, {104, 185}, {115, 173}, {131, 167}, {149, 168}, {165, 173}, {178, 181}, {176, 186}, {153, 179},
     {135, 177}, {117, 180}, {225, 181}, {237, 173}, {252, 168}, {270, 167}, {286, 173}, {297, 185}, {284, 180},
     {266, 177}, {248, 179}, {227, 186}, {133, 208}, {138, 204}, {144, 202}, {152, 200}, {160, 202}, {166, 204},
     {170, 210}, {164, 212}, {158, 213}, {151, 214}, {144, 212}, {138, 210}, {230, 210}, {235, 206}, {242, 203},
     {250, 202}, {258, 204}, {264, 206}, {268, 210}, {263, 212}, {256, 214}, {250, 214}, {242, 214}, {236, 212},
     {190, 206}, {187, 226}, {183, 245}, {176, 261}, {186, 271}, {195, 275}, {205, 275}, {214, 271}, {224, 261},
     {217, 245}, {213, 226}, {210, 206}, {162, 302}, {179, 303}, {191, 301}, {200, 305}, {208, 302}, {223, 303},
     {237, 302}, {226, 312}, {215, 318}, {201, 322}, {185, 317}, {174, 312}, {164, 303}, {182, 309}, {200, 312},
     {218, 308}, {234, 304}, {218, 308}, {200, 312}, {182, 309}, {144, 207}, {151, 207}, {158, 207}, {242, 207},
     {249, 207}, {256, 207}, {199, 181}, {200, 266}}};

// The same in whole pixels.
inline constexpr std::array<Pixel, kFacePoints> kStandardOutline = [] {
  std::array<Pixel, kFacePoints> outline = {};
  for (int i = 0; i < kFacePoints; ++i)
    outline[i] = {static_cast<int>(kStandardFace[i].x), static_cast<int>(kStandardFace[i].y)};
  return outline;
}();

// The standard face stretched so that its points' box has these corners.
FacePoints standardFace(PointF topLeft, PointF bottomRight);

// A face that artwork for makeup is drawn on, whose templates come in files: this is no place to improve a point.
struct MakeupFace {
  int width, height;  // of its canvas
  std::array<Pixel, kFacePoints> outline;
  FacePoints exact;  // the same but for the large face's irises, which lie up to two pixels beside
};
extern const MakeupFace kMakeupFace, kMakeupFaceSmall;  // of all makeup but the lips'
extern const MakeupFace kMakeupLipFace, kMakeupLipFaceSmall;

}  // namespace kelo
