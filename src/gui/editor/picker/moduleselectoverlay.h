#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jEngineGUI;
struct moduleCatalogueEntry;

/** Lies over the editor while the player carries a module to its place. */
class moduleselectoverlay : public jpseudomodaldialog
{
public:
    moduleselectoverlay (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive);

    /** A new module. */
    void setupInsert (const moduleCatalogueEntry& entry);
    /** One that is in the shown view. */
    void setupMove (const moduleCatalogueEntry& entry, int index);
};
