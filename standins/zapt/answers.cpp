/*
 * Answers questions to the vision library from a known scene instead of from a network. The
 * function answer picks the handler of the ability, which reads its typed input, matches the given
 * boxes with the faces of the scene or takes its masks, and builds records. They go through
 * Question::give, where the script can spoil them, into the result. The result owns copies of the
 * lists and pixels that the records point to, so the handlers' own vectors and masks may go away.
 * Lists that answer given faces keep their order, with unanswered places left in.
 */
#include "standins/zapt/answers.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "face_model/painter.h"
#include "imagelib/base/saturate.h"

namespace kelo::zapt {
namespace {

// Made for a single call of answer and owns nothing but pointers and references. The input carries
// no type, so a handler must ask for the one that belongs to its ability.
struct Question {
  const void* input;
  Scene& scene;
  const Script& script;
  ZAPTResult& result;

  template <class Input>
  const Input& as() const {
    return *static_cast<const Input*>(input);
  }
  // Reads the start of the input as a frame, which holds just for input types that begin with one.
  const ZAPTFrame& frame() const { return as<ZAPTFrame>(); }

  template <class Record>
  void give(uint32_t identifier, Record record) const {
    const Disturbance& disturbance = script.disturbance(identifier);
    // The flag is set here for whole records, so handlers leave it out. A missing record is not
    // added, and looking it up gives null.
    record.isValid = !disturbance.isInvalid;
    if (!disturbance.isMissing) result.add(identifier, record);
  }

  // A record with a list of objects.
  template <class Record, class Object>
  void give(uint32_t identifier, Record record, int32_t Record::*number, const Object* Record::*objects,
            std::vector<Object> list) const {
    const Disturbance& disturbance = script.disturbance(identifier);
    // A scripted count cuts the list or fills it up with copies of its last object: two faces and
    // a count of 5 give the second face four times. An empty list grows by default objects, and a
    // negative count empties it.
    if (disturbance.count) list.resize(std::max(*disturbance.count, 0), list.empty() ? Object{} : list.back());
    for (const int i : disturbance.invalidObjects)
      if (i >= 0 && i < static_cast<int>(list.size())) list[i].isValid = 0;
    // Counted after the script has changed the list and before the list is moved away.
    record.*number = static_cast<int32_t>(list.size());
    record.*objects = result.keep(std::move(list));
    give(identifier, record);
  }

  VImageF image(const ConstPlane& plane) const {
    std::vector<uint8_t> samples;
    samples.reserve(size_t{1} * plane.width * plane.height);
    // Row by row, as the plane's rows may lie further apart than its width. The copy has no gaps,
    // hence the stride below.
    for (int y = 0; y < plane.height; ++y) samples.insert(samples.end(), plane.row(y), plane.row(y) + plane.width);
    VImageF record = {};
    record.format = kPixelGray;
    record.width = plane.width;
    record.height = plane.height;
    record.data[0] = const_cast<uint8_t*>(result.keep(std::move(samples)));  // the record serves inputs as well
    record.stride[0] = static_cast<uint32_t>(plane.width);
    return record;
  }
};

int64_t area(const VRECT& box) {
  // Negative sides count as 0. Boxes 0..10 and 20..30 in both directions overlap in {20, 20, 10,
  // 10}, whose sides of -10 would otherwise multiply to 100. The 64 bits keep differences of large
  // coordinates from overflowing.
  return std::max<int64_t>(int64_t{box.right} - box.left, 0) * std::max<int64_t>(int64_t{box.bottom} - box.top, 0);
}

VRECT overlap(const VRECT& a, const VRECT& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}

// The face that fills a box best; null when none fills a third of it.
const SceneFace* faceIn(const VRECT& box, const Scene& scene) {
  const auto shared = [&](const SceneFace& face) { return area(overlap(face.box, box)); };
  const auto best = std::ranges::max_element(scene.faces, {}, shared);
  // More than a third is needed: a box of 30 x 30 must share over 300 of its 900 pixels. An empty
  // box therefore finds no face. Of equal faces the first one wins.
  return best != scene.faces.end() && 3 * shared(*best) > area(box) ? &*best : nullptr;
}

void giveDetection(const Question& question) {
  std::vector<ZAPTObject> objects;
  const auto add = [&](int32_t type, const VRECT& box) {
    // The id is the place in the common list, so with two faces the first head gets 2.
    objects.push_back({.isValid = 1, .type = type, .objID = static_cast<int32_t>(objects.size()), .box = box});
  };
  for (const SceneFace& face : question.scene.faces) add(kZAPTObjectFace, face.box);
  for (const VRECT& head : question.scene.heads) add(kZAPTObjectHead, head);
  for (const VRECT& body : question.scene.bodies) add(kZAPTObjectBody, body);
  question.give(kZAPTAbility4DetMod, ZAPTObjects{}, &ZAPTObjects::objNum, &ZAPTObjects::objs, std::move(objects));
}

void giveOutlines(const Question& question) {
  const auto& input = question.as<ZAPTOutlineInput>();
  // One outline per given box, at the same index. A box without a face keeps its default outline,
  // so callers can still match the two lists. A negative number of faces counts as none.
  std::vector<ZAPTOutline> outlines(std::max(input.faceNum, 0));
  for (size_t i = 0; i < outlines.size(); ++i) {
    const SceneFace* face = faceIn(input.faceRects[i], question.scene);
    if (!face) continue;
    std::vector<ZAPTPoint> points;
    for (const PointF point : face->outline) points.push_back({point.x, point.y});
    // The scene has no score for single points, so the first confidence stands for them all.
    const float score = face->confidences.empty() ? 0 : face->confidences[0];
    outlines[i] = {.isValid = 1,
                   .pointNum = static_cast<int32_t>(points.size()),
                   .points = question.result.keep(points),
                   .scores = question.result.keep(std::vector<float>(points.size(), score)),
                   .confidenceNum = static_cast<int32_t>(face->confidences.size()),
                   .confidences = question.result.keep(face->confidences)};
  }
  question.give(kZAPTAbility4DetFaceOutline, ZAPTOutlines{}, &ZAPTOutlines::objNum, &ZAPTOutlines::objPtses,
                std::move(outlines));
}

void givePoses(const Question& question) {
  const auto& input = question.as<ZAPTPoseInput>();
  std::vector<ZAPTPose> poses(std::max(input.faceNum, 0));
  for (size_t i = 0; i < poses.size(); ++i) {
    const SceneFace* face = faceIn(input.faceRects[i], question.scene);
    if (!face) continue;
    const auto degrees = [](float angle) { return static_cast<int32_t>(std::lround(angle)); };
    poses[i] = {.isValid = 1,
                .roll = (degrees(face->pose.roll) % 360 + 360) % 360,
                .yaw = degrees(face->pose.yaw),
                .pitch = degrees(face->pose.pitch)};
  }
  question.give(kZAPTAbility4DetFacePose, ZAPTPoses{}, &ZAPTPoses::objNum, &ZAPTPoses::objPoses, std::move(poses));
}

void giveAttributes(const Question& question) {
  const auto& input = question.as<ZAPTFaceInput>();
  std::vector<ZAPTTags> objects(std::max(input.faceNum, 0));
  for (size_t i = 0; i < objects.size(); ++i) {
    // Set before the search, so that an object without a matching face still tells whose it is.
    objects[i].objID = input.faces[i].faceID;
    const SceneFace* face = faceIn(input.faces[i].faceRect, question.scene);
    if (!face) continue;
    const auto tag = [](int32_t type, int32_t value) { return ZAPTTag{1, type, value, 0.5f, {}}; };
    const std::vector<ZAPTTag> tags = {tag(kZAPTTagGender, face->attributes.gender),
                                       tag(kZAPTTagAge, face->attributes.age),
                                       tag(kZAPTTagStatue, face->attributes.statue)};
    objects[i].isValid = 1;
    objects[i].tagNum = static_cast<int32_t>(tags.size());
    objects[i].tags = question.result.keep(tags);
  }
  question.give(kZAPTAbility4ClsFaceAttr, ZAPTAttributes{}, &ZAPTAttributes::faceNum, &ZAPTAttributes::objTags,
                std::move(objects));
}

// The lips of an outline without the open mouth between them. The mask covers a box of the frame.
void paintLips(const Plane& mask, const VRECT& box, const ZAPTFace& face) {
  // The mask may be smaller than its box. With a box 1920 wide and a mask of 480 the scale is
  // 0.25, and a point at x = 99.5 lands at (99.5 + 0.5) * 0.25 = 25.
  const PointF scale = {static_cast<float>(mask.width) / static_cast<float>(widthOf(box)),
                        static_cast<float>(mask.height) / static_cast<float>(heightOf(box))};
  const auto curve = [&](PointRange part) {
    Path points;
    for (int i = part.first; i < part.end; ++i)
      points.push_back({(face.points[i].x + 0.5f - static_cast<float>(box.left)) * scale.x,
                        (face.points[i].y + 0.5f - static_cast<float>(box.top)) * scale.y});
    return smoothCurve(points);
  };
  fill(mask, curve(kOuterLip));
  // After the outer lip, whose area includes the mouth: the other way round the mouth would be
  // filled again.
  fill(mask, curve(kInnerLip), 0);
}

VRECT lipBox(const ZAPTFace& face, const VRECT& frame) {
  const std::span lip(face.points + kOuterLip.first, face.points + kOuterLip.end);
  const auto [left, right] = std::ranges::minmax(lip, {}, &ZAPTPoint::x);
  const auto [top, bottom] = std::ranges::minmax(lip, {}, &ZAPTPoint::y);
  constexpr float kMargin = 2;  // the curve swings out between its points
  // Right and bottom lie just past the box, hence the extra 1: points from x = 100 to 140 give 98
  // to 143. Cutting to the frame may leave an empty box, which giveLips skips.
  return overlap({saturate<int32_t>(left.x - kMargin), saturate<int32_t>(top.y - kMargin),
                  saturate<int32_t>(right.x + kMargin + 1), saturate<int32_t>(bottom.y + kMargin + 1)},
                 frame);
}

void giveLips(const Question& question) {
  const auto& input = question.as<ZAPTFaceInput>();
  const VRECT frame = {0, 0, question.frame().image.width, question.frame().image.height};
  // The smallest whole divisor that brings the longer side to 512 or less: 1920 gives 1919 / 512 +
  // 1 = 4 and so a mask 480 wide, while 512 itself gives 1. The sides are kept at 1 or more for
  // very narrow frames.
  const int reduction = (std::max(frame.right, frame.bottom) - 1) / 512 + 1;
  Mask all(std::max(frame.right / reduction, 1), std::max(frame.bottom / reduction, 1));
  std::vector<ZAPTLip> lips(std::max(input.faceNum, 0));
  for (size_t i = 0; i < lips.size(); ++i) {
    const ZAPTFace& face = input.faces[i];
    // The lips are read by fixed indices, so a face with fewer points can't be painted. Its place
    // in the list stays.
    if (!face.points || face.pointNum < kInnerLip.end) continue;
    const VRECT box = lipBox(face, frame);
    if (area(box) == 0) continue;
    Mask lip(widthOf(box), heightOf(box));
    // Painted twice: at full size into the face's own box, and reduced into the mask that the
    // faces share.
    paintLips(lip.plane(), box, face);
    paintLips(all.plane(), frame, face);
    lips[i] = {.isValid = 1, .box = box, .image = question.image(lip.plane())};
  }
  ZAPTLips record = {};
  record.mask = question.image(all.plane());
  question.give(kZAPTAbility4SegPortraitLip, record, &ZAPTLips::objNum, &ZAPTLips::objs, std::move(lips));
}

// The body masks are 0 on people.
Mask inverted(Mask mask) {
  // Works on a copy, as the mask is passed by value; the scene's masks stay as they are for later
  // questions.
  for (uint8_t& sample : mask.samples) sample = 255 - sample;
  return mask;
}

// The part of the mask that holds all of its subject.
VRECT subjectOf(const Mask& mask) {
  // Starts inside out, so that the first sample found sets all four sides: one at (5, 7) gives {5,
  // 7, 6, 8}. If no sample reaches 128 the box stays inside out, and its area is 0.
  VRECT box = {mask.width, mask.height, 0, 0};
  for (int y = 0; y < mask.height; ++y) {
    for (int x = 0; x < mask.width; ++x) {
      if (mask.plane().row(y)[x] < 128) continue;
      box = {std::min(box.left, x), std::min(box.top, y), std::max(box.right, x + 1), std::max(box.bottom, y + 1)};
    }
  }
  return box;
}

// A box of one picture in another one of the same view.
struct Size {
  int width;
  int height;
};
VRECT scaled(const VRECT& box, Size from, Size to) {
  const auto scale = [](int value, int fromSide, int toSide) {
    // Multiplied in 64 bits before the division, which drops the fraction: 101 of 256 becomes 757
    // of 1920. The side scaled from must not be 0.
    return static_cast<int32_t>(int64_t{value} * toSide / fromSide);
  };
  return {scale(box.left, from.width, to.width), scale(box.top, from.height, to.height),
          scale(box.right, from.width, to.width), scale(box.bottom, from.height, to.height)};
}

void givePortrait(const Question& question) {
  const PeopleMasks& masks = question.scene.masks();
  Mask body = masks.people;
  // The body mask has hard edges, while the gray one below keeps the soft values. Both are
  // inverted for the caller; skin and hair are not.
  for (uint8_t& sample : body.samples) sample = sample > 128 ? 255 : 0;
  const auto giveMask = [&](uint32_t identifier, const Mask& mask) {
    question.give(identifier, ZAPTMask{.mask = question.image(mask.plane())});
  };
  giveMask(kZAPTPortraitBody, inverted(body));
  giveMask(kZAPTPortraitGrayBody, inverted(masks.people));
  giveMask(kZAPTPortraitSkin, masks.skin);
  giveMask(kZAPTPortraitHair, masks.hair);

  std::vector<ZAPTObject> people;
  if (const VRECT subject = subjectOf(masks.people); area(subject) > 0) {
    const VImageF& frame = question.frame().image;
    // One box spans all people of the scene, moved from the size of the mask to that of the frame.
    // Without people the list is empty.
    const VRECT box = scaled(subject, {body.width, body.height}, {frame.width, frame.height});
    people.push_back({.isValid = 1, .type = kZAPTObjectBody, .box = box});
  }
  question.give(kZAPTAbility4SegPortrait, ZAPTObjects{}, &ZAPTObjects::objNum, &ZAPTObjects::objs, std::move(people));
}

void giveSalientObject(const Question& question) {
  // The inverted mask is a temporary, which is fine because image copies its samples.
  question.give(kZAPTAbility4SegSod, ZAPTMask{.mask = question.image(inverted(question.scene.masks().people).plane())});
}

void giveMatting(const Question& question) {
  const auto& input = question.as<ZAPTMattingInput>();
  const Mask& matte = question.scene.masks().matte;
  const Size frame = {question.frame().image.width, question.frame().image.height};
  const Size grid = {matte.width, matte.height};
  const VRECT all = {0, 0, grid.width, grid.height};
  // Whole samples of the mask.
  VRECT part = input.maskNum > 0 ? overlap(scaled(input.masks[0].cropBox, frame, grid), all) : all;
  // A crop box that is empty or lies outside the frame means the whole matte.
  if (area(part) == 0) part = all;

  std::vector<ZAPTMattingObject> objects;
  for (int i = 0; i < input.targetNum; ++i)
    objects.push_back({.isValid = 1, .isBoxValid = area(input.targets[i].box) > 0, .box = input.targets[i].box});
  ZAPTMatting record = {};
  // Scaled back from whole samples, so the box fits the mask given and can differ from the one
  // asked for. With a frame 1000 wide and a matte of 256, a crop of 100..500 becomes samples
  // 25..128 and returns as 97..500.
  record.box = scaled(part, grid, frame);
  record.mask = question.image(matte.plane().part(part));
  question.give(kZAPTAbility4SegMattingBody, record, &ZAPTMatting::objNum, &ZAPTMatting::objs, std::move(objects));
}

}  // namespace

bool answer(uint32_t ability, const void* input, Scene& scene, const Script& script, ZAPTResult& result) {
  static const std::map<uint32_t, void (*)(const Question&)> kAbilities = {
      {kZAPTAbility4DetMod, giveDetection},     {kZAPTAbility4DetFaceOutline, giveOutlines},
      {kZAPTAbility4DetFacePose, givePoses},    {kZAPTAbility4ClsFaceAttr, giveAttributes},
      {kZAPTAbility4SegPortraitLip, giveLips},  {kZAPTAbility4SegPortrait, givePortrait},
      {kZAPTAbility4SegSod, giveSalientObject}, {kZAPTAbility4SegMattingBody, giveMatting},
  };
  const auto found = kAbilities.find(ability);
  // An unknown ability leaves the result as it was.
  if (found == kAbilities.end()) return false;
  found->second({input, scene, script, result});
  return true;
}

}  // namespace kelo::zapt
