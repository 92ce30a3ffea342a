/*
 * Draws the head row of a bank and turns its clicks and controls into requests. A click on the
 * free part of the row is sent through say() as if the "unfold" control had been used, so both
 * take the same path to the owner's unfoldLater. Deleting and exporting go to the list, and other
 * controls to the picker.
 */
#include "gui/editor/browser/bankstrip.h"

#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/bankwithpresetspanel.h"

namespace
{
// The search comes first: a read-only bank that is being searched gets the search skin, not the
// load-only one.
juce::String getSkin (const BrowserSetup& setup, const bankinfo& bank, bool isSearched)
{
    if (isSearched)
        return "bankstrip_searchfilter.xml";
    return setup.isLoadOnly() || !bank.writable ? "bankstrip_loadonly.xml" : "bankstrip.xml";
}
} // namespace

bankstrip::bankstrip (const BrowserSetup& s, bankwithpresetspanel& o, const bankinfo& b, bool searched, bool isUnfolded,
                      int width)
    : BrowserStrip (s, o, getSkin (s, b, searched), "bankname", width), bank (b), isSearched (searched)
{
    showName (bank.getShownName());
    setUnfolded (isUnfolded);
}

// Repaints only on a change, because makeRows calls this each time the head is in view.
void bankstrip::setCurrent (bool shouldBeMarked)
{
    if (std::exchange (isCurrent, shouldBeMarked) != shouldBeMarked)
        repaint();
}

void bankstrip::say (const juce::String& name, const juce::var& control, const juce::var& value, const juce::var&)
{
    if (name != "jControl")
        return;
    cancelRename();
    if (control == juce::var ("unfold"))
    {
        // The arrow turns at once; the presets follow when the owner's posted message arrives.
        setUnfolded ((int) value != 0);
        owner.unfoldLater ((int) value != 0);
    }
    else if (control == juce::var ("delete"))
        owner.getList().deleteBank (bank.getId());
    else if (control == juce::var ("export_bank"))
        owner.getList().exportBank (bank.getId());
    else
        tellPicker (control.toString(), bank.getId());
}

void bankstrip::nameWritten (const juce::String& name)
{
    auto& store = jPresetManager::getInstance();
    if (!store.findBank (bank.getId()) || !store.renameBank (bank, name)) // it may have been deleted meanwhile
        return;
    // The member bank is const and keeps the old name, so the new one is read from the store.
    if (const auto renamed = store.findBank (bank.getId()))
        showName (renamed->getShownName());
    owner.nameWritten(); // its tip names the bank
}

void bankstrip::mouseUp (const juce::MouseEvent& event)
{
    // The second click of a double click is left out, or it would undo the first. An unfolded bank
    // has the value 1 and sends 0; a folded one sends 1.
    if (event.eventComponent == this && event.getNumberOfClicks() == 1 && event.mouseWasClicked() &&
        event.mods.isLeftButtonDown() && !isPressForName && !isSearched)
        say ("jControl", "unfold", (int) getValue ("unfold") != 1, {});
}

void bankstrip::paintOverBackground (juce::Graphics& g)
{
    g.setColour (browsercolours::bank);
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 2.0f);
    if (isHovered() && !isSearched)
        paintHover (g);
    if (isCurrent)
    {
        // The diameter is rounded down to whole pixels: a strip 300 wide and 30 high gets a dot of
        // 4 pixels, centred at 23.1, 15.9.
        const auto width = (float) getWidth(), diameter = std::floor (0.015f * width);
        g.setColour (findColour (juce::Label::textColourId));
        g.fillEllipse (juce::Rectangle (diameter, diameter)
                           .withCentre ({ 0.077f * width, 0.5f * (float) getHeight() + 0.03f * (float) getHeight() }));
    }
}
