// For processors that lack the detector: nobody is found, and only scripts tell of faces.
#include "standins/zapt/face_finder.h"

namespace kelo::zapt {

struct FaceFinder::Detector {};

FaceFinder::FaceFinder() = default;
FaceFinder::~FaceFinder() = default;
std::vector<FoundFace> FaceFinder::find(const ConstPlane&) { return {}; }

}  // namespace kelo::zapt
