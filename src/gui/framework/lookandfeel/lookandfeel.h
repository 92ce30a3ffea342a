#pragma once

#include "gui/framework/lookandfeel/typefaces.h"

#include <juce_gui_basics/juce_gui_basics.h>

/** The one look and feel of the process: every component that isn't a skin's control takes its colours, fonts and
   drawing from here. */
class lookAndFeelCorvane : public juce::LookAndFeel_V4
{
public:
    /** The colour of everything that wants to be seen: titles, chosen things. Look it up as any other colour. */
    static constexpr int accentColourId = 0x1005000;

    lookAndFeelCorvane();

    /** By which all that is drawn here is larger than its plain size. The editor and the program set it. */
    float guiScale = 1.0f;

    juce::Typeface::Ptr getTypefaceForFont (const juce::Font&) override;

    /** The plain panel on which menus and skins without a picture stand. */
    void drawPanelBackground (juce::Graphics& g, int width, int height, bool hasBottomShadow) const;
    /** Draws it into an image, which gets the size. */
    void renderPanelBackground (juce::Image& image, int width, int height, bool hasBottomShadow) const;

    // Buttons and windows
    void drawButtonBackground (juce::Graphics&, juce::Button&, const juce::Colour&, bool isHighlighted,
                               bool isDown) override;
    juce::Font getTextButtonFont (juce::TextButton&, int height) override;
    void drawToggleButton (juce::Graphics&, juce::ToggleButton&, bool isHighlighted, bool isDown) override;
    void drawTickBox (juce::Graphics&, juce::Component&, float x, float y, float width, float height, bool isTicked,
                      bool isEnabled, bool isHighlighted, bool isDown) override;
    juce::Button* createDocumentWindowButton (int type) override;

    // Menus, tips and alerts
    int getDefaultMenuBarHeight() override { return (int) (24 * guiScale); }
    void drawMenuBarBackground (juce::Graphics&, int width, int height, bool isMouseOver,
                                juce::MenuBarComponent&) override;
    juce::Font getPopupMenuFont() override;
    void drawPopupMenuBackground (juce::Graphics&, int width, int height) override;
    void drawPopupMenuItem (juce::Graphics&, const juce::Rectangle<int>& area, bool isSeparator, bool isActive,
                            bool isHighlighted, bool isTicked, bool hasSubMenu, const juce::String& text,
                            const juce::String& shortcut, const juce::Drawable* icon,
                            const juce::Colour* textColour) override;
    /** What stands before the first "^" of a tip is its title. */
    juce::TextLayout layoutTooltipText (const juce::String& text, juce::Colour colour) const;
    juce::Rectangle<int> getTooltipBounds (const juce::String& text, juce::Point<int> position,
                                           juce::Rectangle<int> parentArea) override;
    void drawTooltip (juce::Graphics&, const juce::String& text, int width, int height) override;
    juce::Font getAlertWindowTitleFont() override;
    juce::Font getAlertWindowMessageFont() override;
    int getAlertWindowButtonHeight() override;
    void drawAlertBox (juce::Graphics&, juce::AlertWindow&, const juce::Rectangle<int>& textArea,
                       juce::TextLayout&) override;

    // Lists, sliders and texts
    int getDefaultScrollbarWidth() override { return 12; }
    void drawScrollbar (juce::Graphics&, juce::ScrollBar&, int x, int y, int width, int height, bool isVertical,
                        int thumbStart, int thumbSize, bool isMouseOver, bool isMouseDown) override;
    void drawGroupComponentOutline (juce::Graphics&, int width, int height, const juce::String& text,
                                    const juce::Justification&, juce::GroupComponent&) override;
    void drawComboBox (juce::Graphics&, int width, int height, bool isDown, int buttonX, int buttonY, int buttonWidth,
                       int buttonHeight, juce::ComboBox&) override;
    void positionComboBoxText (juce::ComboBox&, juce::Label&) override;
    juce::Font getComboBoxFont (juce::ComboBox&) override;
    /** What is enlarged as a whole gets menus of the usual size: they are drawn for the GUI scale already. */
    bool shouldPopupMenuScaleWithTargetComponent (const juce::PopupMenu::Options&) override { return false; }
    juce::PopupMenu::Options getOptionsForComboBoxPopupMenu (juce::ComboBox&, juce::Label&) override;
    juce::Font getLabelFont (juce::Label&) override;
    juce::Label* createSliderTextBox (juce::Slider&) override;
    int getSliderThumbRadius (juce::Slider&) override;
    void drawLinearSlider (juce::Graphics&, int x, int y, int width, int height, float position, float low, float high,
                           juce::Slider::SliderStyle, juce::Slider&) override;
    void drawLinearSliderThumb (juce::Graphics&, int x, int y, int width, int height, float position, float low,
                                float high, juce::Slider::SliderStyle, juce::Slider&) override;
    void drawFileBrowserRow (juce::Graphics&, int width, int height, const juce::File&, const juce::String& name,
                             juce::Image* icon, const juce::String& size, const juce::String& time, bool isFolder,
                             bool isSelected, int index, juce::DirectoryContentsDisplayComponent&) override;
    const juce::Drawable* getDefaultFolderImage() override { return &folderIcon; }
    const juce::Drawable* getDefaultDocumentFileImage() override { return &documentIcon; }
    void layoutFileBrowserComponent (juce::FileBrowserComponent&, juce::DirectoryContentsDisplayComponent*,
                                     juce::FilePreviewComponent*, juce::ComboBox* pathBox, juce::TextEditor* nameBox,
                                     juce::Button* upButton) override;

private:
    class GlassWindowButton;

    static void drawBottomShadow (juce::Graphics&, int width, int height);
    void drawThumbSphere (juce::Graphics&, juce::Point<float> corner, float diameter, juce::Colour,
                          float thickness) const;

    juce::Colour thumbColour, selectedTextColour, panelColour;
    InterTypefaces typefaces;
    juce::DrawablePath folderIcon, documentIcon;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (lookAndFeelCorvane)
};

/** The arrow that tells of a list below a control. */
void drawDropDownArrow (juce::Graphics& g, const juce::Component* component, int width, int height);

/** Makes it the look and feel of everything that has none of its own. Later calls change nothing. */
void installDefaultLookAndFeel();

/** JUCE enlarges finished pictures when the desktop asks for larger windows. After this a pixel of a component is a
   pixel of the screen, and the program draws larger by itself: nothing gets blurred. The look and feel calls it when it
   is made, a window when the desktop has changed. */
void takeOverDesktopScale();
/** By how much the desktop enlarges windows, as it was then. */
float getSystemScaleFactor();
