#pragma once

#include <functional>
#include <juce_core/juce_core.h>

class genericlistener;
class jcEngine;
class jpseudomodaldialog;
namespace juce
{
class Component;
}

/** What the browser of ACT profiles is opened for. */
struct ActBrowserRequest
{
    juce::Component* host = nullptr;
    jcEngine* engine = nullptr; ///< null where a control opens it
    genericlistener* listener = nullptr;
    juce::String folder;  ///< below the shared folder
    juce::String pattern; ///< a wildcard
    int routing = -1;     ///< "global_streaming_routing" while it is open; -1 leaves that alone
};

/** Opens the browser. The editor installs it; until then there is none, and the answer is null. */
using ActBrowserOpener = std::function<jpseudomodaldialog*(const ActBrowserRequest&)>;
void setActBrowserOpener (ActBrowserOpener opener);
jpseudomodaldialog* openActBrowser (const ActBrowserRequest& request);
