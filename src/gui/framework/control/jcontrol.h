#pragma once

#include "circuit/genericlistener.h"
#include "engine/modules/automationlistener.h"
#include "engine/modules/moduleview.h"
#include "gui/framework/control/controlmapping.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/control/jcontrolproperties.h"
#include "gui/framework/control/touchresponse.h"

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>
#include <vector>

class jBubbleMessageComponent;
class jControlPanel;
class jSimpleArchive;

/** The base of everything that a skin puts on a panel: knobs, buttons, labels, meters.

    A control doesn't own what it shows. Its mappings are copies of values that live elsewhere, under the names that the
    skin gives: "MapName" first, "MapName2nd" second. It says a value to its listener when the player changes it, and
    asks for it again on a timer or when its panel is refreshed.

    It doesn't paint itself either. renderControl() draws into controlImage when invalidate() was called, and each
    repaint only shows that picture.

    What a listener is told may close the window. So after sendValue(), refreshFromListener() and askListener() a
    control touches nothing of its own any more when they return false. Message thread only, but for showNotification().
 */
class jControl : public juce::Component, public juce::MultiTimer, public touchResponse
{
public:
    jControl();
    ~jControl() override;

    // Values
    /** An empty name changes nothing; mappings are added up to the index. */
    void setMapName (const juce::String& name, int index = 0);
    juce::String getMapName (int index = 0) const;
    ControlMapping& getMapping (int index = 0) { return mappings[(size_t) index]; }
    const ControlMapping& getMapping (int index = 0) const { return mappings[(size_t) index]; }

    /** The value of the first mapping of that name, void when there is none. While the player moves the control, a host
        that follows it hears the position. */
    juce::var getValue (const juce::String& mapName);

    /** Stores a value in every mapping of that name, within its range, and draws the control anew when that changes it.
        Controls that only display keep what lies outside the range. */
    void setValue (const juce::String& mapName, const juce::var& value);

    /** Tells the listener the value of a mapping; then the panel's controls ask for theirs again, all of them or those
        that follow others (followsSiblingChanges()). False when this control is gone. */
    bool sendValue (bool followersOnly = true, int index = 0);

    /** Asks for its values again. False when this control is gone. */
    bool refreshFromListener();

    /** Asks the listener; the answer stays void without one. False when this control is gone. */
    bool askListener (const juce::String& name, juce::var& answer);
    bool askListener (const juce::String& question, const juce::String& name, juce::var& answer);

    /** Where the value stands in fMin..fMax, 0.5 when that range is empty. */
    double getNormalisedValueUnclamped (int index = 0) const;
    /** The same from 0 to 1. */
    double getNormalisedValue (int index = 0) const;
    /** What a meter shows: silence where there is no number. */
    double getLevel() const;
    double getNormalisedIntValue (double position, int index = 0) const;
    double denormaliseValue (double x, int index = 0) const;
    double denormaliseIntValue (double x, int index = 0) const;

    /** What the player reads for the first value, and the range of it: the tip range, with the taper taken out unless
        tips are logarithmic, as they are from the start. */
    struct ShownValue
    {
        double value, low, high;
    };
    void setTipLogarithmic (bool isLogarithmic) { isTipLogarithmic = isLogarithmic; }
    ShownValue getShownValue() const;
    /** The value that belongs to what the player typed. */
    double getValueFromShown (double shown) const;

    // What the skin or the owner gives
    /** Takes over the attributes that all controls share. What else a kind of control has is read by its builder. */
    void applySkin (const juce::XmlElement& element);
    const jControlProperties& getProperties() const { return properties; }

    void setListener (genericlistener* newListener) { listener = newListener; }
    genericlistener* getListener() const { return listener; }
    void setAutomationListener (automationlistener* newListener) { automation = newListener; }
    /** Where notices open; without one they are message boxes. */
    void setNotificationHost (juce::Component* host) { notificationHost = host; }
    juce::Component* getNotificationHost() const { return notificationHost; }

    /** Asks for the mapped values every so many milliseconds; 0 stops it. */
    void setRefreshInterval (int milliseconds);
    int getRefreshInterval() const { return refreshInterval; }

    /** Enables the control only while the named value is the required one. A disabled control is drawn that opaque;
       with 0 it disappears. An empty name ends this. */
    void setEnablement (const juce::String& mapName, int requiredValue, double newFadeCoefficient);
    /** The value that holds a notice for the player: the control glows while there is one. */
    void setNotificationMapName (const juce::String& mapName);

    /** A text with a printf format for a number, or "%s" for a text. Up to "^" it is the title. */
    void setTipFormat (const juce::String& format);
    /** A tip that is shown as it stands, such as the name of a file. */
    void setPlainTip (const juce::String& text);
    /** The tips of whole numbers, one for each from 0. */
    void setTipTexts (const juce::StringArray& texts) { tipTexts = texts; }
    /** What the player knows the control as: the word before the value in its tip. */
    juce::String getShownName() const;

    /** Makes the label font from the typeface and the skin's size; then rebuildImages(). Without one the default font,
        unless the skin names a typeface: then the last one stays. */
    void setTypeface (const juce::Typeface::Ptr& newTypeface);

    /** The panel that the control stands on, or null. */
    jControlPanel* getParentPanel() const;
    /** Where pictures come from: the panel's archive, else the shared one. May be null. */
    const jSimpleArchive* getArchive() const;

    /** Shows a notice over the window. Callable from any thread. */
    void showNotification (const juce::String& text);

    /** What kind of MIDI mapping fits: that of the automation, none for displays. */
    ControlType getMidiMappingKind() const;
    /** 0 at the left edge of the parent, 100 at the right one. */
    float getHorizontalCentrePercent() const;

    // Drawing
    /** Draws the control anew, as soon as no dialog covers it. */
    void invalidate();
    /** Draws it anew in any case. */
    void markStale();

    // Tips
    void showTip();
    /** Updates the tip when it is there. */
    void refreshTip();
    /** Shows the tip at once instead of after getTipDisplayMs(). */
    void showTipNow();
    /** Shows any text beside the mouse. It takes the place of the tip until the bubble is deleted. */
    void showHelpBubble (const juce::String& text, juce::Point<int> mousePosition);
    /** The same beside a window, where there is more room. */
    void showHelpBeside (const juce::String& text, const juce::Component& window);
    void deleteBubble();

    // What each kind of control decides
    /** Draws the control into controlImage, which has its size and still shows the last picture. */
    virtual void renderControl() = 0;
    virtual void paintNotificationGlow (juce::Graphics& g);
    /** One tip text then holds for all positions. */
    virtual bool isSwitch() const { return false; }
    /** The player may type a value. */
    virtual bool isContinuous() const { return false; }
    virtual ControlType getAutomationType() const { return ControlType::unmappable; }
    virtual int getTipDisplayMs() const { return 1000; }
    /** Timers with ids of the control's own. Ids from 7438 to 7442 are the base's. */
    virtual void onTimer (int /*timerId*/) {}
    virtual bool alwaysRepaintOnSet() const { return false; }
    /** Shows a value and never sets one. Clicks on it go to the panel. */
    virtual bool isDisplayOnly() const { return false; }
    /** Asks for its value again when another control of the panel was moved. */
    virtual bool followsSiblingChanges() const { return false; }
    /** The font, the size or the colour of the labels changed. */
    virtual void rebuildImages() {}
    /** Reads again what the control lists, such as a folder. */
    virtual void reloadContent() {}
    /** setValue() stored something, or the same again. */
    virtual void valueChanged() {}
    /** Where the picture may differ from the last one. A small area saves work on what moves all the time. */
    virtual juce::Rectangle<int> getMovingArea() const { return getLocalBounds(); }
    /** Draws over the picture at each repaint. */
    virtual void paintOverlay (juce::Graphics&) {}
    virtual void afterSkinApplied() {}

    /** A view calls it when the wheel has scrolled it. Until the mouse moves, the wheel then turns no control that
       comes to lie under it. */
    static void viewHasScrolled (const juce::MouseEvent& wheel);

    // The mouse, on an enabled control. The state below is up to date.
    virtual void onMouseMove (const juce::MouseEvent&) {}
    virtual void onMouseEnter (const juce::MouseEvent&) {}
    virtual void onMouseExit (const juce::MouseEvent&) {}
    virtual void onMouseDown (const juce::MouseEvent&) {}
    virtual void onMouseDrag (const juce::MouseEvent&) {}
    virtual void onMouseUp (const juce::MouseEvent&) {}
    virtual void onMouseDoubleClick (const juce::MouseEvent&) {}
    /** Where it turns nothing, the wheel scrolls the view. */
    virtual bool hasUseForWheel() const { return false; }
    /** The deltas are those of a wheel that isn't reversed. */
    virtual void onMouseWheel (const juce::MouseEvent&, float /*deltaX*/, float /*deltaY*/) {}

    // juce::Component
    void paint (juce::Graphics&) override;
    void resized() override;
    void moved() override;
    void enablementChanged() override;
    void mouseMove (const juce::MouseEvent&) override;
    void mouseEnter (const juce::MouseEvent&) override;
    void mouseExit (const juce::MouseEvent&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    void timerCallback (int timerId) override;
    bool acceptsTouch() const override { return !isDisplayOnly(); }

protected:
    // For the pictures
    /** Changes the colours of a picture as the skin asks. Pictures that others share are copied first. */
    void applyHueModifiers (juce::Image& image) const;
    /** Lays a glass panel over the picture. */
    void renderWithBackground (juce::Image& image);
    /** What lies behind the control, in its size: its parent and the controls below it. Nobody is hidden for it. */
    juce::Image getBackgroundSnapshot();

    juce::Image controlImage;
    jControlProperties properties;
    std::vector<ControlMapping> mappings;

    juce::Font font;
    juce::Typeface::Ptr typeface;
    bool hasFont = false;
    juce::Colour labelColour;
    bool isTextCentred = false;

    /** Takes the tip away when the mouse has left, even when the window missed that. */
    bool usesMouseExitEnforcer = true;
    bool isHovering = false;
    bool isShiftHeld = false;
    bool isLeftButtonDown = false;
    juce::Point<int> lastMousePosition;

private:
    class ScopedMouseExitEnforcer;

    void recordMouse (const juce::MouseEvent&);
    bool openGesture();
    void closeGesture();
    void showContextMenu();
    void addValueEntry (juce::PopupMenu& menu, const std::shared_ptr<double>& typedValue);
    bool addHostMenu (juce::PopupMenu& menu);
    bool addMidiMenu (juce::PopupMenu& menu);
    void menuClosed (int result, double typedValue);
    void pollEnablement();
    void pollNotification();
    juce::String getTipText();
    juce::AttributedString writeHelp (const juce::String& text);
    jBubbleMessageComponent& ensureBubble();

    genericlistener* listener = nullptr;
    automationlistener* automation = nullptr;
    int automationSlot = -1;
    juce::Component::SafePointer<juce::Component> notificationHost;

    bool isStale = true, isSized = false;
    int refreshInterval = 0;
    juce::Image glassPanel;

    juce::String enablementMapName;
    int enablementValue = 0;
    double fadeCoefficient = 0.33;

    juce::String notificationMapName, notificationText;
    double glowPhase = 0;
    juce::int64 lastGlowTime = 0;

    bool isTipLogarithmic = true;
    juce::String tipFormat;
    bool isTipPlain = false;
    juce::StringArray tipTexts;
    juce::Component::SafePointer<jBubbleMessageComponent> bubble;
    bool isHelpShown = false, isMenuShown = false;
    std::unique_ptr<ScopedMouseExitEnforcer> exitEnforcer;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControl)
};
