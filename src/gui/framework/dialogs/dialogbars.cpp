/*
 * Makes the title strip and the button row of a dialog. The strip notes the window's position when
 * the mouse goes down and moves the window from there. The row makes a button for each choice that
 * has a label and passes a click on to the owner's choose, so the owner must be there as long as
 * the buttons can be clicked.
 */
#include "gui/framework/dialogs/dialogbars.h"

#include "gui/framework/control/guiscale.h"
#include "gui/framework/lookandfeel/lookandfeel.h"

jpseudomodaldialogtitlebar::jpseudomodaldialogtitlebar (const juce::String& titleToShow, bool shouldMoveWindow)
    : title (titleToShow), movesWindow (shouldMoveWindow)
{
}

void jpseudomodaldialogtitlebar::setTitle (const juce::String& newTitle)
{
    title = newTitle;
    repaint();
}

void jpseudomodaldialogtitlebar::mouseDown (const juce::MouseEvent&)
{
    windowStart = getTopLevelComponent()->getPosition();
}

void jpseudomodaldialogtitlebar::mouseDrag (const juce::MouseEvent& event)
{
    // Measured on the screen, because the strip moves along with the window. A window at (100,
    // 100) whose mouse goes from (110, 105) to (130, 105) lands at (120, 100).
    if (movesWindow)
        getTopLevelComponent()->setTopLeftPosition (windowStart + event.getScreenPosition() -
                                                    event.getMouseDownScreenPosition());
}

void jpseudomodaldialogtitlebar::paint (juce::Graphics& g)
{
    g.setFont (juce::Font (14.0f * (float) getGuiScaling (this), juce::Font::bold));
    g.setColour (findColour (lookAndFeelCorvane::accentColourId));
    g.drawFittedText (title, getLocalBounds(), juce::Justification::centred, 1, 1.0f);
}

DialogButtonBar::DialogButtonBar (jpseudomodaldialog& owner, const jpseudomodaldialog::Buttons& choices)
{
    const auto hasLabel = [] (const auto& choice) { return choice.label.isNotEmpty(); };
    // Choices without a label don't count, as they get no button.
    const bool isOnlyOne = std::count_if (choices.begin(), choices.end(), hasLabel) < 2;
    for (const auto& choice : choices)
        if (hasLabel (choice))
        {
            auto& button = *buttons.emplace_back (std::make_unique<juce::TextButton> (choice.label));
            button.setMouseCursor (juce::MouseCursor::PointingHandCursor);
            button.setWantsKeyboardFocus (false); // or a key would press it
            // The handler keeps its own copy of the choice, since the list may be gone by the time
            // of the click.
            button.onClick = [&owner, choice, isOnlyOne]
            {
                const auto chosen = choice; // the button may be gone before the listener has heard all of it
                owner.choose (chosen, isOnlyOne);
            };
            addAndMakeVisible (button);
        }
}

void DialogButtonBar::resized()
{
    // Without buttons the slot below would be a division by zero.
    if (buttons.empty())
        return;
    // At a width of 400 the margins take 60 on each side. Two buttons then share 280 in slots of
    // 140, and each loses 14 on both sides, which leaves 112.
    auto area = getLocalBounds().reduced (juce::roundToInt (0.15 * getWidth()), (int) (getHeight() * 0.2));
    const int slot = area.getWidth() / (int) buttons.size();
    for (auto& button : buttons)
        button->setBounds (area.removeFromLeft (slot).reduced ((int) (slot * 0.1), 0));
}
