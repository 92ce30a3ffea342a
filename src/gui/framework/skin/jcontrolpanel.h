#pragma once

#include "gui/framework/control/jcontrol.h"

/** A panel that a skin lays out: it reads the layout, makes the controls, and stands between them and their values.

    It is the listener of every control it made. On its own it answers nothing, so the controls keep what the skin gives
    them; whoever owns the values derives from it and overrides say() and ask(). */
class jControlPanel : public juce::Component,
                      public juce::Button::Listener,
                      public genericlistener,
                      public automationlistener
{
public:
    /** The parent gives the scale and the platform, and notices open over it. An archive of null stands for the shared
        one. Both must outlive the panel. */
    explicit jControlPanel (juce::Component* parent = nullptr, const jSimpleArchive* archive = nullptr);
    ~jControlPanel() override;

    // Skins
    /** Reads a layout and makes its controls. On a tablet "gui_rack_tablet.xml" stands in for "gui_rack.xml" when the
        archive has it. The player may have dressed the panel with a picture (its id in the presets) and a colour for
       all texts. False when there is no layout, or when it gives no size: then the panel is as large as its controls.
     */
    bool loadFromXml (const jSimpleArchive& archive, const juce::String& fileName,
                      const juce::String& customisation = {}, const juce::String& labelColour = {});

    /** Makes a single control from its XML, in plain size; the panel gets the size of it. */
    bool loadLayoutFromString (const juce::String& text);
    void loadLayoutAndShow (const juce::String& text);

    /** Null for a tag that no control has, and when the skin lacks what the control needs. */
    jControl* createControlFromXml (const juce::String& tag, const jSimpleArchive* archive, juce::XmlElement& element);

    /** Puts a control on the panel and becomes its listener. Without an element the control keeps what it has. */
    jControl& addControlFromXml (std::unique_ptr<jControl> control, const juce::XmlElement* element = nullptr);

    /** A typeface of the archive, by name ("Inter Bold") or family. An empty name is Inter, which is
        always there. The player hears once of a missing one, and the answer is null. */
    juce::Typeface::Ptr loadTypeface (const juce::String& name, bool isBold, const jSimpleArchive* archive);

    // Controls
    /** In the order in which they were made. */
    std::vector<jControl*> getControls() const;
    /** The first one of that name. */
    jControl* findControl (const juce::String& mapName) const;
    void deleteControl (const juce::String& mapName);

    /** The last control that has such a value gives it. */
    juce::var getValue (const juce::String& mapName) const;
    void setValue (const juce::String& mapName, const juce::var& value);
    void sendAllValues();
    /** Makes the controls ask for their values again: all, or those that follow others. */
    void refreshControls (bool followersOnly = false);
    void reloadControl (const juce::String& mapName);
    /** Gives the texts of the skin the colour of all plain texts. */
    void resetTextLabelColours();

    // What the skin says, and what an owner may replace
    const jSimpleArchive* getArchive() const;
    bool isInPerspective() const { return usesPerspective; }
    const juce::Image& getBackgroundImage() const { return backgroundImage; }
    const juce::String& getBackgroundName() const { return backgroundName; }
    juce::Colour getLabelColourOverride() const { return labelColourOverride; }

    /** Knobs drawn with one filmstrip get another one. Set it before the skin is loaded. */
    struct KnobSubstitution
    {
        juce::String source, replacement, background;
    };
    KnobSubstitution knobs;

    /** The largest knob of the skin, in plain size, and its filmstrip: the one that the player may replace. */
    struct LargestKnob
    {
        int width = 0;
        juce::String filmstrip;
    };
    LargestKnob biggestKnob;

    /** Shows a notice over the window. Callable from any thread. */
    void showNotification (const juce::String& text);

    // For those who derive
    /** Draws over the background, below the controls. */
    virtual void paintOverBackground (juce::Graphics&) {}
    /** The plain buttons of a skin ("TextButton"). */
    void buttonClicked (juce::Button*) override {}

    void paint (juce::Graphics&) override;

private:
    void loadBackground (const jSimpleArchive& archive, const juce::XmlElement& layout,
                         const juce::String& customisation, juce::Point<int>& size);
    void addTextButton (const juce::XmlElement& element);
    void fitToControls();
    void forEachControl (const std::function<void (jControl&)>& action);

    juce::Component::SafePointer<juce::Component> host;
    const jSimpleArchive* archive;
    std::vector<SafePointer<jControl>> controls;

    juce::Colour backgroundColour, labelColourOverride;
    juce::Image backgroundImage, lookAndFeelBackground;
    juce::String backgroundName;
    bool usesPerspective = false;

    struct LoadedTypeface
    {
        juce::String family;
        bool isBold;
        juce::Typeface::Ptr typeface;
    };
    std::vector<LoadedTypeface> typefaces;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlPanel)
};
