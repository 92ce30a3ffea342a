/*
 * Owns the one current clone window; setting another deletes the one before.
 */
#include "act/clonewindow.h"

namespace
{
std::unique_ptr<CloneWindow> currentWindow;
}

void setCloneWindow (std::unique_ptr<CloneWindow> window) { currentWindow = std::move (window); }
CloneWindow* getCloneWindow() { return currentWindow.get(); }
