// Opens a skin in a window, lets a hand act on it, and writes what is seen.

#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/hand.h"
#include "options.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"
#include "virtualscreen.h"

#include <iostream>
#include <map>
#include <optional>
#include <time.h>

namespace
{
/** The work of this thread so far, in milliseconds: other programs don't count. */
double getWorkTime()
{
    timespec time{};
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec * 1000.0 + (double) time.tv_nsec / 1.0e6;
}

/** Keeps what the controls say, and answers what they ask. */
class drawnpanel : public jControlPanel
{
public:
    drawnpanel (juce::Component& window, const jSimpleArchive& skin, std::map<juce::String, juce::var> startValues)
        : jControlPanel (&window, &skin), values (std::move (startValues))
    {
    }

    bool isMoving = false; ///< everything that is only shown gets new values all the time
    int frames = 0;        ///< how often the panel was painted, or a part of it

    void say (const juce::String& message, const juce::var& name, const juce::var& value, const juce::var&) override
    {
        if (message == "jControl")
            values[name.toString()] = value;
    }

    juce::var ask (const juce::String& message, const juce::var& name, const juce::var&, const juce::var&) override
    {
        if (message != "jControl")
            return {};
        if (isMoving)
            if (const auto* control = findControl (name.toString()); control != nullptr && control->isDisplayOnly())
                return getMovingValue (*control);
        const auto value = values.find (name.toString());
        return value != values.end() ? value->second : juce::var();
    }

    void paintOverBackground (juce::Graphics&) override { ++frames; }

    juce::String describe (const juce::String& name) const
    {
        const auto value = values.find (name);
        return name + "=" + (value != values.end() ? value->second : getValue (name)).toString();
    }

private:
    static juce::var getMovingValue (const jControl& control)
    {
        const auto now = (int) (juce::Time::getMillisecondCounter() % 1000);
        const auto& mapping = control.getMapping();
        if (mapping.value.isInt())
            return now / 100 % 2 == 0 ? control.getProperties().iCondition1 : mapping.iMin;
        return mapping.fMin == mapping.fMax ? now / 1000.0 : control.denormaliseValue (now / 1000.0);
    }

    std::map<juce::String, juce::var> values;
};

class drawing
{
public:
    explicit drawing (const drawoptions& options) : archive (options.skin.getParentDirectory().getFullPathName())
    {
        installDefaultLookAndFeel();
        setSharedFolder (options.sharedFolder != juce::File() ? options.sharedFolder
                                                              : options.skin.getParentDirectory());
        if (const auto* shared = getDefaultGuiArchive())
            archive.setNextArchive (shared);
        archive.setScale (options.scale);
        setGuiScaling (window, options.scale);
        if (auto* look = dynamic_cast<lookAndFeelCorvane*> (&juce::LookAndFeel::getDefaultLookAndFeel()))
            look->guiScale = (float) options.scale;

        panel = std::make_unique<drawnpanel> (window, archive, options.values);
        panel->loadFromXml (archive, options.skin.getFileName());
        if (panel->getChildren().isEmpty() && !panel->getBackgroundImage().isValid())
            throw drawerror (options.skin.getFileName() + " is no skin, or it is empty.");
        panel->refreshControls();

        window.addAndMakeVisible (*panel);
        window.setSize (std::max (1, panel->getWidth()), std::max (1, panel->getHeight()));
        openWindow (window);
        wait (100);
    }

    void act (const juce::String& step)
    {
        const auto words = juce::StringArray::fromTokens (step, true);
        const auto& verb = words[0];
        if (verb == "move")
            mouse.moveBy (words[1].getFloatValue(), words[2].getFloatValue());
        else if (verb == "release")
            mouse.release();
        else if (verb == "press")
        {
            mouse.moveTo (find (words[1]));
            mouse.press();
        }
        else if (verb == "click")
            mouse.click (find (words[1]));
        else if (verb == "double")
            mouse.doubleClick (find (words[1]));
        else if (verb == "right")
            mouse.rightClick (find (words[1]));
        else if (verb == "wheel")
            mouse.turnWheel (find (words[1]), words[2].getFloatValue());
        else if (verb != "wait")
            throw drawerror ("There is no step \"" + verb + "\".");
        wait (verb == "wait" ? words[1].getIntValue() : 20);
    }

    juce::Image look() { return window.createComponentSnapshot (window.getLocalBounds(), true, 1.0f); }

    juce::String describe (const juce::String& name) const { return panel->describe (name); }

    void measure()
    {
        constexpr int times = 20;
        const auto start = getWorkTime();
        for (int i = 0; i < times; ++i)
        {
            for (auto* control : panel->getControls())
                control->markStale();
            look();
        }
        const auto all = (getWorkTime() - start) / times;

        panel->isMoving = true;
        wait (500);
        const auto startMoving = getWorkTime();
        panel->frames = 0;
        wait (2000);
        const auto moving = (getWorkTime() - startMoving) / std::max (1, panel->frames);
        std::cout << juce::String (all, 2) << " ms to draw everything anew, " << juce::String (moving, 2)
                  << " ms for each of " << panel->frames / 2 << " frames a second" << std::endl;
    }

private:
    jControl& find (const juce::String& name)
    {
        if (auto* control = panel->findControl (name))
            return *control;
        throw drawerror ("No control has the map name " + name + ".");
    }

    jSimpleArchiveDirectory archive;
    juce::Component window;
    std::unique_ptr<drawnpanel> panel;
    hand mouse;
};

void draw (const drawoptions& options)
{
    drawing skin (options);
    for (const auto& step : options.steps)
        skin.act (step);
    for (const auto& name : options.questions)
        std::cout << skin.describe (name) << std::endl;
    if (options.showTime)
        skin.measure();
    if (options.picture != juce::File())
    {
        juce::MemoryOutputStream png;
        juce::PNGImageFormat().writeImageToStream (skin.look(), png);
        if (!options.picture.replaceWithData (png.getData(), png.getDataSize()))
            throw drawerror ("Can't write " + options.picture.getFullPathName());
    }
}
} // namespace

int main (int argc, char** argv)
{
    juce::StringArray words;
    for (int i = 1; i < argc; ++i)
        words.add (juce::CharPointer_UTF8 (argv[i]));
    if (words.isEmpty())
    {
        std::cout << drawoptions::usage;
        return 0;
    }

    try
    {
        const auto options = drawoptions::parse (words);
        std::optional<virtualscreen> screen;
        if (std::getenv ("DISPLAY") == nullptr)
            screen.emplace();
        const juce::ScopedJuceInitialiser_GUI juceIsUp;
        draw (options);
        return 0;
    }
    catch (const drawerror& error)
    {
        std::cerr << error.what() << std::endl;
        return 1;
    }
}
