// Lets a test make the network runtime fail or take its time.
#pragma once

#include "kelo/api.h"

// From now on the named function, like "zorpSessionRun", fails after so many calls; null: none does.
KELO_EXPORT void failZorpAt(const char* function, int after = 0);
// From now on it takes so long.
KELO_EXPORT void delayZorpAt(const char* function, int milliseconds);
// What zorpGetVersion says.
KELO_EXPORT void setZorpVersion(const char* version);
// Networks and tensors that nobody has destroyed yet.
KELO_EXPORT int livingZorpObjects();
