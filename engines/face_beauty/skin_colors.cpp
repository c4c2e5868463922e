#include "engines/face_beauty/skin_colors.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/lab/measure.h"

namespace kelo {

Status SkinColors::measure(const BeautySettings& settings, const VImage& image, Faces faces, const PeopleSkin& skin) {
  clear();
  const bool inLab = settings.skinColors[0].iSkinColorMode == 1;
  const SkinScene scene = {image, faces, skin.segment(), skin.instances()};
  const Status status =
      inLab ? measureSkin(scene, settings.skinColors, lab_) : measureSkin(scene, settings.skinColors[0], hsv_);
  if (status.ok())
    measured_ = inLab ? kLab : kHsv;
  else
    beautyLog.failure(inLab ? "OSCHLAB_Preprocess" : "OSCH_Preprocess", status);
  return status == Cause::kNoMemory ? status : Status();
}

}  // namespace kelo
