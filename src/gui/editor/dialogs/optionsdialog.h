#pragma once

#include "gui/editor/dialogs/optionticks.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** What the preferences show. They change nothing before they are stored. */
class optionsdialog : public juce::Component
{
public:
    /** The listener hears "audioMidiSettings". */
    explicit optionsdialog (genericlistener* listener);

    /** Tells the player when that fails, and when a change has to wait for the next start. */
    void store();

private:
    template <typename Part>
    Part& add (std::unique_ptr<Part> part, juce::Rectangle<int> place);
    void addFrame (const juce::String& title, int y, int height);
    juce::TextButton& addButton (const juce::String& text, juce::Rectangle<int> place, std::function<void()> onClick);
    void addDevices (genericlistener* listener);
    void addScales (int y);
    void addFolders (int y);
    static void announceScale (double scale);

    const double scaleBefore;
    std::vector<std::unique_ptr<juce::Component>> parts;
    std::vector<std::pair<juce::TextButton*, double>> scales;
    juce::ToggleButton* splash = nullptr;
    std::unique_ptr<OptionTicks> options;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (optionsdialog)
};

/** The player's preferences. They are kept when it closes, whoever closes it. */
class OptionsDialogViewport : public jpseudomodaldialog
{
public:
    /** The listener hears "audioMidiSettings". */
    OptionsDialogViewport (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive);
    ~OptionsDialogViewport() override;

private:
    optionsdialog content;
    juce::Viewport view;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (OptionsDialogViewport)
};

/** Those that a tablet has. */
class optionsdialog_tablet : public jpseudomodaldialog
{
public:
    optionsdialog_tablet (juce::Component* parent, const jSimpleArchive* archive);
    ~optionsdialog_tablet() override;

private:
    juce::GroupComponent frame{ {}, "Preferences" };
    OptionTicks options{ *this, { 24, 33, 352, 24 }, { "bQualityModeIgnoreSR", "bIRnormalization" } };

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (optionsdialog_tablet)
};
