#pragma once

#include "act/clonewindow.h"

/** Leads through the pages of the cloning wizard: each page names the one that follows it. */
class circuitwizardcallback
{
public:
    explicit circuitwizardcallback (CloneCircuit& owner) : circuit (owner) {}
    virtual ~circuitwizardcallback();

    /** False when a wizard is open already, or there is no window for one. */
    bool openWizard();

protected:
    virtual void wizardBegins() {}
    /** The last page has gone. */
    virtual void wizardEnded() {}

private:
    class genericlistenerAdaptor : public genericlistener
    {
    public:
        explicit genericlistenerAdaptor (circuitwizardcallback& callback) : wizard (callback) {}
        void say (const juce::String&, const juce::var& page, const juce::var&, const juce::var&) override
        {
            wizard.openWizardPage (page.toString());
        }

    private:
        circuitwizardcallback& wizard;
    };

    bool openWizardPage (const juce::String& name);

    CloneCircuit& circuit;
    genericlistenerAdaptor adaptor{ *this };
    juce::Component::SafePointer<juce::Component> currentPage;
};
