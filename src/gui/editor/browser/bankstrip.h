#pragma once

#include "gui/editor/browser/browserstrip.h"

/** The head of a bank: a click unfolds or folds it. */
class bankstrip : public BrowserStrip
{
public:
    /** While the list is searched it shows nothing but the name. */
    bankstrip (const BrowserSetup& setup, bankwithpresetspanel& owner, const bankinfo& bank, bool isSearched,
               bool isUnfolded, int width);

    /** Marks the bank of what plays. */
    void setCurrent (bool shouldBeMarked);
    void setUnfolded (bool shouldBeUnfolded) { turnArrow (shouldBeUnfolded); }

    void say (const juce::String& name, const juce::var& control, const juce::var& value, const juce::var&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void paintOverBackground (juce::Graphics&) override;

private:
    bool isNameWritable() const override { return bank.writable && !isSearched && !setup.isLoadOnly(); }
    bool isForName (juce::Point<int> place) const override { return isOnName (place); } // the rest of it folds
    void nameWritten (const juce::String& name) override;
    void doubleClicked() override {} // its first click has done it

    const bankinfo bank;
    const bool isSearched;
    bool isCurrent = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (bankstrip)
};
