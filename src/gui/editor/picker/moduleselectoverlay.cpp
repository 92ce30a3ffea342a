#include "gui/editor/picker/moduleselectoverlay.h"

#include "gui/editor/window/jenginegui.h"

moduleselectoverlay::moduleselectoverlay (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive)
    : jpseudomodaldialog (&editor, listener, archive, {})
{
}

void moduleselectoverlay::setupInsert (const moduleCatalogueEntry&) {}
void moduleselectoverlay::setupMove (const moduleCatalogueEntry&, int) {}
