#pragma once

#include "engines/skin_soften/common/soften_frame.h"
