/*
 * Builds panels from short XML texts and checks what the skin code makes of them, from sizes and
 * limits to pictures, colours and typefaces. Files that a test needs go into the fixture's archive
 * in memory before the panel or a loader asks for them. Some tests use the fixture's panel through
 * open(), others load a jControlPanel of their own. The picture tests call the loaders directly
 * and compare pixel data, to tell a shared picture from an equal one.
 */
#include "gui/framework/panelfixture.h"
#include "gui/framework/skin/controlbuilder.h"
#include "gui/framework/skin/sharedpictures.h"
#include "gui/framework/skin/skinlimits.h"
#include "storage/simplearchivecreate.h"

namespace
{
class SkinTest : public PanelFixture
{
protected:
    juce::Rectangle<int> getChildBounds (int index) { return panel->getChildComponent (index)->getBounds(); }
};

// Draws nothing, as its test asks only for names, listener and values.
class PlainControl : public jControl
{
    void renderControl() override {}
};
} // namespace

TEST_F (SkinTest, IsDrawnAsLargeAsItsArchiveSays)
{
    archive.setScale (1.5);
    // At a scale of 1.5, 11 and 101 become 16.5 and 151.5, and the expected 16 and 151 show that
    // fractions are cut, not rounded. The unknown element yields no child, but the button without
    // attributes does.
    open ("<TextButton label='A' x='11' y='20' cx='101' cy='30'/><nosuchcontrol x='5'/><TextButton/>");
    EXPECT_EQ (panel->getBounds(), juce::Rectangle (0, 0, 600, 450));
    EXPECT_EQ (panel->getNumChildComponents(), 2);
    EXPECT_EQ (getChildBounds (0), juce::Rectangle (16, 30, 151, 45));
}

TEST_F (SkinTest, WithoutASizeIsAsLargeAsItsControls)
{
    archive.add ("skin.xml",
                 juce::String ("<jControlPanel><TextButton x='10' y='20' cx='100' cy='50'/></jControlPanel>"));
    jControlPanel sized (&window, &archive);
    // The panel is filled although the result is false; panels that state cx and cy give true in
    // the next test. The controls end at 110 and 70, and the size leaves the same gaps of 10 and
    // 20 beyond them as before them.
    EXPECT_FALSE (sized.loadFromXml (archive, "skin.xml"));
    EXPECT_EQ (sized.getBounds(), juce::Rectangle (0, 0, 120, 90));

    EXPECT_FALSE (sized.loadFromXml (archive, "missing.xml"));
}

TEST_F (SkinTest, ATabletHasItsOwnLayoutWhereThereIsOne)
{
    archive.add ("rack.xml", juce::String ("<jControlPanel cx='100' cy='50'/>"));
    archive.add ("pedal.xml", juce::String ("<jControlPanel cx='100' cy='50'/>"));
    archive.add ("pedal_tablet.xml", juce::String ("<jControlPanel cx='200' cy='50'/>"));
    // Set before the panels load, since it decides which file is read: rack.xml has no _tablet
    // twin and is read itself, pedal.xml has one that replaces it.
    setGuiPlatform (window, GuiPlatform::tablet);
    jControlPanel tablet (&window, &archive);
    EXPECT_TRUE (tablet.loadFromXml (archive, "rack.xml"));
    EXPECT_EQ (tablet.getWidth(), 100);
    EXPECT_TRUE (tablet.loadFromXml (archive, "pedal.xml"));
    EXPECT_EQ (tablet.getWidth(), 200);
}

TEST_F (SkinTest, TakesItsSizeFromItsPictureAndAskedSizesAreHeld)
{
    addPicture ("wood.png", 320, 200);
    open ("<TextButton cx='2000000000' cy='10'/>", "cx='5' cy='5' background='wood'");
    EXPECT_EQ (panel->getBounds(), juce::Rectangle (0, 0, 320, 200));

    EXPECT_LE (getChildBounds (0).getWidth(), 5000);

    const auto element = juce::parseXML ("<control x='3' cx='2000000000' cy='-7' fAmount='nan' bgscale='1e30'/>");
    // Changes the element in place, so it comes before the builder reads it. The huge width
    // becomes 4096, the negative height 0, and the scale of 1e30 ends as 8. A number that reads as
    // nan gives way to the default, here 0.5.
    limitSkinSizes (*element);
    const ControlBuilder skin (*panel, &archive, *element);
    EXPECT_EQ (skin.getBounds(), juce::Rectangle (3, 0, 4096, 0));
    EXPECT_EQ (skin.getNumber ("fAmount", 0.5), 0.5);
    EXPECT_EQ (skin.loadImage ("wood", skin.getBackgroundScale()).getWidth(), 320 * 8);
}

TEST_F (SkinTest, APanelInPerspectiveShowsEachPlaceFromItsOwnSide)
{
    const auto getLetter = [this] (const juce::String& x)
    {
        const auto element = juce::parseXML ("<control cx='60' x='" + x + "'/>");
        return ControlBuilder (*panel, &archive, *element).getPerspectiveLetter (385);
    };
    open ("", "cx='1000' cy='100' bPanelUsesPerspective='1'");
    EXPECT_EQ (getLetter ("950"), "_A");
    // This control's middle is at 470 + 30 = 500, half of the panel's width. The letters run from
    // _A at the right to _J at the left, and a control beyond the left edge keeps _J.
    EXPECT_EQ (getLetter ("470"), "_E");
    EXPECT_EQ (getLetter ("0"), "_J");
    EXPECT_EQ (getLetter ("-100"), "_J");
    open ("", "cx='300' cy='100' bPanelUsesPerspective='1'");
    EXPECT_EQ (getLetter ("290"), "_E");
}

TEST_F (SkinTest, KnobsShareOneDecodedFilmstrip)
{
    addPicture ("knob_E.r.filmstrip", 10, 100, juce::Colours::white, { 10, 10, 10 });
    addPicture ("empty.r.filmstrip", 10, 100, juce::Colours::white, { 10, 10, 0 });
    const auto first = loadSharedFilmstrip (archive, "knob_E.r.filmstrip"),
               second = loadSharedFilmstrip (archive, "knob_E.r.filmstrip"),
               larger = loadSharedFilmstrip (archive, "knob_E.r.filmstrip", 2.0);
    // The same pixel data, not merely equal pixels: the second call got what the first had
    // decoded. The third asked for twice the size and has frames of 10 * 2 = 20.
    EXPECT_EQ (first->image.getPixelData(), second->image.getPixelData());
    EXPECT_EQ (larger->frameWidth, 20);
    EXPECT_FALSE (loadSharedFilmstrip (archive, "empty.r.filmstrip").has_value());
    EXPECT_FALSE (loadSharedFilmstrip (archive, "missing").has_value());
}

TEST_F (SkinTest, OnePictureServesAllWhoOpenItsFile)
{
    const juce::TemporaryFile file (".sa");
    const auto path = file.getFile().getFullPathName();
    // Stores the picture both in the archive in memory and in the packed file on disk, so either
    // way of loading can meet the new colour.
    const auto write = [&] (juce::Colour colour)
    {
        addPicture ("face.png", 10, 10, colour);
        juce::MemoryBlock face;
        archive.loadFileAsData ("face.png", face);
        jSimpleArchiveCreate packed (file.getFile());
        packed.addItem ("face.png", face);
        EXPECT_TRUE (packed.write().wasOk());
    };
    write (juce::Colours::red);
    const jSimpleArchive first (path), second (path);
    const auto face = loadSharedImage (first, "face.png");
    EXPECT_EQ (loadSharedImage (second, "face.png").getPixelData(), face.getPixelData());

    write (juce::Colours::blue);
    // Both versions may be written within one tick of the file system's clock, so the time is
    // moved 10 seconds ahead to make the change visible.
    file.getFile().setLastModificationTime (juce::Time::getCurrentTime() + juce::RelativeTime (10));
    EXPECT_EQ (loadSharedImage (jSimpleArchive (path), "face.png").getPixelAt (0, 0), juce::Colours::blue);

    // In memory, where nothing tells that the picture has changed, it stays until nobody shows it.
    const auto load = [this] { return loadSharedImage (archive, "face.png"); };
    // While this image is held, even forgetUnusedPictures (0) leaves the blue picture in place.
    auto shown = load();
    write (juce::Colours::green);
    forgetUnusedPictures (0);
    EXPECT_EQ (load().getPixelAt (0, 0), juce::Colours::blue);
    shown = {};
    // Nobody holds the picture now, but it was used too recently for a limit of 60000; only the
    // limit of 0 drops it.
    forgetUnusedPictures (60000);
    EXPECT_EQ (load().getPixelAt (0, 0), juce::Colours::blue);
    forgetUnusedPictures (0);
    EXPECT_EQ (load().getPixelAt (0, 0), juce::Colours::green);
}

TEST_F (SkinTest, TheOwnersColourReplacesThatOfTextsButNotTheirTransparency)
{
    archive.add ("skin.xml", juce::String ("<jControlPanel cx='10' cy='10'/>"));
    // Without an override the text keeps 80ffffff; with ff112233 it takes over 112233 and keeps
    // its own alpha of 80.
    for (const auto& [override, colour] : { std::pair{ "", "80ffffff" }, { "ff112233", "80112233" } })
    {
        jControlPanel coloured (&window, &archive);
        coloured.loadFromXml (archive, "skin.xml", {}, override);
        const auto element = juce::parseXML ("<jControlTextLabel colLabel='80ffffff'/>");
        ControlBuilder skin (coloured, &archive, *element);
        skin.applyLabelColourOverride();
        EXPECT_EQ (skin.getColour ("colLabel", "").toString(), colour);
    }
}

TEST_F (SkinTest, FindsTypefacesByNameAndFamily)
{
    const auto inter = loadInterTypefaces();
    const auto add = [this] (const juce::String& name, const juce::Typeface::Ptr& typeface)
    {
        juce::MemoryOutputStream data;
        dynamic_cast<juce::CustomTypeface*> (typeface.get())->writeToStream (data);
        archive.add (name, data.getMemoryBlock());
    };
    add ("Stage Regular.ctf", inter.regular);
    add ("Stage Bold.ctf", inter.bold);
    open ("");

    // The flag decides the weight, not the name: Stage Bold, asked for as not bold, gives the
    // regular face. Asking for Stage Regular later returns the very same object.
    const auto regular = panel->loadTypeface ("Stage Bold", false, &archive);
    ASSERT_NE (regular, nullptr);
    EXPECT_EQ (regular->getStyle(), inter.regular->getStyle());
    EXPECT_EQ (panel->loadTypeface ("Stage", true, &archive)->getStyle(), inter.bold->getStyle());
    EXPECT_EQ (panel->loadTypeface ("Stage Regular", false, &archive), regular);
    EXPECT_NE (panel->loadTypeface ("", false, &archive), nullptr);
    EXPECT_EQ (panel->loadTypeface ("Missing", false, &archive), nullptr);
}

TEST_F (SkinTest, ADamagedTypefaceIsRefusedAtOnce)
{
    // Packs a valid header and lets the caller write the rest: the number of letters, the letters,
    // and the number of kerning pairs.
    const auto read = [] (const std::function<void (juce::OutputStream&)>& write)
    {
        juce::MemoryOutputStream data;
        {
            // Must be gone before the data is read, as the compressor writes its last bytes when
            // it is destroyed; hence the inner block.
            juce::GZIPCompressorOutputStream packed (data);
            packed.writeString ("Trap");
            packed.writeBool (false);
            packed.writeBool (false);
            packed.writeFloat (0.8f);
            packed.writeShort ('a');
            write (packed);
        }
        juce::MemoryInputStream stream (data.getData(), data.getDataSize(), false);
        return readTypeface (stream);
    };
    const auto writeLetter = [] (juce::OutputStream& out, float width)
    {
        out.writeShort ('a');
        out.writeFloat (width);
        out.writeByte ('e');
    };

    // The sound typeface comes first and shows that header and letter are accepted, so the
    // refusals below are due to what differs: a count of two billion with nothing behind it, or an
    // infinite width.
    EXPECT_NE (read (
                   [&] (juce::OutputStream& out)
                   {
                       out.writeInt (1);
                       writeLetter (out, 0.5f);
                       out.writeInt (0);
                   }),
               nullptr);
    EXPECT_EQ (read ([] (juce::OutputStream& out) { out.writeInt (0x7fffffff); }), nullptr);
    EXPECT_EQ (read (
                   [&] (juce::OutputStream& out)
                   {
                       out.writeInt (1);
                       writeLetter (out, 0.5f);
                       out.writeInt (0x7fffffff);
                   }),
               nullptr);
    EXPECT_EQ (read (
                   [&] (juce::OutputStream& out)
                   {
                       out.writeInt (1);
                       writeLetter (out, std::numeric_limits<float>::infinity());
                       out.writeInt (0);
                   }),
               nullptr);
    juce::MemoryInputStream nothing (nullptr, 0, false);
    EXPECT_EQ (readTypeface (nothing), nullptr);
}

TEST_F (SkinTest, AControlMadeByHandListensToThePanel)
{
    open ("");
    auto& control = panel->addControlFromXml (std::make_unique<PlainControl>());
    control.setMapName ("");
    EXPECT_EQ (control.getMapName(), "");
    control.setMapName ("SECOND", 1);
    control.setMapName ("FIRST");
    EXPECT_EQ (panel->findControl ("FIRST"), &control);
    EXPECT_EQ (panel->findControl ("first"), nullptr);
    EXPECT_EQ (control.getListener(), panel.get());

    panel->values["FIRST"] = "text";
    panel->refreshControls();
    EXPECT_EQ (panel->getValue ("FIRST").toString(), "text");
    panel->sendAllValues();
    EXPECT_EQ (panel->heard.joinIntoString (" "), "FIRST=text");

    // Deleting the control must also take it off the panel's list, or the last refreshControls()
    // would use a dead pointer.
    delete &control;
    EXPECT_TRUE (panel->getControls().empty());
    panel->refreshControls();
}
