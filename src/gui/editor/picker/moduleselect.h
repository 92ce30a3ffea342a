#pragma once

#include "gui/editor/picker/moduleunit.h"
#include "gui/editor/views/colouredcomponent.h"
#include "gui/editor/views/touchscreenviewport.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

class jEngineGUI;

/** The installed modules, for the player to choose one. What is alike stands together. */
class moduleselect : public jpseudomodaldialog, public moduleunitcallback
{
public:
    /** The listener hears "Insert UUID", "Select a module" or "Replace module". The buttons above the list lead to a
       kind of module. A view kind of -1 shows every module, with a button for each category. */
    moduleselect (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive, int viewKind,
                  bool insertsAtOnce, int indexToReplace);

    /** For the next time that it is shown; -1 replaces nothing. */
    void setTarget (int indexToReplace, bool insertsAtOnce);

private:
    void buildList (const jSimpleArchive& archive, int width);
    void buildHeader (int width, int height, const juce::StringArray& names,
                      const std::function<void (const juce::String&)>& choose);
    void showKind (const juce::String& kind);
    void showCategory (const juce::StringArray& names);
    void moduleChosen (const juce::String& name) override;

    const int viewKind;
    bool insertsAtOnce;
    int indexToReplace;

    std::vector<std::unique_ptr<moduleunit>> units; ///< by kind, then by name
    ColouredComponent header, list{ juce::Colours::black };
    std::vector<std::unique_ptr<juce::TextButton>> choices;
    touchScreenViewport view{ "Modules", false, true };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (moduleselect)
};
