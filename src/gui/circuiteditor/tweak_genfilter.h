#pragma once

#include "gui/circuiteditor/componentdialog.h"

class jControlHSlider;

/** Tunes a filter of a circuit while it plays. The circuit keeps the filter as five parameters that begin with the name
    of the component. */
class tweak_genfilter : public ComponentDialog, private genericlistener
{
public:
    /** A filter of first order has a fixed Q. */
    tweak_genfilter (const ComponentPlace& place, int filterOrder);

private:
    void refreshControls();
    void showCaption (size_t index);
    juce::String getParameterName (const juce::String& suffix) const { return component.name + "-" + suffix; }

    /** What the sliders say, and the popups that the dialog opens. */
    void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override;

    const int order;
    juce::ComboBox* typeList;
    struct ValueSlider
    {
        juce::Label* caption;
        jControlHSlider* slider;
    };
    std::vector<ValueSlider> values;
};

/** Takes a code ("lp") or a display name, in any case. */
juce::String getFilterTypeDisplayName (const juce::String& codeOrName);

/** The display names of the filters that a component can be, in the order of the list. */
juce::StringArray getFilterTypesForOrder (int order, bool withSecondVersions);
