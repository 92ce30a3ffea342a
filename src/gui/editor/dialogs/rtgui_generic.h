#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** What a circuit has to tell while it works for a long time. It asks its listener ("RTGUI", its id, what) for all that
    it shows, and says ("RTGUI", its id, the result, "async" when the circuit closed it). */
class rtgui_generic : public jpseudomodaldialog
{
public:
    /** A command message that makes it ask again. */
    static constexpr int refreshCommand = 10;

    rtgui_generic (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive,
                   const juce::String& id, const juce::String& button1, const juce::String& button2,
                   const juce::String& button3);

    void paint (juce::Graphics&) override;
    void handleCommandMessage (int commandId) override;
    void beforeAsyncClose() override { isClosedByCircuit = true; }
    void beforeClose (const juce::String& result, const juce::var& value1, const juce::var&, const juce::var&) override;

private:
    juce::var askFor (const juce::String& what);
    void refresh();
    void layOut();
    void paintProgress (juce::Graphics&) const;
    int scaled (int plain) const { return (int) (plain * scale); }

    const juce::String id;
    genericlistener* const teller; ///< the dialog's own listener would hear results that are no messages
    const jSimpleArchive* const pictures;
    const double scale;

    juce::String text, pictureName;
    juce::Image picture;
    struct Progress
    {
        juce::String header, unit; ///< without a header there is no bar
        double value = 0, from = 0, to = 1;
    };
    Progress shownProgress;
    bool isClosedByCircuit = false;

    juce::TextLayout layout;
    juce::Rectangle<int> textArea, headerArea, barArea;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (rtgui_generic)
};
