#include "gui/editor/title/tempocontroller.h"

jTitleGUI::StandaloneTempoController::StandaloneTempoController (genericlistener&, const jSimpleArchive*) {}
