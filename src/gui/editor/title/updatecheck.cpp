#include "gui/editor/title/updatecheck.h"

void checkForUpdate (jEngineGUI&) {}
