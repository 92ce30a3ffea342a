#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jEngineGUI;

/** The installed modules, for the player to choose one. */
class moduleselect : public jpseudomodaldialog
{
public:
    /** The listener hears "Insert UUID", "Select a module" or "Replace module". */
    moduleselect (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive, int viewKind,
                  bool insertsAtOnce, int indexToReplace);

    /** For the next time that it is shown; -1 replaces nothing. */
    void setTarget (int indexToReplace, bool insertsAtOnce);
};
