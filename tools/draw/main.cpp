// Opens a skin in a window, lets a hand act on it, and writes what is seen.

#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/hand.h"
#include "options.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"
#include "virtualscreen.h"

#include <iostream>
#include <optional>

namespace
{
/** Keeps what the controls say, and answers what they ask. */
class drawnpanel : public jControlPanel
{
public:
    drawnpanel (juce::Component& window, const jSimpleArchive& skin, const juce::NamedValueSet& startValues)
        : jControlPanel (&window, &skin), values (startValues)
    {
    }

    void say (const juce::String& message, const juce::var& name, const juce::var& value, const juce::var&) override
    {
        if (message == "jControl" && name.toString().isNotEmpty())
            values.set (name.toString(), value);
    }

    juce::var ask (const juce::String& message, const juce::var& name, const juce::var&, const juce::var&) override
    {
        return message == "jControl" && name.toString().isNotEmpty() ? values[name.toString()] : juce::var();
    }

    juce::String describe (const juce::String& name) const
    {
        const auto value = values.contains (name) ? values[name] : getValue (name);
        return name + "=" + value.toString();
    }

private:
    juce::NamedValueSet values;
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
        const auto all = measureFrames (
            [] (jControl& control, int)
            {
                control.markStale();
                return true;
            });
        const auto moving = measureFrames (
            [] (jControl& control, int frame)
            {
                const auto& mapping = control.getMapping();
                const auto isMoving = control.isDisplayOnly() && mapping.name.isNotEmpty() && mapping.value.isDouble();
                if (isMoving)
                    control.setValue (mapping.name, control.denormaliseValue (frame % 10 / 10.0));
                return isMoving;
            });
        std::cout << juce::String (all, 2) << " ms for everything, " << juce::String (moving, 2)
                  << " ms for a frame of what moves" << std::endl;
    }

private:
    jControl& find (const juce::String& name)
    {
        if (auto* control = panel->findControl (name))
            return *control;
        throw drawerror ("No control has the map name " + name + ".");
    }

    /** Lets change (control, frame) alter the controls, and draws where it says that it did. */
    template <typename function>
    double measureFrames (function change)
    {
        constexpr int frames = 50;
        auto screen = juce::Image (juce::Image::RGB, window.getWidth(), window.getHeight(), true);
        auto total = 0.0;
        for (int frame = 0; frame < frames; ++frame)
        {
            const auto start = juce::Time::getMillisecondCounterHiRes();
            juce::RectangleList<int> dirty;
            for (auto* control : panel->getControls())
                if (change (*control, frame))
                    dirty.add (control->getBounds());
            juce::Graphics g (screen);
            if (!dirty.isEmpty() && g.reduceClipRegion (dirty))
                window.paintEntireComponent (g, true);
            total += juce::Time::getMillisecondCounterHiRes() - start;
        }
        return total / frames;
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
