#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** Which program this is, on its splash picture. */
class AboutModal : public jpseudomodaldialog
{
public:
    AboutModal (juce::Component* parent, const jSimpleArchive* archive)
        : jpseudomodaldialog (parent, nullptr, archive, "About Corvane")
    {
    }
};
