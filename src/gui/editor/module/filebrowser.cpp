#include "gui/editor/module/filebrowser.h"

void FileBrowser::browse (juce::Component*, const juce::String&, const juce::String&, const juce::String&, bool,
                          const juce::File&, std::function<void (const juce::String&)>)
{
}
