/*
 * A text is turned into faces and disturbances, from which answers are then given without a
 * detector. The constructor hands each line to read(), which looks up the statement's first word
 * in two tables: one kind changes the last face, the other the disturbance kept for an answer.
 * Later, scene() lays a standard outline into each face's box, builds a Scene from them and puts
 * the scripted values over it, while disturbance() looks up what should go wrong.
 */
#include "standins/zapt/script.h"

#include <cstdlib>
#include <fstream>
#include <sstream>
#include <stdexcept>

namespace kelo::zapt {
namespace {

const std::map<std::string, uint32_t> kAnswers = {
    {"detection", kZAPTAbility4DetMod},
    {"outline", kZAPTAbility4DetFaceOutline},
    {"pose", kZAPTAbility4DetFacePose},
    {"lip", kZAPTAbility4SegPortraitLip},
    {"attributes", kZAPTAbility4ClsFaceAttr},
    {"salient", kZAPTAbility4SegSod},
    {"matting", kZAPTAbility4SegMattingBody},
    {"portrait", kZAPTAbility4SegPortrait},
    {"body", kZAPTPortraitBody},
    {"skin", kZAPTPortraitSkin},
    {"hair", kZAPTPortraitHair},
    {"gray_body", kZAPTPortraitGrayBody},
};

template <class T>
T next(std::istream& words) {
  T value;
  // A word that can't be read as T ends here too, such as "x" for an int.
  if (!(words >> value)) throw std::runtime_error("a value is missing");
  return value;
}

// Streams know neither "nan" nor "inf".
template <>
float next<float>(std::istream& words) {
  const auto word = next<std::string>(words);
  char* end;
  const float value = std::strtof(word.c_str(), &end);
  // strtof stops at the first character it can't use, so "0.5x" leaves end at the x and is
  // refused, while "nan" is used up whole.
  if (*end) throw std::runtime_error(word + " isn't a number");
  return value;
}

template <class T>
std::vector<T> rest(std::istream& words) {
  // Skipping blanks before testing for the end keeps trailing spaces from being taken for one more
  // value. Nothing left gives an empty list.
  std::vector<T> values;
  while (!(words >> std::ws).eof()) values.push_back(next<T>(words));
  return values;
}

using FaceStatement = void (*)(ScriptedFace&, std::istream&);
const std::map<std::string, FaceStatement> kFaceStatements = {
    {"outline",
     [](ScriptedFace& face, std::istream& words) {
       // Points are added to those already there, so an outline may be spread over several lines;
       // confidences and pose replace earlier ones. An odd number of coordinates throws at the
       // missing y.
       while (!(words >> std::ws).eof()) {
         const auto x = next<float>(words);
         face.outline.push_back({x, next<float>(words)});
       }
     }},
    {"confidences", [](ScriptedFace& face, std::istream& words) { face.confidences = rest<float>(words); }},
    {"pose",
     [](ScriptedFace& face, std::istream& words) {
       Pose& pose = face.pose.emplace();
       for (float* angle : {&pose.roll, &pose.yaw, &pose.pitch}) *angle = next<float>(words);
     }},
    {"attributes",
     [](ScriptedFace& face, std::istream& words) {
       for (int* tag : {&face.attributes.gender, &face.attributes.age, &face.attributes.statue})
         *tag = next<int>(words);
     }},
};

using AnswerStatement = void (*)(Disturbance&, std::istream&);
const std::map<std::string, AnswerStatement> kAnswerStatements = {
    {"fail", [](Disturbance& answer, std::istream&) { answer.fails = true; }},
    {"missing", [](Disturbance& answer, std::istream&) { answer.isMissing = true; }},
    {"invalid",
     [](Disturbance& answer, std::istream& words) {
       const std::vector<int> objects = rest<int>(words);
       answer.invalidObjects.insert(objects.begin(), objects.end());
       // Only a statement without numbers marks the whole record: "invalid outline 0" leaves
       // isInvalid as it was. The |= keeps a mark set by an earlier line.
       answer.isInvalid |= objects.empty();
     }},
    {"count", [](Disturbance& answer, std::istream& words) { answer.count = next<int>(words); }},
    {"delay",
     [](Disturbance& answer, std::istream& words) { answer.delay = std::chrono::milliseconds(next<int>(words)); }},
};

}  // namespace

Script::Script(const std::string& path) {
  std::ifstream file(path);
  if (!file) throw std::runtime_error(path + ": can't be read");
  for (std::string line; std::getline(file, line);) {
    try {
      read(line);
    } catch (const std::exception& error) {
      // The first line that fails ends the reading, and the message carries its text, so that
      // whoever logs it can show which one it was.
      throw std::runtime_error(path + ": \"" + line + "\": " + error.what());
    }
  }
}

void Script::read(const std::string& line) {
  std::istringstream words(line);
  std::string statement;
  if (!(words >> statement) || statement[0] == '#') return;
  if (statement == "face") {
    VRECT& box = faces_.emplace_back().box;
    for (int32_t* side : {&box.left, &box.top, &box.right, &box.bottom}) *side = next<int32_t>(words);
  } else if (const auto ofFace = kFaceStatements.find(statement); ofFace != kFaceStatements.end()) {
    // The face line has to come before those that describe it; statements about answers may stand
    // anywhere.
    if (faces_.empty()) throw std::runtime_error("there is no face yet");
    ofFace->second(faces_.back(), words);
  } else if (const auto ofAnswer = kAnswerStatements.find(statement); ofAnswer != kAnswerStatements.end()) {
    const auto answer = kAnswers.find(next<std::string>(words));
    if (answer == kAnswers.end()) throw std::runtime_error("no such answer");
    // The entry is made on first mention and shared afterwards, so "count pose 3" and "delay pose
    // 50" both hold.
    ofAnswer->second(disturbances_[answer->second], words);
  } else {
    throw std::runtime_error("no such statement");
  }
}

const Disturbance& Script::disturbance(uint32_t answer) const {
  // Static, because the caller gets a reference that must outlive this call.
  static const Disturbance kNone;
  const auto found = disturbances_.find(answer);
  return found == disturbances_.end() ? kNone : found->second;
}

std::optional<Scene> Script::scene(const ZAPTFrame& frame) const {
  const std::optional<UprightView> view = UprightView::of(frame);
  if (!view) return {};
  std::vector<UprightFace> upright;
  std::vector<OutlinePoints> outlines;
  for (const ScriptedFace& face : faces_) {
    const VRECT box = view->fromFrame(face.box);
    // outlines and upright are filled in the order of faces_, so index i means the same face in
    // the loop below.
    outlines.push_back(outlineIn(box));
    upright.push_back({.box = box, .outline = outlines.back(), .attributes = face.attributes});
  }
  // The function is called from Scene::masks(), when these locals are gone, so it holds copies of
  // the view and the outlines.
  Scene scene(*view, upright, [view, outlines] { return expectPeople(*view, outlines); });
  for (size_t i = 0; i < faces_.size(); ++i) {
    scene.faces[i].box = faces_[i].box;  // also where it leaves the frame
    // Scripted points and poses are already in the frame's terms, so they are neither turned nor
    // shifted. They replace just these fields: heads, bodies and masks still follow the standard
    // outline in the box.
    if (!faces_[i].outline.empty()) scene.faces[i].outline = faces_[i].outline;
    if (!faces_[i].confidences.empty()) scene.faces[i].confidences = faces_[i].confidences;
    if (faces_[i].pose) scene.faces[i].pose = *faces_[i].pose;
  }
  return scene;
}

}  // namespace kelo::zapt
