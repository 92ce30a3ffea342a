#pragma once

#include "engine/modules/modulecatalogue.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

#include <optional>

/** Lies over the editor while the player carries a module to its place. The module hangs at the mouse, a glow shows
    where it would go, and a click puts it there. Escape and the right button drop it. */
class moduleselectoverlay : public jpseudomodaldialog, private juce::Timer
{
public:
    /** The listener hears "Insert UUID" (identifier, index, view kind), "Move module" (index, view kind), or "Cancel".
     */
    moduleselectoverlay (jEngineGUI& editor, genericlistener* listener, const jSimpleArchive* archive);

    /** A new module. */
    void setupInsert (const moduleCatalogueEntry& entry);
    /** One that is in the shown view. */
    void setupMove (const moduleCatalogueEntry& entry);

    void paint (juce::Graphics&) override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    bool keyPressed (const juce::KeyPress&) override;

private:
    void setup (const moduleCatalogueEntry& entry, bool isThereAlready);
    void timerCallback() override;
    void carryTo (juce::Point<int> position, bool scrolls);
    void paintAnew (juce::Rectangle<int>& area, juce::Rectangle<int> newArea);
    bool canBePlaced() const;
    bool isBetweenModules() const;

    jEngineGUI& editor;
    const jSimpleArchive& pictures;
    const juce::Font font;

    moduleCatalogueEntry module;
    juce::String refusal;
    bool isMoving = false;
    juce::Image pedalPicture, rackPicture, glow;

    std::optional<juce::Point<int>> mousePosition; ///< none while it is elsewhere
    jEngineGUI::ModuleSpot spot;
    juce::Rectangle<int> glowArea, moduleArea; ///< all that is painted
    int blinkTime = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (moduleselectoverlay)
};
