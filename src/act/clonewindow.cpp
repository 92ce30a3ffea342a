#include "act/clonewindow.h"

namespace
{
std::unique_ptr<clonewindow> currentWindow;
}

void setCloneWindow (std::unique_ptr<clonewindow> window) { currentWindow = std::move (window); }
clonewindow* getCloneWindow() { return currentWindow.get(); }
