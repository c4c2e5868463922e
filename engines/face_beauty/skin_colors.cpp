/*
 * Measures an image's skin colours with either the Lab or the HSV engine, as the settings choose,
 * and remembers which of the two results holds, so that only that engine's accessor returns one.
 */
#include "engines/face_beauty/skin_colors.h"

#include "engines/face_beauty/common/beauty_log.h"
#include "engines/skin_color/common/interface.h"
#include "engines/skin_color/hsv/measure.h"
#include "engines/skin_color/lab/measure.h"
#include "imagelib/base/call_timer.h"
#include "imagelib/base/optional_step.h"

namespace kelo {

Status SkinColors::measure(const BeautySettings& settings, const VImage& image, Faces faces, Faces bystanders,
                           const PeopleMasks& people) {
  // Dropped before the work starts, so that after a failure both accessors return null instead of
  // the last image's colours.
  clear();
  const bool inLab = settings.skinColorInLab();
  const SkinScene scene = {
      .image = image, .faces = faces, .skin = people.mask(), .people = people.instances(), .bystanders = bystanders};
  const EngineLog& log = inLab ? beautyLog : imageLog;
  const char* function = inLab ? "OSCHLAB_Preprocess" : "OSCH_Preprocess";
  logStart(log, function, scene, inLab ? "inValid" : "= null");
  const CallTimer timer(log, function);
  const Status status =
      inLab ? measureSkin(scene, settings.skinColors, lab_) : measureSkin(scene, settings.skinColors[0], hsv_);
  if (status.ok())
    measured_ = inLab ? kLab : kHsv;
  else
    log.failure(function, status);
  timer.end(resultOf(status));
  return unlessForMemory(status);
}

}  // namespace kelo
