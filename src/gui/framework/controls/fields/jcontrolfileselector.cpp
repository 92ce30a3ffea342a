/*
 * Shows the chosen file on a glass field and opens a browser on a click. The browser does not talk
 * to the control directly but through a small relay component, so either of them may go first.
 * What it reports arrives in say(), which stores a choice as the value, sends it and passes
 * further news to the control's own listener. What it wants to know arrives in ask().
 */
#include "gui/framework/controls/fields/jcontrolfileselector.h"

#include "gui/framework/controls/displays/displaytext.h"
#include "gui/framework/dialogs/actbrowser.h"
#include "gui/framework/dialogs/jcontrolfileselector_expanded.h"
#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/controlbuilder.h"

/** Carries what a browser says to the control as long as that is there. It lives as long as the browser. */
class jControlFileSelector::browserline : public juce::Component, public genericlistener
{
public:
    // The safe pointer becomes null when the control is deleted. From then on messages are dropped
    // and questions are answered with an empty value.
    explicit browserline (jControlFileSelector& s) : selector (&s) {}

    void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override
    {
        if (selector != nullptr)
            selector->say (name, a, b, c);
    }
    juce::var ask (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override
    {
        return selector != nullptr ? selector->ask (name, a, b, c) : juce::var();
    }

private:
    SafePointer<jControlFileSelector> selector;
};

jControlFileSelector::~jControlFileSelector()
{
    // The browser may still be open when the control goes, for instance when the panel is rebuilt.
    // It is asked to close later, not deleted here.
    if (browser != nullptr)
        browser->closeAsync ({});
}

void jControlFileSelector::resized()
{
    // The glass is rendered once for each size, and renderControl() only copies it.
    renderGlassPanelImage (this, glass, getWidth(), getHeight());
    jControl::resized();
}

void jControlFileSelector::renderControl()
{
    controlImage.clear (controlImage.getBounds(), juce::Colour (0xaa000000));
    juce::Graphics g (controlImage);
    g.drawImageAt (glass, 0, 0);

    auto room = getLocalBounds();
    // The arrow takes a square at the right. A field of 200 by 30 leaves 170 pixels for the text,
    // which starts 7 pixels in and has a font height of 15.
    const auto arrow = room.removeFromRight (getHeight());
    const auto file = getMapping().value.toString();
    g.setFont (font.withHeight (0.5f * (float) getHeight()));
    g.setColour (findColour (juce::ComboBox::textColourId).withMultipliedAlpha (file.isEmpty() ? 0.6f : 1.0f));
    // Only the part after the last slash is shown, and a text without a slash is shown whole. The
    // hint for an empty value is drawn fainter.
    g.drawText (file.isEmpty() ? offered.textWhenEmpty
                               : formatDisplayText (file).fromLastOccurrenceOf ("/", false, false),
                room.withTrimmedLeft (getHeight() / 4), juce::Justification::centredLeft);
    // From here on coordinates count from the corner of the arrow's square, so this has to follow
    // the text.
    g.setOrigin (arrow.getPosition());
    drawDropDownArrow (g, this, arrow.getWidth(), arrow.getHeight());
}

void jControlFileSelector::valueChanged()
{
    if (const auto file = getMapping().value.toString(); file.isNotEmpty())
        setPlainTip (formatDisplayTip (file));
}

void jControlFileSelector::onMouseDown (const juce::MouseEvent&)
{
    // One browser at a time. The pointer turns null by itself when the browser is deleted, and the
    // next click can open another.
    if (browser != nullptr)
        return;
    // The relay belongs to this function until a browser exists. If none could be opened, it is
    // deleted on return; otherwise release() below hands it over as an invisible child.
    auto line = std::make_unique<browserline> (*this);
    if (offered.isActProfile)
        browser = openActBrowser ({ .host = getNotificationHost(),
                                    .listener = line.get(),
                                    .folder = offered.folder,
                                    .pattern = offered.wildcard,
                                    .routing = offered.routing });
    else
        browser = new jcontrolfileselector_expanded (offered.folder, offered.wildcard, getNotificationHost(),
                                                     line.get(), getArchive());
    if (browser != nullptr)
        browser->addChildComponent (line.release());
}

void jControlFileSelector::say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c)
{
    // The listener is looked up for each message, and without one the message is dropped.
    const auto tell = [this] (const juce::var& value, const juce::var& more, const juce::var& evenMore = {})
    {
        if (auto* told = getListener())
            told->say ("jControl", value, more, evenMore);
    };

    if (name.equalsIgnoreCase ("done"))
        return;
    // These messages go straight to the listener and leave the value alone. Any other name except
    // "done" is taken as a choice, with the new value in c.
    if (name == "jControl")
        tell (a.toString(), b);
    else if (name == "audition_gain" || name == "act_quality")
        tell (name, a);
    else
    {
        setValue (getMapName(), c);
        // When sending fails, nothing more is told and the browser stays open.
        if (!sendValue())
            return;
        // A plain "file" may close the browser. Another name is passed on as well, together with
        // c, and leaves the browser open.
        if (name != "file")
            tell (getMapName(), name, c);
        else if (offered.closesBrowser && browser != nullptr)
            browser->closeAsync ({});
    }
}

juce::var jControlFileSelector::ask (const juce::String& name, const juce::var& a, const juce::var& b,
                                     const juce::var& c)
{
    // The browser learns the current choice from the control itself; all other questions go to the
    // listener.
    if (name == "file")
        return getValue (getMapName());
    return getListener() != nullptr ? getListener()->ask (name, a, b, c) : juce::var();
}

jControl* buildFileSelector (ControlBuilder& skin)
{
    auto& selector = skin.add<jControlFileSelector>();
    selector.setChoice ({ .folder = skin.getText ("cTopLabel"),
                          .wildcard = skin.getText ("cBottomLabel", "*"),
                          .textWhenEmpty = skin.getText ("cTextWhenEmpty", "Choose a file"),
                          .closesBrowser = skin.getFlag ("bToggle", true),
                          .isActProfile = skin.getFlag ("bUseInfo3", false),
                          .routing = skin.getInt ("iEnforceGSR", -1) });
    selector.setTypeface (skin.loadTypeface (true));
    selector.setBounds (skin.getBounds());
    return &selector;
}
