#include "gui/framework/skin/controlfactory.h"

controlelements getKnobElements() { return {}; }
