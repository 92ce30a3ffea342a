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
    juce::String name;
    Area seen;
};

class Faces : public testing::Test
{
protected:
    /** The letters of all labels. */
    juce::Font getFont (float height) const
    {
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
        if (!strip || !strip->image.isValid())
            return {};
        juce::Rectangle<int> body;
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
            const auto ending = control.hasTagName ("jControlButton") ? "_E.b.filmstrip" : "_E.r.filmstrip";
            const auto body = getBody (archive, control.getStringAttribute ("filmstrip_p") + ending);
            EXPECT_FALSE (body.isEmpty()) << name << " has no picture";
            return Part{ name, body + area.getPosition() };
        }
        if (control.hasTagName ("jControlTextLabel"))
        {
            const auto size = number ("fLabelSize");
            return Part{
                name, { area.getX(), area.getY() + 0.2f * size, getFont (size).getStringWidthFloat (name), 0.6f * size }
            };
        }
        if (control.hasTagName ("jControlLED"))
        {
            const auto lens = archive.loadImage (control.getStringAttribute ("bg"));
            EXPECT_TRUE (lens.isValid()) << control.getStringAttribute ("bg");
            return Part{ "lamp",
                         area.withSize (lens.getWidth(), lens.getHeight()).reduced (0.35f * (float) lens.getWidth()) };
        }
        return Part{ name, area };
    }

    std::unique_ptr<jSimpleArchive> shared =
        openArchiveOrFolder (dataFolder.getChildFile ("gui/shared").getFullPathName());

private:
    std::map<juce::String, Area> bodies;
};

/** What the panel moves. A second map of a circuit is for controls that have no place there. */
std::set<juce::String> getParameterMap (const jSimpleArchive& module)
{
    std::set<juce::String> names;
    const auto network = module.loadXml ("circuitnetwork.xml");
    for (const auto* circuit : network->getChildIterator())
        if (const auto* map = circuit->getChildByName ("parametermap"))
            for (int i = 0; i < map->getNumAttributes(); ++i)
                names.insert (map->getAttributeValue (i));
    return names;
}
} // namespace

TEST_F (Faces, ShowEveryControlOnceAndNothingCoversAnother)
{
    const auto modules = dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa");
    ASSERT_FALSE (modules.isEmpty());
    for (const auto& file : modules)
    {
        jSimpleArchive module (file.getFullPathName());
        module.setNextArchive (shared.get());
        const auto parameters = getParameterMap (module);
        int views = 0;
        for (const juce::String view : { "pedal", "rack" })
        {
            const auto panel = module.loadXml ("gui_" + view + ".xml");
            if (panel == nullptr)
                continue;
            ++views;
            SCOPED_TRACE ((file.getFileNameWithoutExtension() + ", " + view).toStdString());
            EXPECT_TRUE (module.loadImage (panel->getStringAttribute ("background")).isValid());
            EXPECT_TRUE (module.loadImage (view + "_thumb.png").isValid());

            // The right edge of a rack lies below the scroll bar.
            const Area whole (0, 0, (float) panel->getIntAttribute ("cx") - (view == "rack" ? 10.0f : 0.0f),
                              (float) panel->getIntAttribute ("cy"));
            std::vector<Part> parts;
            std::set<juce::String> shown;
            for (const auto* control : panel->getChildIterator())
            {
                for (const auto* name : { "MapName", "MapName2nd" })
                    shown.insert (control->getStringAttribute (name));
                if (const auto part = readPart (module, *control))
                {
                    EXPECT_TRUE (whole.contains (part->seen)) << part->name << " hangs out: " << part->seen.toString();
                    for (const auto& other : parts)
                        EXPECT_FALSE (part->seen.reduced (0.5f).intersects (other.seen) && part->name != other.name)
                            << part->name << " covers " << other.name;
                    parts.push_back (*part);
                }
            }
            for (const auto& name : parameters)
                EXPECT_TRUE (shown.count (name) > 0) << name << " has no control";
        }
        EXPECT_GT (views, 0) << file.getFileName() << " can't be placed anywhere";
    }
}
