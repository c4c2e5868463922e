// Stores what was found in a frame, and takes stored results in place of looking for them.
#include <algorithm>
#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/log.h"
#include "fenx/vision/result_document.h"
#include "fenx/vision/vision_stage.h"
#include "imagelib/outline/outline_record.h"

namespace kelo {
namespace {

// Members is a ResultWriter or a ResultReader.

template <class Members, int kMost>
void exchangeBoxes(Members& members, const char* numberKey, const char* boxesKey, List<VRECT, kMost>& list) {
  // The count goes first: on reading, it sets how many numbers the list takes, and kMost keeps it
  // within the room there is. The boxes travel as one run of numbers, left, top, right, bottom, so
  // 3 boxes make 12. An empty list has no first box to point at and is skipped.
  members.count(numberKey, list.count, kMost);
  if (!list.empty()) members.list(boxesKey, &list[0].left, 4 * list.count);
}

// The outline's first points are a part of their own: the landmarks.
template <class Members>
void exchangeLandmarks(Members& members, Face& face) {
  constexpr int32_t kMostParts = 10;
  // On storing, landmarks make one part of type 1, and a face without them has no parts. On
  // reading, these are only starting values that the document replaces.
  int32_t parts = face.landmarks > 0, types[kMostParts] = {1}, points[kMostParts] = {face.landmarks};
  members.count("keyPartNum", parts, kMostParts);
  members.list("keyPartType", types, parts);
  members.list("keyPartPointNum", points, parts);
  // The smaller number keeps the landmarks within the points that were read. This line runs on
  // storing too, so namedPoints has to return a count of its own unchanged, as 103 landmarks of
  // 127 points stay 103.
  face.landmarks = parts > 0 ? namedPoints(std::min(points[0], face.points.count)) : 0;
}

template <class Members>
void exchangeFace(Members& members, Face& face) {
  // A face stored without an identifier keeps the one it has, and loadZaptResult replaces it by
  // the face's place if it is negative.
  if (members.has("faceID", true)) members.value("faceID", face.id);
  members.list("faceRect", &face.box.left, 4);
  // For those who read the document; the pose itself follows.
  members.whole("roll", face.pose[0]);
  members.whole("yaw", face.pose[1]);
  members.whole("pitch", face.pose[2]);
  // No exact copy of the score follows, so 93.7 comes back as 93.
  members.whole("score", face.score);
  members.value(FIELD(face, maskFlag));
  if (members.has("maskRect", true)) members.list("maskRect", &face.maskRect.left, 4);
  members.count("keyPointNum", face.points.count, kMaxKeyPoints);
  members.list("keyPoints", &face.points[0].x, 2 * face.points.count);
  // The scores have no count of their own in the document. Reading takes it from the points, and
  // it must be set before the list is filled.
  face.scores.count = face.points.count;
  members.list("keyPointsScore", face.scores.begin(), face.scores.count);
  members.count("keyPointConfsNum", face.confidences.count, kMaxKeyPointConfs);
  // confidenceOf, and angleOf below, replace numbers that can't be: a confidence too large for a
  // float reads as 1, such an angle as 0.
  members.list("keyPointConfs", face.confidences.begin(), face.confidences.count, confidenceOf);
  members.list("keyPoses", face.pose.data(), 3, angleOf);
  exchangeLandmarks(members, face);
  FaceAttributes& attributes = face.attributes;
  members.value(FIELD(attributes, gender));
  members.value(FIELD(attributes, genderScore));
  members.value(FIELD(attributes, age));
  members.value(FIELD(attributes, ageScore));
  members.value(FIELD(attributes, statue));
}

// The identifier comes by value: it is stored for those who read the document, and on reading it
// lands in the copy, so the face keeps its own.
template <class Members>
void exchangeEyes(Members members, int32_t faceID, EyeRegions& eyes) {
  members.value("faceID", faceID);
  members.count("labelNum", eyes.labels.count, eyes.labels.capacity());
  members.list("label", eyes.labels.begin(), eyes.labels.count);
  members.count("pointNum", eyes.points.count, eyes.points.capacity());
  members.list("points", &eyes.points[0].x, 2 * eyes.points.count);
  members.count("confidenceNum", eyes.confidences.count, eyes.confidences.capacity());
  members.list("confidences", eyes.confidences.begin(), eyes.confidences.count, confidenceOf);
}

}  // namespace

// One walk for both directions: with a ResultWriter it stores what Vision and the stage hold, with
// a ResultReader it fills them. What is wrapped in part can be damaged alone; damage elsewhere
// ends the whole reading.
template <class Members>
void VisionStage::exchange(Members document) {
  Vision& vision = *context_.vision;
  auto& faces = vision.faces;
  Members infos = document.object("faceInfos");
  infos.count("faceNum", faces.count, kMaxFaces);
  infos.value(FIELD(vision, orientation));
  // Counts the faces before the first whose eyes weren't searched: searched, searched, not
  // searched, searched gives 2, and the last one's eyes aren't stored. On reading, the document's
  // number replaces it.
  auto searched = static_cast<int32_t>(std::ranges::find(faces, false, &Face::eyesSearched) - faces.begin());
  infos.value("silkwormGlassNum", searched);
  infos.part(heads_, [&] { exchangeBoxes(infos, "headNum", "headBoxs", heads_); });
  infos.part(bodies_, [&] { exchangeBoxes(infos, "bodyNum", "bodyBoxs", bodies_); });
  for (int i = 0; i < faces.count; ++i) {
    const std::string number = std::to_string(i);
    Members members = infos.object("face" + number);
    Face& face = faces[i];
    exchangeFace(members, face);
    if (i < searched) {
      face.eyesSearched = true;
      members.part(face.folds, [&] { exchangeEyes(members.object("silkworm"), face.id, face.folds); });
      members.part(face.glasses, [&] { exchangeEyes(members.object("glass"), face.id, face.glasses); });
    }
    // The lips must stay last in this loop, since a face without them skips the rest of it.
    if (!members.has("lipSeg", static_cast<bool>(face.lips))) continue;
    members.part(face.lips, [&] {
      Members lips = members.object("lipSeg");
      lips.list("box", &face.lips.area.left, 4);
      lips.image("fenx_lip_seg_" + number, lips_[i]);
      // The view is made after the image, whose pixels it refers to. The subject isn't stored,
      // because lips are 255 in each mask.
      face.lips = {plane(*lips_[i]), face.lips.area, 255};
    });
  }

  // The box is written only for a matte that was found, and on reading its presence decides
  // whether there is one. Damaged objects cost the objects alone; a damaged box clears the matte
  // and leaves the objects unread.
  if (FoundMask& matte = vision.masks[kSegMatting]; document.has("mattingBox", matte.isFound)) {
    document.part(matte, [&] {
      document.list("mattingBox", &matte.area.left, 4);
      document.part(vision.matted, [&] { exchangeBoxes(document, "mattingObjNum", "mattingObj", vision.matted); });
    });
  }
  for (int type = 0; type < kSegTypes; ++type) {
    const std::string name = segTypeName(type);
    Members mask = document.object("seg_" + name);
    mask.image("fenx_seg_" + name, masks_[type]);
  }
}

void VisionStage::dumpZAPTParam() {
  if (!dumpEnable_) return;
  oqe::JsonWriter writer;
  exchange(ResultWriter(JsonRecord(writer)));
  const std::string path = oqe::DefaultEx::getDebugger()->dumpJsonFile(kDumpKey, "fenx_zapt_res", writer);
  FENX_LOG(Debug, "dumpZAPTParam %s", path.c_str());
}

bool VisionStage::loadZaptResult(const std::string& path, const VImageF& image) {
  // The folder keeps its slash: "a/b.json" gives "a/". Without a slash, rfind returns npos, adding
  // 1 makes it 0, and the folder is empty.
  ResultReader::Source source = {{}, path.substr(0, path.rfind('/') + 1), &context_.allocator};
  oqe::JsonNode* root = source.json.load(path.c_str());
  if (!root) {
    FENX_LOG(Error, "JsonReader failed! json file: %s", path.c_str());
    return false;
  }
  if (!source.json.getNode(root, "faceInfos")) {
    FENX_LOG(Error, "Cannot find faceInfos in file %s", path.c_str());
    return false;
  }
  // Comes after the checks above, so a file that can't be parsed or has no faces member leaves the
  // present results alone. From here on they are gone, even if the reading fails.
  forgetResults();
  try {
    exchange(ResultReader(source, root, path));
  } catch (const DamagedResults& damage) {
    FENX_LOG(Error, "%s", damage.what());
    // Clears what was read before the damage turned up, so that no half of a document remains.
    forgetResults();
    return false;
  }
  // A face without an identifier goes by its place.
  auto& faces = context_.vision->faces;
  for (int i = 0; i < faces.count; ++i) {
    FENX_LOG(Debug, "face_%d: faceID=%d", i, faces[i].id);
    if (faces[i].id < 0) faces[i].id = i;
  }
  // Has to follow the exchange, as the face boxes decide which value of the skin mask is skin.
  publishMasks(image);
  // Makes each step that goes through once return without asking the library.
  done_ = kAllSteps;
  return true;
}

}  // namespace kelo
