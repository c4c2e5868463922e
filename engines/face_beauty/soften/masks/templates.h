// What the soften knows of every face: where each of its effects belongs.
#pragma once

#include "face_model/face_template.h"

namespace kelo {

// The confidence of faces that they are laid over.
inline constexpr float kClearFace = 0.5f;

const FaceTemplate& skinTemplate();          // everything but the features
const FaceTemplate& coarseSkinTemplate();    // the same, with more room around them
const FaceTemplate& insideTemplate();        // the face without its edge
const FaceTemplate& wholeSkinTemplate();     // up to their edges, and to the face's own
const FaceTemplate& spotTemplate();          // the face's skin, the nose less
const FaceTemplate& blotchTemplate();        // the face's skin without the nose
const FaceTemplate& skinColorTemplate();     // everything but the features, lips above all
const FaceTemplate& neckTemplate();          // and the ears
const FaceTemplate& besideFaceTemplate();    // everything but the face and the shadow under its chin
const FaceTemplate& besideSkinTemplate();    // nor the neck
const FaceTemplate& headTemplate();          // the whole face, and its neck however it is turned
const FaceTemplate& hairTemplate();          // around the forehead
const FaceTemplate& wholeFaceTemplate();     // the whole face
const FaceTemplate& detailWeightTemplate();  // the face's skin
const FaceTemplate& skinQualityTemplate();   // forehead and cheeks
const FaceTemplate& blackHeadTemplate();     // the nose and what lies beside it

}  // namespace kelo
