#include "act/circuitwizardcallback.h"

circuitwizardcallback::~circuitwizardcallback() { delete currentPage.getComponent(); }

bool circuitwizardcallback::openWizard()
{
    if (currentPage != nullptr)
        return false;
    wizardBegins();
    return openWizardPage ("start");
}

bool circuitwizardcallback::openWizardPage (const juce::String& name)
{
    // The page that asks for the next one is still there, and deletes itself.
    auto* const window = getCloneWindow();
    currentPage = window != nullptr ? window->openWizardPage (name, circuit, adaptor) : nullptr;
    if (currentPage == nullptr)
        wizardEnded();
    return currentPage != nullptr;
}
