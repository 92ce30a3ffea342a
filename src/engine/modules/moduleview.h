#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <optional>

/** What sort of values a control of a module's view gives; the numbers are stored in presets. */
enum class ControlType
{
    continuous = 0,
    positions = 1,
    momentary = 2,
    toggle = 3,
    unmappable = 4
};

/** The value range of a control, as its skin gives it. */
struct ControlRange
{
    ControlType type = ControlType::unmappable;
    double fMin = 0, fMax = 0;
    double fTipMin = 0, fTipMax = 0; ///< what the control shows; both 0 unless the skin gives them
    double fLog = -1;                ///< taper factor, -1 for none
    bool isInteger = false;          ///< a continuous control that stops at whole numbers
    int iMin = 0, iMax = 0;          ///< first and last position
};

/** A module's panel in the editor, as far as the module needs to know it. The GUI implements it. Message thread only.
 */
class ModuleView
{
public:
    virtual ~ModuleView() = default;

    virtual juce::Component& getComponent() = 0;

    /** The component that the view was created in, or null. */
    virtual juce::Component* getOuterComponent() = 0;

    /** Makes every control ask for its value again. */
    virtual void refreshControls() = 0;

    /** True when the module's values now select another skin file than the one that is loaded. */
    virtual bool needsReload() = 0;

    /** The control that sets a parameter (its map name, compared without regard to case); displays don't count. */
    virtual std::optional<ControlRange> findControl (const juce::String& mapName) = 0;

    /** Let the player choose another look. */
    virtual void customiseBackground (int forAllViews) = 0;
    virtual void customiseControls (int forAllViews) = 0;
    virtual void customiseSkin (int forAllViews) = 0;
};
