#pragma once

#include "gui/framework/skin/jcontrolpanel.h"

#include <array>

class jcEngine;
class jControlComboBoxText;
class jControlDecal;
class jpseudomodaldialog;

/** What happens to the sound before the first module or behind the last one: levels, tone, and the profiles that make
    an instrument or a preset sound like another one. The skin decides which of it is there.

    It has three faces. The input mixer shows the tuner, too, which listens as long as the panel is open. The instrument
    modeler turns the player's instrument into one of the library. The output mixer works on the whole preset. */
class mixerio_panel : public jControlPanel
{
public:
    /** The ACT browser opens over the parent. Both outlive the panel. */
    mixerio_panel (juce::Component* parent, jcEngine& engine, bool isInput, bool isInstrumentModeler);
    ~mixerio_panel() override;

    // genericlistener: the controls of the skin, and the ACT browser
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
                   const juce::var& value3 = {}) override;

private:
    struct messages;

    jcEngine& findEngine (const juce::String& name) const;
    void tell (const juce::String& name, const juce::var& value);
    bool isOn (const juce::String& name) const;
    juce::String getText (const juce::String& mapName) const;

    // The recorded profiles
    bool isPickupProfileQuickEnabled() const { return isOn ("pickupprofilenowquickenabled"); }
    bool isProfileQuickEnabled() const { return isOn ("profilenowquickenabled"); }
    void refreshProfileList();
    void loadProfile (const juce::String& name);
    void saveProfile (const juce::String& typed);
    juce::String getChosenProfile() const;
    void deleteProfile();
    void openInputProfileBrowser();
    void openOutputProfileBrowser();
    void openBrowser (const juce::String& folder, int routing);

    // The instrument modeler
    void listTargets();
    void refreshInstrumentModeler();
    void showTarget();
    void listConfigurations (const jSimpleArchive* files);
    void updateApplyButton();
    void setInstrumentPlaceholders();
    void applyInstrumentModeler();
    std::array<juce::String, 3> getInstruments() const
    {
        return { sourceInstrument, targetInstrument, targetConfiguration };
    }
    juce::String getTargetFolder() const;

    jControlComboBoxText* findList (const juce::String& mapName) const;
    static void selectComboItem (jControlComboBoxText& list, const juce::String& text);

    juce::Component* const parent;
    jcEngine& engine;
    const bool isInput, isInstrumentModeler;
    jControlDecal* targetDecal = nullptr; ///< the skin need not have them
    jControl* applyControl = nullptr;
    int routingBefore = 0;
    juce::String sourceInstrument, targetInstrument, targetConfiguration;
    std::array<juce::String, 3> instrumentsBefore;
    SafePointer<jpseudomodaldialog> browser;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (mixerio_panel)
};
