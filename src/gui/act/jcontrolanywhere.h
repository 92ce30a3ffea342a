#pragma once

#include "gui/framework/skin/jcontrolpanel.h"

/** One control of a skin where there is no skin, such as on a page of a wizard. Its owner answers for it. */
class jControlAnywhere : public jControlPanel
{
public:
    using jControlPanel::jControlPanel;

    /** Makes the control from its element of a skin, as large as a skin would. */
    void load (const juce::String& element);

    /** Null for nobody. It must outlive the control. */
    void setTarget (genericlistener* newTarget) { target = newTarget; }

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override
    {
        if (target != nullptr)
            target->say (name, value1, value2, value3);
    }
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
                   const juce::var& value3 = {}) override
    {
        return target != nullptr ? target->ask (name, value1, value2, value3) : juce::var();
    }

private:
    genericlistener* target = nullptr;
};
