// The faces of all modules side by side, as a player who chooses one compares them.

#include "drawing.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/hand.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"
#include "storage/valuetreefile.h"

#include <algorithm>
#include <iostream>
#include <map>

namespace
{
/** One module's panel with its controls where a new module has them. */
class FacePanel : public jControlPanel
{
public:
    // Fills the map that ask() answers from. In a circuit's "parametermap" an attribute's value is
    // the name a control asks for, and its name is the parameter in the default preset. With
    // gain="DRIVE" and a gain of 0.5 under the circuit's suid, values["DRIVE"] becomes 0.5. A
    // circuit that the preset lacks gives void values, and one without a map is skipped.
    FacePanel (juce::Component& window, const jSimpleArchive& module) : jControlPanel (&window, &module)
    {
        juce::MemoryBlock data;
        module.loadFileAsData ("default_preset.vt", data);
        const auto starts = readValueTree (data);
        if (const auto network = module.loadXml ("circuitnetwork.xml"))
            for (const auto* circuit : network->getChildIterator())
                if (const auto* map = circuit->getChildByName ("parametermap"))
                    for (int i = 0; i < map->getNumAttributes(); ++i)
                        values[map->getAttributeValue (i)] =
                            starts.getChildWithProperty ("suid", circuit->getIntAttribute ("SUID"))
                                .getProperty (map->getAttributeName (i));
        // Comes after the loop, so that it wins over a mapped parameter of the same name.
        values["MODULE_ENABLE"] = 1;
    }

    // A void var tells the control that nothing is known of its name.
    juce::var ask (const juce::String& message, const juce::var& name, const juce::var&, const juce::var&) override
    {
        const auto value = values.find (name.toString());
        return message == "jControl" && value != values.end() ? value->second : juce::var();
    }

private:
    std::map<juce::String, juce::var> values;
};

class DrawnFaces : public Drawing
{
public:
    explicit DrawnFaces (const DrawOptions& options)
    {
        const auto scale = options.scale.value_or (1.0);
        installDefaultLookAndFeel();
        setSharedFolder (options.sharedFolder);
        setGuiScaling (window, scale);
        // Without a look and feel of this class the cast gives null, and the scale stays as it is.
        if (auto* look = dynamic_cast<lookAndFeelCorvane*> (&juce::LookAndFeel::getDefaultLookAndFeel()))
            look->guiScale = (float) scale;

        auto files =
            options.sharedFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa");
        // A folder search promises no order. The stable sort by height below keeps this one among
        // panels that are equally high.
        files.sort();
        for (const auto& file : files)
        {
            auto archive = std::make_unique<jSimpleArchive> (file.getFullPathName());
            if (const auto* shared = getDefaultGuiArchive())
                archive->setNextArchive (shared);
            archive->setScale (scale);
            // A module without this view is passed over, and its archive goes at the end of the
            // round.
            if (!archive->fileExists ("gui_" + options.faces + ".xml"))
                continue;
            auto panel = std::make_unique<FacePanel> (window, *archive);
            panel->setName (file.getFileNameWithoutExtension());
            panel->loadFromXml (*archive, "gui_" + options.faces + ".xml");
            panel->refreshControls();
            // The panel was given a pointer to the archive. Moving the unique_ptr leaves the
            // archive itself where it is, so that pointer stays good.
            archives.push_back (std::move (archive));
            panels.push_back (std::move (panel));
        }
        if (panels.empty())
            throw DrawError ("No module has a face for \"" + options.faces + "\", but for pedal or rack.");
        // What is equally high stands side by side, so that little room stays empty.
        std::stable_sort (panels.begin(), panels.end(),
                          [] (const auto& one, const auto& other) { return one->getHeight() < other->getHeight(); });
        // Added after the sort, because layOutChildren() places the children in the order they
        // have in the window.
        for (auto& panel : panels)
            window.addAndMakeVisible (*panel);
        // The width is fixed and the height follows from the rows. At scale 2 the rack gets 4500
        // pixels, the other view 4000.
        layOutChildren (window, juce::roundToInt ((options.faces == "rack" ? 3 * 750 : 2000) * scale));
        openWindow (window);
        wait (200);
    }

    juce::Component& getWindow() override { return window; }
    juce::Component* findPart (const juce::String& name) override { return window.findChildWithID (name); }
    juce::String getValue (const juce::String&) override { return {}; }
    void measure() override { std::cout << panels.size() << " faces" << std::endl; }

private:
    // Members are destroyed from the last to the first: the panels go before the archives and the
    // window that they were given pointers to.
    juce::Component window;
    std::vector<std::unique_ptr<jSimpleArchive>> archives;
    std::vector<std::unique_ptr<FacePanel>> panels;
};
} // namespace

std::unique_ptr<Drawing> drawFaces (const DrawOptions& options) { return std::make_unique<DrawnFaces> (options); }

// Fills rows from left to right in child order. The children must have their sizes before.
void layOutChildren (juce::Component& window, int width)
{
    constexpr int gap = 6;
    juce::Point<int> at;
    int rowHeight = 0;
    for (auto* panel : window.getChildren())
    {
        // The test for x above 0 keeps a child that is wider than the window in the row it begins,
        // instead of leaving an empty row above it.
        if (at.x > 0 && at.x + panel->getWidth() > width)
        {
            at = { 0, at.y + rowHeight + gap };
            rowHeight = 0;
        }
        panel->setTopLeftPosition (at);
        // Panels wider than about a third get no gap, or three would not fit. With a width of
        // 2250, panels of 750 stand at 0, 750 and 1500 and end exactly at 2250; with gaps the
        // third would end at 2262 and wrap.
        at.x += panel->getWidth() + (panel->getWidth() * 3 > width - gap ? 0 : gap);
        rowHeight = std::max (rowHeight, panel->getHeight());
    }
    // The last row has no wrap after it that would add its height, so it is added here.
    window.setSize (width, at.y + rowHeight);
}
