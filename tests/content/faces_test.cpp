/*
 * Checks the panels of the built modules: that labels can be read, that controls have their
 * pictures, lie inside the panel and don't cover each other, and that parameters have a control.
 * The fixture opens the module archives one after the other, chains the shared archive behind each
 * and hands the panels it finds to the function of the test. From there `readPart` turns the XML
 * of a control into a name and a rectangle in panel coordinates, measured from pixels for knobs,
 * buttons and lamps and from the font for labels. The tests then compare these rectangles with the
 * panel, its background and each other.
 */
#include "folders.h"
#include "storage/simplearchive.h"

#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

#include <map>
#include <set>

namespace
{
using Area = juce::Rectangle<float>;

const juce::File dataFolder = getBuildFolder().getChildFile ("content");

/** What stands on a panel, and where it can be seen or touched. */
struct Part
{
    // Used for messages and to tell parts apart: two parts with the same name may overlap.
    juce::String name;
    Area seen;
};

class Faces : public testing::Test
{
protected:
    /** The letters of all labels. */
    juce::Font getFont (float height) const
    {
        // Built once from the shared archive of the first test that asks, then kept for the later
        // ones. The lambda runs at once, so it doesn't hold on to that fixture.
        static const juce::Typeface::Ptr typeface = [this]
        { return new juce::CustomTypeface (*shared->createInputStream ("Inter Bold.ctf")); }();
        return juce::Font (typeface).withHeight (height);
    }

    /** The part of a frame where the mouse takes hold, for all settings of the control. */
    Area getBody (const jSimpleArchive& archive, const juce::String& name)
    {
        if (const auto known = bodies.find (name); known != bodies.end())
            return known->second;
        const auto strip = archive.loadFilmstrip (name);
        // The empty answer isn't remembered; `readPart` reports it as a missing picture.
        if (!strip || !strip->image.isValid())
            return {};
        juce::Rectangle<int> body;
        // The frames lie below each other, and the remainder lays them all over the first: with
        // frames 64 high, row 130 counts as row 2. The result covers the control in all its
        // positions. Fainter pixels, with an alpha of 160 or less, don't count. The union with an
        // empty rectangle is the other one, so the start doesn't pull the body to the corner.
        for (int y = 0; y < strip->image.getHeight(); ++y)
            for (int x = 0; x < strip->frameWidth; ++x)
                if (strip->image.getPixelAt (x, y).getAlpha() > 160)
                    body = body.getUnion ({ x, y % strip->frameHeight, 1, 1 });
        return bodies[name] = body.toFloat();
    }

    std::optional<Part> readPart (const jSimpleArchive& archive, const juce::XmlElement& control)
    {
        const auto number = [&] (const char* name) { return (float) control.getDoubleAttribute (name); };
        const Area area (number ("x"), number ("y"), number ("cx"), number ("cy"));
        const auto name = control.getStringAttribute ("MapName", control.getStringAttribute ("cTopLabel"));

        if (control.hasTagName ("jControlFilmstrip") || control.hasTagName ("jControlButton"))
        {
            // The XML holds only the beginning of the picture's name; the ending depends on the
            // kind of control.
            const auto ending = control.hasTagName ("jControlButton") ? "_E.b.filmstrip" : "_E.r.filmstrip";
            const auto body = getBody (archive, control.getStringAttribute ("filmstrip_p") + ending);
            EXPECT_FALSE (body.isEmpty()) << name << " has no picture";
            // The body is measured from the corner of the frame, so it is moved to where the
            // control stands.
            return Part{ name, body + area.getPosition() };
        }
        if (control.hasTagName ("jControlTextLabel"))
        {
            // The width comes from the text, not from the XML, and the height is that of the
            // letters: size 10 at y = 100 is seen from 102 to 108.
            const auto size = number ("fLabelSize");
            return Part{
                name, { area.getX(), area.getY() + 0.2f * size, getFont (size).getStringWidthFloat (name), 0.6f * size }
            };
        }
        if (control.hasTagName ("jControlLED"))
        {
            // Only the middle of the lens counts. A lens 20 wide loses 7 on each side, which
            // leaves 6.
            const auto lens = archive.loadImage (control.getStringAttribute ("bg"));
            EXPECT_TRUE (lens.isValid()) << control.getStringAttribute ("bg");
            return Part{ "lamp",
                         area.withSize (lens.getWidth(), lens.getHeight()).reduced (0.35f * (float) lens.getWidth()) };
        }
        return Part{ name, area };
    }

    /** Visits the panels of all modules with their archive. */
    template <typename Function>
    void forEachPanel (Function&& visit)
    {
        const auto modules = dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa");
        // Without this an empty folder would pass the tests, as nothing would be visited.
        ASSERT_FALSE (modules.isEmpty());
        for (const auto& file : modules)
        {
            jSimpleArchive module (file.getFullPathName());
            // The fixture keeps ownership of the shared archive, so it has to outlive the module
            // opened here.
            module.setNextArchive (shared.get());
            // A module may lack either view; that view is then skipped without a failure.
            for (const juce::String view : { "pedal", "rack" })
                if (const auto panel = module.loadXml ("gui_" + view + ".xml"))
                {
                    // Failures inside `visit` are reported with the module and the view, which the
                    // checks themselves don't mention.
                    SCOPED_TRACE ((file.getFileNameWithoutExtension() + ", " + view).toStdString());
                    visit (module, *panel);
                }
        }
    }

    std::unique_ptr<jSimpleArchive> shared =
        openArchiveOrFolder (dataFolder.getChildFile ("gui/shared").getFullPathName());

private:
    // Filled by `getBody`. Each test has a new fixture and so measures again.
    std::map<juce::String, Area> bodies;
};

/** What the panel moves. A second map of a circuit is for controls that have no place there. */
std::set<juce::String> getParameterMap (const jSimpleArchive& module)
{
    // Holds the values of the attributes, not their names. `getChildByName` finds the first map of
    // a circuit only, which keeps the second one out.
    std::set<juce::String> names;
    const auto network = module.loadXml ("circuitnetwork.xml");
    for (const auto* circuit : network->getChildIterator())
        if (const auto* map = circuit->getChildByName ("parametermap"))
            for (int i = 0; i < map->getNumAttributes(); ++i)
                names.insert (map->getAttributeValue (i));
    return names;
}
/** Light, not the numbers of a screen. */
double brightnessOf (juce::Colour colour)
{
    // Undoes the sRGB curve: a value of 0.5 is only about 0.21 of the light of white.
    const auto light = [] (float value)
    { return value <= 0.04045f ? value / 12.92 : std::pow ((value + 0.055) / 1.055, 2.4); };
    // The weights add up to 1, so black gives 0 and white 1.
    return 0.2126 * light (colour.getFloatRed()) + 0.7152 * light (colour.getFloatGreen()) +
           0.0722 * light (colour.getFloatBlue());
}

/** How much letters stand out from the part of a picture that they lie on: 21 is black on white. */
double contrastOf (juce::Colour letters, const juce::Image& ground, juce::Rectangle<int> area)
{
    // Cut to the picture, so that a label reaching over the edge doesn't count pixels that aren't
    // there.
    area = area.getIntersection (ground.getBounds());
    double sum = 0;
    for (int y = area.getY(); y < area.getBottom(); ++y)
        for (int x = area.getX(); x < area.getRight(); ++x)
            sum += brightnessOf (ground.getPixelAt (x, y));
    // The ground counts as the mean of its light. White on a grey of 0.5 gives 1.05 / 0.264, just
    // under 4, and would fail the label test. Dividing the larger by the smaller makes dark on
    // light count like light on dark.
    const auto below = sum / (area.getWidth() * area.getHeight()) + 0.05, above = brightnessOf (letters) + 0.05;
    return std::max (above, below) / std::min (above, below);
}
} // namespace

TEST_F (Faces, HaveLabelsThatCanBeRead)
{
    forEachPanel (
        [this] (const jSimpleArchive& module, const juce::XmlElement& panel)
        {
            const auto ground = module.loadImage (panel.getStringAttribute ("background"));
            for (const auto* label : panel.getChildWithTagNameIterator ("jControlTextLabel"))
            {
                const auto part = readPart (module, *label);
                EXPECT_GE (label->getDoubleAttribute ("fLabelSize"), 9.6) << part->name; // 7 units from foot to top
                EXPECT_GT (contrastOf (juce::Colour::fromString (label->getStringAttribute ("colLabel")), ground,
                                       part->seen.toNearestInt()),
                           4)
                    << part->name;
            }
        });
}

/** They wait for a control, or for something that a circuit tells. */
TEST_F (Faces, PaleKnobsWaitForWhatTheModuleAnswers)
{
    forEachPanel (
        [] (const jSimpleArchive& module, const juce::XmlElement& panel)
        {
            juce::StringArray answers;
            const auto network = module.loadXml ("circuitnetwork.xml");
            // Takes all maps of a circuit, unlike `getParameterMap`, since a control may also wait
            // for a value that has no place on the panel.
            for (const auto* circuit : network->getChildIterator())
                for (const auto* map : circuit->getChildWithTagNameIterator ("parametermap"))
                    for (int i = 0; i < map->getNumAttributes(); ++i)
                        answers.add (map->getAttributeValue (i));
            for (const auto* control : panel.getChildIterator())
            {
                const auto name = control->getStringAttribute ("cEnablementMapName");
                // A control without this attribute waits for nothing and passes.
                EXPECT_TRUE (name.isEmpty() || answers.contains (name))
                    << control->getStringAttribute ("MapName") << " waits for " << name;
            }
        });
}

TEST_F (Faces, ShowEveryControlOnceAndNothingCoversAnother)
{
    // Collects across all panels, for the check after the visits.
    std::set<juce::String> placed;
    forEachPanel (
        [&] (const jSimpleArchive& module, const juce::XmlElement& panel)
        {
            const auto background = panel.getStringAttribute ("background");
            // "rack.png" becomes "rack", which leads to "rack_thumb.png" and decides whether the
            // right edge loses 10 units.
            const auto view = background.upToLastOccurrenceOf (".", false, false);
            placed.insert (juce::File (module.getPath()).getFileName());
            EXPECT_TRUE (module.loadImage (background).isValid());
            EXPECT_TRUE (module.loadImage (view + "_thumb.png").isValid());

            // The right edge of a rack lies below the scroll bar.
            const Area whole (0, 0, (float) panel.getIntAttribute ("cx") - (view == "rack" ? 10.0f : 0.0f),
                              (float) panel.getIntAttribute ("cy"));
            std::vector<Part> parts;
            std::set<juce::String> shown;
            for (const auto* control : panel.getChildIterator())
            {
                // One control may serve two parameters. A missing attribute adds an empty name.
                for (const auto* name : { "MapName", "MapName2nd" })
                    shown.insert (control->getStringAttribute (name));
                if (const auto part = readPart (module, *control))
                {
                    EXPECT_TRUE (whole.contains (part->seen)) << part->name << " hangs out: " << part->seen.toString();
                    // Compares with the parts read so far, so each pair is checked once. Half a
                    // unit is taken off each side, so parts that merely touch pass.
                    for (const auto& other : parts)
                        EXPECT_FALSE (part->seen.reduced (0.5f).intersects (other.seen) && part->name != other.name)
                            << part->name << " covers " << other.name;
                    parts.push_back (*part);
                }
            }
            // Has to wait until all controls of the panel are read. Each view is checked by
            // itself: a control on the pedal doesn't make up for one missing in the rack.
            for (const auto& name : getParameterMap (module))
                EXPECT_TRUE (shown.count (name) > 0) << name << " has no control";
        });
    // `forEachPanel` passes silently over a module with neither view; it shows up here because it
    // was never placed.
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
        EXPECT_TRUE (placed.count (file.getFileName()) > 0) << file.getFileName() << " can't be placed anywhere";
}
