#pragma once

#include "gui/framework/control/jcontrol.h"
#include "storage/simplearchive.h"

/** Pictures that fade into one another, over and over. Its clock stands still while nobody looks. */
class jControlSlideshow : public jControl
{
public:
    jControlSlideshow() = default;

    /** Reads the list of pictures from an archive, which must outlive the control. */
    void load (const jSimpleArchive& newArchive, const juce::String& fileName);

    void renderControl() override;
    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return true; }

private:
    struct Slide
    {
        juce::String fileName;
        int displayMs, fadeMs;
    };
    /** How a fade proceeds. */
    enum class Fading
    {
        evenly,
        quickAtFirst,
        slowAtFirst
    };

    juce::Image loadSlide (size_t number) const;

    const jSimpleArchive* archive = nullptr;
    std::vector<Slide> slides;
    size_t index = 0;
    juce::Image current, next;
    Fading way = Fading::evenly;
    bool isFading = false;
    double progress = 0; ///< of the fade, 0..1

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlSlideshow)
};
