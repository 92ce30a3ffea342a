#pragma once

#include <memory>

/** Frees a plug-in, with what belongs to it, once nobody uses it any more. Any thread.

    That is done on the message thread, after its window has closed, and in a later round of the message loop: events of
    the window may still wait in the present one, and would look for their plug-in. In any case it is done before the
    program ends or a host unloads us, which some plug-ins wouldn't survive. */
void freeSoon (std::shared_ptr<void> thing);
