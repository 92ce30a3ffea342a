#include "gui/framework/skin/controlfactory.h"

controlelements getFieldElements() { return {}; }
