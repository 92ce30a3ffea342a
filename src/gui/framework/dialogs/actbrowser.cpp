/*
 * Holds one opener for the whole program: a later one replaces it, and an empty one removes it.
 */
#include "gui/framework/dialogs/actbrowser.h"

namespace
{
ActBrowserOpener installedOpener;
}

void setActBrowserOpener (ActBrowserOpener opener) { installedOpener = std::move (opener); }

jpseudomodaldialog* openActBrowser (const ActBrowserRequest& request)
{
    return installedOpener ? installedOpener (request) : nullptr;
}
