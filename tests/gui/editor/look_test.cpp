// How players dress their modules.

#include "gui/editor/editorfixture.h"
#include "gui/framework/dialogs/coloureditor.h"

namespace
{
class Look : public EditorFixture
{
protected:
    void offerPicture (int width)
    {
        juce::Image photo (juce::Image::RGB, width, 200, true);
        photo.clear (photo.getBounds(), juce::Colours::orange);
        juce::FileOutputStream stream (picture);
        // A file stream starts at the end of an existing file. Without going back and truncating,
        // the second picture would follow the first, and a reader would still see the old one with
        // its old width.
        stream.setPosition (0);
        stream.truncate();
        juce::JPEGImageFormat().writeImageToStream (photo, stream);
    }

    /** Chooses a picture of the menu that has just opened. The first one stands for none. */
    void pickPicture (int line)
    {
        auto* const menu = juce::Component::getCurrentlyModalComponent();
        // The first press of the down key marks the first line, so 1 takes that one, which stands
        // for none, and 2 the first real picture. Keys go straight to the menu, without the mouse.
        while (line-- > 0)
            menu->keyPressed (juce::KeyPress (juce::KeyPress::downKey));
        menu->keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
    }

    // The path stays the same while its content changes. One test writes PNG data to it despite
    // the ending, as JPEG can't hold transparency.
    const juce::File picture = getDataFolder().getChildFile ("amplifier.jpg");
};
} // namespace

TEST_F (Look, APictureOfThePlayersOwnIsWornKeptAndTakenOff)
{
    auto& first = add ("Saltmarsh", jEngineGUI::effects);
    auto& second = add ("Footfall", jEngineGUI::effects);
    open();
    editor->setShownView (0, jEngineGUI::effects);
    const auto original = getPanel (first).getBackgroundName();
    // A picture of the player's own is known by the folder in its name, whatever the file is
    // called.
    const auto isDressed = [] (const jcModule& module)
    { return getPanel (module).getBackgroundName().startsWith ("customizations/"); };

    const auto pick = [&]
    {
        choose (first, { "Look of this module...", "Background image..." });
        press ("Pick image...");
        chooseFile (picture);
    };
    // One pixel short of the 750 that the message asks for. The whole list is compared, so this
    // has to be the only message.
    offerPicture (749);
    pick();
    EXPECT_EQ (door->heard.joinIntoString ("|"),
               "The image dimensions are unsuitable. Please use an image with width 750 pixels.");
    EXPECT_FALSE (isDressed (first));

    // Twice the required width is accepted, so 750 is a lower limit and not the one size allowed.
    offerPicture (1500);
    pick();
    EXPECT_TRUE (waitUntil ([&] { return isDressed (first); }));
    EXPECT_FALSE (isDressed (second));

    // The second module takes over the look that was chosen for the first, without the file
    // chooser.
    choose (second, { "Look of this module...", "Use the look that was chosen last" });
    EXPECT_TRUE (waitUntil ([&] { return isDressed (second); }));

    choose (first, { "Look of this module...", "Back to the original look" });
    EXPECT_TRUE (waitUntil ([&] { return getPanel (first).getBackgroundName() == original; }));
    // The look chosen last is kept apart from any one panel, so it is cleared here for the tests
    // that follow.
    jModuleGUI::forgetLook();
}

TEST_F (Look, APictureOfAnyShapeCoversThePanelAndLeavesItsControlsAlive)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    const auto size = getPanel (pedal).getBounds();
    // An image is a counted handle, so this copy keeps the original face for comparison after the
    // panel has put on another.
    const auto outline = getPanel (pedal).getBackgroundImage();
    const auto centre = outline.getBounds().getCentre();

    struct Picture
    {
        int height;
        juce::Colour colour;
    };
    // One much wider than the panel's shape, one much taller, and one that is fully transparent.
    // The first two must still cover the centre; the third must let the original face show
    // through.
    for (const auto& [height, colour] : { Picture{ 100, juce::Colours::orange }, Picture{ 3000, juce::Colours::orange },
                                          Picture{ 750, juce::Colours::transparentBlack } })
    {
        juce::Image photo (juce::Image::ARGB, 750, height, true);
        photo.clear (photo.getBounds(), colour);
        picture.deleteFile();
        juce::FileOutputStream stream (picture);
        juce::PNGImageFormat().writeImageToStream (photo, stream);
        // The stream stays open until the end of the round, so the data must be pushed out before
        // the program reads the file.
        stream.flush();
        choose (pedal, { "Look of this module...", "Background image..." });
        press ("Pick image...");
        chooseFile (picture);
        const auto isDressed = [&] { return getPanel (pedal).getBackgroundName().startsWith ("customizations/"); };
        ASSERT_TRUE (waitUntil (isDressed)) << height;

        const auto& worn = getPanel (pedal).getBackgroundImage();
        EXPECT_EQ (getPanel (pedal).getBounds(), size) << height;
        EXPECT_EQ (worn.getPixelAt (centre.x, centre.y),
                   colour.isOpaque() ? colour : outline.getPixelAt (centre.x, centre.y));
        // The corner keeps its transparency: the picture is worn within the panel's outline and
        // doesn't fill the whole rectangle.
        EXPECT_EQ (worn.getPixelAt (0, 0).getAlpha(), outline.getPixelAt (0, 0).getAlpha());
        auto& knob = getControl (pedal, "LEVEL");
        // The knob is still the topmost thing at its own centre, so the new picture doesn't catch
        // its mouse clicks.
        EXPECT_EQ (getPanel (pedal).getComponentAt (knob.getBounds().getCentre()), &knob);
        choose (pedal, { "Look of this module...", "Back to the original look" });
        // Each round has to end undressed. Otherwise the next wait for isDressed would succeed at
        // once with the previous picture.
        ASSERT_TRUE (waitUntil ([&] { return !isDressed(); }));
    }
    jModuleGUI::forgetLook();
}

TEST_F (Look, ScalesThatFitTheKnobsAreOffered)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    getPanel (pedal).customizeBackgroundPanel (true);
    wait (300);
    int lines = 0;
    // The function never accepts a component, so the search visits them all, and the lines of the
    // menu are counted on the way by their accessibility role.
    findComponent<juce::Component> (
        [&lines] (juce::Component& part)
        {
            const auto* const handler = part.getAccessibilityHandler();
            lines += handler != nullptr && handler->getRole() == juce::AccessibilityRole::menuItem;
            return false;
        });
    EXPECT_EQ (lines, 1 + 3) << "none, dots, numbers and ticks";
    juce::PopupMenu::dismissAllActiveMenus();
    wait (50);
}

TEST_F (Look, KnobsOfTheSameSizeAreOffered)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    auto& panel = getPanel (pedal);
    // The knobs on offer are chosen by the size of the biggest one, so without it the menu would
    // prove nothing.
    ASSERT_GT (panel.biggestKnob.width, 0);

    panel.customizeKnobs (true, true);
    pickPicture (2);
    // The choice is stored in the module, under a parameter that contains the name of the panel's
    // file.
    ASSERT_TRUE (waitUntil ([&] { return pedal.getParameter ("ck_gui_pedal.xml").toString().isNotEmpty(); }));
    wait (50);
    // The panel is fetched anew, as the reference above was taken before the change.
    EXPECT_EQ (getPanel (pedal).knobs.replacement, pedal.getParameter ("ck_gui_pedal.xml").toString());
    EXPECT_EQ (getPanel (pedal).knobs.source, getPanel (pedal).biggestKnob.filmstrip);
}

TEST_F (Look, AScaleIsWornAroundWhicheverKnobsItFits)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    auto& second = add ("Long Breath", jEngineGUI::stomps);
    auto& amp = add ("Angel", jEngineGUI::amps); // has smaller knobs, and a scale of its own
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    const auto hasScale = [] (const jcModule& module, const char* control = "LEVEL")
    {
        auto& knob = getControl (module, control);
        const auto seen = knob.createComponentSnapshot (knob.getLocalBounds());
        // Looks at one pixel, in the middle and a tenth of the way down: (50, 10) on a knob of 100
        // by 100. It is transparent on the bare knob, as the check below confirms, so an alpha
        // above 20 means that a scale is drawn there.
        return seen.getPixelAt (knob.getWidth() / 2, knob.getHeight() / 10).getAlpha() > 20;
    };
    const auto hasOwnKnobs = [] (const jcModule& module) { return getPanel (module).knobs.replacement.isEmpty(); };
    EXPECT_FALSE (hasScale (pedal));

    getPanel (pedal).customizeBackgroundPanel (true);
    pickPicture (2);
    ASSERT_TRUE (waitUntil ([&] { return hasScale (pedal); }));
    choose (second, { "Look of this module...", "Use the look that was chosen last" });
    EXPECT_TRUE (waitUntil ([&] { return hasScale (second); }));

    for (const int line : { 2, 1 }) // others, and its own again
    {
        getPanel (pedal).customizeKnobs (true, true);
        pickPicture (line);
        ASSERT_TRUE (waitUntil ([&] { return hasOwnKnobs (pedal) == (line == 1); }));
        EXPECT_TRUE (hasScale (pedal)) << line;
    }
    choose (pedal, { "Look of this module...", "Back to the original look" });
    EXPECT_TRUE (waitUntil ([&] { return !hasScale (pedal); }));

    editor->setShownView (0, jEngineGUI::amps);
    // The pedal is back to its original look, but the look chosen last is still there to be
    // pasted, even onto an amplifier with knobs of another size.
    getPanel (amp).pasteLook();
    EXPECT_TRUE (waitUntil ([&] { return getPanel (amp).knobs.background.isNotEmpty(); }));
    EXPECT_TRUE (hasScale (amp, "BASS"));
    for (const int line : { 2, 1 })
    {
        getPanel (amp).customizeKnobs (true, true);
        pickPicture (line);
        EXPECT_TRUE (waitUntil ([&] { return hasOwnKnobs (amp) == (line == 1); })) << line;
    }
    EXPECT_TRUE (hasScale (amp, "BASS"));
    jModuleGUI::forgetLook();
}

TEST_F (Look, TheColourFieldFollowsTheSliders)
{
    auto& pedal = add ("Verdell", jEngineGUI::stomps);
    open();
    editor->setShownView (0, jEngineGUI::stomps);
    choose (pedal, { "Look of this module...", "Colour of texts and drawings..." });
    wait (300);
    // Accepts whatever it is given; the type named in the call of findComponent() does the
    // choosing.
    const auto isAny = [] (auto&) { return true; };
    auto* const field = findComponent<ColourEditorComponent> (isAny);
    ASSERT_NE (field, nullptr);
    EXPECT_EQ (field->getEditedColour(), juce::Colours::black);

    mouse.click (*field);
    wait (300);
    auto* const selector = findComponent<juce::ColourSelector> (isAny);
    ASSERT_NE (selector, nullptr);
    selector->setCurrentColour (juce::Colours::gold);
    // The selector may report its change later, through the message loop, so the field is given
    // time to follow.
    EXPECT_TRUE (waitUntil ([&] { return field->getEditedColour() == juce::Colours::gold; }));

    juce::PopupMenu::dismissAllActiveMenus();
    // Checked after the popups are gone: the colour has to stay on the panel and not just be a
    // preview.
    EXPECT_TRUE (waitUntil ([&] { return getPanel (pedal).getLabelColourOverride() == juce::Colours::gold; }));
}
