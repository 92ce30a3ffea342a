#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** All plug-ins that the scanner has found, in a table where the player hides those that he doesn't want in menus. The
    choice is kept when it closes, whoever closes it. */
class editDoNotUseList : public jpseudomodaldialog
{
public:
    editDoNotUseList (juce::Component* parent, const jSimpleArchive* archive);
    ~editDoNotUseList() override;

private:
    class table;
    const std::unique_ptr<table> content;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (editDoNotUseList)
};

/** Opens it. It belongs to the parent. */
jpseudomodaldialog& showDoNotUseListEditor (juce::Component* parent, const jSimpleArchive* archive);
