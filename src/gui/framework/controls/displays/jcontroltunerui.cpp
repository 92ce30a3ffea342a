/*
 * Shows the strings of a tuning as circles and the pitch that is heard as a light or a moving dot.
 * A timer asks the listener for the reference, tuning, frequency and lock; onTimer() stores them
 * and asks for a redraw where the picture would differ. The list of strings is the base of all
 * drawing: the layout, the search for the played string and the place of the dot are worked out
 * from it in each frame. The layout and the dot need at least one string, which renderControl()
 * checks first.
 */
#include "gui/framework/controls/displays/jcontroltunerui.h"

#include "dsp/breakpoints.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/skin/controlbuilder.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr int pollTimer = 1001, pollMs = 100;

/** Half a semitone, and a whole one: how far a string reaches, and where the dot is at the edge. */
constexpr double half = 1.029, whole = 1.058;

// Makes 96 notes in equal temperament, C0 to B7, from the frequency of A4. For n = 57 the name is
// "A4" and the exponent 60 / 12 = 5, so the reference is divided by 32 and multiplied by 32 again.
// C0 comes out at 16.35 Hz for 440.
std::vector<jControlTunerUI::Note> buildNoteTable (double reference)
{
    static constexpr const char* names[] = { "C", "C#", "D", "D#", "E", "F", "F#", "G", "G#", "A", "A#", "B" };
    std::vector<jControlTunerUI::Note> notes;
    for (int n = 0; n < 96; ++n)
        notes.push_back ({ names[n % 12] + juce::String (n / 12), reference / 32 * std::exp2 ((n + 3) / 12.0) });
    // These two are fixed and don't move with the reference.
    notes.push_back ({ "50Hz", 50 });
    notes.push_back ({ "60Hz", 60 });
    return notes;
}
} // namespace

void jControlTunerUI::start()
{
    startTimer (pollTimer, pollMs);
    invalidate();
}

/** True when the circles are others now. */
bool jControlTunerUI::selectTuning (const juce::var& newReference, const juce::var& tuning)
{
    // What isn't a positive double or a string leaves the earlier setting as it is.
    const auto a = newReference.isDouble() && (double) newReference > 0 ? (double) newReference : reference;
    const auto name = tuning.isString() ? tuning.toString() : tuningName;
    if (a == reference && name == tuningName)
        return false;
    reference = a;
    tuningName = name;

    strings.clear();
    const auto notes = buildNoteTable (reference);
    // The notes follow the first colon, as in "Standard: E2 A2 D3". Without a colon there are no
    // strings, and a name that the table doesn't know is skipped. The order of the tuning is kept,
    // since it is the order of the circles.
    for (const auto& wanted :
         juce::StringArray::fromTokens (name.fromFirstOccurrenceOf (":", false, false), " \t\r\n", "\""))
        for (const auto& known : notes)
            if (wanted.isNotEmpty() && wanted == known.name)
                strings.push_back (known);
    return true;
}

void jControlTunerUI::onTimer (int timerId)
{
    juce::var newReference, tuning, newFrequency, newLock;
    // All four answers are needed. If one is missing, nothing is changed, so a picture never mixes
    // old and new values.
    if (timerId != pollTimer || !askListener ("a_reference", newReference) || !askListener ("tuner_standard", tuning) ||
        !askListener ("tuner_frequency", newFrequency) || !askListener ("tuner_lock", newLock))
        return;

    const bool hasNewStrings = selectTuning (newReference, tuning);
    const auto oldLock = lock, oldFrequency = frequency;
    frequency = newFrequency;
    lock = juce::jlimit (0.0, 1.0, (double) newLock);
    // In silence the tuner rests.
    if (hasNewStrings || lock != oldLock || (lock > 0 && (frequency != oldFrequency || findPlayedString() < 0)))
        invalidate();
}

jControlTunerUI::Layout jControlTunerUI::getLayout()
{
    const auto scale = (float) getGuiScaling (this), leastGap = 10 * scale;
    const auto width = (float) getWidth(), count = (float) strings.size();
    // The circles are as large as the width allows with the least gaps, but no higher than the
    // panel. Six strings in 400 by 80 pixels at a scale of 1 get min (55, 66) = 55, with gaps of
    // 10. In a height of 50 they get 36, and the gaps grow to about 26.
    const auto diameter =
        std::max (0.0f, std::min ((width - (count + 1) * leastGap) / count, (float) getHeight() - 14 * scale));
    return { diameter, (width - count * diameter) / (count + 1) };
}

int jControlTunerUI::findPlayedString() const
{
    // A string at 440 Hz is hit from about 427.6 to 452.8. Where a tuning has the same note twice,
    // the last one lights up.
    for (int i = (int) strings.size() - 1; i >= 0; --i)
        if (const auto f = strings[(size_t) i].frequency; f / half <= frequency && frequency <= f * half)
            return i;
    return -1;
}

double jControlTunerUI::getDotPosition (const Layout& circles)
{
    const auto margin = 6 * getGuiScaling (this);
    // Pairs of a frequency and a place in pixels. Each string gives three: a string at 110 Hz
    // whose circle goes from 10 to 65 puts 106.9 Hz at 10, 110 Hz at 37.5 and 113.2 Hz at 65. One
    // more at either end leads to the edges of the panel.
    std::vector<Breakpoint> places = { { strings.front().frequency / whole, margin } };
    for (size_t i = 0; i < strings.size(); ++i)
    {
        const auto f = strings[i].frequency;
        const double left = circles.getLeft (i);
        places.push_back ({ f / half, left });
        places.push_back ({ f, left + circles.diameter / 2 });
        places.push_back ({ f * half, left + circles.diameter });
    }
    places.push_back ({ strings.back().frequency * whole, getWidth() - margin });
    // Some tunings begin with a high string.
    std::stable_sort (places.begin(), places.end(), [] (const auto& a, const auto& b) { return a.x < b.x; });
    return interpolateBreakpoints (places, frequency);
}

void jControlTunerUI::renderControl()
{
    controlImage.clear (controlImage.getBounds(), juce::Colour (0xaa000000));
    juce::Graphics g (controlImage);
    renderGlassPanelImage (this, glass, getWidth(), getHeight());

    if (!strings.empty())
    {
        const auto circles = getLayout();
        const auto middle = (float) getHeight() / 2, radius = circles.diameter / 2;
        const int played = findPlayedString();
        // The root lifts a weak lock: 0.25 already gives half the light.
        const auto light = (float) std::sqrt (lock);
        g.setFont (juce::Font (std::max (1.0f, radius), juce::Font::bold));

        for (size_t i = 0; i < strings.size(); ++i)
        {
            // Zero for a string that isn't played. For the played one it turns the fill from red
            // to green, widens the circle by up to a pixel and thickens its line.
            const auto e = (int) i == played ? light : 0.0f;
            const auto left = circles.getLeft (i);
            g.setColour (juce::Colour (0x77ffffff));
            g.drawLine (left - circles.gap, middle, left, middle);

            const auto circle =
                juce::Rectangle (left, middle - radius, circles.diameter, circles.diameter).expanded (e);
            const auto line = juce::Colour (0x99ffffff).interpolatedWith (juce::Colours::white, e);
            g.setColour (juce::Colour (0x33aa0000).interpolatedWith (juce::Colour (0xaa33ff44), e));
            g.fillEllipse (circle);
            g.setColour (line);
            g.drawEllipse (circle, e / 2 + 1);
            g.drawFittedText (strings[i].name, circle.toNearestInt(), juce::Justification::centred, 1);
        }
        g.setColour (juce::Colour (0x77ffffff));
        // Each circle drew the line to its left, so the last gap is still open.
        g.drawLine ((float) getWidth() - circles.gap, middle, (float) getWidth(), middle);

        if (played >= 0)
            blinkPhase = 0;
        else
        {
            // A fifth of half a turn. The sine is used without its sign, so a blink takes five
            // frames, about half a second at the pace of the timer.
            blinkPhase += 0.628;
            const auto size = (float) (10 * getGuiScaling (this));
            const auto dot = juce::Rectangle (size, size).withCentre ({ (float) getDotPosition (circles), middle });
            g.setColour (juce::Colour (0xff992222)
                             .interpolatedWith (juce::Colour (0xffff5555), (float) std::abs (std::sin (blinkPhase)))
                             .withMultipliedAlpha (light));
            g.fillEllipse (dot);
            g.setColour (juce::Colour (0xaaffffff).withMultipliedAlpha (light));
            g.drawEllipse (dot, light / 2 + 1);
        }
    }
    // Images are drawn with the opacity of the last colour, which would fade the glass along with
    // the dot.
    g.setOpacity (1.0f);
    g.drawImageAt (glass, 0, 0);
}

jControl* buildTunerUI (ControlBuilder& skin)
{
    auto& tuner = skin.add<jControlTunerUI>();
    tuner.start();
    tuner.setBounds (skin.getBounds (100));
    return &tuner;
}
