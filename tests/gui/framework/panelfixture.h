#pragma once

#include "gui/framework/control/bubblemessage.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/jcontrolpanel.h"
#include "gui/hand.h"
#include "storage/memoryarchive.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <map>

/** A panel that keeps the values of its controls, as a module does, and writes down what it hears. */
class ValuePanel : public jControlPanel
{
public:
    using jControlPanel::jControlPanel;

    std::map<juce::String, juce::var> values;
    juce::StringArray heard;         ///< "NAME=VALUE" of every say ("jControl"), else the message and its values
    juce::StringArray gestures;      ///< "begin", each position, "end"
    std::function<void()> whenHeard; ///< called once
    juce::String midiMapping;
    int hostSlot = -1; ///< the automation slot that every control is mapped to
    bool isInHost = true;
    int painted = 0; ///< how often the panel was painted, or a part of it

    void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var&) override
    {
        heard.add (name == "jControl" ? a.toString() + "=" + b.toString()
                                      : (name + " " + a.toString() + " " + b.toString()).trimEnd());
        if (name == "jControl")
            values[a.toString()] = b;
        if (whenHeard)
            std::exchange (whenHeard, nullptr)();
    }

    juce::var ask (const juce::String& name, const juce::var& a, const juce::var&, const juce::var&) override
    {
        if (name == "get automation type")
            return hostSlot >= 0 ? juce::var (hostSlot) : juce::var();
        if (name == "get midi automation string")
            return midiMapping;
        const auto value = values.find (a.toString());
        return name == "jControl" && value != values.end() ? value->second : juce::var();
    }

    void beginGesture (int) override { gestures.add ("begin"); }
    void valueChanged (int, float position) override { gestures.add (juce::String (position, 3)); }
    void endGesture (int) override { gestures.add ("end"); }
    bool isAutomationAvailable() const override { return isInHost; }
    void paintOverBackground (juce::Graphics&) override { ++painted; }
};

/** A skin in a window, and a hand. */
class PanelFixture : public testing::Test
{
protected:
    PanelFixture()
    {
        installDefaultLookAndFeel();
        setSharedFolder (juce::File::getSpecialLocation (juce::File::tempDirectory));
    }

    /** Opens a skin, given as its elements. */
    ValuePanel& open (const juce::String& elements, const juce::String& attributes = "cx='400' cy='300'")
    {
        archive.add ("skin.xml", "<jControlPanel " + attributes + ">" + elements + "</jControlPanel>");
        panel = std::make_unique<ValuePanel> (&window, &archive);
        panel->loadFromXml (archive, "skin.xml");
        window.addAndMakeVisible (*panel);
        window.setSize (std::max (1, panel->getWidth()), std::max (1, panel->getHeight()));
        if (!window.isOnDesktop())
            openWindow (window);
        wait (20);
        return *panel;
    }

    jControl& get (const juce::String& mapName) { return *panel->findControl (mapName); }

    /** Puts a picture of one colour into the skin, behind the header that filmstrips have. */
    void addPicture (const juce::String& name, int width, int height, juce::Colour colour = juce::Colours::white,
                     std::initializer_list<int> header = {})
    {
        juce::Image image (juce::Image::ARGB, width, height, true);
        image.clear (image.getBounds(), colour);
        juce::MemoryOutputStream data;
        for (const int byte : header)
            data.writeByte ((char) byte);
        juce::PNGImageFormat().writeImageToStream (image, data);
        archive.add (name, data.getMemoryBlock());
    }

    /** The tip or help that is shown, or null. */
    jBubbleMessageComponent* getBubble()
    {
        for (auto* child : window.getChildren())
            if (auto* bubble = dynamic_cast<jBubbleMessageComponent*> (child))
                return bubble;
        return nullptr;
    }

    /** What the player sees. */
    juce::Image look() { return window.createComponentSnapshot (window.getLocalBounds(), true, 1.0f); }

    juce::Component window;
    MemoryArchive archive;
    std::unique_ptr<ValuePanel> panel;
    Hand mouse;
};
