#include "gui/framework/skin/controlfactory.h"

controlelements getDisplayElements() { return {}; }
