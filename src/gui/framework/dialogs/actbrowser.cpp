#include "gui/framework/dialogs/actbrowser.h"

namespace
{
actbrowseropener installedOpener;
}

void setActBrowserOpener (actbrowseropener opener) { installedOpener = std::move (opener); }

jpseudomodaldialog* openActBrowser (const actbrowserrequest& request)
{
    return installedOpener ? installedOpener (request) : nullptr;
}
