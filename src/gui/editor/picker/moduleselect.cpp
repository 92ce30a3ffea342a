#include "gui/editor/picker/moduleselect.h"

#include "gui/editor/window/jenginegui.h"

moduleselect::moduleselect (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive, int, bool,
                            int)
    : jpseudomodaldialog (&editor, listener, archive, "Module select")
{
}

void moduleselect::setTarget (int, bool) {}
