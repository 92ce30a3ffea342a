#pragma once

#include "gui/framework/skin/jcontrolpanel.h"
#include "storage/simplearchive.h"

/** What the builder of a control works with: one element of a skin, its sizes held within reason, and
    the panel that the control is made for.

    A builder reads the attributes that only its kind of control has. First it looks whether the pictures without which
    the control makes no sense are there, and gives up by returning null; then add() makes the control:

        jControl* buildTextLabel (ControlBuilder& skin)
        {
            skin.applyLabelColourOverride();
            auto& label = skin.add<jControlTextLabel>();
            label.setText (skin.getText ("cTopLabel"), ...);
            label.setTopLeftPosition (skin.getPosition());
            return &label;
        }
*/
class ControlBuilder
{
public:
    ControlBuilder (jControlPanel& p, const jSimpleArchive* a, juce::XmlElement& e) : panel (p), archive (a), xml (e) {}

    jControlPanel& panel;
    const jSimpleArchive* const archive; ///< may be null
    juce::XmlElement& xml;

    /** Makes the control, gives it the attributes that all controls share, and puts it on the panel. */
    template <typename control>
    control& add()
    {
        auto made = std::make_unique<control>();
        auto& added = *made;
        panel.addControlFromXml (std::move (made), &xml);
        return added;
    }

    juce::String getText (const char* attribute, const juce::String& fallback = {}) const;
    juce::StringArray getLines (const char* attribute) const;
    int getInt (const char* attribute, int fallback) const;
    double getNumber (const char* attribute, double fallback) const;
    bool getFlag (const char* attribute, bool fallback) const;
    /** Of hexadecimal digits, alpha first; what else the text holds is skipped. */
    juce::Colour getColour (const char* attribute, const juce::String& fallback) const;

    /** "x" and "y". */
    juce::Point<int> getPosition() const;
    /** "x", "y", "cx" and "cy". A missing size is the default one. */
    juce::Rectangle<int> getBounds (int defaultWidth = 0, int defaultHeight = 0) const;
    /** The same, where a size of 0 stands for that of the picture. */
    juce::Rectangle<int> getBoundsOrSize (int pictureWidth, int pictureHeight) const;

    /** Empty without a name, an archive or the file. A scale of 1 is the plain size. */
    juce::Image loadImage (const juce::String& name, double extraScale = 1.0) const;
    /** "bgscale", which is given in per cent. */
    double getBackgroundScale() const;
    std::optional<Filmstrip> loadFilmstrip (const juce::String& name, double extraScale = 1.0) const;

    /** Panels drawn in perspective have ten variants of each picture, from "_A" at the right to "_J" at the left. On
        other panels, and on those narrower than asked, it is always "_E". */
    juce::String getPerspectiveLetter (int leastPanelWidth) const;

    /** The typeface that the element names, bold by another attribute; null when it is missing. */
    juce::Typeface::Ptr loadTypeface (bool isBold) const;

    /** Lets the owner's colour of texts replace "colLabel", with the transparency that the skin gives. Goes before
     * add().
     */
    void applyLabelColourOverride();
};
