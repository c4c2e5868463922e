// Answers given by a file instead of the frame, for tests. One statement a line, in pixels of the frame:
//
//   face LEFT TOP RIGHT BOTTOM    a face whose 103 points fill this box, with its head and body
//   outline X Y X Y ...           the last face's points in place of the standard face's, as many as are given
//   confidences C C ...           the last face's
//   pose ROLL YAW PITCH           the last face's
//   attributes GENDER AGE STATUE  the last face's
//   fail ANSWER                   the call for it fails
//   missing ANSWER                the call succeeds, but there is no such record
//   invalid ANSWER [I]            the record is marked invalid, or only its object I
//   count ANSWER N                the record has N objects, the last one repeated as needed
//   delay ANSWER MILLISECONDS     the call for it takes so long
//
// Answers are detection, outline, pose, lip, attributes, salient, matting and portrait; a portrait's masks, which have
// no call of their own, are body, skin, hair and gray_body. Lines that start with # are comments.
#pragma once

#include <chrono>
#include <map>
#include <optional>
#include <set>
#include <string>

#include "standins/zapt/scene.h"

namespace kelo::zapt {

// What goes wrong with an answer.
struct Disturbance {
  bool fails = false;
  bool isMissing = false;
  bool isInvalid = false;
  std::set<int> invalidObjects;
  std::optional<int> count;
  std::chrono::milliseconds delay{0};
};

struct ScriptedFace {
  VRECT box = {};
  std::vector<PointF> outline;
  std::vector<float> confidences;
  std::optional<Pose> pose;
  Attributes attributes;
};

class Script {
 public:
  Script() = default;
  // Throws std::runtime_error with the line that it doesn't understand.
  explicit Script(const std::string& path);

  const Disturbance& disturbance(uint32_t answer) const;
  // Nothing for a frame without a size.
  std::optional<Scene> scene(const ZAPTFrame& frame) const;

 private:
  void read(const std::string& line);

  std::vector<ScriptedFace> faces_;
  std::map<uint32_t, Disturbance> disturbances_;
};

}  // namespace kelo::zapt
