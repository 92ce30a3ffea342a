// A skin, with nothing behind it but what its controls said.

#include "drawing.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/hand.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"

#include <iostream>

namespace
{
/** Keeps what the controls say, and answers what they ask. */
class DrawnPanel : public jControlPanel
{
public:
    // The start values are in the map before loadFromXml() makes the controls, so the first
    // question already finds them.
    DrawnPanel (juce::Component& window, const jSimpleArchive& skin, std::map<juce::String, juce::var> startValues)
        : jControlPanel (&window, &skin), values (std::move (startValues))
    {
    }

    bool isMoving = false; ///< everything that is only shown gets new values all the time
    int frames = 0;        ///< how often the panel was painted, or a part of it

    // Writes to the same map that ask() and describe() read, so a control that asks again gets
    // what was said last.
    void say (const juce::String& message, const juce::var& name, const juce::var& value, const juce::var&) override
    {
        if (message == "jControl")
            values[name.toString()] = value;
    }

    // Messages other than "jControl" get a void var. While isMoving is set, display-only controls
    // get a value from the clock instead of the map; the others keep theirs.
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

    // Paints nothing. It is overridden to count, and measure() sets the count back before it reads
    // it.
    void paintOverBackground (juce::Graphics&) override { ++frames; }

    // What was said or set comes first; a name that the map lacks is left to the panel's own
    // getValue().
    juce::String describe (const juce::String& name) const
    {
        const auto value = values.find (name);
        return (value != values.end() ? value->second : getValue (name)).toString();
    }

private:
    // Derives the value from the clock alone, so it needs no state and runs through its range once
    // a second.
    static juce::var getMovingValue (const jControl& control)
    {
        const auto now = (int) (juce::Time::getMillisecondCounter() % 1000);
        const auto& mapping = control.getMapping();
        // Whole numbers flip every 100 ms: at 250 ms 250 / 100 is 2, even, which gives
        // iCondition1; at 350 ms it is 3, which gives iMin.
        if (mapping.value.isInt())
            return now / 100 % 2 == 0 ? control.getProperties().iCondition1 : mapping.iMin;
        // Where both ends of the range are equal there is nothing to spread over, so the plain
        // fraction is given, 0.25 at 250 ms. Otherwise the control turns that fraction into its
        // own range.
        return mapping.fMin == mapping.fMax ? now / 1000.0 : control.denormaliseValue (now / 1000.0);
    }

    std::map<juce::String, juce::var> values;
};

class DrawnSkin : public Drawing
{
public:
    // The archive is the folder around the skin file; the file itself is named to loadFromXml()
    // below.
    explicit DrawnSkin (const DrawOptions& options) : archive (options.skin.getParentDirectory().getFullPathName())
    {
        const auto scale = options.scale.value_or (1.0);
        installDefaultLookAndFeel();
        // Without --shared the skin's own folder takes the place of the data folder, which is why
        // parse() lets a skin go without one.
        setSharedFolder (options.sharedFolder != juce::File() ? options.sharedFolder
                                                              : options.skin.getParentDirectory());
        if (const auto* shared = getDefaultGuiArchive())
            archive.setNextArchive (shared);
        archive.setScale (scale);
        setGuiScaling (window, scale);
        if (auto* look = dynamic_cast<lookAndFeelCorvane*> (&juce::LookAndFeel::getDefaultLookAndFeel()))
            look->guiScale = (float) scale;

        panel = std::make_unique<DrawnPanel> (window, archive, options.values);
        panel->loadFromXml (archive, options.skin.getFileName());
        // A panel with neither a child nor a background picture is how a file that isn't a skin
        // shows itself here.
        if (panel->getChildren().isEmpty() && !panel->getBackgroundImage().isValid())
            throw DrawError (options.skin.getFileName() + " is no skin, or it is empty.");
        panel->refreshControls();

        window.addAndMakeVisible (*panel);
        // At least one pixel each way, for a skin that has controls but no size.
        window.setSize (std::max (1, panel->getWidth()), std::max (1, panel->getHeight()));
        openWindow (window);
        wait (100);
    }

    juce::Component& getWindow() override { return window; }
    juce::Component* findPart (const juce::String& name) override { return panel->findControl (name); }
    juce::String getValue (const juce::String& name) override { return panel->describe (name); }

    // Measures two things in turn: the work of drawing with all controls marked stale, as a mean
    // of twenty rounds, and the work while display-only controls move. Both count the processor
    // time of this thread, not the time that passes.
    void measure() override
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

        // Gives milliseconds of work for each millisecond that passes: 50 ms of work in a wait of
        // 1000 ms is 0.05.
        const auto getWorkRate = [] (int milliseconds)
        {
            const auto begin = getWorkTime();
            wait (milliseconds);
            return (getWorkTime() - begin) / milliseconds;
        };
        const auto idle = getWorkRate (1000); // waiting costs something, too
        panel->isMoving = true;
        // Lets the movement get going before the frames are counted from 0.
        wait (500);
        panel->frames = 0;
        const auto moving = (getWorkRate (2000) - idle) * 2000 / std::max (1, panel->frames);
        // The frames were counted over 2000 ms, so half of them is the number for a second: 120
        // frames are 60 a second.
        std::cout << juce::String (all, 2) << " ms to draw everything anew, " << juce::String (moving, 2)
                  << " ms for each of " << panel->frames / 2 << " frames a second" << std::endl;
    }

private:
    // The panel is declared last and so destroyed first, while the archive and the window it was
    // given still exist.
    jSimpleArchiveDirectory archive;
    juce::Component window;
    std::unique_ptr<DrawnPanel> panel;
};
} // namespace

std::unique_ptr<Drawing> drawSkin (const DrawOptions& options) { return std::make_unique<DrawnSkin> (options); }
