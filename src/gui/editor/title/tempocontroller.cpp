/*
 * Shows the tempo as a number that can be dragged, turned with the wheel or typed, and works it
 * out from taps. All four ways end in the slider's setValue with a synchronous notification, from
 * which onValueChange rewrites the label and tells the listener. The other way round, a timer asks
 * the listener five times a second and sets the slider without notification, so that an answer
 * isn't sent back as a change.
 */
#include "gui/editor/title/tempocontroller.h"

#include "gui/framework/control/numberfield.h"
#include "storage/simplearchive.h"

/** Drags up and down by whole beats, with shift by tenths, as the wheel does. A double click opens it for typing. */
class jTitleGUI::StandaloneTempoController::TempoSlider : public juce::Slider
{
public:
    TempoSlider() : Slider (LinearBarVertical, NoTextBox)
    {
        // The slider holds every value it is given within these limits, so typing and tapping need
        // no check of their own.
        setRange (40.0, 240.0, 0.01);
        setTooltip ("Double click to manually enter tempo");
        setMouseCursor (juce::MouseCursor::UpDownResizeCursor);
        setColour (textBoxOutlineColourId, juce::Colours::transparentBlack);
        setColour (trackColourId, juce::Colours::transparentBlack);

        label.setFont (12.0f); // the look enlarges it
        label.setColour (juce::Label::textColourId, juce::Colours::white);
        label.setJustificationType (juce::Justification::centred);
        label.setBorderSize ({});
        label.setInterceptsMouseClicks (false, true); // the slider's, but for the text field
        label.onEditorShow = [this]
        {
            // The label has created its editor by the time it calls this, so the pointer is valid
            // here.
            auto& editor = *label.getCurrentTextEditor();
            editor.setJustification (juce::Justification::centred);
            editor.setInputRestrictions (6);
        };
        label.onTextChange = [this]
        {
            if (const auto typed = readNumberField (label.getText(), juce::String (getValue(), 2)))
                setValue (*typed, juce::sendNotificationSync);
            // This is needed even after setValue, which notifies only of a change: if 300 is typed
            // at 240, the value stays 240 and the label must go back to 240.00.
            showValue();
        };
        addAndMakeVisible (label);
        setValue (120.0, juce::dontSendNotification);
        showValue();
    }

    // While this is true the timer leaves the value alone; otherwise it would pull the number away
    // from the hand.
    bool isInUse() const { return isMouseButtonDown() || label.isBeingEdited(); }
    void showValue() { label.setText (juce::String (getValue(), 2), juce::dontSendNotification); }

    void resized() override
    {
        Slider::resized();
        label.setBounds (getLocalBounds());
    }
    void mouseDown (const juce::MouseEvent& event) override { lastStep = event.getPosition(); }
    void mouseDrag (const juce::MouseEvent& event) override
    {
        constexpr int pixelsPerStep = 4;
        // The division drops the remainder, but lastStep moves by whole steps only, so slow drags
        // add up. From y = 100 to 90 makes 2 steps and leaves lastStep at 92; going on to 88 makes
        // the third.
        const int steps = (lastStep.y - event.y) / pixelsPerStep;
        lastStep.y -= steps * pixelsPerStep;
        turn (steps, event.mods);
    }
    // The base class is kept out of the whole drag, as it never saw the button go down.
    void mouseUp (const juce::MouseEvent&) override {}
    void mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel) override
    {
        // Only the direction counts, not the distance; a purely horizontal turn gives 0 steps.
        turn ((wheel.deltaY > 0) - (wheel.deltaY < 0), event.mods);
    }
    void mouseDoubleClick (const juce::MouseEvent&) override { label.showEditor(); }

private:
    void turn (int steps, juce::ModifierKeys keys)
    {
        const double step = keys.isShiftDown() ? 0.1 : 1.0;
        // The value first goes to the nearest whole step: 120.37 and one step up give 121, or
        // 120.5 with shift. Without the test for 0, the smallest drag would round a typed 120.37
        // to 120.
        if (steps != 0)
            setValue (step * (std::round (getValue() / step) + steps), juce::sendNotificationSync);
    }

    juce::Point<int> lastStep; ///< where the hand was
    juce::Label label;
};

class jTitleGUI::StandaloneTempoController::TempoButton : public juce::TextButton
{
public:
    explicit TempoButton (double scaleToUse) : TextButton ("TAP"), scale ((float) scaleToUse)
    {
        setMouseCursor (juce::MouseCursor::PointingHandCursor);
        setTooltip ("Tap to calculate tempo");
    }

    void paintButton (juce::Graphics& g, bool isHighlighted, bool isDown) override
    {
        g.setColour (juce::Colours::white.withAlpha (isHighlighted || isDown ? 0.9f : 0.7f));
        g.drawRoundedRectangle (getLocalBounds().toFloat().reduced (isDown ? 1.5f * scale : scale), 2.0f * scale,
                                scale);
        g.setFont (isDown ? 9.5f * scale : 10.0f * scale);
        g.drawText (getButtonText(), getLocalBounds(), juce::Justification::centred, false);
    }

private:
    const float scale;
};

// The controller
jTitleGUI::StandaloneTempoController::StandaloneTempoController (genericlistener& toTell, const jSimpleArchive* archive)
    : listener (toTell), scale (archive != nullptr ? archive->getScale() : 1.0),
      slider (std::make_unique<TempoSlider>()), button (std::make_unique<TempoButton> (scale))
{
    addAndMakeVisible (*slider);
    addAndMakeVisible (*button);
    slider->onValueChange = [this]
    {
        slider->showValue();
        listener.say ("jControl", "tempoChanged", slider->getValue());
    };
    button->onClick = [this] { tap(); };
    // Asking at once shows the listener's tempo from the start, not the 120 of the slider until
    // the first tick. The slider must exist by now.
    timerCallback();
    startTimer (200);
}

// It stands here because the slider's and the button's classes are complete only in this file, and
// unique_ptr needs that to delete them.
jTitleGUI::StandaloneTempoController::~StandaloneTempoController() = default;

void jTitleGUI::StandaloneTempoController::resized()
{
    slider->setBounds (scaled ({ 0, 0, 42, 20 }, scale));
    button->setBounds (scaled ({ 44, 3, 32, 14 }, scale));
}

void jTitleGUI::StandaloneTempoController::paint (juce::Graphics& g)
{
    g.setColour (juce::Colour (0xff26262a));
    g.fillRoundedRectangle (getLocalBounds().toFloat(), 4.0f);
}

/** Presets carry a tempo, too. */
void jTitleGUI::StandaloneTempoController::timerCallback()
{
    const auto tempo = listener.ask ("jControl", "tempoChanged");
    // A void answer means that there is no tempo to show, and the field keeps what it has.
    if (!tempo.isVoid() && !slider->isInUse())
    {
        slider->setValue (tempo, juce::dontSendNotification);
        slider->showValue();
    }
}

void jTitleGUI::StandaloneTempoController::tap()
{
    constexpr double longestBeat = 2000.0;
    const auto now = juce::Time::getMillisecondCounterHiRes();
    // Each tap becomes the start of the next beat, whether or not it gives a tempo.
    const auto beat = now - std::exchange (lastTap, now);
    // Taps 500 ms apart give 60000 / 500 = 120. After a pause of more than two seconds the tap
    // only begins a new measurement.
    if (beat <= longestBeat)
        slider->setValue (60000.0 / beat, juce::sendNotificationSync);
}
