// Stores what was found in a frame, and takes stored results in place of looking for them.
#include <string>

#include "fenx/base/debug_dumps.h"
#include "fenx/base/debugger.h"
#include "fenx/base/log.h"
#include "fenx/vision/result_document.h"
#include "fenx/vision/vision_stage.h"

namespace kelo {
namespace {

// Members is a ResultWriter or a ResultReader.

template <class Members>
void exchangeBoxes(Members& members, const char* numberKey, const char* boxesKey, BoxList& list) {
  members.count(numberKey, list.count, kMaxFaces);
  if (list.count > 0) members.list(boxesKey, &list.boxes[0].left, 4 * list.count);
}

template <class Members>
void exchangeFace(Members& members, FaceEntry& face, FaceAttributes& attributes) {
  if (members.has("faceID", true)) members.value(FIELD(face, faceID));
  members.list("faceRect", &face.faceRect.left, 4);
  members.value(FIELD(face, roll));
  members.value(FIELD(face, yaw));
  members.value(FIELD(face, pitch));
  members.value(FIELD(face, score));
  members.value(FIELD(face, maskFlag));
  if (members.has("maskRect", true)) members.list("maskRect", &face.maskRect.left, 4);
  members.count(FIELD(face, keyPointNum), kMaxKeyPoints);
  members.list("keyPoints", &face.keyPoints->x, 2 * face.keyPointNum);
  members.list("keyPointsScore", face.keyPointsScore, face.keyPointNum);
  members.count(FIELD(face, keyPointConfsNum), kMaxKeyPointConfs);
  members.list("keyPointConfs", face.keyPointConfs, face.keyPointConfsNum);
  members.list("keyPoses", face.keyPoses.data(), 3);
  members.count(FIELD(face, keyPartNum), static_cast<int32_t>(face.keyPartType.size()));
  members.list("keyPartType", face.keyPartType.data(), face.keyPartNum);
  members.list("keyPartPointNum", face.keyPartPointNum.data(), face.keyPartNum);
  members.value(FIELD(attributes, gender));
  members.value(FIELD(attributes, genderScore));
  members.value(FIELD(attributes, age));
  members.value(FIELD(attributes, ageScore));
  members.value(FIELD(attributes, statue));
}

template <class Members>
void exchangeEyes(Members members, EyeRegions& eyes) {
  members.value(FIELD(eyes, faceID));
  members.count(FIELD(eyes, labelNum), static_cast<int32_t>(eyes.label.size()));
  members.list("label", eyes.label.data(), eyes.labelNum);
  members.count(FIELD(eyes, pointNum), static_cast<int32_t>(eyes.points.size()));
  members.list("points", &eyes.points[0].x, 2 * eyes.pointNum);
  members.count(FIELD(eyes, confidenceNum), static_cast<int32_t>(eyes.confidences.size()));
  members.list("confidences", eyes.confidences.data(), eyes.confidenceNum);
}

template <class Members>
void exchangeLips(Members members, int face, FaceLips& lips, FenxImage& image) {
  members.list("box", &lips.box.left, 4);
  members.image("fenx_lip_seg_" + std::to_string(face), image);
  lips.image = *image;
  lips.status = image->data[0] ? 0 : -1;
}

template <class Members>
void exchange(Members document, FenxContext& context, BoxList& heads, BoxList& bodies) {
  FenxFaceInfo& faces = context.detected;
  Members infos = document.object("faceInfos");
  infos.count(FIELD(faces, faceNum), kMaxFaces);
  infos.value(FIELD(faces, orientation));
  infos.count(FIELD(faces, silkwormGlassNum), faces.faceNum);
  exchangeBoxes(infos, "headNum", "headBoxs", heads);
  exchangeBoxes(infos, "bodyNum", "bodyBoxs", bodies);
  for (int i = 0; i < faces.faceNum; ++i) {
    Members face = infos.object("face" + std::to_string(i));
    exchangeFace(face, faces.faces[i], faces.attributes[i]);
    if (i < faces.silkwormGlassNum) {
      exchangeEyes(face.object("silkworm"), faces.silkworm[i]);
      exchangeEyes(face.object("glass"), faces.glass[i]);
    }
    if (face.has("lipSeg", faces.lips[i].status == 0))
      exchangeLips(face.object("lipSeg"), i, faces.lips[i], context.lipImages[i]);
  }

  context.mattingValid = document.has("mattingBox", context.mattingValid);
  if (context.mattingValid) {
    document.list("mattingBox", &context.mattingBox.left, 4);
    document.count("mattingObjNum", context.mattingObjNum, kMaxFaces);
    if (context.mattingObjNum > 0) document.list("mattingObj", &context.mattingObj[0].left, 4 * context.mattingObjNum);
  }
  for (int type = 0; type < kSegTypes; ++type) {
    const std::string name = segTypeName(type);
    document.object("seg_" + name).image("fenx_seg_" + name, context.segImages[type]);
  }
}

}  // namespace

void VisionStage::dumpZAPTParam() {
  if (!mDumpEnable) return;
  oqe::JsonWriter writer;
  exchange(ResultWriter(JsonRecord(writer)), mContext, mHeads, mBodies);
  const std::string path = oqe::DefaultEx::getDebugger()->dumpJsonFile(kDumpKey, "fenx_zapt_res", writer);
  FENX_LOG(Debug, "dumpZAPTParam %s", path.c_str());
}

bool VisionStage::loadZaptResult(const std::string& path) {
  ResultReader::Source source = {{}, path.substr(0, path.rfind('/') + 1), &mContext.allocator};
  oqe::JsonNode* root = source.json.load(path.c_str());
  if (!root) {
    FENX_LOG(Error, "JsonReader failed! json file: %s", path.c_str());
    return false;
  }
  if (!source.json.getNode(root, "faceInfos")) {
    FENX_LOG(Error, "Cannot find faceInfos in file %s", path.c_str());
    return false;
  }
  forgetResults();
  try {
    exchange(ResultReader(source, root, path), mContext, mHeads, mBodies);
  } catch (const DamagedResults& damage) {
    FENX_LOG(Error, "%s", damage.what());
    forgetResults();
    return false;
  }
  // A face without an identifier goes by its place.
  for (int i = 0; i < mContext.detected.faceNum; ++i)
    if (mContext.detected.faces[i].faceID == kNoFace) mContext.detected.faces[i].faceID = i;
  mContext.visionState = kVisionDetection | kVisionOutline | kVisionAttributes | kVisionTracking | kVisionSegmentation;
  if (mContext.mattingValid) mContext.visionState |= kVisionMatting;
  return true;
}

}  // namespace kelo
