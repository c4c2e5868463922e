#include "engines/face_beauty/skin_colors.h"

#include "engines/face_beauty/common/feature.h"
#include "engines/skin_color/hsv/preprocess.h"
#include "engines/skin_color/lab/preprocess.h"

namespace kelo {

void SkinColors::measure(const BeautySettings& settings, const VImage& image, Faces faces, const SkinMasks& masks) {
  clear();
  const bool inLab = settings.skinColors[0].iSkinColorMode == 1;
  Status status;
  if (inLab) {
    lab_.pParam = settings.skinColors.data();
    lab_.pConsistencyParam = &settings.skinConsistency;
    status = preprocessSkin(lab_, image, faces, masks.segment(), masks.instances());
  } else {
    hsv_.pParam = settings.skinColors.data();
    hsv_.pConsistencyParam = &settings.skinConsistency;
    status = preprocessSkin(hsv_, image, faces, masks.segment());
  }
  if (status.ok())
    measured_ = inLab ? kLab : kHsv;
  else
    beautyLog.failure(inLab ? "OSCHLAB_Preprocess" : "OSCH_Preprocess", status);
}

}  // namespace kelo
