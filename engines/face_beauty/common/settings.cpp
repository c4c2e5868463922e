/*
 * Asks the caller's AI-skin engine whether it is enabled; without an engine the answer is false.
 */
#include "engines/face_beauty/common/settings.h"

#include "engines/ai_skin/engine.h"

namespace kelo {

bool BeautySettings::hasAISkin() const {
  const AISkinUse engine(aiSkin);
  return engine && engine->isEnabled();
}

}  // namespace kelo
