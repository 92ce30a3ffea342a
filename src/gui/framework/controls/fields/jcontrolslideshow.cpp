/*
 * Shows a list of pictures in turn, each for its own time, and fades from one to the next. Drawing
 * and timing drive each other: renderControl() starts the timer for the present phase, and
 * onTimer() stops it, moves the state on and asks for a redraw. Without drawing no new timer
 * starts, so the show pauses.
 */
#include "gui/framework/controls/fields/jcontrolslideshow.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"

#include <cmath>

namespace
{
constexpr int displayTimer = 19, fadeTimer = 20;

/** Large pictures are more work. */
int getFrameMs (const juce::Component& control) { return control.getWidth() * control.getHeight() < 50000 ? 33 : 66; }
} // namespace

void jControlSlideshow::load (const jSimpleArchive& newArchive, const juce::String& fileName)
{
    // No timer may fire into the new list: onTimer() indexes slides and divides by their number,
    // which may now be 0.
    stopTimer (displayTimer);
    stopTimer (fadeTimer);
    archive = &newArchive;
    slides.clear();
    index = 0;
    progress = 0;

    if (const auto list = newArchive.loadXml (fileName, true); list != nullptr && list->hasTagName ("slideshow"))
    {
        // The limit keeps the cast within the three known ways; a missing attribute gives 0, an
        // even fade.
        way = (Fading) juce::jlimit (0, 2, list->getIntAttribute ("fade_type"));
        constexpr int shortest = 33, longest = 24 * 60 * 60 * 1000;
        for (const auto* element : list->getChildWithTagNameIterator ("slide"))
            slides.push_back ({ element->getStringAttribute ("filename"),
                                juce::jlimit (shortest, longest, element->getIntAttribute ("display_ms", 1000)),
                                juce::jlimit (1, longest, element->getIntAttribute ("fade_away_ms", 500)) });
    }
    current = loadSlide (0);
    next = loadSlide (1);
    invalidate();
}

juce::Image jControlSlideshow::loadSlide (size_t number) const
{
    // The number wraps round: with three slides, number 3 loads slide 0 again.
    return slides.empty() ? juce::Image() : loadSharedImage (*archive, slides[number % slides.size()].fileName);
}

void jControlSlideshow::onTimer (int timerId)
{
    stopTimer (timerId);
    if (timerId == displayTimer)
        isFading = true;
    else if (timerId == fadeTimer)
        progress += (double) getFrameMs (*this) / slides[index].fadeMs;

    // A fade of 500 ms in steps of 33 ms adds 0.066 each time and ends at the 16th step, with
    // 1.056.
    if (progress >= 1)
    {
        isFading = false;
        progress = 0;
        index = (index + 1) % slides.size();
        // The next picture is already loaded, so each change loads only one.
        current = next;
        next = loadSlide (index + 1);
    }
    invalidate();
}

void jControlSlideshow::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    // At a progress of 0.25 the quick start gives 0.5, the slow one 0.0625 and the even one 0.25.
    const auto t = way == Fading::quickAtFirst  ? std::sqrt (progress)
                   : way == Fading::slowAtFirst ? progress * progress
                                                : progress;
    crossfadeImagesOver (controlImage, next, current, (float) t);

    if (slides.size() < 2)
        return;
    // Drawing can happen for other reasons than the timer. A timer that runs is left alone, or
    // each redraw would put off its end.
    if (isFading && !isTimerRunning (fadeTimer))
        startTimer (fadeTimer, getFrameMs (*this));
    else if (!isFading && !isTimerRunning (displayTimer))
        startTimer (displayTimer, slides[index].displayMs);
}

jControl* buildSlideshow (ControlBuilder& skin)
{
    auto& slideshow = skin.add<jControlSlideshow>();
    if (skin.archive != nullptr)
        slideshow.load (*skin.archive, skin.getText ("bg"));
    slideshow.setBounds (skin.getBounds (100, 100));
    return &slideshow;
}
