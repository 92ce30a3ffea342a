/*
 * Shows a panel below the row of a preset or recording, with a framed picture on the left and a
 * text beside it. The derived constructors fetch both and hand them to show(), whose setSize()
 * leads to resized() and so places the parts. A preset's text is stored on return, on loss of
 * focus and on destruction, if it differs from what was stored last. Recordings and read-only
 * presets lock the editor instead.
 */
#include "gui/editor/browser/preset_metainfo.h"

#include "gui/editor/browser/actlibrary.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "storage/images.h"

preset_metainfo::preset_metainfo (const BrowserSetup& s, bankbackgroundpanel& l, const presetinfo& p)
    : setup (s), preset (p), list (l)
{
    editor.setMultiLine (true, true);
    // Return then fires onReturnKey, where the preset panel stores its text.
    editor.setReturnKeyStartsNewLine (false);
    editor.setColour (juce::TextEditor::textColourId, browsercolours::text);
    addAndMakeVisible (editor);
}

bool preset_metainfo::isInUse() const
{
    // No component has the focus while another application is in front; the last focused one of
    // this window then stands in for it.
    const auto* const focused = getCurrentlyFocusedComponent();
    return (focused != nullptr ? focused : getPeer()->getLastFocusedSubcomponent()) == &editor;
}

void preset_metainfo::show (const juce::Image& newPicture, const juce::String& text, int topOfBoth, int width)
{
    picture = newPicture;
    top = topOfBoth;
    editor.setFont (15.0f * (float) setup.scale);
    editor.setText (text, false);
    // Must come last, as resized() reads picture and top. With a top of 45 and a picture 120 high
    // the panel is 185 high; without a picture the text gets 30, which makes 95.
    setSize (width, top + std::max (picture.getHeight(), 30) + 20);
}

// Call this before show(): a JUCE editor gives its text colour to text that is inserted later, not
// to what it already holds.
void preset_metainfo::makeReadOnly()
{
    editor.setReadOnly (true);
    editor.setCaretVisible (false);
    editor.setPopupMenuEnabled (false);
    editor.setAlpha (0.66f);
    editor.setColour (juce::TextEditor::textColourId, juce::Colours::white); // as bright as other texts after that
    for (const int id : { (int) juce::TextEditor::highlightColourId, (int) juce::TextEditor::outlineColourId,
                          (int) juce::TextEditor::shadowColourId })
        editor.setColour (id, juce::Colours::transparentBlack);
}

void preset_metainfo::resized()
{
    // The picture starts at 10, so one 188 wide ends at 198 and the text begins at 213, after a
    // gap of 15.
    const int left = picture.isValid() ? picture.getWidth() + 25 : 10;
    editor.setBounds (left, top, getWidth() - left - 20, std::max (picture.getHeight(), 30));
}

void preset_metainfo::paint (juce::Graphics& g)
{
    g.setColour (browsercolours::preset);
    g.fillRoundedRectangle (getLocalBounds().reduced (2).toFloat(), 2.0f);
    if (!picture.isValid())
        return;

    const auto scale = (float) setup.scale;
    juce::Path frame;
    frame.addRoundedRectangle (picture.getBounds().withPosition (10, top).toFloat(), 10.0f * scale);
    {
        // The clip ends with this block. The outline is centred on the edge of the path and would
        // otherwise lose its outer half.
        const juce::Graphics::ScopedSaveState state (g);
        g.reduceClipRegion (frame);
        g.setOpacity (1.0f);
        g.drawImageAt (picture, 10, top);
    }
    g.setColour (juce::Colours::white.withAlpha (0.5f));
    g.strokePath (frame, juce::PathStrokeType (scale));
}

void preset_metainfo::mouseDoubleClick (const juce::MouseEvent&) { list.loadPreset (preset.getIds()); }

// Presets
preset_metainfo_PRESET::preset_metainfo_PRESET (const BrowserSetup& s, bankbackgroundpanel& l, const bankinfo& bank,
                                                const presetinfo& p, int width)
    : preset_metainfo (s, l, p)
{
    for (auto* const label : { &screenshotLabel, &descriptionLabel })
    {
        label->setFont (15.0f);
        label->setAlpha (0.5f);
        label->setBorderSize ({});
        label->setColour (juce::Label::textColourId, browsercolours::text);
        // Clicks pass through to the panel, so a double click on a label loads the preset, too.
        label->setInterceptsMouseClicks (false, false);
        addAndMakeVisible (label);
    }
    if (preset.readOnly)
        makeReadOnly();
    editor.onReturnKey = [this]
    {
        storeDescription();
        // Taking the focus from the editor fires onFocusLost as well. After a successful store
        // that second call finds nothing changed and returns.
        setWantsKeyboardFocus (true);
        grabKeyboardFocus();
    };
    editor.onFocusLost = [this] { storeDescription(); };

    // A quarter of the window, at whatever scale it was when the preset was saved.
    const auto screenshot = jPresetManager::getInstance().getPresetScreenshot (bank, preset.id);
    // At scale 1.5 a screenshot 1500 wide is shrunk by 281.25 / 1500 = 0.1875. An invalid one is
    // left out before its width of 0 could become the divisor.
    const auto shown =
        screenshot.isValid() ? scaleImage (screenshot, 187.5 * setup.scale / screenshot.getWidth()) : juce::Image();
    // setSize() in there reaches this class's resized(), as the base class is complete and the
    // labels exist. From the base constructor it would only reach the base version.
    show (shown, jPresetManager::getPresetDescription (preset), setup.scaled (30), width);
    // Read back from the editor, so that later comparisons are between two texts of the editor and
    // only a real edit counts as a change.
    stored = editor.getText();
}

preset_metainfo_PRESET::~preset_metainfo_PRESET() { storeDescription(); }

void preset_metainfo_PRESET::storeDescription()
{
    const auto text = editor.getText();
    if (preset.readOnly || text == stored)
        return;
    auto& store = jPresetManager::getInstance();
    // The store is asked for the preset as it is now, since the copy in this panel dates from when
    // it was built. If it is gone or can't be written, stored stays as it was and the next call
    // tries again.
    if (auto now = store.findPreset (preset.getIds()); now && store.setPresetDescription (*now, text))
        stored = text;
}

void preset_metainfo_PRESET::resized()
{
    // Goes first, because the description label takes its place and width from the editor.
    preset_metainfo::resized();
    screenshotLabel.setVisible (picture.isValid());
    screenshotLabel.setBounds (10, 2, picture.getWidth(), setup.scaled (20));
    descriptionLabel.setBounds (editor.getX(), 2, editor.getWidth(), setup.scaled (20));
}

// Recordings
preset_metainfo_ACT::preset_metainfo_ACT (const BrowserSetup& s, bankbackgroundpanel& l, const bankinfo& bank,
                                          const presetinfo& recording, int width)
    : preset_metainfo (s, l, recording)
{
    makeReadOnly();
    const ActLibrary library (bank.path, setup.scale);
    show (library.loadPicture (recording.id), library.describeForPlayer (recording), setup.scaled (15), width);
}
