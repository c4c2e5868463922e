#include "standins/zapt/face_finder.h"

#include <dlib/image_processing.h>
#include <dlib/image_processing/frontal_face_detector.h>

namespace kelo::zapt {
namespace {

constexpr int kSmallSide = 640;
constexpr double kLeastScore = 0.3;  // below it, patterns in clothes pass for faces

// Both models are loaded once for all clients, which takes a second and 100 MB.
const dlib::frontal_face_detector& detectorModel() {
  static const dlib::frontal_face_detector model = dlib::get_frontal_face_detector();
  return model;
}

const dlib::shape_predictor& landmarkModel() {
  static const dlib::shape_predictor model = [] {
    dlib::shape_predictor loaded;
    dlib::deserialize("/usr/share/dlib/shape_predictor_68_face_landmarks.dat") >> loaded;
    return loaded;
  }();
  return model;
}

}  // namespace

struct FaceFinder::Detector {
  dlib::frontal_face_detector detect = detectorModel();  // a copy, since it keeps its last picture
  const dlib::shape_predictor& landmarks = landmarkModel();
};

FaceFinder::FaceFinder() : detector_(std::make_unique<Detector>()) {}
FaceFinder::~FaceFinder() = default;

std::vector<FoundFace> FaceFinder::find(const ConstPlane& luma) {
  dlib::array2d<uint8_t> picture(luma.height, luma.width);
  for (int y = 0; y < luma.height; ++y) std::copy_n(luma.row(y), luma.width, &picture[y][0]);
  // Doubled, a small picture shows smaller faces, and landmarks, which are whole numbers, to half a pixel.
  const bool isSmall = std::max(luma.width, luma.height) <= kSmallSide;
  if (isSmall) dlib::resize_image(2.0, picture);
  const float scale = isSmall ? 0.5f : 1;
  const auto place = [&](const dlib::point& pixel) {
    return PointF{static_cast<float>(pixel.x()) + 0.5f, static_cast<float>(pixel.y()) + 0.5f} * scale;
  };

  std::vector<dlib::rect_detection> detections;
  detector_->detect(picture, detections, kLeastScore);
  std::vector<FoundFace> faces;
  for (const dlib::rect_detection& detection : detections) {
    const PointF topLeft = place(detection.rect.tl_corner()), bottomRight = place(detection.rect.br_corner());
    FoundFace face = {{static_cast<int32_t>(topLeft.x), static_cast<int32_t>(topLeft.y),
                       static_cast<int32_t>(bottomRight.x) + 1, static_cast<int32_t>(bottomRight.y) + 1},
                      static_cast<float>(detection.detection_confidence),
                      {}};
    const dlib::full_object_detection shape = detector_->landmarks(picture, detection.rect);
    for (size_t i = 0; i < face.landmarks.size(); ++i) face.landmarks[i] = place(shape.part(i));
    faces.push_back(face);
  }
  return faces;
}

}  // namespace kelo::zapt
